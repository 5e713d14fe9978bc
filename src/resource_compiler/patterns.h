// What repeats itself in sources stands once, as ( pattern ( NAME PARAMETER... ) BODY... ). Wherever a form
// begins with NAME, the body takes its place, with the arguments for $PARAMETER.
#pragma once

#include <map>
#include <string>

#include "resource_compiler/source.h"

namespace kavit::resources {

class patterns_t {
 public:
  // Takes the patterns out of a file's nodes.
  void collect(nodes_t& nodes);
  nodes_t expand(std::span<const node_t> nodes) const;

 private:
  void expandInto(nodes_t& result, std::span<const node_t> nodes, int depth) const;

  std::map<std::string, node_t, std::less<>> patterns_;
};

}  // namespace kavit::resources
