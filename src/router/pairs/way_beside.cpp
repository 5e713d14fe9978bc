/*
 * Searches the cheapest way between two pads over the cells of a room map, with a price that
 * favours cells beside the guide. The search starts on all layers where the start pad can be
 * routed and takes the open cell with the lowest estimate until it reaches the place of the end
 * pad on a layer that suits it. The cells are then turned into segments, joined where they go
 * straight on, with corners that lead to the pads. An empty result means that there is no way.
 */
#include "router/pairs/way_beside.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <queue>
#include <utility>

#include "design/items/item_geometry.h"
#include "geometry/grid.h"
#include "router/pairs/room_map.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// Prices, in tenths of a step along the grid.
constexpr int32_t STRAIGHT = 10, DIAGONAL = 14, TURN = 5, VIA = 800;
constexpr int32_t AWAY = 8;  // times as much where the way is not beside the guide

// Cells are numbered layer by layer, so the remainder by the cells of a layer gives the place and
// is the same on all layers. The map and the pads are held by reference and must outlive the
// search.
class way_search_t {
 public:
  way_search_t(const design_t& design, const room_map_t& map, const pad_item_t& start, const pad_item_t& end)
      : design_(design),
        map_(map),
        start_(start),
        end_(end),
        goal_(map.cellAt(end.position, 0)),
        reached_(map.cells()) {}

  // Cells from the start to the end.
  std::vector<size_t> find() {
    for (size_t i = 0; i < map_.layers().size(); ++i)
      if (itemRoutableOnLayer(design_, start_, map_.layers()[i]))
        reach(map_.cellAt(start_.position, i), NOWHERE, 0);
    while (!open_.empty()) {
      const auto [estimate, cell] = open_.top();
      open_.pop();
      // A cell is queued again each time it is reached for less, and its older entries are passed
      // over here.
      if (estimate > reached_[cell].cost + leastFrom(cell)) continue;  // reached at less since
      if (cell % map_.cellsOfLayer() == goal_ && itemRoutableOnLayer(design_, end_, map_.layerOf(cell)))
        return wayTo(cell);
      goOn(cell);
      changeLayer(cell);
    }
    return {};
  }

 private:
  static constexpr uint32_t NOWHERE = UINT32_MAX;
  struct reached_t {
    int32_t cost = INT32_MAX;
    uint32_t from = NOWHERE;
  };

  void goOn(size_t cell) {
    const ptrdiff_t row = map_.width();
    const std::array<ptrdiff_t, 8> ways{1, row, -1, -row, row + 1, row - 1, -row - 1, -row + 1};
    const size_t before = reached_[cell].from;
    // The first four ways are the straight ones, which are all that routing at 90 degrees may use.
    // They are plain offsets without a check for the rim, so a cell with room must have all its
    // neighbours in the map.
    for (size_t i = 0; i < (design_.options.angle == 90 ? 4 : ways.size()); ++i) {
      const size_t next = cell + static_cast<size_t>(ways[i]);
      int32_t cost = i < 4 ? STRAIGHT : DIAGONAL;
      // Only the step itself costs more, not the turn: a straight step with a turn costs 15 beside
      // the guide and 85 away from it.
      if (!map_.isBesideGuide(cell) || !map_.isBesideGuide(next)) cost *= AWAY;
      if (before != NOWHERE && next - cell != cell - before) cost += TURN;
      reach(next, cell, reached_[cell].cost + cost);
    }
  }

  void changeLayer(size_t cell) {
    const point_t at = map_.pointOf(cell);
    // A via needs room and a place on its own grid, which need not be that of the cells.
    if (!map_.takesVia(cell) || at != nearGridPoint(at, design_.rules.viaGrid)) return;
    // Visits this place on each layer, at one price however many layers lie between. The cell
    // itself is among them but gains nothing, as its cost would rise.
    for (size_t next = cell % map_.cellsOfLayer(); next < map_.cells(); next += map_.cellsOfLayer())
      reach(next, cell, reached_[cell].cost + VIA);
  }

  void reach(size_t cell, size_t from, int32_t cost) {
    if (cost >= reached_[cell].cost || !map_.hasRoom(cell)) return;
    reached_[cell] = {cost, static_cast<uint32_t>(from)};
    // The queue is ordered by the cost so far plus the least that can still follow.
    open_.emplace(cost + leastFrom(cell), cell);
  }

  int32_t leastFrom(size_t cell) const {
    const int at = static_cast<int>(cell % map_.cellsOfLayer()), goal = static_cast<int>(goal_);
    const int dx = std::abs(at % map_.width() - goal % map_.width());
    const int dy = std::abs(at / map_.width() - goal / map_.width());
    // As many diagonal steps as possible, then straight ones: for 5 by 3 cells that is 50 + 12 =
    // 62, or three times 14 and twice 10. Turns, vias and distance from the guide only add to it,
    // so it never exceeds the real cost, and the first arrival at the goal is the cheapest.
    return STRAIGHT * std::max(dx, dy) + (DIAGONAL - STRAIGHT) * std::min(dx, dy);
  }

  std::vector<size_t> wayTo(uint32_t cell) const {
    std::vector<size_t> way;
    for (; cell != NOWHERE; cell = reached_[cell].from) way.push_back(cell);
    std::ranges::reverse(way);
    return way;
  }

  const design_t& design_;
  const room_map_t& map_;
  const pad_item_t &start_, &end_;
  const size_t goal_;
  std::vector<reached_t> reached_;
  using open_t = std::pair<int32_t, uint32_t>;  // the least cost of a way through a cell
  std::priority_queue<open_t, std::vector<open_t>, std::greater<>> open_;
};

void addSegment(route_segments_t& way, point_t from, point_t to, layer_t layer) {
  // A change of layer stays at one point and so adds no segment; it shows in the layer of the next
  // one.
  if (from == to) return;
  if (!way.empty() && way.back().layer == layer) {
    edge_t& last = way.back().edge;
    const int64_t ax = int64_t{last.end.x} - last.start.x, ay = int64_t{last.end.y} - last.start.y;
    const int64_t bx = int64_t{to.x} - from.x, by = int64_t{to.y} - from.y;
    // Parallel and in the same direction: (0, 0) to (10, 10) followed by (10, 10) to (30, 30)
    // becomes one segment, whereas a turn back has a negative sum and starts a new one.
    if (ax * by == ay * bx && ax * bx + ay * by > 0) {
      last.end = to;
      return;
    }
  }
  way.push_back({lineSegment(from, to), layer});
}

// Pins may stand beside the grid.
void addCorner(route_segments_t& way, point_t from, point_t to, layer_t layer) {
  // First along x, then along y. A pin that is level with the cell gets a single segment, and one
  // right on it gets none.
  const point_t corner{to.x, from.y};
  addSegment(way, from, corner, layer);
  addSegment(way, corner, to, layer);
}

}  // namespace

route_segments_t findWayBeside(const search_t& search, const terminal_route_t& guide, const pad_item_t& start,
                               const pad_item_t& end) {
  const room_map_t map(search, guide, start, end);
  const std::vector<size_t> cells = way_search_t(search.design, map, start, end).find();
  if (cells.empty()) return {};
  route_segments_t way;
  addCorner(way, start.position, map.pointOf(cells.front()), map.layerOf(cells.front()));
  for (size_t i = 1; i < cells.size(); ++i)
    addSegment(way, map.pointOf(cells[i - 1]), map.pointOf(cells[i]), map.layerOf(cells[i]));
  addCorner(way, map.pointOf(cells.back()), end.position, map.layerOf(cells.back()));
  return way;
}

}  // namespace kavit
