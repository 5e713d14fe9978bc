// Disks that take nothing, and files that are not what they were.
#include <csignal>
#include <filesystem>
#include <functional>
#include <random>
#include <sys/resource.h>
#include <unistd.h>

#include "checks/net_laws.h"
#include "editor/glue/application.h"
#include "editor/windows/message_line.h"
#include "support/test_editor.h"
#include "support/test_seed.h"
#include "workspace/workspace.h"

#include "copper_summary.h"
#include "macro_lines.h"

namespace kavit::editor {
namespace {

using namespace lines;
namespace fs = std::filesystem;

// No file grows beyond a few bytes while it lives.
class full_disk_t {
 public:
  explicit full_disk_t(const std::string&) {
    ::getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit few{8, before_.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &few);
  }
  ~full_disk_t() {
    ::setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  rlimit before_{};
  const sighandler_t handler_ = std::signal(SIGXFSZ, SIG_IGN);
};

// With all that is in it. Root may write anywhere, so it is somebody else for the while.
class read_only_folder_t {
 public:
  explicit read_only_folder_t(const std::string& folder) : folder_(folder) {
    fs::permissions(folder, fs::perms(0555));
    permitWriting(fs::perm_options::remove);
    if (isRoot_) become(NOBODY);
  }
  ~read_only_folder_t() {
    if (isRoot_) become(0);
    fs::permissions(folder_, fs::perms::owner_all);
    permitWriting(fs::perm_options::add);
  }

 private:
  void permitWriting(fs::perm_options change) const {
    for (const auto& file : fs::directory_iterator(folder_))
      fs::permissions(file.path(), fs::perms::owner_write, change);
  }
  static constexpr uid_t NOBODY = 65534;
  static void become(uid_t user) { EXPECT_EQ(::seteuid(user), 0); }

  const std::string folder_;
  const bool isRoot_ = ::geteuid() == 0;
};

// The example with its surface pads fanned out, all selected.
class bad_day_t : public test_editor_t {
 public:
  bad_day_t() : test_editor_t({.design = exampleDesign(), .options = {.windowSize = {{640, 480}}}}) {
    user.whenIdle = [this](bool) {
      ++boxes_;
      user.type("\n");
    };
    footprint_options_t& footprints = editor.workspace->footprints;
    footprints.length1 = footprints.length2 = MM * 3 / 2;
    footprints.outName = scratch.file("fan.out");
    design().options.report = {.toFile = true, .overwrite = true, .fileName = scratch.file("status.rep")};
    play(menu("EDIT_ALL") + menu("TOOLS_FOOTPRINT") + menu("EDIT_ALL"));
    wasTold();
  }
  void play(const std::string& events) { test_editor_t::play(events + END_MARK); }
  // Since the last call.
  bool wasTold() { return std::exchange(boxes_, 0) + std::exchange(errors, "").size() > 0; }

