/*
 * Cuts corners in two stages. First the corners at the ends of selected tracks are collected from
 * all nets, held and sorted into lists by the sides on which their tracks lie. Then each list is
 * worked through: a corner is released, looked up anew, given a size and cut, by moving its
 * junction or by an arc. A size depends on the corners that still wait at the other ends of its
 * tracks, so collecting has to be complete before the first cut. At the end the remaining holds
 * are released and the junctions that were met are tidied.
 */
#include "tools/edit/mitre.h"

#include <algorithm>
#include <array>
#include <deque>
#include <optional>
#include <unordered_set>

#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "geometry/grid.h"
#include "runtime/program/user_interface.h"
#include "tools/drag/corner_legs.h"
#include "tools/drag/track_ends.h"
#include "tools/edit/mitre_size.h"
#include "tools/net_edit.h"
#include "tools/why_unchanged.h"

namespace kavit {

namespace {

// Corners wait in a list for each kind, and branches of three tracks in the last one. Of one kind the corner
// farthest on the side of the cut comes first, so that its neighbour knows what remains of the track between
// them.
constexpr size_t BRANCHES = MITRE_CORNERS.size();

// A branch has three sides and matches no entry, so the search ends behind the last one and gives
// BRANCHES. LEFT | BOTTOM gives 0, LEFT | RIGHT | TOP gives 4.
size_t listOf(const corner_t& corner) {
  return static_cast<size_t>(std::ranges::find(MITRE_CORNERS, corner.sides) - MITRE_CORNERS.begin());
}

// Sorts by the sum of both coordinates, with the sign turned for RIGHT and TOP. For LEFT | BOTTOM,
// corners at (10, 10) and (30, 20) get 20 and 50, so the first stays ahead. For RIGHT | TOP they
// get -20 and -50, and the order is reversed. The sum is formed in 64 bits, so it can't overflow.
void sortTowardsCut(std::vector<item_t*>& junctions, int sides) {
  std::ranges::stable_sort(junctions, {}, [sides](const item_t* junction) {
    const point_t at = referencePoint(*junction);
    return (sides & LEFT ? int64_t{at.x} : -int64_t{at.x}) + (sides & BOTTOM ? at.y : -at.y);
  });
}

class mitre_run_t {
 public:
  explicit mitre_run_t(design_t& design) : design_(design) {}

  left_over_t run(const std::vector<net_t*>& nets) {
    for (net_t* net : nets) {
      if (checkInterrupt()) break;
      if (!net->isUnassigned()) collect(*net);
    }
    // Counted here and not in queue(), which meets the same junction once for each selected track
    // that ends on it.
    left_.add(why_left_t::offGrid, offGrid_.size());
    for (size_t i = 0; i < lists_.size(); ++i) {
      if (i != BRANCHES) sortTowardsCut(lists_[i], MITRE_CORNERS[i]);
      for (item_t* junction : lists_[i]) {
        if (checkInterrupt()) break;
        // Tidying around an earlier mitre can remove junctions that are still in a list.
        if (!isDeleted(*junction)) mitre(*junction);
      }
    }
    // After an interrupt some corners are still held. They are let go before the junctions are
    // tidied.
    waiting_.release();
    if (hasMitred_)
      tidyItems(design_, met_);
    else  // the tracks stay as they were
      for (item_t* junction : met_) tidyJunction(design_, *junction, false);
    return left_;
  }

 private:
  void collect(net_t& net);
  void queue(item_t& junction);
  void mitre(item_t& junction);
  std::optional<why_left_t> tryToCut(item_t& junction, const corner_t& corner);
  coord_t sizeLimit(const corner_t& corner) const;
  coord_t shareOf(const corner_end_t& end) const;
  bool isWaiting(const item_t* junction) const { return junction && queued_.contains(junction); }
  void cutCorner(item_t& junction, const corner_t& corner, coord_t size);
  void insertArc(item_t& junction, const corner_t& corner, coord_t size);

