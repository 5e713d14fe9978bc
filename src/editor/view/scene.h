// Painting a part of the picture from the bottom up: the grid, the layers, what a tool holds, labels and
// connections. Every part of it is painted the same way, so the picture never depends on what was there
// before.
#pragma once

#include <string>
#include <vector>

#include "design/interaction/overlay.h"
#include "editor/view/colour_maps.h"
#include "editor/view/display_cache.h"
#include "editor/view/search_display.h"

namespace kavit::editor {

// The part of the world that the window shows.
struct lens_t {
  box_t view;
  coord_t pixel = 1;  // its size in the world

  coord_t shapeReach() const;  // how far rounding may take a shape beyond its box
  coord_t signReach() const;   // how far a letter or a marker reaches from its point
};

struct pin_label_t {
  point_t at;
  std::string text;
  friend bool operator==(const pin_label_t&, const pin_label_t&) = default;
};
// Order and branch of the pins of selected nets, as far as the options ask for them.
std::vector<pin_label_t> highlightLabels(const design_t& design);

struct scene_t {
  const design_t& design;
  const colour_maps_t& colours;
  display_cache_t& cache;
  const overlay_t& overlay;
  const std::vector<pin_label_t>& labels;
  const shown_search_t& search;
};

// Into the selected viewport, which is clipped to the area.
void redrawLayers(const scene_t& scene, const lens_t& lens, const box_t& area);

}  // namespace kavit::editor
