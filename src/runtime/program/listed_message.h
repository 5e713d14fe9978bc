// A warning with a list of names below it, of which the first ten are shown, and how many more there are.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

class listed_message_t {
 public:
  listed_message_t(int number, const char* defaultText) : number_(number), text_(defaultText) {}

  void add(std::string_view name);
  void show() const;  // unless the list is empty

 private:
  int number_, count_ = 0;
  const char* text_;
  std::string list_;
};

}  // namespace kavit
