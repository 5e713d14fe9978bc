// The names that sources may use for ids: those of the framework's tables, and those that only sources know.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "resource_compiler/source.h"

namespace kavit::resources {

class names_t {
 public:
  // Of forms ( from FIRST NAME... ).
  explicit names_t(const nodes_t& further = {});

  std::optional<int> find(const node_t& node) const;
  // A name or a number; anything else is an error.
  int idOf(const node_t& node) const;

 private:
  std::map<std::string, int> further_;
};

}  // namespace kavit::resources
