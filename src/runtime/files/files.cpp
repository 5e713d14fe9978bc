#include "runtime/files/files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <system_error>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/files/descriptor.h"
#include "runtime/files/file_names.h"
#include "runtime/files/replaced_file.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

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

// The results are those of portCopyFile.
int copyFile(const std::string& from, const std::string& to, const std::string& model, bool withMode) {
  const descriptor_t source(portOpen(from, O_RDONLY | O_CLOEXEC));
  struct stat status;
  if (source.get() < 0 || ::fstat(source.get(), &status) != 0) return -1;
  try {
    replaced_file_t replacement(to, 0, model);
    descriptor_t target(portOpen(replacement.path(), O_WRONLY | O_CLOEXEC));
    if (target.get() < 0) return -2;
    if (const int failed = copyContents(source.get(), target.get())) return failed;
    if (withMode && replacement.path() != to) ::fchmod(target.get(), status.st_mode & 07777);
    if (target.close() != 0) return -3;
    replacement.commit();
    return 0;
  } catch (const failure_t& failure) {
    return failure.code() == ERROR_CREATING_FILE ? -2 : -3;
  }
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

int portRename(const std::string& from, const std::string& to, const std::string& model) {
  struct stat source, folder, target;
  const bool isOnDevice = portStat(from, source) == 0 &&
                          portStat(directoryName(withoutLinks(to)), folder) == 0 &&
                          source.st_dev == folder.st_dev;
  if (!isOnDevice || (portStat(to, target) == 0 && !S_ISREG(target.st_mode)))
    return copyFile(from, to, model, false) == 0 ? portUnlink(from) : -1;
  try {
    replaced_file_t(replaced_file_t::ready_file_t{from}, to, model).commit();
    return 0;
  } catch (const failure_t&) {
    return -1;
  }
}

int portCopyFile(const std::string& from, const std::string& to) {
  return copyFile(from, to, {}, true);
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

std::string withoutLinks(const std::string& path) {
  namespace fs = std::filesystem;
  constexpr int MOST_LINKS = 40;  // as the system has it
  fs::path place = path;
  std::error_code error;
  for (int links = 0; links < MOST_LINKS && fs::is_symlink(place, error); ++links)
    place = place.parent_path() / fs::read_symlink(place, error);
  const fs::path resolved = fs::weakly_canonical(fs::absolute(place, error), error);
  return error ? path : resolved.string();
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

}  // namespace kavit
