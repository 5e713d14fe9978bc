// Which neighbours are closer to an item than the rules allow. Router and tools ask it for every item they
// try; the full check (error_markers) is built on it.
#pragma once

#include <vector>

#include "design/design.h"
#include "design/items/separation.h"

namespace kavit {

// What one check takes into account besides the design's rules.
struct check_options_t {
  int factor = 1;        // multiplies the rules and the reach of the search
  bool sameNet = false;  // items of one net are checked against each other too
};

// Calls visit(item_t& other) for every item in conflict with the record, once each, in the order of the
// spatial tree, until it returns true; returns whether it did. The record may be an item on the board, one of
// its parts, or a trial item on the stack that was never added. No heap allocation.
template <class Visitor>
bool forEachConflict(design_t& design, item_part_t& part, Visitor&& visit,
                     const check_options_t& options = {});

// Stops at the first conflict.
bool itemIsClear(design_t& design, item_part_t& part);
bool itemsAreClear(design_t& design, const std::vector<item_t*>& items);
// Only conflicts with fixed, held or pre-routed items count.
bool itemClearOfFixed(design_t& design, item_part_t& part);
bool itemClearOfFixedUnassigned(design_t& design, item_part_t& part);

// Everything about every conflict, with required and actual distances layer by layer.
std::vector<separation_t> checkItem(design_t& design, item_part_t& part, const check_options_t& options = {});

// A straight or curved track that is only tried: its copper, width and net, nothing on the board.
track_item_t trialTrack(design_t& design, net_t& net, const edge_t& edge, coord_t width, int layer);

}  // namespace kavit
