/*
 * Judges an edit after it was made, and undoes it if it brought new trouble. While a
 * checked_step_t exists, events of the design tell it which tracks had covered ends, which
 * conflicts the leaving items had and which items were added; madeErrors then compares the board
 * with these records. A second watcher counts order, delay and crossing errors of nets before and
 * after. Both must exist before the first change, and changeTracksChecked uses them for a whole
 * list of tracks and then, if that fails, for single ones.
 */
#include "tools/checked_step.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "checks/copper_ways.h"
#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/measuring/track_backoff.h"
#include "design/records/pad_shapes.h"
#include "runtime/program/user_interface.h"

namespace kavit {

bool checked_step_t::wasChanged(const item_t& item) const {
  const auto found = changedItems_.find(item.slot);
  return found != changedItems_.end() && found->second == design_.store.handle(&item);
}

void checked_step_t::netChanging(net_t& net) {
  // The covers have to be those from before the step, so a net that is kept already is not read
  // again.
  if (isKept(net)) return;
  way_back_t::netChanging(net);
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind)) continue;
    const track_item_t& track = asTrack(*item);
    if (endBackoff(track, track.start.first()) > 0 || endBackoff(track, track.end.first()) > 0)
      covered_[item->slot] = {design_.store.handle(item), trackBackoff(track)};
  }
}

void checked_step_t::itemAdded(item_t& item) {
  changedItems_[item.slot] = design_.store.handle(&item);
}

// Of an item that the step has not touched itself. What covered the end of a track may be gone already.
bool checked_step_t::forEachOldConflict(item_t& item, const std::function<bool(item_t&)>& visit) const {
  const auto found = covered_.find(item.slot);
  if (found == covered_.end() || found->second.track != design_.store.handle(&item))
    return forEachConflict(design_, item, visit, NEW_ROUTING);
  const std::optional<edge_t>& counts = found->second.counts;
  if (!counts) return false;
  const track_item_t& track = asTrack(item);
  track_item_t core = trialTrack(design_, *track.net(), *counts, track.width, track.layers.low);
  return forEachConflict(design_, core, visit, NEW_ROUTING);
}

// Beside the board, where parked components keep their tracks, and not across its edge.
bool checked_step_t::isParked(item_t& item, const item_t& outline) const {
  // Callers meet the outline in a search with NEW_ROUTING. The search here goes without it, and an
  // item counts as parked if the outline does not turn up again.
  return outline.kind == item_kind_t::board_outline &&
         !forEachConflict(design_, item, [&](const item_t& other) { return &other == &outline; });
}

bool checked_step_t::wasParked(item_t& item, const item_t& outline) const {
  return parkedBefore_.contains(item.net()) && isParked(item, outline);
}

void checked_step_t::countConflict(conflicts_by_nets_t& conflicts, item_t& item, const item_t& other) {
  // Sorted by address, the two nets give the same key whichever item is looked at first. The list
  // form of std::minmax returns values, so no reference to a temporary is kept.
  conflicts_t& found = conflicts[std::minmax({item.net(), other.net()})];
  ++found.places;
  found.shorts +=
      forEachShapePart(item, [&](const item_part_t& shape) { return copperTouches(other, shape); });
}

// Two items that the step has not touched yet were like this before it.
void checked_step_t::itemLeaving(item_t& item) {
  if (wasChanged(item)) return;
  const spacing_mode_scope_t rules(design_, spacing_mode_t::minimum);
  std::set<const item_t*> met;  // some are visited more than once
  // Conflicts with items that the step has already changed are passed over, as they say nothing
  // about the state before it.
  forEachOldConflict(item, [&](const item_t& other) {
    if (isParked(item, other))
      parkedBefore_.insert(item.net());
    else if (!wasChanged(other) && met.insert(&other).second)
      countConflict(conflictsBefore_, item, other);
    return false;
  });
}

bool checked_step_t::hasNewConflict(item_t& item) const {
  return forEachConflict(
      design_, item,
      [&](const item_t& other) {
        // Nets that were too close before are left to hasMoreConflicts, which compares numbers.
        return !conflictsBefore_.contains(std::minmax({item.net(), other.net()})) && !wasParked(item, other);
      },
      NEW_ROUTING);
}

// One that has changed itself is looked at like everything else.
bool checked_step_t::hasLostCover(const covered_t& before) const {
  item_t* item = design_.store.find(before.track);
  if (!item || !item->indexed || wasChanged(*item) || trackBackoff(*item) == before.counts) return false;
  std::set<const net_t*> metAnyway;
  // What the track met before is compared by net, so another item of the same net is no new
  // conflict.
  forEachOldConflict(*item, [&](const item_t& other) {
    metAnyway.insert(other.net());
    return false;
  });
  return forEachConflict(
      design_, *item, [&](const item_t& other) { return !metAnyway.contains(other.net()); }, NEW_ROUTING);
}

// A push may lay tracks over pads and vias of their net, or part them, where they have no copper yet.
bool checked_step_t::padsLackRoom(item_t& item) const {
  return std::ranges::any_of(padsToGetCopper(design_, item), [&](const bare_pad_t& bare) {
    // The part has to be in place for the search to see it. Where there is room it stays, so a
    // check that finds nothing wrong can still have added copper to pads.
    item_part_t* part = addPadLayerPart(design_, *bare.pad, bare.layer);
    if (!part || !hasNewConflict(*bare.pad)) return false;
    deletePart(design_, part);
    return true;
  });
}

