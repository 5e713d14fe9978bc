/*
 * Replaces mitred corners, diagonals or arcs according to the routing options, by horizontal and
 * vertical pieces. collect() gathers the selected mitres net by net; straightenAll() then tries
 * ways around each corner, and halveAll() splits the diagonals that found no room so that the next
 * round can try shorter ones. A way is taken when its pieces are clear and changeInOrder() accepts
 * the new shape. The list of tracks shrinks with each success and grows with each split, and what
 * remains in it at the end is reported.
 */
#include "tools/edit/unmitre.h"

#include <algorithm>
#include <deque>
#include <string_view>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "geometry/grid.h"
#include "router/search/crossing_prices.h"
#include "runtime/program/user_interface.h"
#include "tools/drag/corner_legs.h"
#include "tools/net_edit.h"
#include "tools/why_unchanged.h"

namespace kavit {

namespace {

// Tracks are halved between rounds but not after the last, so a diagonal ends up in four parts at
// most.
constexpr int ROUNDS = 3;

// Ways around a corner in the order in which they are tried, by what the track continues at its start and at
// its end: a horizontal track, a vertical one, anything else. X goes along x first and Y along y; x and y
// turn half way.
constexpr std::string_view WAYS[3][3] = {
    {"xXYy", "XYxy", "XYxy"},
    {"YXxy", "yXYx", "YXyx"},
    {"YXxy", "XYyx", "XYxy"},
};

// The index into WAYS: 0 for horizontal, 1 for vertical, 2 for anything else, including no
// neighbour.
size_t kindOf(const item_t* neighbour) {
  if (!neighbour) return 2;
  return neighbour->kind == item_kind_t::x_track ? 0 : neighbour->kind == item_kind_t::y_track ? 1 : 2;
}

// The bounds themselves do not count: a turn at an end would leave a piece of no length.
bool isWithin(coord_t value, coord_t a, coord_t b) {
  return std::min(a, b) < value && value < std::max(a, b);
}

// The corners of a way; none when it cannot turn half way.
std::vector<point_t> cornersOf(char way, point_t from, point_t to, coord_t grid) {
  // From (0,0) to (100,60) on a grid of 10 the middle is (50,30). Way x turns at (50,0) and
  // (50,60), way y at (0,30) and (100,30). On a short track the grid can pull the middle onto an
  // end, and then there is no such way.
  const point_t middle = nearGridPoint(midPoint(from, to), grid);
  switch (way) {
    case 'X':
      return {{to.x, from.y}};
    case 'Y':
      return {{from.x, to.y}};
    case 'x':
      if (isWithin(middle.x, from.x, to.x)) return {{middle.x, from.y}, {middle.x, to.y}};
      return {};
    default:
      if (isWithin(middle.y, from.y, to.y)) return {{from.x, middle.y}, {to.x, middle.y}};
      return {};
  }
}

class unmitre_run_t {
 public:
  explicit unmitre_run_t(design_t& design) : design_(design), grid_(design.rules.trackGrid) {}

  left_over_t run(const std::vector<net_t*>& nets) {
    for (net_t* net : nets) {
      if (checkInterrupt()) break;
      if (!net->isUnassigned()) collect(*net);
    }
    const redraw_pause_t pause(tracks_.size() >= MANY_CHANGES);
    for (int round = 0; round < ROUNDS; ++round) {
      // Each track gets a chance at its first choice before any may use its second, so a poor way
      // for one does not block a good one for another.
      for (size_t ways = 1; ways <= WAYS[0][0].size(); ++ways) straightenAll(ways);
      if (round + 1 < ROUNDS) halveAll();
    }
    tidyItems(design_, tracks_);
    // Tracks may have been deleted or straightened by the tidying, so both are tested before a
    // reason is given.
    for (item_t* track : tracks_)
      if (!isDeleted(*track) && isMitre(*track))
        left_.add(keptByRules_.contains(track) ? why_left_t::netRules : why_left_t::noRoom);
    return left_;
  }

 private:
  bool isMitre(const item_t& item) const;
  void collect(net_t& net);
  void straightenAll(size_t ways);
  bool straighten(item_t& track, size_t ways);
  bool isClear(item_t& track, const std::vector<point_t>& way);
  void halveAll();

