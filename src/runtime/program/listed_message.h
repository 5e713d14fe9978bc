// A message with a list of names below it: the first ten, in a status file as many as it takes, and how many
// more there are.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/program/user_interface.h"

namespace kavit {

class listed_message_t {
 public:
  listed_message_t(int number, const char* defaultText) : number_(number), text_(defaultText) {}

  void add(std::string_view name);
  void show(message_kind_t kind = message_kind_t::note) const;  // unless the list is empty

 private:
  int number_;
  const char* text_;
  size_t count_ = 0;
  std::vector<std::string> names_;
};

}  // namespace kavit
