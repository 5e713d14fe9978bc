#include "runtime/files/files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <system_error>
#include <unistd.h>
#include <utility>

#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

class descriptor_t {
 public:
  explicit descriptor_t(int number) : number_(number) {}
  descriptor_t(const descriptor_t&) = delete;
  descriptor_t& operator=(const descriptor_t&) = delete;
  ~descriptor_t() {
    if (number_ >= 0) ::close(number_);
  }

  int get() const { return number_; }
  int close() { return ::close(std::exchange(number_, -1)); }

 private:
  int number_;
};

// 0, or the result of portCopyFile that tells what failed.
int copyContents(int from, int to) {
  std::array<char, 65536> block;
  while (true) {
    const ssize_t size = ::read(from, block.data(), block.size());
    if (size == 0) return 0;
    if (size < 0 && errno == EINTR) continue;
    if (size < 0) return -4;
    if (!writeWhole(to, {block.data(), static_cast<size_t>(size)})) return -3;
  }
}

mode_t modeOfNewFile() {
  const mode_t mask = ::umask(0);
  ::umask(mask);
  return 0666 & ~mask;
}

// Whether the program prints to this file. Its name may be /dev/stdout, which stands for the open file and
// not for one that takes its place.
bool isOwnOutput(const struct stat& file) {
  for (const int descriptor : {STDOUT_FILENO, STDERR_FILENO}) {
    struct stat output;
    if (::fstat(descriptor, &output) == 0 && output.st_dev == file.st_dev && output.st_ino == file.st_ino)
      return true;
  }
  return false;
}

// Letters that go round like a counter whose first digit is the lowest: aaa, baa, ..., zaa, aba.
std::string nextPrefix() {
  static std::string prefix = "aaa";
  const std::string result = prefix;
  for (char& letter : prefix) {
    if (letter != 'z') {
      ++letter;
      break;
    }
    letter = 'a';
  }
  return result;
}

}  // namespace

int portAccess(const std::string& path, int mode) {
  return ::access(path.empty() ? "." : path.c_str(), mode);
}

int portStat(const std::string& path, struct stat& status) {
  return ::stat(path.c_str(), &status);
}

int portChdir(const std::string& path) {
  return ::chdir(path.c_str());
}

int portMkdir(const std::string& path, mode_t mode) {
  return ::mkdir(path.c_str(), mode);
}

int portChmod(const std::string& path, mode_t mode) {
  return ::chmod(path.c_str(), mode);
}

int portCreat(const std::string& path, mode_t mode) {
  return portOpen(path, O_WRONLY | O_CREAT | O_TRUNC, mode);
}

int portUnlink(const std::string& path) {
  return ::unlink(path.c_str());
}

int portOpen(const std::string& path, int flags, mode_t mode) {
  return ::open(path.c_str(), flags, mode);
}

std::FILE* portFopen(const std::string& path, const char* mode) {
  return std::fopen(path.c_str(), mode);
}

int portRename(const std::string& from, const std::string& to) {
  if (::rename(from.c_str(), to.c_str()) == 0) return 0;
  if (errno != EXDEV || portCopyFile(from, to) != 0) return -1;
  return portUnlink(from);
}

int portCopyFile(const std::string& from, const std::string& to) {
  const descriptor_t source(portOpen(from, O_RDONLY | O_CLOEXEC));
  struct stat status;
  if (source.get() < 0 || ::fstat(source.get(), &status) != 0) return -1;
  try {
    replaced_file_t replacement(to, 0);
    descriptor_t target(portOpen(replacement.path(), O_WRONLY | O_CLOEXEC));
    if (target.get() < 0) return -2;
    if (const int failed = copyContents(source.get(), target.get())) return failed;
    if (replacement.path() != to) ::fchmod(target.get(), status.st_mode & 07777);
    if (target.close() != 0) return -3;
    replacement.commit();
    return 0;
  } catch (const failure_t& failure) {
    return failure.code() == ERROR_CREATING_FILE ? -2 : -3;
  }
}

bool fileExists(const std::string& path) {
  return !path.empty() && portAccess(path, F_OK) == 0;
}

std::optional<std::string> wholeFile(const std::string& path) {
  const descriptor_t file(portOpen(path, O_RDONLY | O_CLOEXEC));
  std::string content;
  if (file.get() < 0 || !readWhole(file.get(), content)) return std::nullopt;
  return content;
}

