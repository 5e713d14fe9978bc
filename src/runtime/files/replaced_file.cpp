#include "runtime/files/replaced_file.h"

#include <array>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/files/descriptor.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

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

// A new file with a name of its own in a directory; -1 with errno set when there can be none.
int createIn(const std::string& directory, mode_t mode, std::string& path) {
  for (int number = 0;; ++number) {
    path = directory + "/.kavit-" + std::to_string(::getpid()) + "-" + std::to_string(number);
    const int file = portOpen(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file >= 0 || errno != EEXIST) return file;
  }
}

// --- Rights ---

// In a folder with the sticky bit only the owners of file and folder may.
bool mayBeRenamedOver(const std::string& folder, const struct stat& file) {
  struct stat status;
  const uid_t user = ::geteuid();
  return portStat(folder, status) != 0 || (status.st_mode & S_ISVTX) == 0 || user == 0 ||
         user == file.st_uid || user == status.st_uid;
}

constexpr mode_t GROUP = 070, OTHERS = 07;

// People who have been named one by one.
constexpr const char* ACCESS_LIST = "system.posix_acl_access";

// False when the list cannot go along.
bool copyAccessList(const std::string& from, int to) {
  std::array<char, 4096> list;
  const ssize_t size = ::getxattr(from.c_str(), ACCESS_LIST, list.data(), list.size());
  if (size >= 0) return ::fsetxattr(to, ACCESS_LIST, list.data(), static_cast<size_t>(size), 0) == 0;
  if (errno == ERANGE) return false;
  ::fremovexattr(to, ACCESS_LIST);  // the folder may have given it one
  return true;
}

bool hasAccessList(const std::string& path) {
  return ::getxattr(path.c_str(), ACCESS_LIST, nullptr, 0) > 0;
}

// Gives a new file the rights of another. False when that leaves somebody out; nobody gains any.
bool copyRights(const std::string& from, const struct stat& status, mode_t mode, int to) {
  const bool keepsOwner = ::fchown(to, status.st_uid, status.st_gid) == 0;
  const bool keepsGroup = keepsOwner || ::fchown(to, static_cast<uid_t>(-1), status.st_gid) == 0;
  const bool keepsAll = keepsGroup && copyAccessList(from, to);
  if (!keepsAll) mode = (mode & ~GROUP) | (mode & OTHERS) << 3;  // another group is like anybody else
  ::fchmod(to, mode);
  // The old owner is one of the group from now on.
  const mode_t ownersAsGroup = (mode >> 3) & GROUP;
  return keepsOwner ? keepsAll : keepsAll && !hasAccessList(from) && (ownersAsGroup & ~mode) == 0;
}

}  // namespace

replaced_file_t::replaced_file_t(const std::string& target, int errorBase, const std::string& model)
    : name_(target), target_(target), path_(target), errorBase_(errorBase) {
  prepare({}, model);
}

replaced_file_t::replaced_file_t(ready_file_t ready, const std::string& target, const std::string& model)
    : name_(target), target_(target), path_(target), errorBase_(0), isReady_(true) {
  prepare(ready.path, model);
}

void replaced_file_t::prepare(const std::string& ready, const std::string& model) {
  struct stat status;
  exists_ = portStat(name_, status) == 0;
  if (exists_ && (!S_ISREG(status.st_mode) || isOwnOutput(status))) return;
  target_ = withoutLinks(name_);  // replace the file, not a link to it
  // A rename asks only the directory.
  if (exists_ && ::faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0) fail(ERROR_CREATING_FILE);

  const bool hasModel = !exists_ && !model.empty() && portStat(model, status) == 0;
  const descriptor_t file(create(ready, exists_ || hasModel ? 0600 : 0666));
  if (file.get() < 0) fail(ERROR_CREATING_FILE);
  pending_ = true;
  // A new file can be written by its owner, also where the model is protected.
  if (hasModel) copyRights(model, status, (status.st_mode & 0666) | 0600, file.get());
  if (exists_ && canTakePlace_)
    canTakePlace_ = copyRights(target_, status, status.st_mode & 07777, file.get()) &&
                    mayBeRenamedOver(directoryName(target_), status);
}

int replaced_file_t::create(const std::string& ready, mode_t mode) {
  if (isReady_) return portOpen(path_ = ready, O_WRONLY | O_CLOEXEC);
  const int file = createIn(directoryName(target_), mode, path_);
  if (file >= 0 || !exists_ || (errno != EACCES && errno != EPERM && errno != EROFS)) return file;
  canTakePlace_ = false;  // its folder takes no other file, but it can be written itself
  return createIn(temporaryDirectory(), 0600, path_);
}

replaced_file_t::~replaced_file_t() {
  if (pending_ && !isReady_) portUnlink(path_);
}

void replaced_file_t::commit(const std::string& keepOldAs) {
  if (!pending_) return;
  // After a power cut the new name must not stand for data that never reached the disk.
  const descriptor_t written(portOpen(path_, O_WRONLY | O_CLOEXEC));
  if (written.get() < 0 || (::fsync(written.get()) != 0 && errno != EINVAL)) fail(ERROR_WRITING_FILE);
  if (takePlace(keepOldAs)) {
    pending_ = false;
    return;
  }
  if (!exists_) fail(ERROR_WRITING_FILE);
  if (!keepOldAs.empty()) {
    portUnlink(keepOldAs);  // it may be a second name of the target
    if (portCopyFile(target_, keepOldAs) != 0) fatalFileError(errorBase_ + ERROR_WRITING_FILE, keepOldAs);
  }
  copyOntoTarget();
  if (isReady_) portUnlink(path_);
}

// False where the folder forbids it or the rights would not be the same.
bool replaced_file_t::takePlace(const std::string& keepOldAs) const {
  if (!canTakePlace_) return false;
  if (!keepOldAs.empty() && fileExists(target_)) {
    // A second name keeps the target in place all the time.
    portUnlink(keepOldAs);
    if (::link(target_.c_str(), keepOldAs.c_str()) != 0) return false;
  }
  return ::rename(path_.c_str(), target_.c_str()) == 0;
}

// The old text goes back if the new one does not get there as a whole.
void replaced_file_t::copyOntoTarget() {
  const std::optional<std::string> text = wholeFile(path_), old = wholeFile(target_);
  const descriptor_t file(portOpen(target_, O_WRONLY | O_CLOEXEC));
  if (!text || !old || file.get() < 0) fail(ERROR_WRITING_FILE);
  const auto put = [&](const std::string& content) {
    return ::lseek(file.get(), 0, SEEK_SET) == 0 && writeWhole(file.get(), content) &&
           ::ftruncate(file.get(), static_cast<off_t>(content.size())) == 0 &&
           (::fsync(file.get()) == 0 || errno == EINVAL);
  };
  // Without the room for it nothing is touched.
  const int noRoom =
      text->size() > old->size() ? ::posix_fallocate(file.get(), 0, static_cast<off_t>(text->size())) : 0;
  if (noRoom == 0 && put(*text)) return;
  const int reason = noRoom != 0 ? noRoom : errno;
  const bool isRestored = put(*old);
  errno = reason;
  if (isRestored) fail(ERROR_WRITING_FILE);
  pending_ = false;
  fatalFileError(errorBase_ + ERROR_WRITING_FILE, name_ + " is damaged, and its new text is in " + path_);
}

void replaced_file_t::fail(int operation) const {
  fatalFileError(errorBase_ + operation, name_);
}

}  // namespace kavit