 private:
  int boxes_ = 0;
};

const std::string YES = "dlg_select OK_DLG_ID DLG_OK_OK_BUT\n";

template <class Trouble>
void expectEverySaveToFailAloud() {
  bad_day_t user;
  const std::pair<std::string, std::string> saves[] = {
      {"board.rif", menu("FILE_SAVE")},
      {"other.rif", menu("FILE_SAVEAS") + typed(user.scratch.file("other"))},
      {"board.oif", menu("FILE_SAVEDELTA") + typed(user.job)},
      {"board.set", menu("FILE_SAVESETT") + typed(user.job)},
      {"board.bmp", menu("HIDMENU_SCRDUMP")},
      {"status.rep", menu("REPORTS_BRDSTAT")},
      {"fan.out", menu("EDIT_ALL") + menu("TOOLS_FOOTWRITE") + YES}};
  for (const auto& [file, events] : saves) {
    SCOPED_TRACE(file);
    if (!fs::exists(user.scratch.file(file))) user.scratch.write(file, "what was there before");
    const std::string before = user.scratch.read(file);
    const int files = user.scratch.fileCount();
    {
      const Trouble trouble(user.scratch.file("."));
      user.play(events);
    }
    EXPECT_TRUE(user.wasTold());
    EXPECT_EQ(user.scratch.read(file), before);
    EXPECT_EQ(user.scratch.fileCount(), files);
    EXPECT_TRUE(user.result<bool>("anythingChanged"));
  }
  {
    const Trouble trouble(user.scratch.file("."));
    user.play(menu("MACROS_DEFMACRO") + typed("mine"));
    user.send(menu("HIDMENU_REPAINT"));
    user.send(menu("MACROS_FINMACRO"));
  }
  EXPECT_TRUE(user.wasTold()) << "of the macro";

  user.play(menu("FILE_SAVE"));
  EXPECT_FALSE(user.wasTold());
  EXPECT_FALSE(user.result<bool>("anythingChanged"));
}

TEST(BadDay, AFullDiskIsToldAndCostsNoFile) {
  expectEverySaveToFailAloud<full_disk_t>();
}

TEST(BadDay, AReadOnlyFolderIsToldAndCostsNoFile) {
  expectEverySaveToFailAloud<read_only_folder_t>();
}

TEST(BadDay, ATraceThatCannotBeWrittenStaysOff) {
  bad_day_t user;
  const fs::path before = fs::current_path();
  fs::create_directory(user.scratch.file("wcalls"));
  fs::current_path(user.scratch.file("."));
  user.play(menu("HIDMENU_WCALLS"));
  fs::current_path(before);
  EXPECT_TRUE(user.errors.starts_with("Cannot save file.")) << user.errors;
  EXPECT_EQ(user.result<int>("getWcallsToggle"), 0);
}

TEST(BadDay, WorkGoesOnWhenNoStepCanBeKeptForUndo) {
  bad_day_t user;
  {
    const full_disk_t trouble("");
    user.play(menu("HIDMENU_UNROUTE"));
  }
  EXPECT_TRUE(user.wasTold());
  EXPECT_EQ(totalOf(user.design()).vias, 0);
  user.send(menu("EDIT_UNDO"));
  for (const auto& net : user.design().nets) EXPECT_TRUE(netIsSound(user.design(), *net));
}

TEST(BadDay, LengthsThatNoBoardHasAreCutDownToWhatCanBeSaved) {
  bad_day_t user;
  for (const char* setter : {"setOptSpTTT", "setOptSpTTV", "setOptSpTTP", "setFootLength1"})
    user.call(setter, std::string("2147483647"));
  EXPECT_EQ(user.design().options.optimumTrackTrack, 2'540'000);
  user.play(menu("TOOLS_OPTIMUM") + menu("FILE_SAVE"));
  user.wasTold();
  user.play(menu("FILE_REVERT"));
  EXPECT_FALSE(user.wasTold());
}

// Cut short, with a piece missing or doubled, a byte changed, or a word replaced by one that is out of range.
std::string damaged(std::string text, std::mt19937& random) {
  constexpr const char* WORDS[] = {"-1", "0", "255", "2147483647", "-2147483648", "1e99", "nan", "\"", "%n"};
  const size_t at = random() % text.size(), length = random() % 40;
  const size_t word = text.find_last_of(" \t\n", at) + 1;
  switch (random() % 8) {
    case 0:
      return text.substr(0, at);
    case 1:
      return text.erase(at, length);
    case 2:
      return text.insert(at, text.substr(at, length));
    case 3:
      return text.replace(at, 1, 1, static_cast<char>(random()));
    default:
      return text.replace(word, text.find_first_of(" \t\n", word) - word, WORDS[random() % std::size(WORDS)]);
  }
}

// KAVIT_DEEDS makes it longer.
TEST(BadDay, DamagedFilesLeaveTheEditorAtWork) {
  const char* deeds = std::getenv("KAVIT_DEEDS");
  bad_day_t user;
  user.scratch.write("mine.rmc", "gl_standaloneMacro\n" + menu("HIDMENU_MANROUTE") + at("click", 6, 34.5) +
                                     at("move", 10, 30) + key("e") + menu("HIDMENU_SELECT") +
                                     drag(1, 1, 20, 20) + "icon ICON_ZOOMIN\n" + key("f"));
  user.play(menu("TOOLS_FOOTWRITE"));
  EXPECT_EQ(user.editor.messageLine->text(), "Saved fan.out. Fan Out reads it now");
  user.play(menu("FILE_SAVEDELTA") + typed(user.job) + menu("FILE_SAVESETT") + typed(user.job));
  const std::pair<std::string, std::string> reads[] = {
      {"fan.out", menu("EDIT_ALL") + menu("HIDMENU_UNROUTE") + menu("EDIT_ALL") + menu("TOOLS_FOOTPRINT")},
      {"board.oif", menu("FILE_LOADDELTA") + typed(user.job)},
      {"mine.rmc", menu("MACROS_EXECMACRO") + typed("mine")},
      {"board.set", menu("FILE_LOADSETT") + typed(user.job)}};  // with the colours
  std::mt19937 random(testSeed(1));
  for (const auto& [file, events] : reads) {
    SCOPED_TRACE(file);
    const std::string whole = user.scratch.read(file);
    int told = 0;
    for (int round = 0; round < (deeds ? std::atoi(deeds) : 15); ++round) {
      user.scratch.write(file, damaged(whole, random));
      user.play(events);
      user.send(menu("HIDMENU_SELECT"));
      told += user.wasTold();
      ASSERT_FALSE(user.editor.application->hasEnded());
      for (const auto& net : user.design().nets) ASSERT_TRUE(netIsSound(user.design(), *net)) << round;
    }
    EXPECT_GT(told, 0);
    user.scratch.write(file, whole);
  }
}

}  // namespace
}  // namespace kavit::editor
