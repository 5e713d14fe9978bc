// Writes down what the ratsnest is computed from and what comes out, for whoever looks for a mistake in it.
// Off unless the environment variable mincon_ascii_out names a file.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "design/ratsnest/nodes.h"

namespace kavit {

class ratsnest_dump_t {
 public:
  explicit ratsnest_dump_t(std::string path) : path_(std::move(path)) {}

  // Adds to the file; the first call begins it anew. `links` are those found so far.
  void write(const design_t& design, const ratsnest_t& ratsnest, const std::vector<ratsnest_link_t>& links,
             std::string_view title);

 private:
  std::string path_;  // empty: off
  bool isBegun_ = false;
};

// The one that the environment asks for, as it was when the first net was computed.
ratsnest_dump_t& ratsnestDump();

}  // namespace kavit