checked_step_t::conflicts_by_nets_t checked_step_t::conflictsNow() const {
  conflicts_by_nets_t conflicts;
  for (const auto& [slot, changed] : changedItems_) {
    item_t* item = design_.store.find(changed);
    if (!item || !item->indexed) continue;
    std::set<const item_t*> met;
    forEachConflict(
        design_, *item,
        [&](const item_t& other) {
          // Two changed items meet in both of their searches. The map runs by slot, so items in
          // slots 4 and 9 are counted at 4 and skipped at 9.
          const bool hasCounted = wasChanged(other) && other.slot < item->slot;
          if (!hasCounted && !wasParked(*item, other) && met.insert(&other).second)
            countConflict(conflicts, *item, other);
          return false;
        },
        NEW_ROUTING);
  }
  return conflicts;
}

// Nets that are too close somewhere must not be so elsewhere, nor touch.
bool checked_step_t::hasMoreConflicts() const {
  if (conflictsBefore_.empty()) return false;
  return std::ranges::any_of(conflictsNow(), [this](const auto& now) {
    // Pairs without an earlier entry are left to hasNewConflict. Two places before and two now
    // pass, unless more of them are shorts.
    const auto before = conflictsBefore_.find(now.first);
    return before != conflictsBefore_.end() &&
           (now.second.places > before->second.places || now.second.shorts > before->second.shorts);
  });
}

bool checked_step_t::madeErrors() const {
  const auto isTooClose = [this](const auto& changed) {
    item_t* item = design_.store.find(changed.second);
    // Pads hide less of the end of a wide track once they have their copper.
    return item && item->indexed && (padsLackRoom(*item) || hasNewConflict(*item));
  };
  // The changed items come first because padsLackRoom adds copper to pads, which alters the ends
  // that hasLostCover then measures.
  return std::ranges::any_of(changedItems_, isTooClose) ||
         std::ranges::any_of(covered_, [this](const auto& each) { return hasLostCover(each.second); }) ||
         pinOrders_.takesNewShortCuts() || hasMoreConflicts();
}

bool checked_step_t::mendedErrors() const {
  const auto total = [](const conflicts_by_nets_t& conflicts) {
    int sum = 0;
    for (const auto& [nets, found] : conflicts) sum += found.places;
    return sum;
  };
  // madeErrors runs before the count, so copper that it adds to pads is included. Three places
  // before and two now count as mended.
  return !conflictsBefore_.empty() && !madeErrors() && total(conflictsNow()) < total(conflictsBefore_);
}

clear_test_t clearTestOf(design_t& design) {
  if (design.options.errors) return {};
  // The test holds a reference, so the design has to outlive it.
  return [&design](item_t& item) { return itemIsClear(design, item, NEW_ROUTING); };
}

net_rules_watch_t::net_rules_watch_t(design_t& design, bool mayCross) : design_(design), mayCross_(mayCross) {
  design.listeners.push_back(this);
}

net_rules_watch_t::~net_rules_watch_t() {
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

bool net_rules_watch_t::areKept() const {
  return std::ranges::all_of(errorsBefore_,
                             [&](const auto& net) { return countErrors(*net.first) <= net.second; });
}

void net_rules_watch_t::netChanging(net_t& net) {
  if ((net.ordered || !mayCross_) && !errorsBefore_.contains(&net))
    errorsBefore_.emplace(&net, countErrors(net));
}

int net_rules_watch_t::countErrors(net_t& net) const {
  const int crossings = mayCross_ ? 0 : static_cast<int>(copper_ways_t(design_, net).countCrossings());
  if (!net.ordered) return crossings;
  // The counts below may move the root, so it is noted here and put back before returning.
  item_t* const root = net.root;
  const int errors = crossings + countOrderErrors(design_, net) + countDelayViolations(design_, net);
  rerootAtItem(design_, *root);
  return errors;
}

namespace {

bool changeOrTakeBack(design_t& design, const std::vector<item_t*>& tracks,
                      const std::function<void(item_t&)>& change, bool mayCross) {
  checked_step_t step(design);
  const net_rules_watch_t rules(design, mayCross);
  // An earlier change may have replaced a track or removed it; null is skipped. After an interrupt
  // the rest stay as they are, and what was done is still checked.
  for (item_t* track : tracks)
    if (item_t* now = resolveReplacedItem(track); now && !checkInterrupt()) change(*now);
  if (!step.madeErrors() && rules.areKept()) return true;
  step.takeBack();
  return false;
}

}  // namespace

// All at once first: keeping a net for each of its tracks takes long, and is seldom needed.
void changeTracksChecked(design_t& design, const std::vector<item_t*>& tracks,
                         const std::function<void(item_t&)>& change, bool mayCross) {
  // The pointers in tracks are used again after changes and after a take-back, so the items must
  // outlive both.
  const deferred_delete_t deferred(design);
  if (changeOrTakeBack(design, tracks, change, mayCross)) return;
  for (item_t* track : tracks) changeOrTakeBack(design, {track}, change, mayCross);
}

}  // namespace kavit
