#include "design/job/lock_file.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <utility>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"

namespace kavit {

namespace {

std::string lockPathOf(const std::string& designPath) {
  return withoutExtension(designPath) + ".rlk";
}

}  // namespace

lock_file_t::lock_file_t(lock_file_t&& other) noexcept : path_(std::exchange(other.path_, {})) {}

lock_file_t& lock_file_t::operator=(lock_file_t&& other) noexcept {
  release();
  path_ = std::exchange(other.path_, {});
  return *this;
}

lock_file_t::~lock_file_t() {
  release();
}

lock_result_t lock_file_t::take(const std::string& designPath) {
  release();
  const std::string path = lockPathOf(designPath);
  const int file = portOpen(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC);
  if (file < 0) return errno == EEXIST ? lock_result_t::foreign : lock_result_t::failed;
  ::close(file);
  path_ = path;
  return lock_result_t::taken;
}

void lock_file_t::release() {
  if (!path_.empty()) portUnlink(std::exchange(path_, {}));
}

bool lock_file_t::isFor(const std::string& designPath) const {
  std::error_code error;
  return !path_.empty() && std::filesystem::equivalent(path_, lockPathOf(designPath), error);
}

bool isLocked(const std::string& designPath) {
  return fileExists(lockPathOf(designPath));
}

}  // namespace kavit
