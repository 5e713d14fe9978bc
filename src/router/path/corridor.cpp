#include "router/path/corridor.h"

#include <algorithm>
#include <array>

#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/path/waiting_pins.h"
#include "router/path/way_prices.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"
#include "router/search/vias/via_types.h"

namespace kavit {

namespace {

// Enough for the lines of a station, of a neighbour, and those through both pads.
constexpr size_t MOST_LINES = 10, MOST_VIA_LINES = 4;
constexpr int MOST_STEPS_INTO_AREA = 4, MOST_STEPS_ASIDE = 2;

// Grid lines through which a way may pass a station. It keeps away from the ends where there is room, so that
// others still get round the corner.
struct range_t {
  coord_t low, high;
  coord_t roomyLow, roomyHigh;
};

class corridor_builder_t {
 public:
  corridor_builder_t(const search_t& search, const std::vector<chain_node_t>& chain)
      : search_(search),
        chain_(chain),
        grid_(search.design.rules.trackGrid),
        prices_(search),
        targetJoint_(jointOf(*chain.front().node->marker)),
        sourceJoint_(jointOf(*chain.back().node->origin)) {}

  corridor_t build() {
    collectLines();
    const search_node_t& target = *chain_.front().node;
    corridor_t corridor;
    station_t& first = corridor.emplace_back();
    first.joint = first.room = targetJoint_;
    extendBoxByBox(target.box, first.room);
    first.layer = target.layer;
    for (size_t i = entersThroughVia() ? 1 : 0; i < chain_.size(); ++i) corridor.push_back(stationAt(i));
    corridor.emplace_back().joint = sourceJoint_;
    return corridor;
  }

 private:
  static box_t jointOf(const item_part_t& part) {
    const std::optional<box_t> joint = itemTargetBox(part);
    return joint ? *joint : part.box;
  }

  bool entersThroughVia() const {
    return chain_.size() > 1 && chain_[1].node->kind == node_kind_t::targetVia;
  }
  // Tracks at an angle run between exact points.
  static bool isFixedPoint(const search_node_t& node) {
    return node.kind == node_kind_t::diagonalStart || node.kind == node_kind_t::diagonalEnd ||
           node.kind == node_kind_t::smdVia;
  }
  bool comesStraight(size_t i) const {
    return i + 1 < chain_.size() && chain_[i + 1].node->kind == node_kind_t::diagonalStart;
  }

  station_t stationAt(size_t i) const {
    const search_node_t& node = *chain_[i].node;
    const bool isLast = i + 1 == chain_.size();
    station_t station;
    station.isVia = isViaNode(node.kind);
    station.layer = isLast ? node.layer : chain_[i + 1].node->layer;
    station.room = isMarker(node.origin) ? node.origin->box : (isLast ? node : *chain_[i + 1].node).box;
    station.straight = comesStraight(i);
    if (node.kind == node_kind_t::smdVia)
      station.exits.push_back({sourceJoint_.ll});
    else if (isFixedPoint(node) || (i == 0 && station.straight))
      station.exits.push_back({chain_[i].entry});
    else if (station.isVia)
      addViaPlaces(i, station.exits);
    else if (!isTight(i))
      addLineExits(i, station.exits);
    if (station.exits.empty()) addTightExits(i, station.exits);
    dropRepeated(station.exits);
    return station;
  }
  // Opposite sides of a point lie at the same place, and so do lines where there is little room.
  static void dropRepeated(std::vector<exit_t>& exits) {
    size_t kept = 0;
    for (const exit_t& exit : exits) {
      const auto end = exits.begin() + static_cast<ptrdiff_t>(kept);
      const auto isSame = [&](const exit_t& other) {
        return other.at == exit.at && other.heading == exit.heading;
      };
      if (std::none_of(exits.begin(), end, isSame)) exits[kept++] = exit;
    }
    exits.resize(kept);
  }

  // --- Grid lines worth trying: with them a way can go straight on from one station to others ---

  struct line_t {
    coord_t at;
    size_t station;
  };

