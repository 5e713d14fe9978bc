#include "router/passes/stub_marking.h"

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

// Pins of the same place in the order may share one stub.
const std::string& pinOrderOf(const item_t& pad) {
  static const std::string NONE;
  const pin_info_t* pin = pinInfoOf(pad);
  return pin ? pin->order : NONE;
}
bool mayShareStub(const item_t& end, const item_t& pad) {
  return end.kind != item_kind_t::pad || naturalCompare(pinOrderOf(end), pinOrderOf(pad)) == 0;
}

}  // namespace

stub_marks_t::stub_marks_t(router_t& router, stub_limit_t limit)
    : router_(router), limit_(limit), deferred_(router.design) {
  const item_t* connection = router.pass.pinOrderMarker;
  if (!connection) return;
  // The rest of the chain may not be crossed either.
  for (const group_t* group = connection->net()->groups; group; group = group->next) closeGroup(*group);
  for (item_t* end : {connection->start.first(), connection->end.first()})
    if (end) openAround(*end);
}

stub_marks_t::~stub_marks_t() {
  for (item_t* item : closed_) setClosedToRoute(*item, false);
}

bool stub_marks_t::isLimited() const {
  return router_.search.current.net->maxStub != -1;
}

void stub_marks_t::closeGroup(const group_t& group) {
  for (item_t* item : itemsOf(group)) {
    if (item->kind == item_kind_t::connection || isClosedToRoute(*item)) continue;
    setClosedToRoute(*item, true);
    closed_.insert(item);
  }
}

void stub_marks_t::openAround(item_t& end) {
  rerootAtItem(router_.design, end);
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
    const bool isBranch =
        (!isLimited() || limit_ == stub_limit_t::exact) && item != &end && item->end.size() > 1;
    if (isBranch || isCopperArea(item->kind)) continue;
    for (item_t* next : item->end) open.push_back({next, length});
  }
}

// How much of a track may be joined.
double stub_marks_t::openLength(const item_t& track, const item_t& end, double lengthBefore) const {
  if (isLimited()) {
    const net_t& net = *router_.search.current.net;
    const int layer = track.layers.low;
    const coord_t spacing = spacingBetween(router_.design, track.kind, &net, track.kind, &net, layer);
    const coord_t widths =
        router_.search.current.fullWidth[static_cast<size_t>(layer)] + asTrack(track).width;
    // Beside the way, and once more where it has turned a corner.
    const coord_t beside = 2 * std::max(spacing, 0) + widths;
    // A way may end at the round end of what is open.
    return net.maxStub - lengthBefore +
           (limit_ == stub_limit_t::stretched ? beside : -asTrack(track).width / 2);
  }
  double open = itemLength(track);
  for (const item_t* next : track.end)  // a way that starts at the next pin would pass the end by
    if (next->kind == item_kind_t::pad && !mayShareStub(end, *next))
      open -= std::max(next->box.ur.x - next->box.ll.x, next->box.ur.y - next->box.ll.y) / 2 +
              asTrack(track).width;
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

void stub_marks_t::openPart(item_t& track, double open) {
  if (open < 1 || isWireBond(router_.design, track)) return;  // no route begins on a wire
  edge_t edge = itemEdge(track);
  lengthenEdge(edge, false, open - itemLength(track));
  const item_t* junction = splitTrackAt(router_.design, track, edge.end);
  if (!isDeleted(track)) return;
  closed_.erase(&track);
  // The near piece is open like everything new.
  for (item_t* far : junction->end) {
    setClosedToRoute(*far, true);
    closed_.insert(far);
  }
}

}  // namespace kavit
