// How close the centre of a via may come to what stands around it.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct search_t;
struct via_type_t;

// What a via does on a layer. Inner layers may hold copper only where something joins the via.
enum class via_use_t : uint8_t {
  passes,
  joined,     // by copper that is there already
  endsTrack,  // by a new track
};

// Adds the places where the centre of a via is too close to a record on some layer of the span: strictly
// inside the boxes. Around round copper the two boxes of a cross do without its corners, and many boxes
// follow the circle while vias are to fit closely.
void addKeepOuts(const search_t& search, const via_type_t& type, layer_span_t layers, via_use_t use,
                 const item_part_t& part, std::vector<box_t>& keepOuts);

// Whether another use asks for more room on a layer than a passing via.
bool needsMoreRoom(const search_t& search, const via_type_t& type, int layer, via_use_t use);

// How far the room that a passing via has to itself reaches beyond its centre at least, less the spacing that
// a track needs more than a via.
coord_t leastTrackReach(const search_t& search, const via_type_t& type, int layer);

}  // namespace kavit
