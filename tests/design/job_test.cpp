/*
 * Takes a job through opening, saving, closing and failing in a scratch directory and checks which
 * files are left: the design in .rif, a delta of changes in .oif, the lock in .rlk and the
 * settings in .set. A second editor_t stands for another user of the same design. The fixture is
 * the user interface and keeps the message numbers, counts the questions and gives a preset
 * answer. runCleanUpSteps plays the failing program, where save_changes writes a delta and
 * close_job gives up the lock.
 */
#include "design/job/job.h"

#include <chrono>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/settings/settings_sections.h"
#include "runtime/files/file_names.h"
#include "runtime/program/user_interface.h"
#include "support/look_for.h"
#include "support/scratch_directory.h"

#include "design_texts.h"
#include "net_faults.h"

namespace kavit {
namespace {

// What an editor has: a design with its settings, and the job that it works on.
struct editor_t {
  design_t design;
  settings_t settings;
  // Holds references to the two members above, so it must stay below them to be made last and
  // destroyed first.
  job_t job{design, settings};

  editor_t() { addDesignSections(settings, design); }
  size_t tracks(std::string_view net) const {
    return static_cast<size_t>(std::ranges::count_if(itemsOf(*findNet(design, net)),
                                                     [](const item_t* item) { return isTrack(item->kind); }));
  }
};

// Goes on layer 1 to a via at 2540000 635000 and on layer 2 to 3810000 635000, so net A has two
// tracks once this is loaded.
const std::string ROUTE_A = R"(.rif .net "A" U S 25400 V "" .via "A" "VIA" 2540000 635000 1 2 U
    .rou "A" 1 25400 U 1270000 635000 2540000 635000 2 25400 F 2540000 635000 3810000 635000 .eof)";

struct Job : testing::Test, user_interface_t {
  void showMessage(message_kind_t, int number, std::string_view) override { messages.push_back(number); }

  const scratch_directory_t scratch;
  const std::string d = scratch.file("d");
  // Each call is counted, whatever the answer; the answer is no unless a test changes it.
  bool ask(int, std::string_view) override { return ++questions > 0 && answer; }

  std::vector<int> messages;
  int questions = 0;
  bool answer = false;
  const user_interface_scope_t scope{*this};
  editor_t editor;

  Job() { scratch.write("d.rif", TWO_NETS); }
  // Puts the file an hour back, so that deltas written by the test are clearly newer than the
  // design.
  void letDesignBeOld() const {
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time(d + ".rif", now - std::chrono::hours(1));
  }
};

TEST_F(Job, ADesignIsOpenOnce) {
  editor_t other;
  EXPECT_EQ(editor.job.loadJob(scratch.file("none")), JOB_MISSING);
  EXPECT_EQ(editor.job.loadJob(d), JOB_LOADED);
  // read gives "(none)" for a missing file, so an empty text shows that the lock is there.
  EXPECT_EQ(scratch.read("d.rlk"), "");
  // The lock also holds against the job that made it.
  EXPECT_EQ(editor.job.loadJob(d), JOB_LOCKED);
  EXPECT_EQ(other.job.loadJob(d + ".rif"), JOB_LOCKED);
  std::filesystem::create_directory(scratch.file("elsewhere"));
  std::filesystem::create_symlink("../d.rif", scratch.file("elsewhere/link.rif"));
  // The lock lies beside the file that the link leads to, so another path to the same design does
  // not get round it.
  EXPECT_EQ(other.job.loadJob(scratch.file("elsewhere/link")), JOB_LOCKED);
  EXPECT_TRUE(holds(other.job.takeReason(), d + ".rlk"));
  // This job never got the lock, so closing it must leave the file alone.
  other.job.closeJob();
  EXPECT_EQ(scratch.read("d.rlk"), "") << "somebody else's lock";
  EXPECT_TRUE(editor.design.isLoaded());
  editor.job.closeJob();
  EXPECT_FALSE(editor.design.isLoaded());
  EXPECT_EQ(other.job.loadJob(d), JOB_LOADED);
  runCleanUpSteps(clean_up_t::close_job);
  EXPECT_EQ(scratch.read("d.rlk"), "(none)") << "a failing program leaves no lock";
}

TEST_F(Job, ALostLockIsMadeAgainUnlessSomebodyElseHasIt) {
  editor_t other;
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  std::filesystem::remove(d + ".rlk");
  // With nobody else there, saving simply takes the lock again.
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  EXPECT_EQ(scratch.read("d.rlk"), "");
  std::filesystem::remove(d + ".rlk");
  // Now the lock file belongs to the other editor. The first one may neither save over the design
  // nor remove that lock when it closes.
  ASSERT_EQ(other.job.loadJob(d), JOB_LOADED);
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_NOT_SAVED);
  EXPECT_NE(editor.job.takeReason(), "");
  editor.job.closeJob();
  EXPECT_EQ(scratch.read("d.rlk"), "");
}

