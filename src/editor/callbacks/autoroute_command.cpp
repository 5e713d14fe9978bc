#include "editor/callbacks/autoroute_command.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/records/inactive_layers.h"
#include "design/records/spacing_rules.h"
#include "design/settings/units.h"
#include "editor/callbacks/tool_step.h"
#include "editor/editor.h"
#include "editor/glue/user.h"
#include "editor/windows/message_line.h"
#include "router/passes/autoroute.h"
#include "router/passes/board_score.h"
#include "router/passes/connection_counts.h"
#include "router/passes/trials/changed_nets.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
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
// open connection. What was wider than the rules ask for comes as they have it.
class finished_nets_t {
 public:
  explicit finished_nets_t(const design_t& design) : design_(design) {
    for (const net_t* net : selectedNets(design)) {
      if (!net->connections.empty()) continue;
      nets_.emplace_back(net, tracksOf(*net));
      state_.remember(*net);
    }
  }
  size_t changed() const { return nets_.size() - state_.netsThatAreStill().size(); }
  size_t narrowed() const {
    return static_cast<size_t>(std::ranges::count_if(nets_, [this](const auto& each) {
      const tracks_t &before = each.second, now = tracksOf(*each.first);
      return now.wide < before.wide && now.other > before.other;
    }));
  }

 private:
  struct tracks_t {
    double wide = 0, other = 0;  // lengths
  };
  tracks_t tracksOf(const net_t& net) const {
    tracks_t sum;
    for (const item_t* item : itemsOf(net)) {
      if (!isTrack(item->kind)) continue;
      const coord_t width = asTrack(*item).width;
      const bool isWide = width > netTrackWidth(design_, net, item->layers.low, design_.options.widthType);
      (isWide ? sum.wide : sum.other) += itemLength(*item);
    }
    return {std::round(sum.wide), std::round(sum.other)};
  }

  const design_t& design_;
  std::vector<std::pair<const net_t*, tracks_t>> nets_;
  state_before_t state_{false};  // what a run has only freed or held lies where it was
};

bool cameWithTracks(const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [](const item_t* item) {
    return isTrack(item->kind) && item->fixState == fix_state_t::preroute;
  });
}

// Autoroute does not care, which surprises those who have chosen another width meanwhile. Nobody has chosen
// Necked, which the editor starts with, for tracks that came wider. Narrower ones may be necked.
bool hasOtherWidths(const design_t& design) {
  const width_type_t type = design.options.widthType;
  return std::ranges::any_of(selectedTracks(design), [&](const item_t* track) {
    if (isFixedOrHeld(*track) || isWireBond(design, *track)) return false;
    const coord_t width = asTrack(*track).width,
                  rule = netTrackWidth(design, *track->net(), track->layers.low, type);
    return width > rule ? type != width_type_t::necked || !cameWithTracks(*track->net())
                        : width < rule && type == width_type_t::typed;
  });
}

// Names the option that has most likely left connections open. It may have been set for something else,
// months ago, and leaves no trace in the window.
std::string leftOpenText(const design_t& design, int open, bool hasGivenUp) {
  if (open == 0) return "";
  if (design.options.smoothing) return formatted("%d open: Smooth is on", open);
  if (!design.options.vias) return formatted("%d open: Allow Vias is off", open);
  if (const std::string layers = inactiveLayers(design.layers, true); !layers.empty())
    return formatted("%d open: %s", open, layers.c_str());
  if (!design.options.reroute) return formatted("%d open: Re-route is off", open);
  if (const coord_t grid = design.rules.trackGrid; grid > design.description.board.trackGrid)
    return formatted("%d open with track grid %s", open, formatLength(design.rules.units, grid).c_str());
  if (const coord_t width = design.options.widthValue;
      design.options.widthType == width_type_t::typed && width > 0)
    return formatted("%d open with typed width %s", open, formatLength(design.rules.units, width).c_str());
  if (design.options.widthType == width_type_t::unnecked)
    return formatted("%d open with Unnecked tracks", open);
  return formatted(hasGivenUp ? "%d open: more passes gain nothing" : "%d connection(s) stay open", open);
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

const char* whyNothingCame(const design_t& design, bool isUnchanged) {
  if (design.options.smoothing && isUnchanged) return "No way is better";
  return anyConnection(design) ? "No open connection selected" : "No connection was open";
}

}  // namespace

void autoRouteTree(editor_t& editor, workspace_t& workspace) {
  const int boxes = editor.user->boxesShown();
  const design_t& design = workspace.design;
  const finished_nets_t finished(design);
  const bool hadErrors = hasErrors(design);
  int open = 0, routed = 0;
  const auto route = [&](workspace_t& same) {
    open = selectedConnections(same.design);
    const std::vector<net_t*> nets = selectedNets(same.design);
    const int openBefore = countOpenConnections(nets);
    changed_nets_t before(same.design);
    autoRoute(same);
    // Ways that have come back as they were leave no step.
    if (open == 0 && before.reroutedOf(before.nets()).empty()) before.takeBack();
    routed = openBefore - countOpenConnections(nets);
  };
  const outcome_t outcome = runAsStep(workspace, *editor.messageLine, "Autoroute", route);
  const bool hadOpen = open > 0;
  open = std::max(open - routed, 0);  // those that were tried in vain may be others by now, and not selected
  const bool hadWork = workspace.router.pass.passNumber > 0;
  std::string text = whyOpen(design);
  if (outcome == outcome_t::stopped)
    text = stoppedText(design);
  else if (text.empty() && !hadWork && hasErrors(design, true))
    text = "Nothing to route in the selection";
  else if (text.empty() && !hadWork && editor.user->boxesShown() == boxes)
    text = anyConnection(design)
               ? "Autoroute: " + whyUnchanged(design, workpieces::CONNECTION, "nothing to route")
               : "No connection is open";
  else if (text.empty())
    text = leftOpenText(design, open, workspace.router.pass.passNumber <= design.options.passes);
  editor.messageLine->note(text);
  if (const int errors = countErrors(workspace.design, selectedNets(design)); errors > 0)
    editor.messageLine->addNote(formatted("%d way(s) keep errors", errors));
  if (const size_t changed = finished.changed(), narrowed = finished.narrowed(); changed > 0)
    editor.messageLine->addNote(formatted("%zu finished net(s) changed", changed) +
                                (narrowed > 0 ? formatted(", %zu got narrower", narrowed) : ""));
  else if (text.empty() && design.options.reroute && hasOtherWidths(design))
    editor.messageLine->addNote("Tracks keep their width: Change Width");
  else if (text.empty() && (!hadOpen || outcome == outcome_t::unchanged))
    editor.messageLine->addNote(whyNothingCame(design, outcome == outcome_t::unchanged));
  if (text.find("inactive") == std::string::npos)
    editor.messageLine->addNote(inactiveLayersText(design.layers, hadErrors));
}

}  // namespace kavit::editor
