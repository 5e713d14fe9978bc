#include "runtime/files/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/system/environment.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

namespace fs = std::filesystem;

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
    const replaced_file_t dropped(scratch.file("board"), 900);
    std::ofstream(dropped.path()) << "half";
  }
  EXPECT_EQ(scratch.read("board"), "old");

  replaced_file_t replacement(scratch.file("link"), 900);
  std::ofstream(replacement.path()) << "new";
  EXPECT_EQ(scratch.read("board"), "old");
  replacement.commit(scratch.file("before"));
  EXPECT_EQ(scratch.read("board"), "new");
  EXPECT_EQ(scratch.read("before"), "old");
  EXPECT_EQ(modeOf(scratch.file("board")), 0640u);
  EXPECT_TRUE(fs::is_symlink(scratch.file("link")));
  EXPECT_EQ(scratch.fileCount(), 3);
}

TEST(ReplacedFile, LeavesDevicesInPlaceAndNamesWhatCannotBeCreated) {
  replaced_file_t device("/dev/null", 900);
  EXPECT_EQ(device.path(), "/dev/null");
  device.commit();
  EXPECT_TRUE(fs::is_character_file("/dev/null"));
  try {
    const replaced_file_t lost("/no/such/directory/file", 900);
    FAIL();
  } catch (const failure_t& failure) {
    EXPECT_EQ(failure.code(), 904);
    EXPECT_EQ(failure.text(), "/no/such/directory/file: No such file or directory");
  }
}

TEST(ReplacedFile, LeavesAWriteProtectedTargetAlone) {
  const scratch_directory_t scratch;
  scratch.write("kept", "old");
  ::chmod(scratch.file("").c_str(), 0777);
  ::chmod(scratch.file("kept").c_str(), 0444);
  constexpr uid_t NOBODY = 65534;
  const uid_t user = ::geteuid();
  ASSERT_EQ(::seteuid(user == 0 ? NOBODY : user), 0);  // root may write anything
  EXPECT_THROW(replaced_file_t(scratch.file("kept"), 900), failure_t);
  EXPECT_NO_THROW(replaced_file_t(scratch.file("new"), 900));
  ASSERT_EQ(::seteuid(user), 0);
}

TEST(Files, TheCurrentDirectoryIsNamedWithoutTheAutomounter) {
  const scratch_directory_t scratch;
  const std::string before = std::filesystem::current_path();
  const std::string home = std::filesystem::canonical(scratch.file(".")).string() + "/mnt/home";
  fs::create_directories(home);
  fs::current_path(home);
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
  EXPECT_EQ(portCopyFile(scratch.file("none"), scratch.file("to")), -1);
  EXPECT_EQ(portCopyFile(scratch.file("from"), "/no/such/directory/file"), -2);
  EXPECT_EQ(portCopyFile(scratch.file(""), scratch.file("to")), -4);  // a directory opens but cannot be read
  EXPECT_EQ(scratch.read("to"), "old");
  EXPECT_EQ(portCopyFile(scratch.file("from"), scratch.file("to")), 0);
  EXPECT_EQ(scratch.read("to"), scratch.read("from"));
  EXPECT_EQ(modeOf(scratch.file("to")), 0600u);
  EXPECT_EQ(portCopyFile(scratch.file("to"), scratch.file("to")), 0);
  EXPECT_EQ(scratch.read("to"), scratch.read("from"));
}

TEST(Files, TemporaryNamesCountUpAndSkipWhatIsTaken) {
  const scratch_directory_t scratch;
  ::setenv("TMPDIR", scratch.file("").c_str(), 1);
  const std::string first = makeTempName();
  std::string next = first;
  ++next[next.size() - 8];  // the first of three letters, before the five digits
  std::ofstream(next) << "taken";
  ++next[next.size() - 8];
  EXPECT_EQ(makeTempName(), next);
  char digits[8];
  std::snprintf(digits, sizeof digits, "%05d", static_cast<int>(getpid() % 100000));
  EXPECT_EQ(first.substr(first.size() - 5), digits);
  ::unsetenv("TMPDIR");
}

TEST(Environment, FindsTheExactNameBeforeOthersThatDifferInCase) {
  ::setenv("KAVIT_TEST_DIR", "C:\\upper", 1);
  EXPECT_EQ(environmentPath("kavit_test_dir"), "C:/upper");
  EXPECT_TRUE(setEnvironmentDefault("kavit_test_dir", "default"));
  EXPECT_EQ(environmentPath("kavit_test_dir"), "C:/upper");
  ::setenv("kavit_test_dir", "lower", 1);
  EXPECT_EQ(environmentPath("kavit_test_dir"), "lower");
  EXPECT_EQ(environmentVariable("kavit_test"), std::nullopt);
}

}  // namespace
}  // namespace kavit
