/*
 * Finds the item that a point means. A picker_t is offered candidates and keeps two of them: the
 * best within the tolerance, and the best track or pad right under the point. Connections are
 * offered first, and the tree of the board is searched only when they yield nothing; best() then
 * weighs the two against each other. The same picker lends its region and layer test to
 * isOnInactiveRouting.
 */
#include "design/interaction/pick_item.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"

namespace kavit {

namespace {

class picker_t {
 public:
  picker_t(const design_t& design, point_t point, coord_t tolerance)
      : design_(design), point_(point), tolerance_(tolerance) {}

  box_t region() const {
    return {{point_.x - tolerance_, point_.y - tolerance_}, {point_.x + tolerance_, point_.y + tolerance_}};
  }
  void consider(item_t& item);
  void notePad(item_t& pad);
  picked_item_t best(kind_set_t kinds) const;
  std::optional<int> layerPosition(const item_t& item) const;

 private:
  // Smaller is better: pads where components can be moved, layer from the top of the display, place,
  // distance.
  using rank_t = std::tuple<bool, int, picked_place_t, coord_t>;
  struct candidate_t {
    picked_item_t picked;
    rank_t rank;
    // Ranks compare from the left, so distance decides only between items that are equal in all
    // else: a track right under the point loses to one on a layer further up that is merely within
    // the tolerance. With equal ranks the one found first stays.
    void giveWayTo(const candidate_t& other) {
      if (!picked.item || other.rank < rank) *this = other;
    }
  };

  picked_place_t placeOn(const item_t& item) const;
  bool isNearEnd(const item_t& item, coord_t within) const {
    const line_t line = itemEndPoints(item);
    return std::min(pointDistance(point_, line.start), pointDistance(point_, line.end)) <= within;
  }

