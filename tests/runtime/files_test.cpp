/*
 * Checks the work on real files: replacing one through a second file that takes its place on
 * commit, who may replace or use which file, and moving, copying and naming. Each test builds its
 * files in a scratch directory and compares contents, modes and the number of files. Where rights
 * matter, modes and owners are set first and an ordinary user is taken on afterwards, since root
 * is not bound by file modes. Tests that change owners are skipped without root.
 */
#include "runtime/files/files.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/replaced_file.h"
#include "runtime/system/environment.h"
#include "support/ordinary_user.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

namespace fs = std::filesystem;

// Keeps the nine permission bits and drops the file type and the sticky bit.
mode_t modeOf(const std::string& path) {
  struct stat status = {};
  portStat(path, status);
  return status.st_mode & 0777;
}

TEST(ReplacedFile, TakesTheTargetsPlaceOnCommitOnly) {
  const scratch_directory_t scratch;
  scratch.write("board", "old");
  fs::permissions(scratch.file("board"), fs::perms{0640});
  ASSERT_EQ(::symlink("board", scratch.file("link").c_str()), 0);
  {
    // Goes out of scope without a commit, so what was written is lost and the target stays.
    const replaced_file_t dropped(scratch.file("board"), 900);
    dropped.write("half");
  }
  EXPECT_EQ(scratch.read("board"), "old");

  // Named through the link: the file behind it has to be replaced, and the link has to stay a
  // link.
  replaced_file_t replacement(scratch.file("link"), 900);
  replacement.write("new");
  EXPECT_EQ(scratch.read("board"), "old");
  replacement.commit(scratch.file("before"));
  EXPECT_EQ(scratch.read("board"), "new");
  EXPECT_EQ(scratch.read("before"), "old");
  EXPECT_EQ(modeOf(scratch.file("board")), 0640u);
  EXPECT_TRUE(fs::is_symlink(scratch.file("link")));
  // The board, the link and the old copy; nothing else is left behind.
  EXPECT_EQ(scratch.fileCount(), 3);
}

TEST(ReplacedFile, IsNotMisledByALinkThatTakesItsName) {
  const scratch_directory_t scratch;
  scratch.write("private", "kept");
  replaced_file_t replacement(scratch.file("board"), 900);
  // The directory holds one other file, so whatever is not called private is the one that waits
  // for the commit.
  const fs::path beside =
      std::ranges::find_if(fs::directory_iterator(scratch.file("")), fs::directory_iterator(),
                           [](const auto& entry) { return entry.path().filename() != "private"; })
          ->path();
  fs::remove(beside);
  fs::create_symlink("private", beside);
  // Must not reach the private file through the link that has taken the name. The commit then has
  // to fail, since the name no longer stands for the file that was written.
  replacement.write("new");
  EXPECT_THROW(replacement.commit(), failure_t);
  EXPECT_EQ(scratch.read("private") + scratch.read("board"), "kept(none)");
}

TEST(ReplacedFile, LeavesDevicesInPlaceAndNamesWhatCannotBeCreated) {
  replaced_file_t device("/dev/null", 900);
  // A device is written directly. Putting a file in its place would take it away from the whole
  // system.
  EXPECT_FALSE(device.isBesideTarget());
  device.commit();
  EXPECT_TRUE(fs::is_character_file("/dev/null"));
  try {
    const replaced_file_t lost("/no/such/directory/file", 900);
    FAIL();
  } catch (const failure_t& failure) {
    // The code counts from the base given above, 900.
    EXPECT_EQ(failure.code(), 904);
    EXPECT_EQ(failure.text(), "/no/such/directory/file: No such file or directory");
  }
}

TEST(ReplacedFile, LeavesAWriteProtectedTargetAlone) {
  const scratch_directory_t scratch;
  scratch.write("kept", "old");
  ::chmod(scratch.file("").c_str(), 0777);
  ::chmod(scratch.file("kept").c_str(), 0444);
  // The folder lets everyone create files, so the refusal can come only from the mode of the
  // target itself.
  const ordinary_user_t user;
  EXPECT_THROW(replaced_file_t(scratch.file("kept"), 900), failure_t);
  EXPECT_NO_THROW(replaced_file_t(scratch.file("new"), 900));
}

