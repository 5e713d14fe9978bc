// What stands around a stretch of possible via centres, sorted by how vias deal with it.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct search_t;
struct search_marker_t;
struct via_extents_t;

struct via_surroundings_t {
  box_t centres;  // what the lists are complete for
  std::vector<item_part_t*> obstacles;
  std::vector<item_part_t*> crossable;     // routing that may stay in conflict, while errors are allowed
  std::vector<item_part_t*> own;           // copper of the net that a via may stand on
  std::vector<item_part_t*> noTrackAreas;  // on some layers only: vias pass, tracks do not end there
  std::vector<item_part_t*> planes;        // of the net
};

// Without a hole. Vias stand on such pads only when they may.
bool isSurfacePad(const item_t& pad);

// Collects what a via from the region's layer may meet on any layer of the board. Where too much stands
// around, the centres shrink to the part from which the search gets on best.
void collectViaSurroundings(search_t& search, search_marker_t& region, const via_extents_t& vias,
                            const box_t& centres, via_surroundings_t& around, bool mayShrink = true);

}  // namespace kavit
