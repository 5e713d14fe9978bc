// Tells other editors that a design is open: an empty file beside it, with the extension .rlk.
#pragma once

#include <string>

namespace kavit {

enum class lock_result_t { taken, foreign, failed };

// Owns the lock of one design, or none. What somebody else has locked is never touched.
class lock_file_t {
 public:
  lock_file_t() = default;
  lock_file_t(lock_file_t&& other) noexcept;
  lock_file_t& operator=(lock_file_t&& other) noexcept;  // the old lock goes
  ~lock_file_t();

  lock_result_t take(const std::string& designPath);
  void release();
  bool isFor(const std::string& designPath) const;

 private:
  std::string path_;
};

bool isLocked(const std::string& designPath);

}  // namespace kavit