TEST(ReplacedFile, IsWrittenInPlaceWhereTheFolderTakesNoOther) {
  const scratch_directory_t scratch, other;
  scratch.write("board", "a longer text");
  ::chmod(scratch.file("board").c_str(), 0666);
  ::chmod(scratch.file("").c_str(), 0555);
  ::chmod(other.file("").c_str(), 0777);
  {
    // Its scope ends before the folder is opened again below, which is for the folder's owner to
    // do.
    const ordinary_user_t user;
    replaced_file_t replacement(scratch.file("board"), 900);
    replacement.write("new");
    // Even where no second file can be made in the folder, nothing changes before the commit.
    EXPECT_EQ(scratch.read("board"), "a longer text");
    replacement.commit(other.file("before"));
    EXPECT_THROW(replaced_file_t(scratch.file("new"), 900), failure_t);
  }
  // Shorter than what was there, so this also shows that no rest of the old text stays behind.
  EXPECT_EQ(scratch.read("board"), "new");
  EXPECT_EQ(other.read("before"), "a longer text");
  ::chmod(scratch.file("").c_str(), 0777);
}

TEST(FileRights, WhatLiesBesideABoardIsReplacedWhereItOrItsFolderAllowsIt) {
  constexpr uid_t COLLEAGUE = 54321, OWNER = 54322;
  // A file that others may write can be replaced in a folder without the sticky bit. One that they
  // may only read needs a folder open to them and the board's name: b.oif goes with b.rif, c.rif
  // does not. In a sticky folder open to all, the file must also belong to the board's owner.
  const struct {
    mode_t folder;
    uid_t owner;
    mode_t mode;
    const char* name;
    bool isReplaced;
  } cases[] = {
      {0777, COLLEAGUE, 0644, "b.oif", true},  {0777, COLLEAGUE, 0600, "b.oif", false},
      {0777, COLLEAGUE, 0444, "b.oif", false}, {0777, COLLEAGUE, 0644, "c.rif", false},
      {0777, COLLEAGUE, 0666, "c.rif", true},  {0755, COLLEAGUE, 0644, "b.oif", false},
      {0755, COLLEAGUE, 0666, "b.oif", true},  {01777, COLLEAGUE, 0666, "b.oif", false},
      {01777, OWNER, 0666, "b.oif", true},     {01777, OWNER, 0644, "b.oif", false},
      {01770, COLLEAGUE, 0666, "b.oif", true},
  };
  for (const auto& c : cases) {
    const scratch_directory_t scratch;
    const std::string file = scratch.file(c.name), board = scratch.file("b.rif");
    scratch.write("b.rif", "");
    scratch.write(c.name, "old");
    if (::chown(file.c_str(), c.owner, 65534) != 0) GTEST_SKIP() << "only root can";
    EXPECT_EQ(::chown(board.c_str(), OWNER, 65534), 0);
    // The folder belongs to neither of the two owners, so the sticky rows turn on who owns the
    // file.
    EXPECT_EQ(::chown(scratch.file("").c_str(), 0, ::getegid()), 0);
    ::chmod(file.c_str(), c.mode);
    ::chmod(scratch.file("").c_str(), c.folder);
    const ordinary_user_t user;
    EXPECT_EQ(mayReplace(file, board), c.isReplaced) << std::oct << c.folder << c.owner << c.mode << c.name;
    const descriptor_t added = openToAppend(file, board);
    // Opening for appending has to agree with mayReplace(). The write is tried only with a valid
    // descriptor, and turns old into older.
    EXPECT_EQ(added.get() >= 0 && writeWhole(added.get(), "er"), c.isReplaced);
    EXPECT_TRUE(!c.isReplaced || scratch.read(c.name) == "older");
    // Appending to a file that could not be written directly must not leave it with other rights.
    EXPECT_EQ(modeOf(file), c.mode);
  }
}