bool readWhole(int descriptor, std::string& content) {
  struct stat status {};
  ::fstat(descriptor, &status);
  // Others, like /dev/zero, are empty or never end.
  if (S_ISCHR(status.st_mode) && !::isatty(descriptor)) return true;
  size_t length = content.size();
  content.resize(length + static_cast<size_t>(std::max<off_t>(status.st_size, 0)) + 1);
  while (true) {
    const ssize_t count = ::read(descriptor, content.data() + length, content.size() - length);
    if (count < 0 && errno == EINTR) continue;
    length += static_cast<size_t>(std::max<ssize_t>(count, 0));
    if (length == content.size()) {
      content.resize(2 * length + 4096);
    } else if (count <= 0) {
      content.resize(length);
      return count == 0;
    }
  }
}

bool writeWhole(int descriptor, std::string_view content) {
  while (!content.empty()) {
    const ssize_t count = ::write(descriptor, content.data(), content.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    content.remove_prefix(static_cast<size_t>(count));
  }
  return true;
}

std::string portGetcwd() {
  std::error_code error;
  std::string directory = std::filesystem::current_path(error).string();
  const std::string automount =
      environmentVariable("vmr_AutoMntPnt") ? environmentPath("vmr_AutoMntPnt") : "/tmp_mnt";
  // Only a whole directory name is a prefix: /tmp_mntx is another place.
  if (directory.starts_with(automount) && directory.substr(automount.size()).starts_with('/'))
    directory.erase(0, automount.size());
  return directory;
}

std::string makeTempName() {
  constexpr int PREFIXES = 26 * 26 * 26;
  std::array<char, 8> digits;
  std::snprintf(digits.data(), digits.size(), "%05d", static_cast<int>(::getpid() % 100000));
  for (int i = 0; i < PREFIXES; ++i) {
    const std::string name = temporaryDirectory() + "/" + nextPrefix() + digits.data();
    struct stat status;
    if (::lstat(name.c_str(), &status) != 0) return name;
  }
  fatalError(ERROR_CREATING_FILE, "No temporary file name is free in " + temporaryDirectory());
}

replaced_file_t::replaced_file_t(const std::string& target, int errorBase)
    : target_(target), path_(target), errorBase_(errorBase) {
  struct stat status;
  const bool exists = portStat(target, status) == 0;
  if (exists && (!S_ISREG(status.st_mode) || isOwnOutput(status))) return;
  if (exists) target_ = std::filesystem::canonical(target).string();  // replace the file, not a link to it
  // A rename asks only the directory.
  if (exists && ::faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0)
    fatalFileError(errorBase + ERROR_CREATING_FILE, target);

  path_ = directoryName(target_) + "/.kavit-XXXXXX";
  const descriptor_t file(::mkostemp(path_.data(), O_CLOEXEC));
  if (file.get() < 0) fatalFileError(errorBase + ERROR_CREATING_FILE, target);
  pending_ = true;
  // Only root can keep a foreign owner; the mode is what counts for everybody else.
  if (exists && ::fchown(file.get(), status.st_uid, status.st_gid) != 0) errno = 0;
  ::fchmod(file.get(), exists ? status.st_mode & 07777 : modeOfNewFile());
}

replaced_file_t::~replaced_file_t() {
  if (pending_) portUnlink(path_);
}

void replaced_file_t::commit(const std::string& keepOldAs) {
  if (!pending_) return;
  // After a power cut the new name must not stand for data that never reached the disk.
  const descriptor_t written(::open(path_.c_str(), O_WRONLY | O_CLOEXEC));
  if (written.get() < 0 || (::fsync(written.get()) != 0 && errno != EINVAL))
    fatalFileError(errorBase_ + ERROR_WRITING_FILE, target_);
  if (!keepOldAs.empty() && fileExists(target_)) {
    // A second name keeps the target in place all the time; where the file system has none, a rename must do.
    portUnlink(keepOldAs);
    if (::link(target_.c_str(), keepOldAs.c_str()) != 0 && portRename(target_, keepOldAs) != 0)
      fatalFileError(errorBase_ + ERROR_WRITING_FILE, keepOldAs);
  }
  if (::rename(path_.c_str(), target_.c_str()) != 0) fatalFileError(errorBase_ + ERROR_WRITING_FILE, target_);
  pending_ = false;
}

}  // namespace kavit
