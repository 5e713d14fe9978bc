/*
 * Creates, recognises and removes the lock file of a design. Ownership rests on the open
 * descriptor and not on the path: a lock is removed only while its path still leads to the file
 * that was opened here.
 */
#include "design/job/lock_file.h"

#include <cerrno>
#include <fcntl.h>
#include <utility>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"

namespace kavit {

lock_file_t& lock_file_t::operator=(lock_file_t&& other) noexcept {
  release();
  path_ = std::exchange(other.path_, {});
  file_ = std::move(other.file_);
  return *this;
}

lock_file_t::~lock_file_t() {
  release();
}

lock_result_t lock_file_t::take(const std::string& designPath) {
  release();
  const std::string path = lockPathOf(designPath);
  // O_EXCL makes testing and creating one step, so that of two editors only one can succeed.
  descriptor_t file(portOpen(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC));
  if (file.get() < 0) return errno == EEXIST ? lock_result_t::foreign : lock_result_t::failed;
  file_ = std::move(file);
  path_ = path;
  return lock_result_t::taken;
}

void lock_file_t::release() {
  // Must come before the closing, since isAt needs the open descriptor to recognise the file.
  if (isAt(path_)) portUnlink(path_);
  path_.clear();
  file_.close();
}

bool lock_file_t::isFor(const std::string& designPath) const {
  return isAt(lockPathOf(designPath));
}

bool lock_file_t::isAt(const std::string& path) const {
  return file_.get() >= 0 && isFileAt(path, file_.get());
}

std::string lockPathOf(const std::string& designPath) {
  return withoutExtension(withoutLinks(designPath)) + ".rlk";
}

bool isLocked(const std::string& designPath) {
  return fileExists(lockPathOf(designPath));
}

}  // namespace kavit