  // Along x for vertical lines.
  std::optional<range_t> lineRange(const search_node_t& node, bool vertical) const {
    const coord_t half = search_.current.halfWidth[node.layer];
    const box_t& box = node.box;
    const coord_t low = gridAbove((vertical ? box.ll.x : box.ll.y) + half, grid_);
    const coord_t high = gridBelow((vertical ? box.ur.x : box.ur.y) - half, grid_);
    if (low > high) return std::nullopt;
    const coord_t jog = layerJogAllowance(search_, node.layer);
    const coord_t middle = low + (high - low) / 2, nearest = nearGridCoord(middle, grid_);
    // Of the two lines beside a pin off the grid neither is better.
    const point_t pin = boxCentre(targetJoint_);
    const bool isAtPin = node.kind == node_kind_t::target && middle == (vertical ? pin.x : pin.y);
    return range_t{low, high, std::min(low + jog, nearest),
                   std::max(high - jog, isAtPin ? gridAbove(middle, grid_) : nearest)};
  }
  range_t viaRange(const search_node_t& node, bool vertical) const {
    const coord_t grid = search_.design.rules.viaGrid;
    const box_t centres = viaCentres(node);
    const coord_t from = vertical ? centres.ll.x : centres.ll.y, to = vertical ? centres.ur.x : centres.ur.y;
    const coord_t low = gridAbove(from, grid), high = gridBelow(to, grid);
    if (low <= high) return {low, high, low, high};
    const coord_t middle = from + (to - from) / 2;
    return {middle, middle, middle, middle};
  }

  void collectLines() {
    const auto add = [&](size_t station, bool vertical, const range_t& range) {
      for (const coord_t at : {range.roomyLow, range.roomyHigh, range.low, range.high})
        lines_[vertical].push_back({at, station});
    };
    for (size_t i = 0; i < chain_.size(); ++i) {
      const search_node_t& node = *chain_[i].node;
      if (isFixedPoint(node) || node.kind == node_kind_t::push) continue;
      for (const bool vertical : {false, true}) {
        if (isViaNode(node.kind)) {
          add(i, vertical, viaRange(node, vertical));
        } else if (node.openSides & (vertical ? BOTTOM_TOP : LEFT_RIGHT)) {
          if (const auto range = lineRange(node, vertical)) add(i, vertical, *range);
        }
      }
    }
    for (const auto& [joint, station] : {std::pair(targetJoint_, size_t{0}), {sourceJoint_, chain_.size()}}) {
      for (const point_t corner : {joint.ll, joint.ur}) {
        lines_[0].push_back({nearGridCoord(corner.y, grid_), station});
        lines_[1].push_back({nearGridCoord(corner.x, grid_), station});
      }
    }
  }

  // The station's own lines first, then those of its neighbours on both sides.
  std::vector<coord_t> linesThrough(size_t i, bool vertical, const range_t& range, coord_t grid,
                                    size_t most) const {
    std::vector<coord_t> found;
    const auto add = [&](coord_t at) {
      if (at >= range.low && at <= range.high && found.size() < most &&
          std::ranges::find(found, at) == found.end())
        found.push_back(at);
    };
    for (const coord_t at : {range.roomyLow, range.roomyHigh, range.low, range.high}) add(at);
    std::vector<line_t> others = lines_[vertical];
    std::ranges::stable_sort(others, {}, [i](const line_t& line) {
      return line.station > i ? line.station - i : i - line.station;
    });
    for (const line_t& line : others) add(nearGridCoord(line.at, grid));
    return found;
  }

  // --- Exits ---

  // A little less than the way there and back: nothing goes farther round an obstacle than it must.
  int64_t crowdingPrice(const range_t& range, coord_t at, int layer, bool vertical) const {
    if (search_.design.options.contour) return 0;
    const int64_t outside = std::max({range.roomyLow - at, at - range.roomyHigh, 0});
    return outside * (2 * prices_.along(layer, !vertical) - 1);
  }

