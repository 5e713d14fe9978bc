/*
 * Recognizes corners and finds the largest mitre that fits there. The search starts at the wanted
 * size and goes down: pads at the ends of the tracks and obstacles beside the corner each reduce
 * it, and the round is repeated until nothing changes. Distances are measured with trial tracks
 * that have the width, layer and net of the corner. The corner must describe the board as it is,
 * so callers look it up again after each change.
 */
#include "tools/edit/mitre_size.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/grid.h"
#include "tools/drag/track_ends.h"

namespace kavit {

namespace {

constexpr int16_t QUARTER_CIRCLE = FULL_CIRCLE / 4;

// Looks at y only where x is the same, which is enough for orthogonal tracks. Equal points give
// TOP, so callers have to rule them out themselves.
int sideOf(point_t from, point_t to) {
  if (to.x != from.x) return to.x < from.x ? LEFT : RIGHT;
  return to.y < from.y ? BOTTOM : TOP;
}

}  // namespace

// Every contact has to be a free orthogonal track, so a via or pad on the junction rules it out.
// Each side may be used once, and a width of 0 means that no track has set it yet. What is left
// over is sorted out by the sides: a single track, two in a straight line, and a crossing of four
// match no entry of MITRE_CORNERS.
std::optional<corner_t> findCorner(const design_t& design, const item_t& junction) {
  corner_t corner;
  corner.at = referencePoint(junction);
  corner.layer = junction.layers.low;
  corner.net = junction.net();
  for (item_t* track : listContacts(junction)) {
    if (!isOrthogonalTrack(track->kind) || isFixedOrHeld(*track) || !itemInRoutingArea(design, *track))
      return std::nullopt;
    const coord_t width = asTrack(*track).width;
    const point_t farEnd = otherEndPoint(*track, corner.at);
    const int side = sideOf(corner.at, farEnd);
    if ((corner.width != 0 && corner.width != width) || farEnd == corner.at || (corner.sides & side))
      return std::nullopt;
    corner.width = width;
    corner.sides |= side;
    corner.ends.push_back({track, contactBeyond(*track, junction), farEnd, pointDistance(corner.at, farEnd)});
  }
  const bool isBranch = corner.ends.size() == 3 && !design.options.curvedRoutes;
  if (!isBranch && std::ranges::find(MITRE_CORNERS, corner.sides) == MITRE_CORNERS.end()) return std::nullopt;
  return corner;
}

// Starts on the horizontal track and ends on the vertical one, which insertArc() and cutCorner()
// rely on. The corner (100, 100) with LEFT | BOTTOM and size 20 gives (80, 100) to (100, 80). As
// an arc this goes right and then down, which is clockwise, so that it continues both tracks
// smoothly.
edge_t mitrePiece(point_t corner, int sides, coord_t size, bool curved) {
  const point_t start{corner.x + (sides & LEFT ? -size : size), corner.y};
  const point_t end{corner.x, corner.y + (sides & BOTTOM ? -size : size)};
  const bool clockwise = sides == (RIGHT | TOP) || sides == (LEFT | BOTTOM);
  const int16_t bulge = clockwise ? -QUARTER_CIRCLE : QUARTER_CIRCLE;
  return {start, end, curved ? bulge : int16_t{0}};
}

namespace {

class mitre_room_t {
 public:
  mitre_room_t(design_t& design, const corner_t& corner)
      : design_(design),
        corner_(corner),
        grid_(design.rules.trackGrid),
        curved_(design.options.curvedRoutes) {}

  coord_t largestUpTo(coord_t size);

 private:
  // An item is listed with the quadrant in which it was found, as a branch has two quadrants with
  // a piece of its own in each.
  struct obstacle_t {
    item_t* item;
    int quadrant;
  };

