// Gives a variable another value for as long as a scope lasts: an option that a command needs, a flag that
// says what is going on.
#pragma once

#include <type_traits>
#include <utility>

namespace kavit {

template <class T>
class scoped_value_t {
 public:
  scoped_value_t(T& variable, std::type_identity_t<T> value)
      : variable_(variable), previous_(std::exchange(variable, std::move(value))) {}
  scoped_value_t(const scoped_value_t&) = delete;
  scoped_value_t& operator=(const scoped_value_t&) = delete;
  ~scoped_value_t() { variable_ = std::move(previous_); }

 private:
  T& variable_;
  T previous_;
};

}  // namespace kavit
