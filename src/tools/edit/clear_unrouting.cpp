#include "tools/edit/clear_unrouting.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/track_backoff.h"

namespace kavit {

// Whether its round end would be too close in the open.
bool narrow_ends_t::needsNarrowTrack(const track_item_t& wide, point_t at) const {
  track_item_t open = trialTrack(design_, *wide.net(), wide.edge, wide.width, wide.layers.low);
  if (itemEdge(wide).start == at)
    open.end = wide.end;
  else
    open.start = wide.start;
  return !itemIsClear(design_, open);
}

bool narrow_ends_t::watch(const item_t& narrow) {
  if (!isTrack(narrow.kind) || isDeleted(narrow)) return true;
  const edge_t edge = itemEdge(narrow);
  const coord_t width = asTrack(narrow).width;
  return !forEachContact(narrow, [&](item_t& contact, contact_side_t side) {
    const point_t at = side == AT_START ? edge.start : edge.end;
    for (item_t* other :
         contact.kind == item_kind_t::junction ? listContacts(contact) : std::vector{&contact}) {
      if (!isTrack(other->kind) || asTrack(*other).width <= width || !itemIsClear(design_, *other)) continue;
      if (!isFixedOrHeld(*other))
        necks_.push_back({design_.store.handle(other), at, width});
      else if (needsNarrowTrack(asTrack(*other), at))
        return true;
    }
    return false;
  });
}

void narrow_ends_t::watchEnds(const net_t& net) {
  if (net.isUnassigned()) return;
  for (item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind) || isWireBond(design_, *item)) continue;
    const track_item_t& track = asTrack(*item);
    for (const contact_side_t side : {AT_START, AT_END}) {
      const coord_t backoff = endBackoff(track, (side == AT_START ? track.start : track.end).first());
      if (backoff == 0 || 2 * backoff >= track.width || !itemIsClear(design_, *item)) continue;
      const edge_t edge = itemEdge(track);
      necks_.push_back(
          {design_.store.handle(item), side == AT_START ? edge.start : edge.end, track.width - 2 * backoff});
    }
  }
}

bool narrow_ends_t::fixedTracksAreClear(const std::vector<item_t*>& moved) const {
  return std::ranges::all_of(necks_, [&](const neck_t& neck) {
    const item_t* wide = design_.store.find(neck.wide);
    if (!wide || !isFixedOrHeld(*wide)) return true;
    const track_item_t& track = asTrack(*wide);
    track_item_t later = trialTrack(design_, *track.net(), track.edge, track.width, track.layers.low);
    later.start = track.start;
    later.end = track.end;
    for (item_t* pad : moved)
      if (isPadKind(pad->kind) && asPad(*pad).position == neck.at && pad->layers.meets(track.layers)) {
        contact_list_t& end = itemEdge(track).start == neck.at ? later.start : later.end;
        end.clear();
        end.push(pad);
      }
    return itemIsClear(design_, later);
  });
}

// A track that is too short to have a tip becomes narrow as a whole.
void narrow_ends_t::narrowTip(item_t& wide, const neck_t& neck) const {
  item_t* tip = &wide;
  const coord_t width = asTrack(wide).width;
  if (itemLength(wide) > 2.0 * width) {
    edge_t rest = asTrack(wide).edge;
    const bool isAtStart = rest.start == neck.at;
    lengthenEdge(rest, isAtStart, -width / 2.0);
    item_t* second = splitTrackInTwo(design_, wide, isAtStart ? rest.start : rest.end);
    const line_t ends = itemEndPoints(*second);
    if (ends.start == neck.at || ends.end == neck.at) tip = second;
  }
  setTrackWidth(design_, *tip, neck.width);
}

void narrow_ends_t::keepClear() const {
  for (const neck_t& neck : necks_) {
    item_t* wide = resolveReplacedItem(design_.store.find(neck.wide));
    if (!wide || !isTrack(wide->kind) || isFixedOrHeld(*wide)) continue;
    const edge_t& edge = asTrack(*wide).edge;
    if ((edge.start == neck.at || edge.end == neck.at) && !itemIsClear(design_, *wide))
      narrowTip(*wide, neck);
  }
}

void unrouteKeepingClear(design_t& design, std::vector<item_t*> items) {
  const deferred_delete_t deferred(design);
  narrow_ends_t ends(design);
  std::erase_if(items, [&ends](const item_t* item) { return !ends.watch(*item); });
  unrouteItems(design, items);
  ends.keepClear();
}

}  // namespace kavit