  design_t& design_;
  const coord_t grid_;
  // Grows without moving earlier entries. The edits stay open until the run object goes, thus
  // through all rounds and the last tidying.
  std::deque<net_edit_t> edits_;
  std::vector<item_t*> tracks_;
  // Tracks for which a clear way was found but turned down by changeInOrder(). They are reported
  // with another reason than those without room.
  std::unordered_set<const item_t*> keptByRules_;
  left_over_t left_;
};

bool unmitre_run_t::isMitre(const item_t& item) const {
  const tool_options_t& options = design_.options;
  if (options.curvedRoutes) return item.kind == item_kind_t::curved_track;
  // With an angle option of 0 tracks of any angle count; otherwise only true diagonals do.
  return item.kind == item_kind_t::angled_track && (options.angle == 0 || isDiagonalTrack(item));
}

void unmitre_run_t::collect(net_t& net) {
  // Comes before the walk over the items, so that the pointers collected are those of the tidied
  // net.
  tidyNetStart(design_, net);
  edits_.emplace_back(design_, net);
  for (item_t* item : itemsOf(net)) {
    if (!item->selected || item->fixState == fix_state_t::fixed || isWireBond(design_, *item)) continue;
    // Held items are dropped by the next test, so a reason for being out of reach must be noted
    // before it.
    if (isMitre(*item)) left_.add(whyOutOfReach(design_, *item));
    if (isFixedOrHeld(*item)) continue;
    if (isMitre(*item))
      tracks_.push_back(item);
    else if (item->kind == item_kind_t::curved_track)
      left_.add(why_left_t::cornersAreStraight);
    else if (item->kind == item_kind_t::angled_track)
      left_.add(design_.options.curvedRoutes ? why_left_t::cornersAreCurved : why_left_t::anglesAreSet);
  }
}

// One track that gives way may make room for another.
void unmitre_run_t::straightenAll(size_t ways) {
  // Goes on until a sweep removes nothing. Each further sweep needs a shorter list, so the loop
  // ends.
  for (bool changed = true; changed && !checkInterrupt();) {
    const size_t before = tracks_.size();
    std::erase_if(tracks_, [&](item_t* track) { return isDeleted(*track) || straighten(*track, ways); });
    changed = tracks_.size() < before;
  }
}

bool unmitre_run_t::straighten(item_t& item, size_t ways) {
  const edge_t edge = asTrack(item).edge;
  // For direction 2 the item's contacts run against its edge. They are swapped so that atStart
  // belongs to edge.start, as the choice from WAYS expects.
  const bool reversed = trackDirection(item) == 2;
  const item_t *atStart = item.start.first(), *atEnd = item.end.first();
  if (reversed) std::swap(atStart, atEnd);
  for (const char way : WAYS[kindOf(atStart)][kindOf(atEnd)].substr(0, ways)) {
    const std::vector<point_t> corners = cornersOf(way, edge.start, edge.end, grid_);
    std::vector<point_t> points{edge.start};
    points.insert(points.end(), corners.begin(), corners.end());
    points.push_back(edge.end);
    // With ends (0,0) and (100,0) way X puts its corner at (100,0), the same as the end. Without
    // this step a piece of no length would follow.
    points.erase(std::ranges::unique(points).begin(), points.end());  // an arc's ends may lie in one row
    if (corners.empty() || !isClear(item, points)) continue;
    const auto reshape = [&] {
      // The track first becomes one straight line between its ends. Each split then hands on the
      // remaining piece, which the next corner divides.
      reshapeTrack(design_, item, {edge.start, edge.end}, asTrack(item).width);
      std::vector<item_t*> pieces{&item};
      for (size_t i = 1; i + 1 < points.size(); ++i)
        pieces.push_back(splitTrackInTwo(design_, *pieces.back(), points[i]));
      tidyItems(design_, pieces);
    };
    if (changeInOrder(design_, *item.net(), reshape)) return true;
    keptByRules_.insert(&item);
  }
  return false;
}

// Pads that are not turned by right angles keep the track that leads to them.
bool unmitre_run_t::isClear(item_t& item, const std::vector<point_t>& way) {
  for (size_t i = 1; i < way.size(); ++i) {
    // A trial piece with the net, width and layer of the real track; the design itself stays
    // unchanged while a way is tested.
    track_item_t piece =
        trialTrack(design_, *item.net(), {way[i - 1], way[i]}, asTrack(item).width, item.layers.low);
    if (!itemIsClear(design_, piece, NEW_ROUTING)) return false;
    for (const contact_side_t side : {AT_START, AT_END}) {
      item_t* end = followTrack(item, side);
      if (end && padAtOddAngle(*end) && !itemsSeparated(design_, piece, *end)) return false;
    }
  }
  return true;
}

void unmitre_run_t::halveAll() {
  // The count is taken first, so halves appended in this loop are not split again before they have
  // been tried.
  for (size_t i = 0, count = tracks_.size(); i < count; ++i) {
    item_t& track = *tracks_[i];
    if (isDeleted(track) || !isDiagonalTrack(track)) continue;
    const line_t line = itemEndPoints(track);
    const coord_t x = nearGridCoord(midPoint(line.start, line.end).x, grid_);
    if (!isWithin(x, line.start.x, line.end.x)) continue;
    const int slope = (line.end.x > line.start.x) == (line.end.y > line.start.y) ? 1 : -1;
    // Only x is put on the grid; y follows from the slope, so that the point stays on the
    // diagonal. From (0,100) to (60,40) with x at 20 the slope is -1 and y is 80.
    const point_t middle{x, line.start.y + slope * (x - line.start.x)};
    item_t* half = nullptr;
    if (changeInOrder(design_, *track.net(), [&] { half = splitTrackInTwo(design_, track, middle); }))
      tracks_.push_back(half);
  }
}

}  // namespace

left_over_t unmitreNets(design_t& design, const std::vector<net_t*>& nets) {
  // Opens no command itself, unlike unmitreSelectedNets().
  return unmitre_run_t(design).run(nets);
}

left_over_t unmitreSelectedNets(design_t& design) {
  const command_scope_t command(design, "Unmitering");
  return unmitreNets(design, selectedNets(design));
}

}  // namespace kavit
