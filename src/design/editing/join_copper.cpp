/*
 * Merges groups of one net whose copper touches. Each item is matched against the copper of other
 * groups by a test that depends on its kind, and each hit goes to joinGroupsBy with an empty path,
 * so the two become one group. The layer parts are synced after that, as they depend on what is
 * attached by then.
 */
#include "design/editing/join_copper.h"

#include <optional>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"

namespace kavit {

namespace {

template <class Condition>
item_t* touchedItem(design_t& design, item_t& item, const box_t& box, Condition counts) {
  item_t* found = nullptr;
  design.tree.visit(box, item.layers, [&](item_part_t& part) {
    item_t& other = *part.item;
    // Only another group counts, so a pair that has been joined is not found again and the loop in
    // joinGroupsThatTouch comes to an end. The box is a coarse choice; itemsConnected decides.
    if (other.group != item.group && other.net() == item.net() && counts(other) &&
        itemsConnected(design, item, other))
      found = &other;
    return found != nullptr;
  });
  return found;
}

struct meeting_t {
  item_t* other;
  point_t at;  // not of two areas
};

// There is no point item where two tracks meet in a corner: tracks look for each other, and areas for tracks
// and areas.
std::optional<meeting_t> findTouched(design_t& design, item_t& item) {
  if (isPointItem(item.kind)) {
    if (item_t* other = copperUnder(design, item)) return {{other, referencePoint(item)}};
  } else if (isTrack(item.kind)) {
    const line_t line = itemEndPoints(item);
    for (const point_t at : {line.start, line.end}) {
      const auto endsHere = [&](const item_t& other) {
        return isTrack(other.kind) && (asTrack(other).edge.start == at || asTrack(other).edge.end == at);
      };
      if (item_t* other = touchedItem(design, item, {at, at}, endsHere)) return {{other, at}};
    }
  } else if (isCopperArea(item.kind)) {
    const auto isTrackOrArea = [](const item_t& other) {
      return isTrack(other.kind) || isCopperArea(other.kind);
    };
    if (item_t* other = touchedItem(design, item, item.box, isTrackOrArea)) {
      if (isCopperArea(other->kind)) return {{other, {}}};
      const line_t line = itemEndPoints(*other);
      return {{other, pointInCopper(line.start, item) ? line.start : line.end}};
    }
  }
  return {};
}

void joinGroupsThatTouch(design_t& design, net_t& net) {
  const deferred_delete_t deferred(design);
  // One item may touch several groups, so it is asked again after each join. A join can delete
  // items, even this one; the deferred deletion keeps its pointer readable for the isDeleted test.
  for (item_t* item : itemsOf(net))
    while (!isDeleted(*item)) {
      const std::optional<meeting_t> meeting = findTouched(design, *item);
      if (!meeting) break;
      tellNetChanging(design, net);
      std::vector<item_t*> path;
      joinGroupsBy(design, *item, *meeting->other, meeting->at, meeting->at, path);
    }
}

}  // namespace

item_t* copperUnder(design_t& design, item_t& item) {
  const point_t at = referencePoint(item);
  return touchedItem(design, item, {at, at}, [](const item_t&) { return true; });
}

void joinTouchingCopper(design_t& design, net_t& net) {
  if (net.isUnassigned() || !net.groupsBuilt) return;
  // The search is skipped when no connection is open, but the layer parts are synced either way.
  if (!net.connections.empty()) joinGroupsThatTouch(design, net);
  syncNetLayerParts(design, net);
}

}  // namespace kavit