TEST_F(Job, WhatSomebodyElseHasSavedIsNotReplacedUnasked) {
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  // The second save finds the file as the first one left it; a job must not take its own writing
  // for that of somebody else.
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  EXPECT_EQ(questions, 0);
  scratch.write("d.rif", "theirs");
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_NOT_SAVED);
  EXPECT_TRUE(holds(editor.job.takeReason(), "Save As"));
  EXPECT_EQ(scratch.read("d.rif"), "theirs");
  answer = true;
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  EXPECT_TRUE(scratch.read("d.rif").starts_with(".rif"));
  // One question was answered with no and one with yes; the two saves before them asked nothing.
  EXPECT_EQ(questions, 2);
}

TEST_F(Job, WhoMayUseADesignMayDoSoAfterItsFileWasMovedAway) {
  ::chmod((d + ".rif").c_str(), 0664);
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  std::filesystem::rename(d + ".rif", scratch.file("old.rif"));
  // The delta goes first, while there is no .rif whose mode could be copied. The mode must
  // therefore be known from the time of loading.
  for (const bool full : {false, true}) {
    ASSERT_EQ(editor.job.saveJob(d, full), JOB_SAVED);
    struct stat saved;
    ASSERT_EQ(::stat((d + (full ? ".rif" : ".oif")).c_str(), &saved), 0);
    EXPECT_EQ(saved.st_mode & 0777, 0664u);
  }
}

TEST_F(Job, SettingsThatAreAPipeArePassedOver) {
  // Opening a pipe that nobody writes to would wait for ever, so loading must notice what d.set is
  // before it reads it.
  ASSERT_EQ(::mkfifo(scratch.file("d.set").c_str(), 0600), 0);
  EXPECT_EQ(editor.job.loadJob(d), JOB_LOADED);
}

TEST_F(Job, WhatCannotBeOpenedAgainReplacesNothing) {
  const std::string before = scratch.read("d.rif");
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  component_t& component = *findComponent(editor.design, "U2");
  // Beyond the range that the reader accepts: a file with this value could be written but not
  // opened again.
  component.record->x = 600000000;
  component.modified = true;
  for (const bool full : {true, false}) {
    EXPECT_EQ(editor.job.saveJob(d, full), JOB_NOT_SAVED);
    const std::string file = d + (full ? ".rif" : ".oif");
    EXPECT_EQ(editor.job.takeReason(), file + ": 600000000 is out of range in .com \"U2\"");
  }
  EXPECT_EQ(scratch.read("d.rif"), before);
  EXPECT_EQ(scratch.read("d.oif"), "(none)");
  // When the program fails, the changes are written even so, as refusing would lose them.
  runCleanUpSteps(clean_up_t::save_changes);
  EXPECT_TRUE(holds(scratch.read("d.oif"), "600000000")) << "the delta of a crash";
}

TEST_F(Job, WhatCannotBeReadIsNotLeftLocked) {
  scratch.write("d.rif", ".rif 6 .btp nonsense");
  EXPECT_EQ(editor.job.loadJob(d), JOB_NOT_LOADED);
  // The lock was taken before the text was read, so a failed load has to give it back.
  EXPECT_EQ(scratch.read("d.rlk"), "(none)");
  scratch.write("d.rif", TWO_NETS);
  scratch.write("d.set", ".set 1 .tool slide yes vias maybe");
  EXPECT_EQ(editor.job.loadJob(d), JOB_LOADED) << "broken settings do not lock the design out";
  EXPECT_TRUE(editor.design.options.slide);
}

