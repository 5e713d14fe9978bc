/*
 * Moves orthogonal tracks to where they keep the optimum spacing, as far as there is room. Both
 * entry points go through spaceNets(), which first holds what must not move and then treats net
 * after net. One takes all tracks and reports how much of their length is clear, the other takes
 * the selection and counts what is still too close. Checks use the optimum spacing only while a
 * spacing_mode_scope_t for it is alive.
 */
#include "tools/edit/optimum_spacing.h"

#include "checks/clearance_check.h"
#include "checks/short_cuts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "push/push_engine.h"
#include "runtime/program/user_interface.h"
#include "tools/checked_step.h"
#include "tools/drag/track_ends.h"
#include "tools/why_unchanged.h"

namespace kavit {

// Covers all nets, not just those that are to be spaced, because pushing also moves the tracks of
// others. The holds have to last until the spacing is done.
void holdWhatStays(design_t& design, held_items_t& held) {
  holdAllLooseJoints(design, held);
  for (const auto& net : design.nets)
    for (item_t* item : itemsOf(*net)) {
      if (isRouting(item->kind) && !itemInRoutingArea(design, *item)) held.hold(design, *item);
    }
}

// An optimum equal to the minimum doesn't count: 8 and 8 ask for nothing more than the usual
// checks.
bool designHasOptimumSpacings(const design_t& design) {
  const spacing_rules_t& spacing = design.spacing;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    for (const spacing_rule_t rule : {TRACK_VIA, TRACK_TRACK, TRACK_PAD}) {
      const auto at = static_cast<size_t>(layer);
      if (spacing.optimum[rule][at] > spacing.minimum[rule][at]) return true;
    }
  return false;
}

namespace {

// First the track finds the best place between its neighbours. They make room only if that was not enough.
void spaceTrack(push_engine_t& push, item_t& track) {
  // Has to come before the check below, which would otherwise accept a track that keeps only the
  // minimum.
  const spacing_mode_scope_t optimum(push.design(), spacing_mode_t::optimum);
  if (itemIsClear(push.design(), track)) return;
  pushItemAside(push, track, 0);
  if (push.design().options.pushing && !isDeleted(track)) pushItemAside(push, track);
}

void spaceNet(push_engine_t& push, net_t& net, bool onlySelected) {
  design_t& design = push.design();
  // A jog of less than half its width lies in the ends of its neighbours. It would only draw these out.
  const auto isToBeSpaced = [&](item_t& item) {
    // At a width of 10, a length of 5 is left alone and 6 is spaced.
    return isOrthogonalTrack(item.kind) && 2 * itemLength(item) > asTrack(item).width &&
           itemInRoutingArea(design, item);
  };
  tidyNetStart(design, net);
  // Spacing one track can delete others that are still in the list. Deletion waits until the list
  // is done with, so that its pointers stay usable.
  const deferred_delete_t deferred(design);
  std::vector<item_t*> tracks = itemsOf(net);
  std::erase_if(tracks,
                [&](item_t* item) { return (onlySelected && !item->selected) || !isToBeSpaced(*item); });
  const auto space = [&](item_t& track) {
    // Asked again, as spacing the tracks before this one may have changed its length or place.
    if (isToBeSpaced(track)) spaceTrack(push, track);
  };
  changeTracksChecked(design, tracks, space, false);
}

void spaceNets(push_engine_t& push, const std::vector<net_t*>& nets, bool onlySelected) {
  held_items_t held;
  holdWhatStays(push.design(), held);
  for (net_t* net : nets) {
    if (checkInterrupt()) return;
    if (!net->isUnassigned()) spaceNet(push, *net, onlySelected);
  }
}

// Weighs tracks by length: 300 clear and 100 too close give 75. It counts all tracks, also
// diagonal and held ones that spacing leaves alone. Without any track length the answer is 100,
// which also avoids dividing by zero.
double clearPercent(design_t& design, const std::vector<net_t*>& nets) {
  const spacing_mode_scope_t optimum(design, spacing_mode_t::optimum);
  double total = 0, clear = 0;
  for (const net_t* net : nets) {
    if (net->isUnassigned()) continue;
    for (item_t* item : itemsOf(*net)) {
      if (!isTrack(item->kind)) continue;
      const double length = itemLength(*item);
      total += length;
      if (itemIsClear(design, *item)) clear += length;
    }
  }
  return total < 1 ? 100 : 100 * clear / total;
}

}  // namespace

double optimumSpacePass(push_engine_t& push, const std::vector<net_t*>& nets) {
  spaceNets(push, nets, false);
  return clearPercent(push.design(), nets);
}

left_over_t optimumSpaceSelection(push_engine_t& push) {
  design_t& design = push.design();
  const command_scope_t command(design, "Optimum Spacing");
  const tool_options_t& options = design.options;
  // One positive option or one rule above its minimum is enough to go on. Otherwise the command
  // ends before anything is touched.
  if (options.optimumTrackTrack <= 0 && options.optimumTrackVia <= 0 && options.optimumTrackPad <= 0 &&
      !designHasOptimumSpacings(design))
    return why_left_t::noOptimumSpacing;
  spaceNets(push, selectedNets(design), true);
  left_over_t left;
  const spacing_mode_scope_t optimum(design, spacing_mode_t::optimum);
  // Looks at the selection as it is after spacing. The first reason that applies is counted:
  // fixed, then out of reach, and noRoom for tracks that were free to move.
  forEachSelectedItem(design, [&](item_t& item) {
    if (isTrack(item.kind) && !isWireBond(design, item) && !itemIsClear(design, item))
      left.add(item.fixState == fix_state_t::fixed
                   ? why_left_t::fixed
                   : whyOutOfReach(design, item).value_or(why_left_t::noRoom));
  });
  return left;
}

}  // namespace kavit
