/*
 * Opens, reads, copies, renames and appends to files, and finds temporary names. portOpen handles
 * named pipes apart, waiting in short steps so that a request to end is noticed. Copying, renaming
 * and appending go through replaced_file_t, which in turn uses portOpen, withoutLinks and
 * wholeFile from here; the failures it throws are caught and become result codes or an empty
 * descriptor. The temporary names share one running prefix, so calls in a row try different names.
 */
#include "runtime/files/files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <system_error>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/replaced_file.h"
#include "runtime/program/program_options.h"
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
  // The source is opened before the replacement is made, so a missing source leaves the target
  // alone.
  const descriptor_t source(portOpen(from, O_RDONLY | O_CLOEXEC));
  struct stat status;
  if (source.get() < 0 || ::fstat(source.get(), &status) != 0) return -1;
  try {
    // With an error base of 0 the code caught below can be compared with ERROR_CREATING_FILE
    // directly.
    replaced_file_t replacement(to, 0, model);
    descriptor_t target = replacement.open();
    // Leaving without commit() lets the destructor remove the half-written copy.
    if (const int failed = copyContents(source.get(), target.get())) return failed;
    // If the target is a device, a pipe or the program's own output, it is written to directly and
    // must keep its mode.
    if (withMode && replacement.isBesideTarget()) ::fchmod(target.get(), status.st_mode & 07777);
    // Some write errors only show on closing, so this comes before commit(), which still has a
    // descriptor of its own.
    if (target.close() != 0) return -3;
    replacement.commit();
    return 0;
  } catch (const failure_t& failure) {
    return failure.code() == ERROR_CREATING_FILE ? -2 : -3;
  }
}

// In an editor a request to stop concerns its operation, not the program.
bool isToEnd() {
  return programOptions().batch ? stopRequested() : endRequested();
}

// False once the program is to end.
bool waitFor(int descriptor, short events) {
  // A signal that arrives just before poll() does not interrupt it, so no single wait may be long.
  constexpr int MILLISECONDS = 100;
  pollfd awaited{.fd = descriptor, .events = events, .revents = 0};
  while (!isToEnd())
    if (::poll(&awaited, 1, MILLISECONDS) > 0) return true;
  // A poll() that merely times out leaves errno alone, so the reason is set here.
  errno = EINTR;
  return false;
}

int openPipe(const std::string& path, int flags) {
  descriptor_t pipe;
  while ((pipe = descriptor_t(::open(path.c_str(), flags | O_NONBLOCK))).get() < 0)
    if (errno != ENXIO || !waitFor(-1, 0)) return -1;
  // Opened with O_NONBLOCK, the reading end succeeds even when nobody writes yet; the wait for the
  // other side happens here instead.
  if ((flags & O_ACCMODE) == O_RDONLY && !waitFor(pipe.get(), POLLIN)) return -1;
  ::fcntl(pipe.get(), F_SETFL, flags & ~O_NONBLOCK);
  return pipe.release();
}

bool isPipe(const std::string& path) {
  struct stat status;
  return portStat(path, status) == 0 && S_ISFIFO(status.st_mode);
}

// Letters that go round like a counter whose first digit is the lowest: aaa, baa, ..., zaa, aba.
std::string nextPrefix() {
  // Kept between calls, so a name that was handed out but not yet used for a file is not offered
  // again at once.
  static std::string prefix = "aaa";
  const std::string result = prefix;
  // A z turns into a and carries to the next letter: zza is followed by aab, and zzz by aaa.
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
  return isPipe(path) ? openPipe(path, flags) : ::open(path.c_str(), flags, mode);
}

std::FILE* portFopen(const std::string& path, const char* mode) {
  if (!isPipe(path)) return std::fopen(path.c_str(), mode);
  // "r+" gives O_RDWR, "r" O_RDONLY, and "w" or "a" O_WRONLY.
  const int ways = std::strchr(mode, '+') ? O_RDWR : mode[0] == 'r' ? O_RDONLY : O_WRONLY;
  descriptor_t pipe(openPipe(path, ways | O_CLOEXEC));
  return pipe.get() < 0 ? nullptr : ::fdopen(pipe.release(), mode);
}

int portRename(const std::string& from, const std::string& to, const std::string& model) {
  struct stat source, folder, target;
  // rename() works only within one device, so the source is compared with the folder in which the
  // target really lies, after links are followed.
  const bool isOnDevice = ::lstat(from.c_str(), &source) == 0 && S_ISREG(source.st_mode) &&
                          portStat(directoryName(withoutLinks(to)), folder) == 0 &&
                          source.st_dev == folder.st_dev;
  try {
    // A target that is there but is no plain file, such as a pipe, gets the contents copied into
    // it below.
    if (isOnDevice && (portStat(to, target) != 0 || S_ISREG(target.st_mode))) {
      replaced_file_t(replaced_file_t::ready_file_t{from}, to, model).commit();
      return 0;
    }
  } catch (const failure_t&) {
    // A colleague's file may be there to be read alone.
  }
  if (copyFile(from, to, model, false) != 0) return -1;
  // The copy is complete by now, so a source that cannot be deleted does not make the call fail.
  portUnlink(from);
  return 0;
}

int portCopyFile(const std::string& from, const std::string& to) {
  return copyFile(from, to, {}, true);
}

bool fileExists(const std::string& path) {
  return !path.empty() && portAccess(path, F_OK) == 0;
}