  track_item_t trial(const edge_t& edge) const {
    return trialTrack(design_, *corner_.net, edge, corner_.width, corner_.layer);
  }
  void findObstacles(int quadrant, coord_t size);
  bool isObstacle(const item_t& item, int quadrant) const;
  coord_t limitByPad(const corner_end_t& end, coord_t size);
  bool opensTowardsMitre(const corner_end_t& pad) const;
  bool endsAreClear(coord_t size) const;
  coord_t limitByObstacle(const obstacle_t& obstacle, coord_t size);

  design_t& design_;
  const corner_t& corner_;
  const coord_t grid_;
  const bool curved_;
  std::vector<obstacle_t> obstacles_;
  separation_t separation_;
};

// Searches from the corner as far as a mitre of this size could matter: clearance, half the track
// width rounded up, and the size. With 8, a width of 9 and a size of 20 that is 33.
void mitre_room_t::findObstacles(int quadrant, coord_t size) {
  const track_item_t probe = trial({corner_.at, corner_.at});
  const coord_t reach = itemPushClearance(design_, probe).lower + (corner_.width + 1) / 2 + size;
  const point_t corner = corner_.at;
  const point_t opposite{corner.x + (quadrant & LEFT ? -reach : reach),
                         corner.y + (quadrant & BOTTOM ? -reach : reach)};
  // An item can be met once for each of its parts. It is looked for only among the entries of this
  // quadrant, as it may well count in the other one, too.
  const size_t first = obstacles_.size();
  design_.tree.visit(boxOfTwoPoints(corner, opposite), probe.layers, [&](item_part_t& part) {
    item_t& item = *part.item;
    const bool isKnown =
        std::any_of(obstacles_.begin() + static_cast<std::ptrdiff_t>(first), obstacles_.end(),
                    [&](const obstacle_t& known) { return known.item == &item; });
    if (part.displayUnit && !isKnown && isObstacle(item, quadrant)) obstacles_.push_back({&item, quadrant});
    return false;
  });
}

// Other nets count with areas, pads and tracks. Of the own net, areas don't count, and pads do
// unless they are at the ends of the corner, where limitByPad() deals with them.
bool mitre_room_t::isObstacle(const item_t& item, int quadrant) const {
  const bool ownNet = item.net() == corner_.net;
  if (isArea(item.kind)) return !ownNet;
  if (isPadKind(item.kind))
    return std::ranges::none_of(corner_.ends, [&](const corner_end_t& end) { return end.item == &item; });
  if (!isTrack(item.kind)) return false;
  if (!ownNet) return true;
  // A track of the net counts where it ends within the corner.
  const auto isWithin = [&](point_t p) {
    // A point straight above the corner gives TOP alone and is not within TOP | RIGHT. So the
    // tracks of the corner itself, which run along the edges of the quadrant, are no obstacles.
    const int side = (p.x < corner_.at.x ? LEFT : 0) | (p.x > corner_.at.x ? RIGHT : 0) |
                     (p.y < corner_.at.y ? BOTTOM : 0) | (p.y > corner_.at.y ? TOP : 0);
    return side == quadrant;
  };
  const line_t line = itemEndPoints(item);
  return !curved_ && (isWithin(line.start) || isWithin(line.end));
}

// A mitre that takes a whole track leaves its pad at an angle. That takes open sides, and a shape without a
// long one.
bool mitre_room_t::opensTowardsMitre(const corner_end_t& pad) const {
  const int back = sideOf(pad.at, corner_.at);
  const int across = back & LEFT_RIGHT ? BOTTOM_TOP : LEFT_RIGHT;
  const int leaving = back | (corner_.sides & across);
  if ((entrySides(*pad.item) & leaving) != leaving) return false;
  const box_t& box = pad.item->box;
  const int64_t difference = (int64_t{box.ur.x} - box.ll.x) - (int64_t{box.ur.y} - box.ll.y);
  return static_cast<double>(std::abs(difference)) <= corner_.width / std::numbers::sqrt2;
}

// A track that is wider than its pad reaches out of it to other sides when it leaves at an angle.
bool mitre_room_t::endsAreClear(coord_t size) const {
  return std::ranges::all_of(MITRE_CORNERS, [&](int quadrant) {
    if ((corner_.sides & quadrant) != quadrant) return true;
    track_item_t piece = trial(mitrePiece(corner_.at, quadrant, size, false));
    for (const corner_end_t& end : corner_.ends)
      if (end.isPad() && (end.at == piece.edge.start || end.at == piece.edge.end))
        (piece.start.empty() ? piece.start : piece.end).push(end.item);
    return itemIsClear(design_, piece, NEW_ROUTING);
  });
}

// Any other mitre begins where the corner would keep its distance from the pad.
coord_t mitre_room_t::limitByPad(const corner_end_t& end, coord_t size) {
  // At least mValue of the track has to remain. Only where that is 0 can the size reach the full
  // length and the pad be entered at an angle.
  size = std::min(size, end.length - corner_.net->record->mValue);
  if (!curved_ && size == end.length && opensTowardsMitre(end) && endsAreClear(size)) return size;
  // A trial track without length stands for the corner. With a distance of 50 where 20 is
  // required, the mitre may begin up to 30 away, rounded down to the grid. A negative requirement
  // means that the pad sets no limit.
  track_item_t probe = trial({corner_.at, corner_.at});
  measureSeparation(design_, probe, *end.item, separation_);
  const auto layer = static_cast<size_t>(corner_.layer);
  if (separation_.required[layer] < 0) return size;
  return gridBelow(std::min(size, separation_.actual[layer] - separation_.required[layer]), grid_);
}

// The piece moves towards the corner until it has the distance that is missing.
coord_t mitre_room_t::limitByObstacle(const obstacle_t& obstacle, coord_t size) {
  const auto layer = static_cast<size_t>(corner_.layer);
  while (size > 0) {
    track_item_t piece = trial(mitrePiece(corner_.at, obstacle.quadrant, size, curved_));
    if (measureSeparation(design_, piece, *obstacle.item, separation_)) break;
    const int64_t missing = int64_t{separation_.required[layer]} - separation_.actual[layer];
    // The piece lies at 45 degrees, so moving it by some distance takes the root of 2 times that
    // in size. If 10 is missing at size 100, this gives 84, and 80 on a grid of 5. The extra 1
    // makes up for rounding. The result may fall below 0, which ends the loop.
    size = gridBelow(truncateToCoord(size - static_cast<double>(missing) * std::numbers::sqrt2 - 1), grid_);
  }
  return size;
}

// The obstacles are collected once, for the largest size, as any smaller mitre stays within that
// reach.
coord_t mitre_room_t::largestUpTo(coord_t size) {
  for (const int quadrant : MITRE_CORNERS)
    if ((corner_.sides & quadrant) == quadrant) findObstacles(quadrant, size);
  // With a pad the size isn't rounded yet, since a mitre that takes the whole track has to match
  // its length even off the grid.
  if (std::ranges::none_of(corner_.ends, &corner_end_t::isPad)) size = gridBelow(size, grid_);
  // One round may not be enough. A size of 40 can take a whole track to a pad, but if an obstacle
  // then reduces it to 30, the mitre no longer ends on the pad and has to keep its distance from
  // it. The first value of before only lets the loop begin.
  for (coord_t before = size + 1; size > 0 && size != before;) {
    before = size;
    for (const corner_end_t& end : corner_.ends)
      if (end.isPad()) size = limitByPad(end, size);
    for (const obstacle_t& obstacle : obstacles_) size = limitByObstacle(obstacle, size);
  }
  return std::max(size, 0);
}

}  // namespace

coord_t clearMitreSize(design_t& design, const corner_t& corner, coord_t wanted) {
  return mitre_room_t(design, corner).largestUpTo(wanted);
}

}  // namespace kavit