  void addLineExits(size_t i, std::vector<exit_t>& exits) const {
    const search_node_t& node = *chain_[i].node;
    for (int side = 0; side < 4; ++side) {
      if (!(node.openSides & sideBit(side))) continue;
      const bool vertical = sideBit(side) & BOTTOM_TOP;
      const auto range = lineRange(node, vertical);
      if (!range) continue;
      std::vector<coord_t> lines;
      if (search_.delay.hasMinimum()) {  // the detour is meant
        lines.push_back(snapped(chain_[i].entry, vertical, *range, grid_));
      } else {
        lines = linesThrough(i, vertical, *range, grid_, MOST_LINES);
        // These may all be far from where the search came through: beside a round edge, where rooms are many
        // and narrow, or in a wide room that ends at a row of pins and at the edge of the board.
        addLinesPastPins(i, vertical, *range, grid_, MOST_STEPS_ASIDE, lines);
      }
      for (const coord_t place : placesAcross(i, side))
        for (const coord_t at : lines)
          exits.push_back({vertical ? point_t{at, place} : point_t{place, at},
                           vertical ? heading_t::vertical : heading_t::horizontal,
                           crowdingPrice(*range, at, node.layer, vertical)});
    }
    if (i == 0) addStraightIn(i, targetJoint_, exits);
    if (i + 1 == chain_.size()) addStraightIn(i, sourceJoint_, exits);
  }

  // Beside copper that will be pushed aside.
  bool isTight(size_t i) const {
    return chain_[i].node->kind == node_kind_t::push ||
           (i + 1 < chain_.size() && chain_[i + 1].node->kind == node_kind_t::push);
  }

  // What is pushed aside leaves more room than there is now, but the copper on one side may have to stay: the
  // way keeps the distance that it needs from either side, and may turn before it gets here.
  void addTightExits(size_t i, std::vector<exit_t>& exits) const {
    const search_node_t& node = *chain_[i].node;
    const coord_t half = search_.current.halfWidth[node.layer];
    const coord_t away =
        half + itemLayerClearance(search_.design, item_kind_t::x_track, search_.current.net, node.layer);
    const auto linesBetween = [&](coord_t low, coord_t high, coord_t entry) {
      return std::array{entry, gridAbove(low + away, grid_), gridBelow(high - away, grid_),
                        gridAbove(low + half, grid_), gridBelow(high - half, grid_)};
    };
    const point_t entry = chain_[i].entry;
    for (const coord_t step : {0, away, -away}) {
      if (node.openSides & BOTTOM_TOP)
        for (const coord_t x : linesBetween(node.box.ll.x, node.box.ur.x, entry.x))
          exits.push_back({{x, nearGridCoord(entry.y + step, grid_)}, heading_t::vertical});
      if (node.openSides & LEFT_RIGHT)
        for (const coord_t y : linesBetween(node.box.ll.y, node.box.ur.y, entry.y))
          exits.push_back({{nearGridCoord(entry.x + step, grid_), y}, heading_t::horizontal});
    }
  }

  // The line nearest to where the way comes in.
  static coord_t snapped(point_t entry, bool vertical, const range_t& range, coord_t grid) {
    return std::clamp(nearGridCoord(vertical ? entry.x : entry.y, grid), range.low, range.high);
  }

  // Where a way through a side passes the station. The room behind a stretch that turns a corner overlaps the
  // room before it.
  std::vector<coord_t> placesAcross(size_t i, int side) const {
    const search_node_t& node = *chain_[i].node;
    if (i + 1 == chain_.size()) return {sideOf(sourceJoint_, side)};
    const coord_t here = sideOf(node.box, side), there = sideOf(node.box, oppositeSide(side));
    if (here == there) return {here};
    return {here, there};
  }

  // Pins that lie off the grid: straight in and onto the grid further out, where no grid line leads in.
  void addStraightIn(size_t i, const box_t& joint, std::vector<exit_t>& exits) const {
    const search_node_t& node = *chain_[i].node;
    const coord_t half = search_.current.halfWidth[node.layer];
    for (int side = 0; side < 4; ++side) {
      if (!(node.openSides & sideBit(side))) continue;
      const bool vertical = sideBit(side) & BOTTOM_TOP;
      const coord_t at = vertical ? joint.ll.x : joint.ll.y;
      const coord_t low = vertical ? node.box.ll.x : node.box.ll.y;
      const coord_t high = vertical ? node.box.ur.x : node.box.ur.y;
      const bool isLine = at == (vertical ? joint.ur.x : joint.ur.y);
      if (!isLine || at == nearGridCoord(at, grid_) || at - half < low || at + half > high) continue;
      const coord_t place = placesAcross(i, side).front();
      exits.push_back({vertical ? point_t{at, place} : point_t{place, at},
                       vertical ? heading_t::vertical : heading_t::horizontal, prices_.offGrid()});
    }
  }

