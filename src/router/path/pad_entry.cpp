/*
 * Reworks the tracks next to a pad or via so that they leave it square to one of its sides and
 * turn only beyond its spacing. adjustPadEntries cuts the path at its vias into runs of points,
 * hands each run to pad_entry_t once from either end, and makes track records again from what
 * comes back. A run is replaced only when the new way is clear and no longer than the old one.
 * turnWithinPads handles two pads joined by a single corner and edits the two records in place.
 */
#include "router/path/pad_entry.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/path/traceback.h"
#include "router/search/crossing_prices.h"
#include "router/search/regions/free_extent.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// A pad or via at one end of a run of tracks on a layer.
struct pad_end_t {
  point_t position;
  box_t copper;
  int sides = ALL_SIDES;  // open to tracks
  item_kind_t kind = item_kind_t::via;
};

// Straightens a run of tracks where it leaves the pads at its ends.
class pad_entry_t {
 public:
  // Both ends are noted before anything changes, as givesWay needs them whichever end is worked
  // on. The run must hold at least one point.
  pad_entry_t(const search_t& search, int layer, const std::vector<path_point_t>& run)
      : search_(search),
        layer_(layer),
        ends_{run.front().at, run.back().at},
        half_(search.current.halfWidth[static_cast<size_t>(layer)]),
        grid_(search.design.rules.trackGrid) {}

  // `run` starts at the pad. True when it leaves the pad straight now.
  bool straighten(search_t& search, std::vector<path_point_t>& run, const pad_end_t& pad) const {
    const net_t* net = search_.current.net;
    const coord_t spacing =
        std::max(0, spacingBetween(search_.design, item_kind_t::x_track, net, pad.kind, net, layer_));
    // A turn inside this box counts as too close to the copper. Copper from -10 to 10 with spacing
    // 6, half width 4 and a grid of 5 gives a box from -20 to 20.
    const box_t around = snapRectOutward(grownBox(pad.copper, spacing + half_), grid_);
    size_t beyond = 1;
    while (beyond < run.size() && boxStrictlyInside({run[beyond].at, run[beyond].at}, around)) ++beyond;
    // At 1 the first track already gets out of the box in one go; at the size of the run no point
    // lies outside. Neither leaves anything to straighten.
    if (beyond < 2 || beyond == run.size()) return false;
    const point_t leave = run[beyond].at;
    if (!isOnGrid(pad.position) || !isOnGrid(leave)) return false;

    for (const auto& way : {straightOut(pad, around, leave), aroundCorner(pad, around, leave)}) {
      if (!way) continue;
      std::vector<path_point_t> straight;
      for (const point_t at : *way) appendPathPoint(straight, at, layer_);
      for (size_t i = beyond + 1; i < run.size(); ++i) appendPathPoint(straight, run[i].at, layer_);
      // Only the new way up to `leave` is checked, since the points behind it are taken over
      // unchanged.
      if (lengthOf(straight) > lengthOf(run) || !isClear(search, *way)) continue;
      run = std::move(straight);
      return true;
    }
    return false;
  }

 private:
  using way_t = std::vector<point_t>;

  bool isOnGrid(point_t at) const { return nearGridPoint(at, search_.design.rules.systemGrid) == at; }
  // Even sides bound x and odd sides bound y, so a side also picks the coordinate to work on.
  static coord_t& along(point_t& at, int side) { return side % 2 == 0 ? at.x : at.y; }
  static coord_t along(const point_t& at, int side) { return side % 2 == 0 ? at.x : at.y; }

  // Along x and y: a slanted way may become one around a corner.
  static int64_t lengthOf(const std::vector<path_point_t>& run) {
    int64_t length = 0;
    for (size_t i = 1; i < run.size(); ++i)
      for (const int side : {0, 1})
        length += std::abs(int64_t{along(run[i].at, side)} - along(run[i - 1].at, side));
    return length;
  }

  // The side of the box beyond which a point lies; none in front of a corner.
  static std::optional<int> sideTowards(const box_t& box, point_t at) {
    // A point on an edge counts as beyond it. For a box from 0 to 20 both ways, (20, 5) lies
    // beyond one side, but (20, 25) lies beyond two and gets none.
    std::optional<int> found;
    for (int side = 0; side < 4; ++side) {
      const coord_t edge = sideOf(box, side), place = along(at, side);
      if (isFarSide(side) ? place < edge : place > edge) continue;
      if (found) return std::nullopt;
      found = side;
    }
    return found;
  }