TEST(FileRights, WhatRunsUnaskedBelongsToTheUserRootOrTheOwnerOfHome) {
  constexpr uid_t STRANGER = 54321, OWNER = 54322;
  const scratch_directory_t scratch, home;
  scratch.write("machine", "");
  ::setenv("HOME", home.file("").c_str(), 1);
  if (::chown(home.file("").c_str(), OWNER, OWNER) != 0) GTEST_SKIP() << "only root can";
  ::chmod(scratch.file("").c_str(), 0777);
  const std::string file = scratch.file("machine"), link = scratch.file("link");
  ASSERT_EQ(::symlink("machine", link.c_str()), 0);
  // Files of root, of the user and of the owner of HOME are taken, even if their group may write.
  // One that everybody may write is refused even if it is root's.
  for (const auto& [owner, mode, isTaken] : {std::tuple{0u, 0664u, true},
                                             {65534u, 0664u, true},
                                             {OWNER, 0660u, true},
                                             {STRANGER, 0644u, false},
                                             {0u, 0666u, false}}) {
    EXPECT_EQ(::chown(file.c_str(), owner, STRANGER), 0);
    ::chmod(file.c_str(), mode);
    const ordinary_user_t user;
    EXPECT_EQ(isTrusted(file), isTaken) << owner;
    EXPECT_EQ(isTrusted(link), isTaken) << owner;
  }
  ::chmod(file.c_str(), 0644);
  // Changes the owner of the link, not of the file. A stranger could point such a link elsewhere,
  // so its owner counts too.
  EXPECT_EQ(::lchown(link.c_str(), STRANGER, STRANGER), 0);
  EXPECT_FALSE(isTrusted(link));
  // What stands for a missing HOME is no home.
  EXPECT_EQ(::chown(file.c_str(), OWNER, OWNER), 0);
  EXPECT_TRUE(isTrusted(file));
  ::setenv("HOME", ".", 1);
  // With HOME as a dot, the current directory now has the same owner as the file. It must not pass
  // for a home, or the file would be taken.
  EXPECT_EQ(::chown(scratch.file("").c_str(), OWNER, OWNER), 0);
  const fs::path before = fs::current_path();
  fs::current_path(scratch.file(""));
  EXPECT_FALSE(isTrusted("machine"));
  // Goes back before the scratch directory is removed.
  fs::current_path(before);
}

TEST(ReplacedFile, IsForThoseWhoMayUseTheFileThatItBelongsTo) {
  const scratch_directory_t scratch;
  scratch.write("board", "");
  // A new file takes its rights from the one it belongs to, but its owner may always write: 0444
  // gives 0644.
  for (const auto& [board, settings] : {std::pair{0600u, 0600u}, {0660u, 0660u}, {0444u, 0644u}}) {
    ::chmod(scratch.file("board").c_str(), board);
    replaced_file_t(scratch.file("settings"), 900, scratch.file("board")).commit();
    EXPECT_EQ(modeOf(scratch.file("settings")), settings);
    // The next pass needs a new file again, since one that exists keeps its own mode.
    portUnlink(scratch.file("settings"));
  }
  replaced_file_t(scratch.file("refuge"), 900, scratch.file("vanished")).commit();
  // Without a file to go by, only the owner gets access.
  EXPECT_EQ(modeOf(scratch.file("refuge")), 0600u);
  // What is there keeps its own.
  scratch.write("settings", "old");
  ::chmod(scratch.file("settings").c_str(), 0640);
  scratch.write("results", "new");
  EXPECT_EQ(portRename(scratch.file("results"), scratch.file("settings"), scratch.file("board")), 0);
  EXPECT_EQ(modeOf(scratch.file("settings")), 0640u);
  EXPECT_EQ(scratch.read("settings") + scratch.read("results"), "new(none)");
}

TEST(Files, WhatCannotBeMovedIntoItsPlaceIsCopied) {
  // With the sticky bit, only the owner of a file or of its folder may take it away. The results
  // are then copied and stay where they were; without it they are gone.
  for (const auto& [folder, left] : {std::pair{0777u, "(none)"}, {01777u, "new"}}) {
    const scratch_directory_t scratch;
    const std::string results = scratch.file("results"), board = scratch.file("board");
    scratch.write("results", "new");
    scratch.write("board", "old");
    ::chmod(scratch.file("").c_str(), folder);
    ::chmod(results.c_str(), 0444);
    ::chmod(board.c_str(), 0666);
    const ordinary_user_t user;
    EXPECT_EQ(portRename(results, board), 0);
    EXPECT_EQ(scratch.read("board"), "new");
    // Otherwise the files belong to whoever runs the test, and the sticky bit does not hold them.
    if (::getuid() == 0) {
      EXPECT_EQ(scratch.read("results"), left) << "only its owner may take it away";
    }
  }
}

