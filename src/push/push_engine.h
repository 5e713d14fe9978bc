// Moves routing aside to make room. One operation at a time; what does not work out leaves the board as it
// was.
#pragma once

#include <memory>
#include <vector>

#include "design/design.h"

namespace kavit {

class push_engine_t {
 public:
  explicit push_engine_t(design_t& design);
  push_engine_t(const push_engine_t&) = delete;
  push_engine_t& operator=(const push_engine_t&) = delete;
  ~push_engine_t();

  design_t& design() const { return design_; }
  struct operation_t;
  operation_t& operation() { return *operation_; }
  const operation_t& operation() const { return *operation_; }

 private:
  design_t& design_;
  std::unique_ptr<operation_t> operation_;
};

constexpr int UNLIMITED_PUSH = 1000000;

// --- make_room.cpp

// Everything that crowds the item moves away from it.
void pushItemAside(push_engine_t& push, item_part_t& item, int budget = UNLIMITED_PUSH);
// The same for all items of a new route; the list is the route as it stands afterwards. The two end records
// stay where they are, and nothing is pushed around the two excluded items.
void pushAroundRoute(push_engine_t& push, std::vector<item_t*>& route, item_part_t* endA, item_part_t* endB,
                     item_t* excludedA = nullptr, item_t* excludedB = nullptr);

// --- widen_track.cpp

// After a track got a new width: neighbours make room, or stretches go back to the old width.
void widenWithPush(push_engine_t& push, item_t& track, coord_t oldWidth);

// --- push_relation.cpp

bool itemPushable(const design_t& design, const item_t& item);

// --- pad_layer_part.cpp

// Gives a pad or via the copper that a track needs to end on it on an inner layer. False when it has none for
// that layer, or no room.
bool addPadLayerChecked(push_engine_t& push, item_t& item, int layer);

// --- push_room.cpp

bool pointItemHasRoom(push_engine_t& push, item_part_t& item);

// Can a track of the net leave a rectangle of free space through a side if what stands there is pushed aside?
// The search passes what it knows: the rectangle, how far it could grow through each side, the nodes of its
// region.
struct exit_test_t {
  item_part_t* item = nullptr;
  box_t rectangle;
  box_t grown[4];                  // left, bottom, right, top
  std::vector<box_t> regionBoxes;  // of the nodes of a search marker
  int layer = 0;
  net_t* net = nullptr;
  coord_t halfWidth = 0, fullWidth = 0;
  int depthLimit = 0;
  double stripWidths = 3;  // how many track widths beside the exit are looked at for fixed obstacles
};
// The sides of `sides` that remain possible.
int pushableExitSides(push_engine_t& push, const exit_test_t& test, int sides);

}  // namespace kavit