TEST_F(Job, ChangesAreThereAgainAfterSavingAndOpening) {
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  EXPECT_FALSE(editor.job.loadDeltaJob(d));
  // There is no d.oif yet, and the user is told so.
  EXPECT_EQ(messages, std::vector{9250002});
  scratch.write("d.oif", ROUTE_A);
  EXPECT_TRUE(editor.job.loadDeltaJob(d));
  EXPECT_EQ(editor.tracks("A"), 2u);
  editor.design.options.slide = true;

  // A delta holds the same again and stays a change.
  scratch.write("d.oif", "");
  EXPECT_EQ(editor.job.saveJob(d, false), JOB_SAVED);
  // Only the number of words is compared, which leaves the order of the records open.
  EXPECT_EQ(wordsOf(scratch.read("d.oif")).size(), wordsOf(ROUTE_A).size());
  EXPECT_TRUE(editor.job.anythingChanged());

  scratch.write("e.rlk", "");
  // The empty e.rlk stands for another user, and it keeps out a delta as well as a full save.
  EXPECT_EQ(editor.job.saveJob(scratch.file("e"), true), JOB_NOT_SAVED);
  EXPECT_EQ(editor.job.saveJob(scratch.file("e"), false), JOB_NOT_SAVED);
  EXPECT_EQ(editor.job.saveJob(scratch.file("no/folder"), true), JOB_NOT_SAVED);
  EXPECT_EQ(editor.job.takeReason(), scratch.file("no/folder.rif") + ": No such file or directory");
  EXPECT_TRUE(editor.job.anythingChanged());
  EXPECT_EQ(scratch.read("e.rif"), "(none)");

  // A full save under a new name moves the job there: nothing counts as changed, the lock of d
  // goes and f gets one.
  EXPECT_EQ(editor.job.saveJob(scratch.file("f"), true), JOB_SAVED);
  EXPECT_FALSE(editor.job.anythingChanged());
  EXPECT_EQ(scratch.read("d.rlk"), "(none)");
  EXPECT_EQ(scratch.read("f.rlk"), "");
  editor.job.closeJob();

  EXPECT_EQ(editor.job.loadJob(scratch.file("f")), JOB_LOADED);
  EXPECT_EQ(editor.tracks("A"), 2u);
  EXPECT_TRUE(editor.design.options.slide);
  EXPECT_EQ(netFaults(*findNet(editor.design, "A")), "");
}

TEST_F(Job, SettingsGoBesideTheDesign) {
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  editor.design.options.effort = 8;
  editor.job.saveSettings("mine");
  editor.design.options.effort = 2;
  // The name without a folder was saved beside the design, where the full path finds it.
  editor.job.loadSettings(scratch.file("mine.set"));
  EXPECT_EQ(editor.design.options.effort, 8);
  editor.job.loadSettings("none");
  editor.job.saveSettings("no/folder");
  scratch.write("bad.set", ".set 1 .tool effort 5 passes many .eof");
  editor.job.loadSettings("bad");
  EXPECT_EQ(editor.design.options.effort, 8) << "what stands before the error is not taken either";
  editor.job.saveSettings("");
  EXPECT_NE(scratch.read(".set"), "(none)");
  // The three calls that fail, in their order: a file that is missing, a folder that is missing
  // and a value that cannot be read.
  EXPECT_EQ(messages, (std::vector{9250002, 9250102, 9250036}));
}

TEST_F(Job, ReportsFollowADesignThatGetsANewName) {
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  std::string& reportFile = editor.design.options.report.fileName;
  ASSERT_EQ(editor.job.saveJob(scratch.file("e"), true), JOB_SAVED);
  // The report name was that of the design, so it goes along with the new name.
  EXPECT_EQ(reportFile, scratch.file("e"));
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  EXPECT_TRUE(editor.job.loadSettings("e"));
  EXPECT_EQ(reportFile, d) << "settings of another design";
  // A name that differs from the design was chosen on purpose and stays as it is when the job is
  // saved.
  reportFile = scratch.file("mine");
  ASSERT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  EXPECT_EQ(reportFile, scratch.file("mine"));
}

TEST_F(Job, AFailingProgramSavesWhatIsSound) {
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  runCleanUpSteps(clean_up_t::save_changes);
  // Nothing has changed, so there is no delta to write.
  EXPECT_EQ(scratch.read("d.oif"), "(none)");

  // Net B is marked as modified but counts as unsound, so the delta below has only U2 and net A.
  editor.job.isSound = [](const net_t& net) { return net.name() != "B"; };
  for (const auto& net : editor.design.nets) net->modified = true;
  findComponent(editor.design, "U2")->modified = true;
  scratch.write("d.oif", ROUTE_A);
  runCleanUpSteps(clean_up_t::save_changes);
  // The d.oif written after loading is moved aside before the new delta takes its name.
  EXPECT_EQ(scratch.read("d.oif.old"), ROUTE_A) << "what the user had saved";
  EXPECT_EQ(wordsOf(scratch.read("d.oif")),
            wordsOf(R"(.rif .com "U2" "" "" 3810000 635000 0 0 .net "A" U S 25400 V "" .eof)"));

  // Unlike ROUTE_A this has a 6 after .rif, which marks the results of a batch run. Such a file
  // keeps its name and the changes go to d-changes.oif.
  const std::string results = ".rif 6 .eof";
  scratch.write("d.oif", results);
  runCleanUpSteps(clean_up_t::save_changes);
  EXPECT_EQ(scratch.read("d.oif"), results) << "a batch job goes on from them";
  EXPECT_NE(scratch.read("d-changes.oif"), "(none)");
}