  // Pads that face each other may stand closer than tracks keep off pads.
  bool givesWay(const item_part_t& part) const {
    // Copper of another net always blocks. Of the net's own pads only those that hold an end of
    // the run are passed over.
    if (part.item->net() != search_.current.net) return false;
    return isTrack(part.kind) || (isPadKind(part.kind) && std::ranges::any_of(ends_, [&](point_t end) {
                                    return pointInBox(end, part.box);
                                  }));
  }

  // How far a track can run from a point towards a side, up to a limit.
  coord_t freeLimit(point_t from, int side, coord_t limit) const {
    // Grows a box as wide as the track towards the side, then takes half the width off again to
    // get back to the centre line. If the room ends at 62, half width 5 and a grid of 10 turn that
    // into 57 and then 50. The result never lies behind the start.
    box_t room = boxAround(from, half_), most = room;
    sideOf(most, side) = limit + (isFarSide(side) ? half_ : -half_);
    room = freeExtent(search_, room, most, sideBit(side), layer_,
                      [this](const item_part_t& part) { return !givesWay(part); });
    const coord_t end = sideOf(room, side);
    return isFarSide(side) ? std::max(gridBelow(end - half_, grid_), along(from, side))
                           : std::min(gridAbove(end + half_, grid_), along(from, side));
  }

  std::optional<way_t> straightOut(const pad_end_t& pad, const box_t& around, point_t leave) const {
    const std::optional<int> side = sideTowards(around, leave);
    if (!side || !(pad.sides & sideBit(*side))) return std::nullopt;
    return throughSide(pad.position, *side, around, leave, {pad.position});
  }

  // First out of the neighbouring side that looks towards the way on.
  std::optional<way_t> aroundCorner(const pad_end_t& pad, const box_t& around, point_t leave) const {
    const std::optional<int> side = sideTowards(around, leave);
    if (!side) return std::nullopt;
    // The next side lies on the other axis. Of it and its opposite, the one that faces `leave` is
    // taken below.
    const int across = (*side + 1) & 3;
    const coord_t here = along(pad.position, across), there = along(leave, across);
    // Level with the pad, neither neighbouring side looks towards the way on.
    if (here == there) return std::nullopt;
    const int first = (here < there) == isFarSide(across) ? across : oppositeSide(across);
    if (!(pad.sides & sideBit(first))) return std::nullopt;
    point_t turn = pad.position;
    // With the pad at (0, 0), a box edge at 20 and `leave` at (50, 10), the way goes by (0, 20)
    // and (50, 20) to (50, 10). That is 80 long, so straighten takes it only in place of a run at
    // least as long.
    along(turn, first) = sideOf(around, first);
    return throughSide(turn, *side, around, leave, {pad.position, turn});
  }

  std::optional<way_t> throughSide(point_t from, int side, const box_t& around, point_t leave,
                                   way_t way) const {
    // The way runs out to the limit, across to the line of `leave`, and on to it. From (0, 0) to
    // (50, 10) with room up to 30 it passes (30, 0) and (30, 10).
    const coord_t limit = freeLimit(from, side, along(leave, side)), edge = sideOf(around, side);
    // A track stopped short of the box edge would have to turn beside the copper again.
    if (isFarSide(side) ? limit < edge : limit > edge) return std::nullopt;
    point_t turn = from, corner = leave;
    along(turn, side) = along(corner, side) = limit;
    way.insert(way.end(), {turn, corner, leave});
    return way;
  }

  bool isClear(search_t& search, const way_t& way) const {
    // Where the room reaches as far as `leave`, two points of the way coincide; such pairs make no
    // track and are skipped.
    for (size_t i = 1; i < way.size(); ++i)
      if (way[i] != way[i - 1] && !tempTrackIsClear(search, way[i - 1], way[i], layer_)) return false;
    return true;
  }

  const search_t& search_;
  int layer_;
  std::array<point_t, 2> ends_;
  coord_t half_, grid_;
};

