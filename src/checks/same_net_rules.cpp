#include "checks/same_net_rules.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "checks/item_classes.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"

namespace kavit {

namespace {

// A track that lies on a pad or via of its net cannot be too close to what leaves there.
bool liesOnPad(design_t& design, const item_t& track) {
  return design.tree.visit(track.box, track.layers, [&](item_part_t& part) {
    return isPadKind(part.kind) && part.ownsShape && part.item->net() == track.net() &&
           part.layers.contains(track.layers.low) && boxContains(part.box, track.box);
  });
}

// From a up to the first item that both hang from, and down to b. Empty when they share none.
std::vector<item_t*> pathBetween(item_t& a, item_t& b, size_t longest) {
  const auto toRoot = [&](item_t* item) {
    std::vector<item_t*> chain;
    for (; item && chain.size() <= longest; item = item->start.first()) chain.push_back(item);
    return chain;
  };
  std::vector<item_t*> up = toRoot(&a), down = toRoot(&b);
  if (up.back() != down.back()) return {};
  while (up.size() > 1 && down.size() > 1 && up[up.size() - 2] == down[down.size() - 2]) {
    up.pop_back();
    down.pop_back();
  }
  down.pop_back();  // the common item stands at the end of `up`
  up.insert(up.end(), down.rbegin(), down.rend());
  return up;
}

int wholeDegrees(point_t from, point_t to) {
  return static_cast<int>(std::lround(vectorAngleDegrees(from, to)));
}

// Directions of travel seen so far, less than half a turn apart.
struct turn_window_t {
  int low, high;
  explicit turn_window_t(int direction) : low(direction - 90), high(direction + 90) {
    if (low <= -180) low += 360;
    if (high < low) high += 360;
  }
  bool admit(int direction) {
    if (direction < low) direction += 360;
    if (direction < low || direction > high) return false;
    low = std::max(low, direction - 90);
    high = std::min(high, direction + 90);
    return true;
  }
};

// Two tracks of a net may come close where the way between them never turns back by more than a quarter.
bool sameNetTracksNeedCheck(design_t& design, item_t& a, item_t& b) {
  if (a.group != b.group) return true;
  if (liesOnPad(design, a) || liesOnPad(design, b)) return false;
  const std::vector<item_t*> path = pathBetween(a, b, design.store.count());
  if (path.size() < 2) return true;
  const point_t leaves = contactPosition(a, *path[1]);
  turn_window_t window(wholeDegrees(otherEndPoint(a, leaves), leaves));
  for (size_t i = 1; i < path.size(); ++i) {
    if (!isTrack(path[i]->kind)) continue;
    const point_t enters = contactPosition(*path[i], *path[i - 1]);
    if (!window.admit(wholeDegrees(enters, otherEndPoint(*path[i], enters)))) return true;
  }
  return false;
}

bool junctionLiesOnItem(const item_t& junction, item_t& item) {
  if (&junction == &item) return true;
  if (junction.kind != item_kind_t::junction || !item.layers.contains(junction.layers.low)) return false;
  const point_t at = junction.box.ll;
  if (isArea(item.kind)) return pointInItemBox(at, item);
  if (!isPadKind(item.kind)) return false;
  return forEachShapePart(item, [&](item_part_t& shape) {
    if (!shape.layers.contains(junction.layers.low) || !pointInBox(at, shape.box)) return false;
    if (shape.selfContained) return true;
    const item_part_t* owner = shape.master ? nullptr : &shape;
    return std::ranges::any_of(item.parts, [&](const item_part_t* part) {
      return part->shapeOwner == owner && !part->ownsShape && pointInBox(at, part->box);
    });
  });
}

// Follows tracks from one side of a track while they stay on the item. What they lead to, or null when one
// leaves it.
item_t* endOnItem(item_t& track, contact_side_t side, const item_t& item, size_t longest) {
  item_t* at = side == AT_START ? track.start.first() : track.end.first();
  for (size_t steps = 0; at && isTrack(at->kind) && steps < longest; ++steps) {
    if (!boxesOverlap(at->box, item.box)) return nullptr;
    at = side == AT_START ? at->start.first() : at->end.first();
  }
  return at;
}

// A track may come close to a pad, via or area of its net where it joins it, and nowhere else.
bool sameNetTrackNeedsCheck(design_t& design, item_t& track, item_t& other) {
  if (!boxesOverlap(track.box, other.box)) return true;
  for (contact_side_t side : {AT_START, AT_END}) {
    item_t* end = followTrack(track, side);
    if (end && junctionLiesOnItem(*end, other) && endOnItem(track, side, other, design.store.count()) == end)
      return false;
  }
  return true;
}

}  // namespace

bool sameNetPairNeedsCheck(design_t& design, item_t& a, item_t& b) {
  switch (classifyErrorPair(design, a, b)) {
    case SAME_NET_TRACKS:
      return sameNetTracksNeedCheck(design, a, b);
    case SAME_NET_TRACK_VIA:
    case SAME_NET_TRACK_PAD:
    case SAME_NET_TRACK_COPPER:
      return isTrack(a.kind) ? sameNetTrackNeedsCheck(design, a, b) : sameNetTrackNeedsCheck(design, b, a);
    case SAME_NET_VIAS:
    case SAME_NET_VIA_PAD:
    case SAME_NET_VIA_COPPER:
    case SAME_NET_PAD_COPPER: {
      const layer_span_t common{std::max(a.layers.low, b.layers.low), std::min(a.layers.high, b.layers.high)};
      return contactSide(a, b) == NOT_ATTACHED || common.low != common.high;
    }
    default:
      return true;
  }
}

}  // namespace kavit
