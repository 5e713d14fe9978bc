#include "editor/callbacks/autoroute_command.h"

#include <algorithm>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/wire_bonds.h"
#include "design/records/inactive_layers.h"
#include "design/records/spacing_rules.h"
#include "editor/callbacks/left_text.h"
#include "editor/callbacks/tool_step.h"
#include "editor/editor.h"
#include "editor/glue/user.h"
#include "editor/windows/message_line.h"
#include "router/passes/autoroute.h"
#include "router/passes/board_score.h"
#include "router/passes/connection_counts.h"
#include "router/passes/narrowed_nets.h"
#include "router/passes/trials/changed_nets.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
#include "tools/hidden_items.h"
#include "tools/why_open.h"
#include "tools/why_unchanged.h"
#include "undo/state_before.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// Rip-up and retry lays tracks across others for a while. That is allowed also to a user who wants no errors
// in the end.
void autoRoute(workspace_t& workspace) {
  tool_options_t& options = workspace.design.options;
  const bool retries = options.reroute && options.passes > 1 && !options.smoothing;
  const bool mayLeaveErrors = options.errors;
  const scoped_value_t errors(options.errors, mayLeaveErrors || retries);
  autoRouteSelected(workspace.router, mayLeaveErrors);
}

// With Re-route on, finished routing goes and comes anew, which is not what everybody expects who sees one
// open connection. What was wider than the rules ask for may come as they have it.
class finished_nets_t {
 public:
  explicit finished_nets_t(const design_t& design) : nets_(finishedNets(design)), narrowed_(design, nets_) {
    for (const net_t* net : nets_) state_.remember(*net);
  }
  size_t changed() const { return nets_.size() - state_.netsThatAreStill().size(); }
  size_t narrowed() const { return narrowed_.nets().size(); }

 private:
  static std::vector<net_t*> finishedNets(const design_t& design) {
    std::vector<net_t*> nets = selectedNets(design);
    std::erase_if(nets, [](const net_t* net) { return !net->connections.empty(); });
    return nets;
  }

  const std::vector<net_t*> nets_;
  const narrowed_nets_t narrowed_;
  state_before_t state_{false};  // what a run has only freed or held lies where it was
};

bool cameWithTracks(const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [](const item_t* item) {
    return isTrack(item->kind) && item->fixState == fix_state_t::preroute;
  });
}

// Autoroute does not care, which surprises those who have chosen another width meanwhile. Nobody has chosen
// Necked, which the editor starts with, for tracks that came wider. Narrower ones may be necked.
bool hasOtherWidths(design_t& design) {
  const width_type_t type = design.options.widthType;
  bool found = false;
  forEachSelectedItem(design, [&](const item_t& item) {
    if (!isTrack(item.kind) || isFixedOrHeld(item) || isWireBond(design, item)) return;
    const coord_t width = asTrack(item).width,
                  rule = netTrackWidth(design, *item.net(), item.layers.low, type);
    found |= width > rule ? type != width_type_t::necked || !cameWithTracks(*item.net())
                          : width < rule && type == width_type_t::typed;
  });
  return found;
}

// The option that has most likely left connections open. It may have been set for something else, months ago,
// and leaves no trace in the window.
why_left_t whyLeftOpen(const design_t& design, bool hasGivenUp) {
  const tool_options_t& options = design.options;
  if (options.smoothing) return why_left_t::smoothIsOn;
  if (!options.vias) return why_left_t::viasAreOff;
  if (!inactiveLayers(design.layers, true).empty()) return why_left_t::layersAreInactive;
  if (!options.reroute) return why_left_t::rerouteIsOff;
  if (design.rules.trackGrid > design.description.board.trackGrid) return why_left_t::gridIsCoarse;
  if (options.widthType == width_type_t::typed && options.widthValue > 0) return why_left_t::widthIsTyped;
  if (options.widthType == width_type_t::unnecked) return why_left_t::tracksAreUnnecked;
  return hasGivenUp ? why_left_t::passesAreEnough : why_left_t::staysOpen;
}