  const design_t& design_;
  const point_t point_;
  const coord_t tolerance_;
  candidate_t nearest_, hit_;  // within the tolerance, and right under the point
  item_t* pad_ = nullptr;      // under the point, whether it may be picked or not
};

// None for what is hidden or lies on inactive layers only.
std::optional<int> picker_t::layerPosition(const item_t& item) const {
  const layer_table_t& layers = design_.layers;
  const layer_span_t span = item.layers.clippedTo(layers.range());
  if (!isObjectVisible(design_, item)) return std::nullopt;
  // A visible item without a layer in the range ranks before those on layers, whose positions
  // start at 1.
  if (span.empty()) return 0;
  // The first active layer from the low end of the span gives the position, counted from the back
  // of the display order: of four layers in it the last gives 1 and the first gives 4.
  for (int layer = span.low; layer <= span.high; ++layer)
    if (layers[layer].active)
      return static_cast<int>(layers.order.end() - std::ranges::find(layers.order, layer));
  return std::nullopt;
}

picked_place_t picker_t::placeOn(const item_t& item) const {
  if (item.kind == item_kind_t::connection)
    return isNearEnd(item, tolerance_) ? picked_place_t::connectionEnd : picked_place_t::connection;
  if (item.kind == item_kind_t::via) return picked_place_t::via;
  if (!isTrack(item.kind)) return picked_place_t::other;
  // The end zone never takes more than a third of the length, or a short track would have no
  // middle to point at. With tolerance 10 and width 8 the zone is 14 on a track of length 100, but
  // 10 on one of length 30.
  const coord_t end = std::min(tolerance_ + asTrack(item).width / 2, truncateToCoord(itemLength(item) / 3));
  // Both ends count as trackStart here, so that they rank alike. pickNearestItem tells them apart
  // once the item is chosen.
  return isNearEnd(item, end) ? picked_place_t::trackStart : picked_place_t::trackMiddle;
}

void picker_t::consider(item_t& item) {
  const std::optional<int> position = layerPosition(item);
  const coord_t distance = pointItemDistance(point_, item);
  if (!position || distance > tolerance_) return;
  const picked_place_t place = placeOn(item);
  // False sorts before true: while components can be moved, a pad within the tolerance beats other
  // kinds, whatever their layer or place.
  const bool isBehindPads = design_.options.moveComponents && item.kind != item_kind_t::pad;
  const candidate_t found{{place, &item}, {isBehindPads, *position, place, distance}};
  nearest_.giveWayTo(found);
  // A distance of zero or less means that the point lies on the item itself.
  if (distance <= 0 && (isTrack(item.kind) || isPadKind(item.kind))) hit_.giveWayTo(found);
}

void picker_t::notePad(item_t& pad) {
  // The first pad that fits is kept. It must be visible and on an active layer, as for picking.
  if (!pad_ && layerPosition(pad) && pointItemDistance(point_, pad) <= 0) pad_ = &pad;
}

// Whoever points at a track or pad does not mean what another net has beside it. Areas may lie below both.
picked_item_t picker_t::best(kind_set_t kinds) const {
  const item_t* nearest = nearest_.picked.item;
  if (!nearest || nearest == hit_.picked.item) return nearest_.picked;
  // The two differ when something beside the point ranks better than what lies under it, for
  // example by its layer. It wins only if it belongs to the same net.
  if (hit_.picked.item) return (hit_.picked.item->net() == nearest->net() ? nearest_ : hit_).picked;
  // The pad under the point is of a kind that was not asked for. A track of another net beside it
  // is refused, and nothing is picked instead.
  const bool isBesidePad =
      pad_ && !kinds.has(pad_->kind) && isTrack(nearest->kind) && pad_->net() != nearest->net();
  return isBesidePad ? picked_item_t{} : nearest_.picked;
}

}  // namespace

picked_item_t pickNearestItem(const design_t& design, point_t point, coord_t tolerance, kind_set_t kinds) {
  picker_t picker(design, point, tolerance);
  const box_t region = picker.region();
  if (kinds.has(item_kind_t::connection))
    for (const auto& net : design.nets)
      for (item_t* connection : net->connections)
        if (boxesOverlap(connection->box, region)) picker.consider(*connection);
  // So far only connections were offered; one of them within the tolerance makes the search of the
  // tree unnecessary.
  if (!picker.best(kinds).item) {
    design.tree.visit(region, design.layers.range(), [&](item_part_t& part) {
      if (!part.displayUnit || part.kind == item_kind_t::power_plane) return false;
      if (kinds.has(part.kind)) picker.consider(*part.item);
      // Pads are noted even if their kind is not wanted, because best() needs them to refuse a
      // track beside them.
      if (isPadKind(part.kind) && part.kind != item_kind_t::via) picker.notePad(*part.item);
      return false;
    });
    if (kinds.has(item_kind_t::error_letter))
      for (item_t* marker : design.errorMarkers) picker.consider(*marker);
  }
  picked_item_t picked = picker.best(kinds);
  // Now the nearer end decides. With equal distances it stays the start.
  if (picked.place == picked_place_t::trackStart) {
    const line_t line = itemEndPoints(*picked.item);
    if (pointDistance(point, line.end) < pointDistance(point, line.start))
      picked.place = picked_place_t::trackEnd;
  }
  return picked;
}

picked_item_t pickNearestItem(const design_t& design, point_t point, kind_set_t kinds) {
  return pickNearestItem(design, point, design.view->pickTolerance(design), kinds);
}

bool isOnInactiveRouting(const design_t& design, point_t point) {
  const coord_t tolerance = design.view->pickTolerance(design);
  picker_t picker(design, point, tolerance);
  return design.tree.visit(picker.region(), design.layers.range(), [&](item_part_t& part) {
    const item_t& item = *part.item;
    // A visible item has no layer position only if none of its layers in the range is active,
    // which is just what is looked for here.
    return part.displayUnit && isRouting(item.kind) && isObjectVisible(design, item) &&
           !picker.layerPosition(item) && pointItemDistance(point, item) <= tolerance;
  });
}

}  // namespace kavit
