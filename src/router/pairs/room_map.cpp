#include "router/pairs/room_map.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "geometry/nearest_point.h"
#include "geometry/shape.h"
#include "router/pairs/terminal_route.h"
#include "router/search/search.h"

namespace kavit {

namespace {

constexpr int REACH = 10;               // of the map around the guide, in times the distance between the two
constexpr int FINEST_STEP = 16;         // parts of that distance: finer grids are read in larger steps
constexpr size_t MOST_CELLS = 1 << 23;  // and so are long ways

coord_t distanceTo(const item_part_t& part, point_t at) {
  const item_t& item = *part.item;
  if (isTrack(item.kind)) return pointEdgeDistance(at, asTrack(item).edge) - asTrack(item).width / 2;
  if (isArea(item.kind) && !isBoundary(item.kind))
    return pointOutlinesDistance(at, asArea(item).outline, asArea(item).holes);
  if (!part.shape) return NO_DISTANCE;
  if (isPadKind(item.kind))
    return pointEdgesDistance(pointDelta(asPad(item).position, at), part.shape->outline);
  return std::abs(pointEdgesDistance(at, part.shape->outline));
}

}  // namespace

room_map_t::room_map_t(const search_t& search, const terminal_route_t& guide, const pad_item_t& start,
                       const pad_item_t& end)
    : search_(search),
      design_(search.design),
      net_(*start.net()),
      step_(std::max(design_.rules.trackGrid, 1)) {
  for (int layer = design_.layers.first; layer <= design_.layers.last; ++layer)
    if (design_.layers[layer].isRouted()) layers_.push_back(static_cast<layer_t>(layer));

  coord_t rule = 0;
  for (const item_t* item : guide.items)
    if (isTrack(item->kind)) rule = std::max(rule, ruleTo(*item));
  while (step_ * FINEST_STEP < rule) step_ *= 2;
  std::vector<box_t> near{boxAround(start.position, REACH * rule), boxAround(end.position, REACH * rule)};
  for (const item_t* item : guide.items) near.push_back(grownBox(item->box, REACH * rule));
  box_t region = near.front();
  for (const box_t& box : near) extendBoxByBox(box, region);
  for (;; step_ *= 2) {
    origin_ = {gridBelow(region.ll.x, step_) - step_, gridBelow(region.ll.y, step_) - step_};
    width_ = (region.ur.x - origin_.x) / step_ + 2;
    height_ = (region.ur.y - origin_.y) / step_ + 2;
    if (layers_.size() * cellsOfLayer() <= MOST_CELLS) break;
  }
  marks_.assign(std::max<size_t>(layers_.size(), 1) * cellsOfLayer(), 0);
  for (const box_t& box : near) forEachPoint(box, [&](point_t, size_t cell) { marks_[cell] |= NEAR; });

  markGuide(guide);
  std::vector<item_t*> items;
  design_.tree.visit(region, design_.layers.range(), [&](const item_part_t& part) {
    items.push_back(part.item);
    return false;
  });
  std::ranges::sort(items, {}, &item_t::slot);
  items.erase(std::unique(items.begin(), items.end()), items.end());
  for (item_t* item : items) markObstacle(*item);
}

size_t room_map_t::cellAt(point_t at, size_t layerIndex) const {
  const point_t near = nearGridPoint(at, step_);
  return layerIndex * cellsOfLayer() +
         static_cast<size_t>((near.y - origin_.y) / step_) * static_cast<size_t>(width_) +
         static_cast<size_t>((near.x - origin_.x) / step_);
}

point_t room_map_t::pointOf(size_t cell) const {
  const int at = static_cast<int>(cell % cellsOfLayer());
  return {origin_.x + at % width_ * step_, origin_.y + at / width_ * step_};
}

template <class Visitor>
void room_map_t::forEachPoint(const box_t& box, Visitor&& visit) {
  const int left = std::max((gridAbove(box.ll.x, step_) - origin_.x) / step_, 0);
  const int right = std::min((gridBelow(box.ur.x, step_) - origin_.x) / step_, width_ - 1);
  const int bottom = std::max((gridAbove(box.ll.y, step_) - origin_.y) / step_, 0);
  const int top = std::min((gridBelow(box.ur.y, step_) - origin_.y) / step_, height_ - 1);
  for (int y = bottom; y <= top; ++y)
    for (int x = left; x <= right; ++x)
      visit(point_t{origin_.x + x * step_, origin_.y + y * step_}, static_cast<size_t>(y * width_ + x));
}

// From centre line to centre line.
coord_t room_map_t::ruleTo(const item_t& track) const {
  const int layer = track.layers.low;
  return spacingBetween(design_, track.kind, &net_, track.kind, track.net(), layer) +
         search_.current.halfWidth[static_cast<size_t>(layer)] + asTrack(track).width / 2;
}

void room_map_t::markGuide(const terminal_route_t& guide) {
  for (const item_t* item : guide.items) {
    const auto layer = std::ranges::find(layers_, item->layers.low);
    if (!isTrack(item->kind) || layer == layers_.end()) continue;
    const size_t first = static_cast<size_t>(layer - layers_.begin()) * cellsOfLayer();
    const coord_t most = 2 * ruleTo(*item);
    forEachPoint(grownBox(item->box, most), [&](point_t at, size_t cell) {
      uint8_t& marks = marks_[first + cell];
      if (!(marks & BESIDE) && pointEdgeDistance(at, asTrack(*item).edge) <= most) marks |= BESIDE;
    });
  }
}

// Tracks may run over whatever belongs to their own net. Vias stay off its pads, and they need room on all
// layers: which of them they will join is not known yet.
void room_map_t::markObstacle(item_t& item) {
  const bool isOwn = item.net() == &net_;
  if (!takesPartInChecks(item) || (isOwn && !isPadKind(item.kind))) return;
  const auto spacing = [&](item_kind_t kind, int layer) {
    return spacingBetween(design_, kind, &net_, item.kind, item.net(), layer);
  };
  struct layer_room_t {
    size_t firstCell;
    coord_t distance;  // that a track keeps there
  };
  forEachShapePart(item, [&](const item_part_t& part) {
    std::vector<layer_room_t> tracks;
    coord_t fromVia = 0, most = 0;
    for (int layer = part.layers.low; layer <= part.layers.high; ++layer) {
      if (!design_.layers[layer].present) continue;
      const auto at = static_cast<size_t>(layer);
      const auto routed = std::ranges::find(layers_, layer);
      if (const coord_t toTrack = spacing(item_kind_t::x_track, layer);
          !isOwn && toTrack != NEVER_INTERACT && routed != layers_.end()) {
        tracks.push_back({static_cast<size_t>(routed - layers_.begin()) * cellsOfLayer(),
                          toTrack + search_.current.halfWidth[at]});
        most = std::max(most, tracks.back().distance);
      }
      const coord_t toVia = isOwn ? 0 : spacing(item_kind_t::via, layer);
      if (const auto& vias = search_.current.vias[at]; vias && toVia != NEVER_INTERACT)
        fromVia = std::max(fromVia, toVia + vias->largest.ur.x);
    }
    most = std::max(most, fromVia);
    if (most == 0) return false;
    forEachPoint(grownBox(part.box, most), [&](point_t at, size_t cell) {
      const auto isTaken = [&](const layer_room_t& on) { return marks_[on.firstCell + cell] & TAKEN; };
      if (!(marks_[cell] & NEAR) || (marks_[cell] & NO_VIA && std::ranges::all_of(tracks, isTaken))) return;
      const coord_t distance = distanceTo(part, at);
      if (distance < fromVia) marks_[cell] |= NO_VIA;
      for (const layer_room_t& on : tracks)
        if (distance < on.distance) marks_[on.firstCell + cell] |= TAKEN;
    });
    return false;
  });
}

}  // namespace kavit