descriptor_t openToAppend(const std::string& path, const std::string& model) {
  struct stat status;
  const bool exists = portStat(path, status) == 0;
  const int flags = O_WRONLY | O_APPEND | O_CLOEXEC;
  if (exists && !S_ISREG(status.st_mode)) return descriptor_t(portOpen(path, flags));
  const std::string file = withoutLinks(path, model);
  if (!mayReplace(file, model)) return descriptor_t();
  // There is no O_CREAT here, so a missing file fails too and is made below. As links are already
  // resolved, O_NOFOLLOW refuses one that has been put there since.
  if (descriptor_t open(portOpen(file, flags | O_NOFOLLOW)); open.get() >= 0) return open;
  // Where only the folder lets the user, a copy of the file takes its place.
  const std::optional<std::string> text = exists ? wholeFile(file) : "";
  if (!text) return descriptor_t();
  try {
    replaced_file_t own(file, 0, model);
    own.write(*text);
    own.commit();
  } catch (const failure_t&) {
    return descriptor_t();
  }
  // The replacement's descriptor does not append, so the file is opened anew by its name.
  return descriptor_t(portOpen(file, flags | O_NOFOLLOW));
}

std::optional<std::string> wholeFile(const std::string& path) {
  const descriptor_t file(portOpen(path, O_RDONLY | O_CLOEXEC));
  std::string content;
  if (file.get() < 0 || !readWhole(file.get(), content)) return std::nullopt;
  return content;
}

bool readWhole(int descriptor, std::string& content) {
  // Zeroed, so that if fstat fails the size is 0 and the file counts as neither device nor pipe.
  struct stat status {};
  ::fstat(descriptor, &status);
  // Others, like /dev/zero, are empty or never end.
  if (S_ISCHR(status.st_mode) && !::isatty(descriptor)) return true;
  size_t length = content.size();
  // The extra byte lets the end be seen without growing: for 100 bytes there is room for 101, the
  // first read brings 100 and the next one 0.
  content.resize(length + static_cast<size_t>(std::max<off_t>(status.st_size, 0)) + 1);
  while (!S_ISFIFO(status.st_mode) || waitFor(descriptor, POLLIN)) {
    const ssize_t count = ::read(descriptor, content.data() + length, content.size() - length);
    if (count < 0 && errno == EINTR) continue;
    length += static_cast<size_t>(std::max<ssize_t>(count, 0));
    if (length == content.size()) {
      // A file that reports size 0 but has text fills its single byte and goes on with 4098. There
      // must always be room left, or read() would return 0 as if at the end.
      content.resize(2 * length + 4096);
    } else if (count <= 0) {
      // Cuts off the unused room. After a read error the part that did arrive stays in the
      // content, but the result is false.
      content.resize(length);
      return count == 0;
    }
  }
  // Reached only when the program is to end while a pipe is awaited.
  return false;
}

bool writeWhole(int descriptor, std::string_view content) {
  while (!content.empty()) {
    const ssize_t count = ::write(descriptor, content.data(), content.size());
    if (count < 0 && errno == EINTR) continue;
    // Counting 0 as a failure keeps the loop from running forever without progress.
    if (count <= 0) return false;
    content.remove_prefix(static_cast<size_t>(count));
  }
  return true;
}

std::string withoutLinks(const std::string& path, const std::string& board) {
  namespace fs = std::filesystem;
  constexpr int MOST_LINKS = 40;  // as the system has it
  fs::path place = path;
  std::error_code error;
  for (int links = 0; links < MOST_LINKS && fs::is_symlink(place, error); ++links) {
    // A stranger's link is not followed but returned, so that callers that ask isStrangers about
    // the result still see it.
    if (isStrangers(place, board)) return place;
    // A relative link counts from its own folder: /a/b leading to ../c gives /a/../c, which is
    // tidied below. An absolute one replaces the whole path.
    place = place.parent_path() / fs::read_symlink(place, error);
  }
  // The weak form accepts a path whose last parts do not exist yet.
  const fs::path resolved = fs::weakly_canonical(fs::absolute(place, error), error);
  return error ? path : resolved.string();
}

bool isFileAt(const std::string& path, int descriptor) {
  struct stat open, found;
  // lstat does not follow links, so a link now standing at the name counts as another file, even
  // if it leads to the open one.
  return ::fstat(descriptor, &open) == 0 && ::lstat(path.c_str(), &found) == 0 &&
         open.st_dev == found.st_dev && open.st_ino == found.st_ino;
}

file_state_t fileState(const std::string& path) {
  struct stat status;
  if (portStat(path, status) != 0 || !S_ISREG(status.st_mode)) return {};
  return {status.st_dev, status.st_ino, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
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
  // Process 1234567 gives 34567, and a first name such as aaa34567.
  std::snprintf(digits.data(), digits.size(), "%05d", static_cast<int>(::getpid() % 100000));
  for (int i = 0; i < PREFIXES; ++i) {
    const std::string name = temporaryDirectory() + "/" + nextPrefix() + digits.data();
    struct stat status;
    // With lstat a link that leads nowhere still counts as taken.
    if (::lstat(name.c_str(), &status) != 0) return name;
  }
  fatalError(ERROR_CREATING_FILE, "No temporary file name is free in " + temporaryDirectory());
}

std::string createTempFile(const std::string& ending) {
  for (;;) {
    const std::string path = makeTempName() + ending;
    // makeTempName looked at the name without the ending, and somebody may have been quicker.
    // O_EXCL settles both: a name that is taken gives EEXIST, and the next one is tried.
    const descriptor_t file(portOpen(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (file.get() >= 0) return path;
    if (errno != EEXIST) fatalFileError(ERROR_CREATING_FILE, path);
  }
}

}  // namespace kavit
