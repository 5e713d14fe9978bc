// An open file of the system, closed with its owner.
#pragma once

#include <unistd.h>
#include <utility>

namespace kavit {

class descriptor_t {
 public:
  // -1 for none.
  explicit descriptor_t(int number = -1) : number_(number) {}
  descriptor_t(descriptor_t&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  descriptor_t& operator=(descriptor_t&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~descriptor_t() { close(); }

  int get() const { return number_; }
  int release() { return std::exchange(number_, -1); }  // somebody else closes it
  int close() { return number_ < 0 ? 0 : ::close(std::exchange(number_, -1)); }

 private:
  int number_;
};

}  // namespace kavit
