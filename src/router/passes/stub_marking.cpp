#include "router/passes/stub_marking.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <utility>
#include <vector>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/records/component_pads.h"
#include "geometry/edge.h"
#include "router/router.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

// How much of a track a pad covers at most.
coord_t extentAlong(const item_t& track, const box_t& pad) {
  const coord_t width = pad.ur.x - pad.ll.x, height = pad.ur.y - pad.ll.y;
  if (track.kind == item_kind_t::x_track) return width;
  return track.kind == item_kind_t::y_track ? height : std::max(width, height);
}

// What leads away from a group's root to a pin. Loose ends do not.
std::unordered_set<const item_t*> waysToPins(const group_t& group) {
  std::unordered_set<const item_t*> ways;
  for (const item_t* item : std::views::reverse(itemsOf(group))) {
    const bool isOnWay = isTrack(item->kind) || item->kind == item_kind_t::junction;
    if (!isOnWay || std::ranges::any_of(item->end, [&](item_t* next) { return ways.contains(next); }))
      ways.insert(item);
  }
  return ways;
}

// Pins of the same place in the order may share one stub.
bool mayShareStub(const item_t& end, const item_t& pad) {
  return end.kind != item_kind_t::pad || naturalCompare(pinOrderOf(end), pinOrderOf(pad)) == 0;
}

}  // namespace

stub_marks_t::stub_marks_t(router_t& router, stub_limit_t limit)
    : router_(router), limit_(limit), deferred_(router.design) {
  const item_t* connection = router.pass.pinOrderMarker;
  if (!connection) return;
  const std::array ends{connection->start.first(), connection->end.first()};
  const auto isJoined = [&](const group_t* group) {
    return std::ranges::any_of(ends, [&](const item_t* end) { return end && end->group == group; });
  };
  // The rest of the chain may not be crossed either.
  for (const group_t* group = connection->net()->groups; group; group = group->next)
    if (limit_ != stub_limit_t::nearest || !isJoined(group)) closeGroup(*group);
  if (limit_ == stub_limit_t::nearest) return;
  for (item_t* end : ends)
    if (end) openAround(*end);
  if (!letsPass()) return;
  for (item_t* end : ends) {
    if (!end) continue;
    letPassAround(*end);
    if (limit_ == stub_limit_t::otherSides) closeUsedSides(*end);
  }
  if (!pads_.empty()) closedSides_.emplace(router.design, *connection->net());
}

stub_marks_t::~stub_marks_t() {
  for (item_t* item : closed_) setClosedToRoute(*item, false);
  for (const auto& [pad, sides] : pads_) setSides(*pad, sides);
  if (!letsPass()) return;
  for (item_t* item : itemsOf(*router_.search.current.net))
    if (isTrack(item->kind)) item->sides = ALL_SIDES;
}

bool stub_marks_t::letsPass() const {
  return limit_ == stub_limit_t::passable || limit_ == stub_limit_t::otherSides;
}

// Where joining the chain between two pins went wrong, ways begin and end at the pins.
bool stub_marks_t::isLimited() const {
  return limit_ != stub_limit_t::stretched || router_.search.current.net->maxStub >= 0;
}
coord_t stub_marks_t::longestStub() const {
  return std::max(router_.search.current.net->maxStub, 0);
}

void stub_marks_t::close(item_t& item) {
  setClosedToRoute(item, true);
  closed_.insert(&item);
}

void stub_marks_t::closeGroup(const group_t& group) {
  for (item_t* item : itemsOf(group))
    if (item->kind != item_kind_t::connection && !isClosedToRoute(*item)) close(*item);
}

void stub_marks_t::openAround(item_t& end) {
  rerootAtItem(router_.design, end);
  const std::unordered_set<const item_t*> ways = waysToPins(*end.group);
  const auto isBranch = [&](const item_t& item) {
    return std::ranges::count_if(item.end, [&](const item_t* next) { return ways.contains(next); }) > 1;
  };
  struct step_t {
    item_t* item;
    double length;  // of the routing from the end up to here
  };
  std::vector<step_t> open{{&end, 0}};
  while (!open.empty()) {
    auto [item, length] = open.back();
    open.pop_back();
    if (!closed_.contains(item) || !openItem(*item, end, length)) continue;
    // Beyond a branch lie pins that come earlier: whatever joins there would come before the end, too.
    const bool endsAtBranch = (!isLimited() || limit_ != stub_limit_t::stretched) && item != &end;
    if ((endsAtBranch && isBranch(*item)) || isCopperArea(item->kind)) continue;
    for (item_t* next : item->end) open.push_back({next, length});
  }
}

