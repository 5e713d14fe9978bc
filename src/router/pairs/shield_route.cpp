#include "router/pairs/shield_route.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "checks/clearance_check.h"
#include "design/items/delete_item.h"
#include "design/items/item_geometry.h"
#include "design/items/net_walk.h"
#include "design/items/reroot.h"
#include "design/items/unroute.h"
#include "geometry/corner_angle.h"
#include "router/pairs/offset_route.h"
#include "router/pairs/route_following.h"
#include "router/router.h"

namespace kavit {

namespace {

constexpr route_side_t SIDE = route_side_t::right;

using item_set_t = std::unordered_set<const item_t*>;

// How far the way turns away from the side that the shield keeps to: the next track on that side comes first.
double turnFromSide(const edge_t& before, const edge_t& after) {
  const double angle = cornerAngle(before, after, corner_side_t::LEFT_TURN_WIDE);
  return angle > 0 ? angle : 180;  // straight on
}

// Goes round the tree of tracks below an item, once along each side of every track.
class shield_tour_t {
 public:
  explicit shield_tour_t(item_set_t& seen) : seen_(seen) {}

  std::vector<guide_track_t> run(const item_t& start, layer_t layer) {
    layer_ = layer;
    for (const item_t* at = &start; at;) {
      const item_t* track = nextTrack(*at);
      if (track) {
        seen_.insert(track);
        way_.push_back(track);
        pass(*track, itemEdge(*track), at);
        at = track->end.first() ? track->end.first() : track;
      } else if (!way_.empty()) {
        track = way_.back();
        way_.pop_back();
        pass(*track, reverseEdge(itemEdge(*track)), at);
        at = track->start.first();
      } else {
        break;
      }
    }
    return std::move(tour_);
  }

 private:
  void pass(const item_t& track, const edge_t& edge, const item_t* from) {
    tour_.push_back({&track, edge, isPointItem(from->kind) ? from : nullptr, SIDE});
    layer_ = track.layers.low;
  }

  // A way on that was not taken yet, rather on the same layer; the first one always.
  const item_t* nextTrack(const item_t& at) const {
    if (isTrack(at.kind)) return seen_.contains(&at) ? nullptr : &at;
    const item_t* best = nullptr;
    double least = 0;
    for (const item_t* track : at.end) {
      if (!isTrack(track->kind) || seen_.contains(track)) continue;
      if (tour_.empty() && track->layers.low != layer_) continue;
      const double turn = tour_.empty() ? 0 : turnFromSide(tour_.back().edge, itemEdge(*track));
      const bool stays = track->layers.low == layer_, bestStays = best && best->layers.low == layer_;
      if (best && (stays == bestStays ? turn >= least : bestStays)) continue;
      best = track;
      least = turn;
    }
    return best;
  }

  item_set_t& seen_;
  layer_t layer_ = 0;
  std::vector<const item_t*> way_;
  std::vector<guide_track_t> tour_;
};

bool isTrackEnd(const item_t& item, int layer) {
  int tracks = 0;
  forEachContact(item, [&](const item_t& other, contact_side_t) {
    tracks += isTrack(other.kind) && other.layers.low == layer;
    return false;
  });
  return tracks == 1;
}

// The ring round everything that hangs from the item.
route_segments_t shieldRing(design_t& design, const net_t& net, item_t& start, int layer, item_set_t& seen) {
  rerootAtItem(design, start);
  const std::vector<guide_track_t> tour = shield_tour_t(seen).run(start, static_cast<layer_t>(layer));
  if (tour.empty()) return {};
  route_segments_t ring = offsetRouteAlong(design, net, tour, {});
  if (ring.empty()) return {};
  const coord_t beyond = clearanceAtNode(design, net, tour.front());
  lengthenEdge(ring.front().edge, true, beyond);
  lengthenEdge(ring.back().edge, false, beyond);
  ring.push_back({lineSegment(ring.back().edge.end, ring.front().edge.start), static_cast<layer_t>(layer)});
  return ring;
}

void removeConflicts(design_t& design, const std::vector<item_t*>& items) {
  for (item_t* item : items) {
    if (isDeleted(*item)) continue;
    const bool isEmpty = isTrack(item->kind) && asTrack(*item).width == 0;
    if (isEmpty || (!design.options.errors && !itemIsClear(design, *item))) unrouteItem(design, *item);
  }
}

}  // namespace

void routeShield(router_t& router, const group_t& signal, net_t& shieldNet) {
  design_t& design = router.design;
  const deferred_delete_t deferred(design);
  std::vector<item_t*> ends;
  for (item_t* item : itemsOf(signal))
    if (isPointItem(item->kind)) ends.push_back(item);
  item_set_t seen;
  for (item_t* end : ends) {
    for (int layer = end->layers.low; layer <= end->layers.high && !isDeleted(*end); ++layer) {
      const layer_info_t& info = design.layers[layer];
      if (!info.present || info.direction == 'N' || info.direction == 'P' || !isTrackEnd(*end, layer))
        continue;
      const route_segments_t ring = shieldRing(design, shieldNet, *end, layer, seen);
      removeConflicts(design,
                      buildFollowedRoute(router, shieldNet, ring, nullptr, nullptr, make_room_t::yes));
    }
  }
}

}  // namespace kavit
