// Saves the open design as a design file, or what changed as a delta file. Both are written beside their
// target and renamed over it.
#pragma once

#include <functional>
#include <string>

#include "design/file/description.h"
#include "runtime/token_file.h"

namespace kavit {

struct component_t;
struct design_t;
struct item_t;
struct net_t;

// Which nets are written with fixed routing; none when the function is empty.
using saved_as_fixed_t = std::function<bool(const net_t&)>;

void writeRifFile(design_t& design, const std::string& path, const saved_as_fixed_t& savedAsFixed = {});

// The short records of one net or component, as delta files and undo steps hold them.
void writeNetDelta(const design_t& design, const net_t& net, token_file_t& file,
                   const saved_as_fixed_t& savedAsFixed = {});
void writeComponentDelta(const component_t& component, token_file_t& file);

}  // namespace kavit