TEST(Files, TheCurrentDirectoryIsNamedWithoutTheAutomounter) {
  const scratch_directory_t scratch;
  const std::string before = std::filesystem::current_path();
  // Resolved first, since the system reports the current directory without symbolic links.
  const std::string home = std::filesystem::canonical(scratch.file(".")).string() + "/mnt/home";
  fs::create_directories(home);
  fs::current_path(home);
  // The number is how much is cut from the end of the path to make the prefix. 5 leaves .../mnt,
  // and the rest is /home. 7 leaves .../m, which ends inside a name, and 0 leaves the whole path
  // with no rest; both give the full name.
  for (const auto& [prefixEnd, name] : {std::pair{5, "/home"}, {7, nullptr}, {0, nullptr}}) {
    ::setenv("vmr_AutoMntPnt", home.substr(0, home.size() - static_cast<size_t>(prefixEnd)).c_str(), 1);
    EXPECT_EQ(portGetcwd(), name ? name : home) << prefixEnd;
  }
  ::unsetenv("vmr_AutoMntPnt");
  fs::current_path(before);
}

TEST(Files, CopyKeepsTheModeAndAFailedOneKeepsTheTarget) {
  const scratch_directory_t scratch;
  scratch.write("from", std::string(100000, 'x'));
  scratch.write("to", "old");
  fs::permissions(scratch.file("from"), fs::perms{0600});
  // Each way to fail has its own number: no source, no place for the target, and a source that
  // cannot be read.
  EXPECT_EQ(portCopyFile(scratch.file("none"), scratch.file("to")), -1);
  EXPECT_EQ(portCopyFile(scratch.file("from"), "/no/such/directory/file"), -2);
  EXPECT_EQ(portCopyFile(scratch.file(""), scratch.file("to")), -4);  // a directory opens but cannot be read
  EXPECT_EQ(scratch.read("to"), "old");
  EXPECT_EQ(portCopyFile(scratch.file("from"), scratch.file("to")), 0);
  EXPECT_EQ(scratch.read("to"), scratch.read("from"));
  EXPECT_EQ(modeOf(scratch.file("to")), 0600u);
  // A file copied onto itself must not be emptied before it is read.
  EXPECT_EQ(portCopyFile(scratch.file("to"), scratch.file("to")), 0);
  EXPECT_EQ(scratch.read("to"), scratch.read("from"));
}

TEST(Files, TemporaryNamesCountUpAndSkipWhatIsTaken) {
  const scratch_directory_t scratch;
  ::setenv("TMPDIR", scratch.file("").c_str(), 1);
  const std::string first = makeTempName();
  std::string next = first;
  // Makes the name that would come next and takes it, so makeTempName() has to go on to the one
  // after.
  ++next[next.size() - 8];  // the first of three letters, before the five digits
  std::ofstream(next) << "taken";
  ++next[next.size() - 8];
  EXPECT_EQ(makeTempName(), next);
  char digits[8];
  // The last five digits of the process number, filled up with zeros: 123456 gives 23456 and 42
  // gives 00042.
  std::snprintf(digits, sizeof digits, "%05d", static_cast<int>(getpid() % 100000));
  EXPECT_EQ(first.substr(first.size() - 5), digits);
  ::unsetenv("TMPDIR");
}

TEST(Environment, FindsTheExactNameBeforeOthersThatDifferInCase) {
  ::setenv("KAVIT_TEST_DIR", "C:\\upper", 1);
  // No variable has exactly this name yet, so the one in capitals is found, with its backslash
  // turned into a slash.
  EXPECT_EQ(environmentPath("kavit_test_dir"), "C:/upper");
  EXPECT_TRUE(setEnvironmentDefault("kavit_test_dir", "default"));
  // The variable in capitals counts as set, so the default has not replaced it.
  EXPECT_EQ(environmentPath("kavit_test_dir"), "C:/upper");
  ::setenv("kavit_test_dir", "lower", 1);
  EXPECT_EQ(environmentPath("kavit_test_dir"), "lower");
  // The start of a name is not enough for a match.
  EXPECT_EQ(environmentVariable("kavit_test"), std::nullopt);
}

}  // namespace
}  // namespace kavit