// Who has hidden a layer knows that it is not routed on, but not that errors may stay for that.
bool hasErrors(const design_t& design, bool besidesSelection = false) {
  return std::ranges::any_of(design.nets, [&](const auto& net) {
    return std::ranges::any_of(itemsOf(*net), [&](const item_t* item) {
      return item->errorMark && !(besidesSelection && item->selected);
    });
  });
}

bool anyConnection(const design_t& design) {
  return std::ranges::any_of(design.nets, [](const auto& net) { return !net->connections.empty(); });
}

left_over_t whyNotBegun(const design_t& design) {
  if (hasErrors(design, true)) return why_left_t::nothingToRoute;
  if (!anyConnection(design)) return why_left_t::noneOpen;
  const left_over_t all = whyUntouched(design, workpieces::CONNECTION);
  return all.mainReason() ? all : why_left_t::nothingToRoute;
}

left_over_t whyNothingCame(const design_t& design, bool isUnchanged) {
  if (design.options.smoothing && isUnchanged) return why_left_t::noneBetter;
  return anyConnection(design) ? why_left_t::nothingSelected : why_left_t::noneOpen;
}

}  // namespace

void autoRouteTree(editor_t& editor, workspace_t& workspace) {
  const int boxes = editor.user->boxesShown();
  design_t& design = workspace.design;
  const finished_nets_t finished(design);
  const bool hadErrors = hasErrors(design);
  int hadOpen = 0, open = 0;
  const auto route = [&](workspace_t& same) {
    const std::vector<net_t*> nets = selectedNets(same.design);
    hadOpen = countSelectedConnections(nets);
    const int openBefore = countOpenConnections(nets), errorsBefore = countErrors(same.design, nets);
    changed_nets_t before(same.design);
    autoRoute(same);
    // Ways that have come back as they were leave no step, unless narrower ones have fewer errors.
    if (hadOpen == 0 && before.reroutedOf(before.nets()).empty() &&
        countErrors(same.design, nets) == errorsBefore)
      before.takeBack();
    // Those that were tried in vain may be others by now, and not selected.
    open = std::max(hadOpen - openBefore + countOpenConnections(nets), 0);
  };
  const outcome_t outcome = runAsStep(workspace, *editor.messageLine, "Autoroute", route);
  const auto& pass = workspace.router.pass;
  const size_t changed = finished.changed(), narrowed = finished.narrowed();

  left_over_t left = whyOpen(design);
  const size_t explained = left.total() - hiddenItems(design, hidden_t::connections).total();
  if (outcome == outcome_t::stopped)
    left = {why_left_t::stopped, static_cast<size_t>(countOpenConnections(selectedNets(design)))};
  else if (!left.mainReason() && pass.passNumber == 0 && editor.user->boxesShown() == boxes)
    left = whyNotBegun(design);
  else if (const auto all = static_cast<size_t>(open); all > explained)
    left.add(whyLeftOpen(design, pass.passNumber <= design.options.passes), all - explained);
  if (!left.mainReason() && changed == 0) {
    if (design.options.reroute && hasOtherWidths(design))
      left = why_left_t::keepsWidth;
    else if (hadOpen == 0 || outcome == outcome_t::unchanged)
      left = whyNothingCame(design, outcome == outcome_t::unchanged);
  }
  tell(*editor.messageLine, "Autoroute", leftText(left, workpieces::CONNECTION.name));
  if (const int errors = countErrors(design, selectedNets(design)); errors > 0)
    editor.messageLine->addNote(formatted("%d way(s) keep errors", errors));
  if (changed > 0)
    editor.messageLine->addNote(formatted("%zu finished net(s) changed", changed) +
                                (narrowed > 0 ? formatted(", %zu got narrower", narrowed) : ""));
  editor.messageLine->addNote(inactiveLayersText(design.layers, hadErrors || open > 0));
}

}  // namespace kavit::editor