  // Where there is much room: where the way comes in, or farther on, beyond pins that it would crowd there.
  void addLinesPastPins(size_t i, bool vertical, const range_t& range, coord_t grid, int mostSteps,
                        std::vector<coord_t>& lines) const {
    const int layer = chain_[i].node->layer;
    const coord_t nearest = snapped(chain_[i].entry, vertical, range, grid);
    const coord_t step = gridAbove(waitingPinReach(search_, search_.current.fullWidth[layer], layer), grid);
    for (int steps = 0; steps <= mostSteps; ++steps)
      for (const coord_t at : {nearest - steps * step, nearest + steps * step})
        if (at >= range.low && at <= range.high && std::ranges::find(lines, at) == lines.end())
          lines.push_back(at);
  }

  // Vias that follow each other in steps stand side by side: near where the way comes in, as far apart as the
  // rules ask for.
  void addStepLines(size_t i, bool vertical, std::vector<coord_t>& lines) const {
    const search_node_t& node = *chain_[i].node;
    const via_extents_t* extents = search_.current.vias[node.layer].get();
    if (!extents) return;
    const coord_t grid = search_.design.rules.viaGrid;
    const range_t range = viaRange(node, vertical);
    const coord_t nearest = snapped(chain_[i].entry, vertical, range, grid);
    const box_t& copper = extents->largest;
    const coord_t size = vertical ? copper.ur.x - copper.ll.x : copper.ur.y - copper.ll.y;
    const coord_t step = gridAbove(size + search_.design.spacing.viaClearance[node.layer], grid);
    for (const coord_t at : {nearest, nearest - step, nearest + step})
      if (at >= range.low && at <= range.high && std::ranges::find(lines, at) == lines.end())
        lines.push_back(at);
  }
  // So that the way can run straight through the via.
  void addLinesOfJoints(bool vertical, const range_t& range, coord_t grid,
                        std::vector<coord_t>& lines) const {
    for (const box_t& joint : {targetJoint_, sourceJoint_}) {
      const point_t middle = boxCentre(joint);
      const coord_t at = nearGridCoord(vertical ? middle.x : middle.y, grid);
      if (at >= range.low && at <= range.high && std::ranges::find(lines, at) == lines.end())
        lines.push_back(at);
    }
  }
  bool hasSeveralVias() const {
    return std::ranges::count_if(chain_, [](const chain_node_t& at) { return isViaNode(at.node->kind); }) > 1;
  }

  void addViaPlaces(size_t i, std::vector<exit_t>& exits) const {
    const search_node_t& node = *chain_[i].node;
    const bool intoArea = i == 1 && entersThroughVia() && isCopperArea(chain_.front().node->marker->kind);
    const bool inSteps = search_.design.rules.blindVias && hasSeveralVias();
    const auto lines = [&](bool vertical) {
      const range_t range = viaRange(node, vertical);
      const coord_t grid = search_.design.rules.viaGrid;
      std::vector<coord_t> found;
      if (intoArea) {  // it may be entered anywhere
        addLinesPastPins(i, vertical, range, grid, MOST_STEPS_INTO_AREA, found);
        return found;
      }
      found = linesThrough(i, vertical, range, grid, MOST_VIA_LINES);
      addLinesOfJoints(vertical, range, grid, found);
      if (inSteps) addStepLines(i, vertical, found);
      if (!search_.design.options.reroute)  // what is laid again later need not go aside
        addLinesPastPins(i, vertical, range, grid, MOST_STEPS_ASIDE, found);
      return found;
    };
    const std::vector<coord_t> xs = lines(true), ys = lines(false);
    for (const coord_t x : xs)
      for (const coord_t y : ys) exits.push_back({{x, y}});
  }

  const search_t& search_;
  const std::vector<chain_node_t>& chain_;
  coord_t grid_;
  way_prices_t prices_;
  box_t targetJoint_, sourceJoint_;
  std::vector<line_t> lines_[2];  // horizontal, vertical
};

}  // namespace

corridor_t makeCorridor(const search_t& search, const std::vector<chain_node_t>& chain) {
  return corridor_builder_t(search, chain).build();
}

}  // namespace kavit
