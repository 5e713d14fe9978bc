#include "router/passes/route_cleanup.h"

#include <algorithm>
#include <utility>

#include "checks/clearance_check.h"
#include "checks/delay_rules.h"
#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/router.h"
#include "router/search/closed_sides.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

// Tracks along one axis that nothing holds.
bool isMovable(const item_t* item) {
  return item && (item->kind == item_kind_t::x_track || item->kind == item_kind_t::y_track) &&
         item->fixState == fix_state_t::unfixed && !isDeleted(*item);
}

// A run of tracks from one on up to its start contacts, with their lines along the way.
struct run_t {
  item_t* track[4] = {};
  line_t line[4];  // from the track before to the track after
  int count = 0;

  explicit run_t(item_t& first) {
    for (item_t* item = &first; count < 4 && isMovable(item); item = item->start.first()) {
      const line_t upwards = itemCentreLine(*item);
      track[count] = item;
      line[count++] = {upwards.end, upwards.start};
    }
  }
  bool isHorizontal(int i) const { return track[i]->kind == item_kind_t::x_track; }
};

class cleanup_t {
 public:
  cleanup_t(design_t& design, net_t& net) : design_(design), net_(net) {}

  bool run() {
    order_keeper_t order(design_, net_);
    bool changedAny = false;
    for (item_t* item : itemsOf(net_)) {
      if (!isMovable(item)) continue;
      const auto change = [&] {
        changed_ = false;
        tidy(*item);
        return changed_;
      };
      changedAny |= order.apply(change) && changed_;
    }
    return changedAny;
  }

 private:
  void tidy(item_t& track) {
    joinCollinear(track);
    if (isMovable(&track)) pullDogLegToPad(track);
    if (isMovable(&track)) stepsToCorner(track);
    // They may have come to lie on other tracks that end where they do.
    for (item_t* reshaped : std::exchange(reshaped_, {})) tidyAroundItem(design_, reshaped);
  }
  void joinCollinear(item_t& track);
  void pullDogLegToPad(item_t& track);
  void stepsToCorner(item_t& track);

  // Whether a track can take another way.
  bool isClear(const item_t& track, const line_t& line) {
    track_item_t trial =
        trialTrack(design_, net_, lineSegment(line.start, line.end), asTrack(track).width, track.layers.low);
    return itemIsClear(design_, trial, NEW_ROUTING);
  }
  void reshape(item_t& track, const line_t& line) {
    beginChange();
    if (line.start == line.end)
      remove(track);
    else
      reshaped_.push_back(setTrackEnds(design_, track, line.start, line.end));
  }
  void remove(item_t& track) {
    beginChange();
    item_t *above = track.start.first(), *below = track.end.first();
    if (below) handOverRoots(track, below);
    if (above)
      bridgeOverItem(track);
    else
      detachAllContacts(track);
    deleteItem(design_, &track);
    // Two points of the net that lie on each other are one.
    if (above && below && isPointItem(above->kind) && isPointItem(below->kind))
      tidyJunction(design_, above->kind == item_kind_t::junction ? *above : *below, false);
  }
  void beginChange() {
    if (changed_) return;
    changed_ = true;
    tellNetChanging(design_, net_);
  }

  design_t& design_;
  net_t& net_;
  bool changed_ = false;
  std::vector<item_t*> reshaped_;
};

void cleanup_t::joinCollinear(item_t& track) {
  const run_t run(track);
  if (run.count < 2 || run.isHorizontal(0) != run.isHorizontal(1) ||
      asTrack(track).width != asTrack(*run.track[1]).width)
    return;
  const line_t joined{run.line[0].start, run.line[1].end};
  remove(*run.track[1]);
  reshape(track, joined);
}

// Two parallel tracks with a jog between them, one of them at a pad: the jog moves to the pad when that makes
// the short one go.
void cleanup_t::pullDogLegToPad(item_t& track) {
  const run_t run(track);
  if (run.count < 3 || run.isHorizontal(0) != run.isHorizontal(2) ||
      run.isHorizontal(0) == run.isHorizontal(1))
    return;
  const auto isPad = [](const item_t* item) { return item && isPadKind(item->kind); };
  const item_t *below = track.end.first(), *above = run.track[2]->start.first();
  const bool atStart = isPad(below);
  if (!atStart && !isPad(above)) return;
  const int near = atStart ? 0 : 2, far = 2 - near;

  const bool horizontal = run.isHorizontal(0);
  const auto along = [&](point_t p) { return horizontal ? p.x : p.y; };
  const coord_t first = along(run.line[0].end) - along(run.line[0].start);
  const coord_t second = along(run.line[2].end) - along(run.line[2].start);
  const bool isZ = (first > 0) == (second > 0);
  if (!isZ || std::abs(near == 0 ? first : second) >= std::abs(near == 0 ? second : first)) return;

  const point_t padEnd = near == 0 ? run.line[0].start : run.line[2].end;
  const point_t farEnd = near == 0 ? run.line[2].end : run.line[0].start;
  const point_t corner = horizontal ? point_t{padEnd.x, farEnd.y} : point_t{farEnd.x, padEnd.y};
  const line_t jog{padEnd, corner}, rest{corner, farEnd};
  if (!isClear(*run.track[1], jog) || !isClear(*run.track[far], rest)) return;
  remove(*run.track[near]);
  reshape(*run.track[1], jog);
  reshape(*run.track[far], rest);
}

// The outer two of four tracks are lengthened or cut to where they meet.
void cleanup_t::stepsToCorner(item_t& track) {
  const run_t run(track);
  if (run.count < 4 || run.isHorizontal(0) == run.isHorizontal(3)) return;
  const point_t from = run.line[0].start, to = run.line[3].end;
  const point_t corner = run.isHorizontal(0) ? point_t{to.x, from.y} : point_t{from.x, to.y};
  const line_t first{from, corner}, second{corner, to};
  if (!isClear(*run.track[0], first) || !isClear(*run.track[3], second)) return;
  remove(*run.track[1]);
  remove(*run.track[2]);
  reshape(*run.track[0], first);
  reshape(*run.track[3], second);
}

}  // namespace

void cleanUpRoutes(router_t& router, const std::vector<net_t*>& nets) {
  std::vector<net_t*> open = nets;
  // Fixed nets stay as they are, and the detours of some others are meant.
  std::erase_if(open,
                [](const net_t* net) { return net->fixState == net_fix_t::fixed || hasLeastDelays(*net); });
  while (!open.empty() && !checkInterrupt()) {
    std::erase_if(open, [&](net_t* net) {
      const closed_sides_t closed(router.design, *net);
      const deferred_delete_t deferred(router.design);
      return !cleanup_t(router.design, *net).run();
    });
  }
}

}  // namespace kavit
