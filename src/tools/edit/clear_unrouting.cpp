#include "tools/edit/clear_unrouting.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"

namespace kavit {

namespace {

// Where a wide track that is clear goes on in a narrow one.
struct neck_t {
  item_t* wide;
  point_t at;
  coord_t width;  // of the narrow one
};

std::vector<neck_t> necksOf(design_t& design, const track_item_t& narrow) {
  std::vector<neck_t> necks;
  const edge_t edge = itemEdge(narrow);
  forEachContact(narrow, [&](item_t& contact, contact_side_t side) {
    for (item_t* other :
         contact.kind == item_kind_t::junction ? listContacts(contact) : std::vector{&contact})
      if (isTrack(other->kind) && asTrack(*other).width > narrow.width && itemIsClear(design, *other))
        necks.push_back({other, side == AT_START ? edge.start : edge.end, narrow.width});
    return false;
  });
  return necks;
}

// Whether the round end of a fixed track would be too close once it ends in the open.
bool needsNarrowTrack(design_t& design, const neck_t& neck) {
  if (!isFixedOrHeld(*neck.wide)) return false;
  const track_item_t& wide = asTrack(*neck.wide);
  track_item_t open = trialTrack(design, *wide.net(), itemEdge(wide), wide.width, wide.layers.low);
  if (open.edge.start == neck.at)
    open.end = wide.end;
  else
    open.start = wide.start;
  return !itemIsClear(design, open);
}

// A track that is too short to have a tip becomes narrow as a whole.
void narrowTip(design_t& design, const neck_t& neck) {
  item_t* tip = neck.wide;
  const coord_t width = asTrack(*tip).width;
  if (itemLength(*tip) > 2.0 * width) {
    edge_t rest = asTrack(*tip).edge;
    const bool isAtStart = rest.start == neck.at;
    lengthenEdge(rest, isAtStart, -width / 2.0);
    item_t* second = splitTrackInTwo(design, *tip, isAtStart ? rest.start : rest.end);
    const line_t ends = itemEndPoints(*second);
    if (ends.start == neck.at || ends.end == neck.at) tip = second;
  }
  setTrackWidth(design, *tip, neck.width);
}

}  // namespace

void unrouteKeepingClear(design_t& design, std::vector<item_t*> items) {
  const deferred_delete_t deferred(design);
  std::vector<neck_t> necks;
  std::erase_if(items, [&](const item_t* item) {
    if (!isTrack(item->kind) || isDeleted(*item)) return false;
    const std::vector<neck_t> found = necksOf(design, asTrack(*item));
    if (std::ranges::any_of(found, [&](const neck_t& neck) { return needsNarrowTrack(design, neck); }))
      return true;
    necks.insert(necks.end(), found.begin(), found.end());
    return false;
  });
  unrouteItems(design, items);
  for (const neck_t& neck : necks)
    if (!isDeleted(*neck.wide) && !isFixedOrHeld(*neck.wide) && !itemIsClear(design, *neck.wide))
      narrowTip(design, neck);
}

}  // namespace kavit
