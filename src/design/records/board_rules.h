// What the board technology allows: vias, grids, lengths. Made from the design file when a design is loaded.
#pragma once

#include <array>
#include <limits>
#include <string>
#include <vector>

#include "design/items/layer_span.h"
#include "geometry/types.h"

namespace kavit {

struct design_t;

struct display_units_t {
  bool metric = false;
  float factor = 1000;  // display units per inch, or per millimetre when metric
  std::string name = "thou";
  int decimals = 1;
};

struct board_rules_t {
  bool throughVias = false;
  bool blindVias = false;    // blind and buried vias
  char viaSpanMode = 'U';    // U any two layers, A only the listed spans
  bool stackedVias = false;  // the yes/no letter behind the blind-via rules
  std::array<std::vector<layer_span_t>, 256>
      viaSpans;  // mode A: listed spans that contain the layer, shortest first

  coord_t systemGrid = 0, trackGrid = 0, viaGrid = 0;
  coord_t minimumWidth = 0;
  coord_t minBondLength = 0, maxBondLength = std::numeric_limits<coord_t>::max();  // of wires
  std::array<layer_t, 2> componentLayers{};  // of the first and of the second side
  int unconnectedPads = 0,
      unconnectedVias = 0;  // 1: no copper on inner layers where nothing connects; 2: per part
  coord_t fattenNecked = 0, fattenUnnecked = 0;
  // The size of the rectangles that areas, tracks at an angle and pads are cut into. At least 1.
  coord_t minimumTrackPitch = 1;
  display_units_t units;
};

// From the design's description; the layer table must be there already.
void readRouterSettings(design_t& design);
// The narrowest track with its spacing on both sides, at least the track grid. Needs the spacing tables.
coord_t minimumTrackPitch(const design_t& design);

}  // namespace kavit
