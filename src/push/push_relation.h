// How something stands to an item that is to move: in its way, beside it, or of no concern.
#pragma once

#include <optional>

#include "push/push_nodes.h"

namespace kavit {

enum class push_relation_kind_t : uint8_t {
  none,
  obstacle,
  beside,      // not in the way, but moving past it would bring the two too close
  sideBranch,  // runs past the item on one side and shields it from what lies beyond
  plane,       // of the net of a via, which must stay over its copper
  enclosed,    // a track beyond the closed sides of its own pad
};

struct push_relation_t {
  push_relation_kind_t kind = push_relation_kind_t::none;
  int sides = 0;          // frame sides on which it lies
  bool violates = false;  // closer than its spacing as things are
  bool pushable = false;
};

push_relation_t classifyNeighbour(const push_engine_t& push, const item_part_t& item,
                                  const item_part_t& neighbour);

// How far a neighbour has to stay from a moving item; negative when the two never meet.
coord_t pushSpacing(const design_t& design, const item_part_t& item, const item_part_t& neighbour);

// What is attached to a track along the push at its back and at its front.
item_t* findaft(const push_engine_t& push, const item_t& track);
item_t* findfore(const push_engine_t& push, const item_t& track);

// The back end of a track along the push can be drawn forward where nothing goes on behind it (0), or only
// tracks that are narrower: the widest of those. None: the end has to stay.
std::optional<coord_t> widthBehind(const push_engine_t& push, const item_t& track);

}  // namespace kavit