// Beside a way, and once more where it has turned a corner.
double stub_marks_t::roomBeside(const item_t& track) const {
  const net_t& net = *router_.search.current.net;
  const int layer = track.layers.low;
  const coord_t spacing = spacingBetween(router_.design, track.kind, &net, track.kind, &net, layer);
  return 2 * std::max(spacing, 0) + router_.search.current.fullWidth[static_cast<size_t>(layer)] +
         asTrack(track).width;
}

// How much of a track may be joined.
double stub_marks_t::openLength(const item_t& track, const item_t& end, double lengthBefore) const {
  if (isLimited()) {
    // A way may end at the round end of what is open.
    return longestStub() - lengthBefore +
           (limit_ == stub_limit_t::stretched ? roomBeside(track) : -asTrack(track).width / 2);
  }
  double open = itemLength(track);
  for (const item_t* next : track.end)  // a way that starts at the next pin would pass the end by
    if (next->kind == item_kind_t::pad && !mayShareStub(end, *next))
      open -= extentAlong(track, next->box) / 2 + asTrack(track).width;
  return open;
}

bool stub_marks_t::openItem(item_t& item, const item_t& end, double& length) {
  if (isTrack(item.kind)) {
    const double whole = itemLength(item), open = openLength(item, end, length);
    if (open < whole) {
      openPart(item, open);
      return false;
    }
    length += whole;
  } else if (item.kind == item_kind_t::pad) {
    if (!mayShareStub(end, item)) return false;
  } else if (!isPointItem(item.kind) && !isCopperArea(item.kind)) {
    return false;
  }
  closed_.erase(&item);
  setClosedToRoute(item, false);
  return true;
}

item_t* stub_marks_t::openPart(item_t& track, double open) {
  if (open < 1 || isWireBond(router_.design, track)) return nullptr;  // no route begins on a wire
  edge_t edge = itemEdge(track);
  lengthenEdge(edge, false, open - itemLength(track));
  item_t* junction = splitTrackAt(router_.design, track, edge.end);
  if (!isDeleted(track)) return nullptr;
  closed_.erase(&track);
  // The near piece is open like everything new.
  for (item_t* far : junction->end) close(*far);
  return junction;
}

// Tracks without a side to enter by are neither joined nor in the way.
void stub_marks_t::letPassAround(item_t& end) {
  rerootAtItem(router_.design, end);
  std::vector<std::pair<item_t*, double>> open{{&end, 0}};  // with the length of the routing up to there
  while (!open.empty()) {
    auto [item, length] = open.back();
    open.pop_back();
    if (isTrack(item->kind)) {
      const double whole = itemLength(*item);
      const double passable = longestStub() + roomBeside(*item) - length;
      if (passable < whole) {
        item_t* limit = closed_.contains(item) ? openPart(*item, passable) : nullptr;
        if (!limit) continue;
        close(*limit);
        limit->start.first()->sides = 0;
        continue;
      }
      const bool wasClosed = closed_.erase(item) > 0;
      if (wasClosed) setClosedToRoute(*item, false);
      // Out of a pad by another side: a way that began on the track would first run along it.
      if (wasClosed || limit_ == stub_limit_t::otherSides) item->sides = 0;
      length += whole;
    } else if (item != &end && item->kind != item_kind_t::junction) {
      continue;
    }
    for (item_t* next : item->end) open.emplace_back(next, length);
  }
}

// Those through which tracks leave a pad, unless there is no other.
void stub_marks_t::closeUsedSides(item_t& end) {
  if (end.kind != item_kind_t::pad || std::fmod(asPad(end).angle, 90.0f) != 0) return;
  int used = 0;
  std::vector<item_t*> open(end.end.begin(), end.end.end());
  while (!open.empty()) {
    const item_t* item = open.back();
    open.pop_back();
    if (isTrack(item->kind)) {
      const point_t to = itemCentreLine(*item).end;
      if (to.x <= end.box.ll.x) used |= LEFT;
      if (to.x >= end.box.ur.x) used |= RIGHT;
      if (to.y <= end.box.ll.y) used |= BOTTOM;
      if (to.y >= end.box.ur.y) used |= TOP;
      if (!pointInBox(to, end.box)) continue;
    } else if (item->kind != item_kind_t::junction) {
      continue;
    }
    open.insert(open.end(), item->end.begin(), item->end.end());
  }
  if (used == 0 || (end.sides & ~used) == 0) return;
  pads_.emplace_back(&end, int{end.sides});
  setSides(end, end.sides & ~used);
}

void stub_marks_t::setSides(item_t& pad, int sides) {
  pad.sides = static_cast<uint8_t>(sides);
  for (item_part_t* part : pad.parts) part->sides = pad.sides;
}

}  // namespace kavit