TEST_F(Job, LeftChangesAreToldUntilTheDesignHasThem) {
  const auto reopened = [&] {
    EXPECT_EQ(editor.job.loadJob(d), JOB_LOADED);
    return editor.job.leftChanges();
  };
  letDesignBeOld();
  scratch.write("d.oif", ROUTE_A);
  scratch.write("d-changes2.oif", ROUTE_A);
  scratch.write("d-changes3.oif", ".rif 6 .btp");  // results of a batch run
  scratch.write("d-other.oif", ROUTE_A);
  // d-changes3.oif is left out for its content and d-other.oif for its name.
  const std::vector<std::string> both{scratch.file("d-changes2.oif"), scratch.file("d.oif")};
  // Saving the design without having loaded the deltas does not settle them, so the second round
  // finds both again.
  for (int time = 0; time < 2; ++time) {
    EXPECT_EQ(reopened(), both);
    EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
    editor.job.closeJob();
  }
  reopened();
  EXPECT_TRUE(editor.job.loadDeltaJob(d));
  editor.job.closeJob();
  EXPECT_EQ(reopened(), both) << "loaded, but not saved";
  EXPECT_TRUE(editor.job.loadDeltaJob(d));
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  editor.job.closeJob();
  // d.oif was loaded and then saved with the design, so only the other one is still told.
  EXPECT_EQ(reopened(), std::vector{both.front()});

  editor.job.closeJob();
  scratch.write("d.oif", ROUTE_A);
  // This time d.oif is there before the design is opened and is not loaded. A failing editor then
  // leaves it in place instead of moving it aside.
  reopened();
  editor.design.nets.front()->modified = true;
  runCleanUpSteps(clean_up_t::save_changes);
  EXPECT_EQ(scratch.read("d.oif"), ROUTE_A) << "the next editor that fails leaves it alone";
}

TEST_F(Job, ChangesThatHaveNoPlaceBesideTheDesignAreFoundAgain) {
  letDesignBeOld();
  // A directory with something in it cannot be replaced by a file, so the name d.oif is taken.
  std::filesystem::create_directories(scratch.file("d.oif/x"));
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  editor.design.nets.front()->modified = true;
  runCleanUpSteps(clean_up_t::save_changes);
  editor.job.closeJob();
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  const std::vector<std::string> left = editor.job.leftChanges();
  ASSERT_EQ(left.size(), 1u);
  // loadDeltaJob is given the name without its ending, while leftChanges lists whole file names.
  EXPECT_TRUE(editor.job.loadDeltaJob(withoutExtension(left.front())));
  // This file may lie outside the scratch directory, so the test removes it itself.
  std::filesystem::remove(left.front());
}

TEST_F(Job, ChangesGoIntoNoFileOfAStrangerInAFolderForAll) {
  constexpr uid_t STRANGER = 54321;
  ::chmod(scratch.file("").c_str(), 01777);
  // The folder is open to all and has the sticky bit, as /tmp has. Giving files to another user
  // needs root, so elsewhere the test is skipped.
  for (const char* name : {"d.oif", "d.set"}) {
    scratch.write(name, ROUTE_A);
    if (::chown(scratch.file(name).c_str(), STRANGER, STRANGER) != 0) GTEST_SKIP() << "only root can";
  }
  letDesignBeOld();
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  // A delta that belongs to a stranger is not offered as changes of this user.
  EXPECT_TRUE(editor.job.leftChanges().empty());
  editor.design.nets.front()->modified = true;
  EXPECT_EQ(editor.job.saveJob(d, false), JOB_NOT_SAVED);
  runCleanUpSteps(clean_up_t::save_changes);
  EXPECT_EQ(scratch.read("d.oif"), ROUTE_A);
  // The failing program cannot use d.oif either and takes the next name, which is then told as
  // left.
  EXPECT_TRUE(scratch.read("d-changes.oif").starts_with(".rif"));
  editor.job.closeJob();
  ASSERT_EQ(editor.job.loadJob(d), JOB_LOADED);
  EXPECT_EQ(editor.job.leftChanges(), std::vector{scratch.file("d-changes.oif")});
  EXPECT_EQ(editor.job.saveJob(d, true), JOB_SAVED);
  // The design can still be saved in full, but the settings file of the stranger stays as it was.
  EXPECT_EQ(scratch.read("d.set"), ROUTE_A);

  // The owner of the board is no stranger.
  EXPECT_EQ(::chown((d + ".rif").c_str(), STRANGER, STRANGER), 0);
  // Both files now have the same owner, so the d.oif that was refused above may be written.
  EXPECT_EQ(editor.job.saveJob(d, false), JOB_SAVED);
}

}  // namespace
}  // namespace kavit
