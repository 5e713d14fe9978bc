// Saves the open design as a design file, or what changed as a delta file. Both are written beside their
// target and renamed over it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "design/file/description.h"
#include "runtime/files/token_file.h"

namespace kavit {

struct component_t;
struct design_t;
struct net_t;

// Which nets are written with fixed routing; none when the function is empty.
using saved_as_fixed_t = std::function<bool(const net_t&)>;

// What the program never changes is copied from the text of the design file as it was loaded. `mayReplace` is
// asked last of all, when only the file's place is still to be taken; false when it forbids that.
bool writeRifFile(const design_t& design, const std::string& path, const saved_as_fixed_t& savedAsFixed = {},
                  const std::function<bool()>& mayReplace = {});

// The layers of the design file, with the directions that they have now.
std::vector<rif_layer_rec_t> currentLayers(const design_t& design);

// Whether the file holds a whole design, and not only changes.
bool isDesignFile(const std::string& path);

// The placement of every modified component and the routing of every modified net. A whole design that has
// the file's name is kept as `<path>.old`.
void writeDeltaFile(const design_t& design, const std::string& path);
// The same for the components and nets that a delta names: what undo needs to take it back.
// With `keepOld` whatever has the file's name is kept.
void writeNetsDeltaFile(const design_t& design, const std::string& path, const rif_design_t& delta,
                        bool keepOld = false);

// The short records of one net or component, as delta files and undo steps hold them.
void writeNetDelta(const net_t& net, token_file_t& file);
void writeComponentDelta(const component_t& component, token_file_t& file);

}  // namespace kavit
