// Tells other editors that a design is open: an empty file beside it, with the extension .rlk.
#pragma once

#include <string>

#include "runtime/files/descriptor.h"

namespace kavit {

enum class lock_result_t { taken, foreign, failed };

// Owns the lock of one design, or none. What somebody else has locked is never touched, even where that lock
// has taken the place of ours.
class lock_file_t {
 public:
  lock_file_t() = default;
  lock_file_t(lock_file_t&& other) noexcept = default;
  lock_file_t& operator=(lock_file_t&& other) noexcept;  // the old lock goes
  ~lock_file_t();

  // Failing leaves the system's reason in errno.
  lock_result_t take(const std::string& designPath);
  void release();
  // False, too, when somebody has removed it.
  bool isFor(const std::string& designPath) const;

 private:
  bool isAt(const std::string& path) const;

  std::string path_;
  descriptor_t file_;  // while it is open no other file can be mistaken for it
};

// Whoever reaches a design through a link finds the same lock.
std::string lockPathOf(const std::string& designPath);
bool isLocked(const std::string& designPath);

}  // namespace kavit