std::optional<pad_end_t> endAtItem(item_t& item, int layer) {
  // No result means that this end of the run stays as it is, which also covers items that are not
  // pads.
  if (!isPadKind(item.kind) || padAtOddAngle(item)) return std::nullopt;
  const item_part_t* part = partOnLayer(item, layer);
  if (!part) return std::nullopt;
  return pad_end_t{asPad(item).position, part->box, entrySides(item) & ALL_SIDES, item.kind};
}

std::optional<pad_end_t> endAtVia(const search_t& search, const path_record_t& via, int layer) {
  const design_t& design = search.design;
  // The via is still a record without an item, so its copper comes from the padstack chosen for
  // it, moved to its position. All its sides are open by the default of pad_end_t.
  const layer_span_t span = singleViaSpan(design, via.layers.low, via.layers.high);
  const pad_definition_t* definition = viaPadstackForSpan(design, *search.current.net, span);
  const pad_shape_t* shape =
      definition ? padstackShapeOnLayer(design, *definition, 0, 0, false, layer) : nullptr;
  if (!shape) return std::nullopt;
  const point_t at = via.position;
  return pad_end_t{
      at,
      {{shape->box.ll.x + at.x, shape->box.ll.y + at.y}, {shape->box.ur.x + at.x, shape->box.ur.y + at.y}}};
}

}  // namespace

void adjustPadEntries(search_t& search, path_t& path, item_t& source, item_t& target) {
  path_t result;
  for (size_t first = 0; first < path.size();) {
    if (path[first].kind == path_record_t::via) {
      result.push_back(path[first++]);
      continue;
    }
    const int layer = path[first].layer;
    std::vector<path_point_t> run;
    size_t end = first;
    // The end of the first track is the point nearest the target; adding the start of each track
    // then lists the points on towards the source.
    appendPathPoint(run, path[first].edge.end, layer);
    for (; end < path.size() && path[end].kind == path_record_t::track; ++end)
      appendPathPoint(run, path[end].edge.start, layer);

    const auto endAt = [&](size_t via, bool isEnd, item_t& item) {
      return isEnd ? endAtItem(item, layer) : endAtVia(search, path[via], layer);
    };
    const pad_entry_t entry(search, layer, run);
    // For the first run `first - 1` wraps around, but endAt does not read it then. Otherwise that
    // record is a via, because the run before took in all tracks up to it.
    if (const auto pad = endAt(first - 1, first == 0, target)) entry.straighten(search, run, *pad);
    // straighten wants the pad first, so the run is reversed for its source end and put back
    // before it becomes records.
    std::ranges::reverse(run);
    if (const auto pad = endAt(end, end == path.size(), source)) entry.straighten(search, run, *pad);
    std::ranges::reverse(run);
    const path_t tracks = pathFromPoints(run).path;
    result.insert(result.end(), tracks.begin(), tracks.end());
    first = end;
  }
  path = std::move(result);
}

void turnWithinPads(search_t& search, path_t& path, item_t& source, item_t& target) {
  if (path.size() != 2 || path[0].kind != path_record_t::track || path[1].kind != path_record_t::track) return;
  const int layer = path[0].layer;
  const auto first = endAtItem(source, layer), last = endAtItem(target, layer);
  // The corner may end up in either pad, so both must be open on all sides.
  if (!first || !last || (first->sides & last->sides) != ALL_SIDES) return;
  // `turned` is the fourth corner of the parallelogram: the same two moves in the other order.
  // Start (0, 0), corner (100, 0) and end (100, 10) give (0, 10).
  const point_t start = path[1].edge.start, corner = path[1].edge.end, end = path[0].edge.end,
                turned = {start.x + end.x - corner.x, start.y + end.y - corner.y};
  const auto isWithin = [&](point_t at) {
    return pointInBox(at, first->copper) || pointInBox(at, last->copper);
  };
  if (isWithin(corner) || !isWithin(turned) || !tempTrackIsClear(search, start, turned, layer) ||
      !tempTrackIsClear(search, turned, end, layer))
    return;
  // The record at the source end comes last, so it takes the first half of the way, and both still
  // meet at the turn.
  path[1].edge = lineSegment(start, turned);
  path[0].edge = lineSegment(turned, end);
}

}  // namespace kavit
