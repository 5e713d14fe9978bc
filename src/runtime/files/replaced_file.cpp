#include "runtime/files/replaced_file.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>

#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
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
    const int file = portOpen(path, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file >= 0 || errno != EEXIST) return file;
  }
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
  target_ = withoutLinks(name_, model);  // replace the file, not a link to it
  errno = EACCES;                        // for callers that tell the system's reason
  if (isStrangers(target_, model)) fatalError(errorBase_ + ERROR_CREATING_FILE, target_ + STRANGERS_FILE);
  struct stat status;
  exists_ = portStat(name_, status) == 0;
  if (exists_ && (!S_ISREG(status.st_mode) || isOwnOutput(status))) return;
  if (!mayReplace(target_, model)) fail(ERROR_CREATING_FILE);

  const bool belongs = !exists_ && !model.empty();
  create(ready, exists_ || belongs ? 0600 : 0666);
  if (file_.get() < 0) fail(ERROR_CREATING_FILE);
  pending_ = true;
  if (belongs && portStat(model, status) == 0)
    copyRights(model, status, (status.st_mode & 0666) | 0600, file_.get());
  if (exists_ && canTakePlace_)
    canTakePlace_ = copyRights(target_, status, status.st_mode & 07777, file_.get()) ||
                    ::faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0;
}

void replaced_file_t::create(const std::string& ready, mode_t mode) {
  if (isReady_) {
    file_ = descriptor_t(portOpen(path_ = ready, O_RDWR | O_NOFOLLOW | O_CLOEXEC));
    return;
  }
  file_ = descriptor_t(createIn(directoryName(target_), mode, path_));
  if (file_.get() >= 0 || !exists_ || (errno != EACCES && errno != EPERM && errno != EROFS)) return;
  canTakePlace_ = false;  // its folder takes no other file, but it can be written itself
  file_ = descriptor_t(createIn(temporaryDirectory(), 0600, path_));
}

replaced_file_t::~replaced_file_t() {
  if (pending_ && !isReady_) portUnlink(path_);
}

descriptor_t replaced_file_t::open(bool forReading) const {
  descriptor_t file(pending_ ? ::fcntl(file_.get(), F_DUPFD_CLOEXEC, 0)
                             : portOpen(name_, (forReading ? O_RDONLY : O_WRONLY | O_TRUNC) | O_CLOEXEC));
  if (file.get() < 0) fail(forReading ? ERROR_OPENING_FILE : ERROR_CREATING_FILE);
  if (pending_ && (::lseek(file.get(), 0, SEEK_SET) != 0 || (!forReading && ::ftruncate(file.get(), 0) != 0)))
    fail(ERROR_WRITING_FILE);
  return file;
}

void replaced_file_t::write(std::string_view text) const {
  descriptor_t file = open();
  if (!writeWhole(file.get(), text) || file.close() != 0) fail(ERROR_WRITING_FILE);
}

void replaced_file_t::commit(const std::string& keepOldAs) {
  if (!pending_) return;
  // After a power cut the new name must not stand for data that never reached the disk.
  if (::fsync(file_.get()) != 0 && errno != EINVAL) fail(ERROR_WRITING_FILE);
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
  if (!canTakePlace_ || !isFileAt(path_, file_.get())) return false;
  if (!keepOldAs.empty() && fileExists(target_)) {
    // A second name keeps the target in place all the time.
    portUnlink(keepOldAs);
    if (::link(target_.c_str(), keepOldAs.c_str()) != 0 && portCopyFile(target_, keepOldAs) != 0)
      return false;
  }
  return ::rename(path_.c_str(), target_.c_str()) == 0;
}

// The old text goes back if the new one does not get there as a whole.
void replaced_file_t::copyOntoTarget() {
  std::string text;
  const std::optional<std::string> old = wholeFile(target_);
  const descriptor_t file(portOpen(target_, O_WRONLY | O_NOFOLLOW | O_CLOEXEC));
  if (!readWhole(open(true).get(), text) || !old || file.get() < 0) fail(ERROR_WRITING_FILE);
  const auto put = [&](const std::string& content) {
    return ::lseek(file.get(), 0, SEEK_SET) == 0 && writeWhole(file.get(), content) &&
           ::ftruncate(file.get(), static_cast<off_t>(content.size())) == 0 &&
           (::fsync(file.get()) == 0 || errno == EINVAL);
  };
  // Without the room for it nothing is touched.
  const int noRoom =
      text.size() > old->size() ? ::posix_fallocate(file.get(), 0, static_cast<off_t>(text.size())) : 0;
  if (noRoom == 0 && put(text)) return;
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
