// A warning with a list of names below it: the first ten, in a status file as many as it takes, and how many
// more there are.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace kavit {

class listed_message_t {
 public:
  listed_message_t(int number, const char* defaultText) : number_(number), text_(defaultText) {}

  void add(std::string_view name);
  void show() const;  // unless the list is empty

 private:
  int number_;
  const char* text_;
  size_t count_ = 0;
  std::vector<std::string> names_;
};

}  // namespace kavit
