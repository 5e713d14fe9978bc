// The things that callbacks work on. A callback names them by their types, in its leading reference
// parameters; the application says here where each is to be found.
#pragma once

#include <functional>
#include <type_traits>
#include <vector>

namespace kavit::uic {

// Tells types apart, also those that are only declared.
using need_t = const void*;
template <class T>
inline constexpr char NEED_MARK = 0;
template <class T>
constexpr need_t needOf() {
  return &NEED_MARK<std::remove_const_t<T>>;
}

class context_t {
 public:
  // A thing that comes and goes, such as the open design. It is asked for at every call; while it is null,
  // the callbacks that need it are not called and their results are zero or empty.
  template <class T>
  void provide(std::function<T*()> finder) {
    providers_.push_back({needOf<T>(), std::move(finder)});
  }
  // A thing that outlives the interpreter.
  template <class T>
  void provideAlways(T& thing) {
    provide<T>([&thing] { return &thing; });
  }

  bool provides(need_t need) const;
  // Asking for a type that nobody provides is a program failure.
  void* find(need_t need) const;

 private:
  struct provider_t {
    need_t need;
    std::function<void*()> finder;
  };
  std::vector<provider_t> providers_;
};

}  // namespace kavit::uic