  design_t& design_;
  // One for each net, open until the whole run is over, as the cuts come after all nets are
  // collected.
  std::deque<net_edit_t> edits_;
  held_items_t waiting_;  // corners that wait, so that mitres beside them leave them alone
  std::array<std::vector<item_t*>, BRANCHES + 1> lists_;
  // Corners leave queued_ when their turn comes, so it tells which neighbours have yet to take
  // their share of a track.
  std::unordered_set<const item_t*> queued_, offGrid_;
  std::vector<item_t*> met_;  // all junctions that were looked at
  bool hasMitred_ = false;
  left_over_t left_;
};

// Tidies the net before its items are listed. Fixed tracks add no reason here, but their corners
// are still looked at, and findCorner() turns those down.
void mitre_run_t::collect(net_t& net) {
  tidyNetStart(design_, net);
  edits_.emplace_back(design_, net);
  for (item_t* item : itemsOf(net)) {
    if (!item->selected || !isTrack(item->kind) || isWireBond(design_, *item)) continue;
    left_.add(item->fixState == fix_state_t::fixed ? std::nullopt : whyOutOfReach(design_, *item));
    for (item_t* end : listContacts(*item)) {
      // Two tracks may touch without a junction. They get one here, as a cut needs a junction to
      // move.
      if (isTrack(end->kind)) end = insertJunctionBetween(design_, *item, *end);
      if (end->kind == item_kind_t::junction) queue(*end);
    }
  }
}

// Holding the junction is also what marks it as queued: when the second track of a corner leads
// here again, the first test ends the call.
void mitre_run_t::queue(item_t& junction) {
  if (isFixedOrHeld(junction)) return;  // also when it is queued already
  met_.push_back(&junction);
  const std::optional<corner_t> corner = findCorner(design_, junction);
  if (!corner) return;
  if (corner->at != nearGridPoint(corner->at, design_.rules.trackGrid)) {
    offGrid_.insert(&junction);
    return;
  }
  lists_[listOf(*corner)].push_back(&junction);
  queued_.insert(&junction);
  waiting_.hold(design_, junction);
}

// Ends the hold that queue() placed, then looks the corner up again, since cuts at the neighbours
// may have shortened or changed its tracks. Where it is no corner any more, nothing is done or
// counted.
void mitre_run_t::mitre(item_t& junction) {
  setObjectFixState(design_, junction, fix_state_t::unfixed);
  queued_.erase(&junction);
  const std::optional<corner_t> corner = findCorner(design_, junction);
  if (corner) left_.add(tryToCut(junction, *corner));
}

std::optional<why_left_t> mitre_run_t::tryToCut(item_t& junction, const corner_t& corner) {
  const tool_options_t& options = design_.options;
  if (options.mitreMax > 0 && options.mitreMin > options.mitreMax) return why_left_t::mitreLimits;
  // A lower limit of 0 still asks for a size of 1, as a mitre of size 0 is none. With a lower
  // limit of 50 and room for 30, the size becomes 0 without measuring, and noRoom is the answer.
  const coord_t least = std::max(options.mitreMin, 1), limit = sizeLimit(corner);
  const coord_t size = limit < least ? 0 : clearMitreSize(design_, corner, limit);
  if (size < least) return why_left_t::noRoom;
  if (!changeInOrder(design_, *corner.net, [&] { cutCorner(junction, corner, size); }))
    return why_left_t::netRules;
  hasMitred_ = true;
  return std::nullopt;
}

void mitre_run_t::cutCorner(item_t& junction, const corner_t& corner, coord_t size) {
  if (design_.options.curvedRoutes) return insertArc(junction, corner, size);

  // A corner moves along its horizontal track, a branch towards the one track without a counterpart.
  point_t to = corner.at;
  // The junction of a LEFT | BOTTOM corner at (100, 100) with size 20 goes to (80, 100), where
  // mitrePiece() has its start. For a branch with LEFT and RIGHT the two steps in x cancel out,
  // and only the step in y remains. A branch with BOTTOM and TOP moves in x alone.
  const int sides = corner.sides;
  if (sides & LEFT) to.x -= size;
  if (sides & RIGHT) to.x += size;
  if (sides == (LEFT | RIGHT | BOTTOM)) to.y -= size;
  if (sides == (LEFT | RIGHT | TOP)) to.y += size;
  moveCorner(design_, junction, to);
  tidyJunction(design_, junction, true);
}

// Pads at the ends come first: a mitre may take all of a track that leads to one. Otherwise it leaves its
// neighbours their share.
coord_t mitre_run_t::sizeLimit(const corner_t& corner) const {
  coord_t most = design_.options.mitreMax > 0 ? design_.options.mitreMax : NO_DISTANCE;
  coord_t share = most, toPad = NO_DISTANCE;
  for (const corner_end_t& end : corner.ends) {
    most = std::min(most, end.length);
    share = std::min(share, isWaiting(end.item) ? shareOf(end) : end.length);
    if (end.isPad()) toPad = std::min(toPad, end.length);
  }
  // most is never above toPad unless no track leads to a pad. Where they are equal, the track to
  // the pad is the shortest and within the user's limit, so it may go completely: 40 to a pad and
  // 100 on the other side give 40. With 100 to the pad and 60 to a waiting corner, the share of
  // the 60 counts.
  return most < toPad ? share : toPad;
}

// What the corner at the other end is likely to leave of the track between the two.
coord_t mitre_run_t::shareOf(const corner_end_t& between) const {
  const std::optional<corner_t> other = findCorner(design_, *between.item);
  if (!other) return between.length;
  coord_t wanted = between.length, toPad = NO_DISTANCE;
  for (const corner_end_t& end : other->ends) {
    // The track between the two corners is what is being shared out, so only the other tracks
    // limit the neighbour here.
    if (end.track == between.track) continue;
    wanted = std::min(wanted, isWaiting(end.item) ? end.length / 2 : end.length);
    if (end.isPad()) toPad = std::min(toPad, end.length);
  }
  const coord_t taken = clearMitreSize(design_, *other, wanted);
  // Of a track of 100, a neighbour that takes 30 leaves 70. One that could take 80 wants more than
  // half, and this corner gets 40. A neighbour that uses up its own track to a pad is expected to
  // take its full size, so only the rest is left.
  return taken == toPad || taken < between.length / 2 ? between.length - taken : taken / 2;
}

// Shortens both tracks to the ends of the arc and links the arc in between the junction and the
// vertical track. The junction then moves to the horizontal end. All this is done before the arc
// enters the design. With curved routes findCorner() accepts no branches, so there is exactly one
// vertical track and before is set.
void mitre_run_t::insertArc(item_t& junction, const corner_t& corner, coord_t size) {
  const edge_t arc = mitrePiece(corner.at, corner.sides, size, true);
  item_t* before = nullptr;
  for (const corner_end_t& end : corner.ends) {
    const bool isHorizontal = end.track->kind == item_kind_t::x_track;
    setTrackEnds(design_, *end.track, end.at, isHorizontal ? arc.start : arc.end);
    if (!isHorizontal) before = end.track;
  }
  item_t& piece =
      *createTrack(design_, junction.group, arc, corner.width, corner.layer, fix_state_t::unfixed);
  piece.selected = before->selected;
  insertBetween(piece, junction, *before);
  moveItemToPoint(design_, junction, arc.start);
  addItemToDesign(design_, piece);
  tidyAroundItem(design_, &piece);
}

}  // namespace

left_over_t mitreNets(design_t& design, const std::vector<net_t*>& nets) {
  return mitre_run_t(design).run(nets);
}

left_over_t mitreSelectedNets(design_t& design) {
  const command_scope_t command(design, "Mitering");
  return mitreNets(design, selectedNets(design));
}

}  // namespace kavit
