// The commands that work on the selection. Each is one step to undo, under the title that its row gives.
#include <vector>

#include "design/interaction/selection.h"
#include "editor/callbacks/autoroute_command.h"
#include "editor/callbacks/slices.h"
#include "editor/callbacks/tool_step.h"
#include "editor/windows/message_line.h"
#include "router/passes/connection_counts.h"
#include "router/passes/memory_routing.h"
#include "tools/edit/component_edit.h"
#include "tools/edit/mitre.h"
#include "tools/edit/optimum_spacing.h"
#include "tools/edit/selection_commands.h"
#include "tools/edit/spread_crosstalk.h"
#include "tools/edit/unmitre.h"
#include "tools/river/river_route.h"
#include "tools/route/bus_route.h"
#include "tools/route/join_tracks.h"
#include "tools/route/shielding.h"
#include "tools/why_unchanged.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// Describes commands on the selection as constants and binds them to callback names. A tool_t
// joins a title, the kind of workpiece the command needs, a function that does the work on the
// workspace, and a short reason for when nothing changes. The constant is itself the template
// argument of runTool, so a new command takes one constant and one row in the table. Shortening
// connections goes through runAsStep by hand, and autorouting has a function of its own. Tools
// that work on whole nets ask for the selected ones when they run, not when the table is built.
std::vector<net_t*> netsOf(workspace_t& workspace) {
  return selectedNets(workspace.design);
}

// --- Editing ---

constexpr tool_t UNROUTE{"Unroute", workpieces::TRACK_OR_VIA,
                         [](workspace_t& same) { return unrouteSelection(same.design); },
                         "another track lies there", true};
// Shares its workpieces with UNFIX, so whatever one of them accepts the other does too.
constexpr tool_t FIX{"Fix", workpieces::FIXABLE,
                     [](workspace_t& same) { return fixSelectedItems(same.design); }, "it is fixed"};
constexpr tool_t UNFIX{"Unfix", workpieces::FIXABLE,
                       [](workspace_t& same) { return unfixSelectedItems(same.design); }, "nothing is fixed"};
// Goes through push, as SPREAD and RESOLVE do, while the other editing tools are given the design
// alone.
constexpr tool_t WIDTH{"Change Width", workpieces::TRACK,
                       [](workspace_t& same) { return changeWidthOfSelection(same.push); },
                       "already that wide"};
constexpr tool_t TIDY{"Tidy", workpieces::TRACK_OR_VIA,
                      [](workspace_t& same) { return tidySelectedNets(same.design); },
                      "no loose end on active layers"};
constexpr tool_t MITRE{"Mitre", workpieces::TRACK,
                       [](workspace_t& same) { return mitreSelectedNets(same.design); },
                       "no corner can be cut"};
constexpr tool_t UNMITRE{"Unmitre", workpieces::TRACK,
                         [](workspace_t& same) { return unmitreSelectedNets(same.design); },
                         "no mitre is selected"};
constexpr tool_t SPREAD{"Optimum Spacing", workpieces::TRACK,
                        [](workspace_t& same) { return optimumSpaceSelection(same.push); },
                        "all tracks have it"};
// The nets are fetched inside the function, so they are those selected at the moment of the run.
constexpr tool_t RESOLVE{"Resolve Crosstalk", workpieces::TRACK,
                         [](workspace_t& same) { return resolveCrosstalk(same.push, netsOf(same)); },
                         "no net is over its limit"};
// Pads are what must be selected, but it is their components that are turned.
constexpr tool_t ROTATE{"Rotate", workpieces::COMPONENT_PAD,
                        [](workspace_t& same) { return rotateSelectedComponents(same.design); }, "no room"};
constexpr tool_t SWAP{"Swap Side", workpieces::COMPONENT_PAD,
                      [](workspace_t& same) { return swapSelectedComponents(same.design); },
                      "only bond pads are selected"};

// --- Routing ---

constexpr tool_t JOIN{"Join", workpieces::CONNECTION,
                      [](workspace_t& same) { return joinTracksOfNets(same.router, netsOf(same)); },
                      "no clear way between the ends"};
// The routing call's own result is not used here. What is left over is worked out from the
// connections that are still there afterwards.
constexpr tool_t MEMORY{"Memory Route", workpieces::CONNECTION,
                        [](workspace_t& same) {
                          memoryRouteSelected(same.router);
                          // Must follow the routing, or it would count the work still to be done.
                          // If five connections were selected and three got routed, it gives 2,
                          // with staysOpen as the reason.
                          return left_over_t(why_left_t::staysOpen, countSelectedConnections(netsOf(same)));
                        },
                        "no pins in rows with room"};
// Receives the selected nets, not the single tracks that let the command start.
constexpr tool_t SHIELD{"Shield", workpieces::TRACK,
                        [](workspace_t& same) { return shieldNets(same.router, netsOf(same)); },
                        "no room, or done before"};
constexpr tool_t BUS{"Bus Route", workpieces::TRACK,
                     [](workspace_t& same) { return routeBusOfNets(same.router, netsOf(same)); },
                     "no net is open"};
// It takes the selected tracks away first, and finds no way for many of them.
constexpr tool_t RIVER{"River Route", workpieces::CONNECTION,
                       [](workspace_t& same) { return riverRouteNets(same.router, netsOf(same)); },
                       "no better way on one layer"};

// Written out because the function it runs is used without a result, while the tools above return
// one that tells what became of their work. Here the outcome of the step has to say whether
// anything changed.
void minconTree(workspace_t& workspace, message_line_t& line) {
  // One constant for both uses, so the step to undo and the message carry the same title.
  constexpr const char* TITLE = "Shorten Connections";
  // The qualified name means the function that works on the design, not this one, which has the
  // same name.
  const auto run = [](workspace_t& same) { kavit::minconTree(same.design); };
  // Only an unchanged design gets a word from here; other outcomes of runAsStep pass without one.
  if (runAsStep(workspace, line, TITLE, run) == outcome_t::unchanged) tell(line, TITLE, "none is shorter");
}

}  // namespace

uic::slice_t toolCallbacks() {
  // Callback names and constants do not always resemble each other: optimumSpaceTree runs SPREAD
  // and resxtalkTree runs RESOLVE. The name minconTree stands for the function above, which takes
  // the message line as well.
  return {
      {"autoRouteTree", autoRouteTree},    {"unrouteTree", runTool<UNROUTE>},
      {"fixTree", runTool<FIX>},           {"unfixTree", runTool<UNFIX>},
      {"changeWidthTree", runTool<WIDTH>}, {"minconTree", minconTree},

      {"tidyTree", runTool<TIDY>},         {"mitreTree", runTool<MITRE>},
      {"unmitreTree", runTool<UNMITRE>},   {"optimumSpaceTree", runTool<SPREAD>},
      {"joinTree", runTool<JOIN>},         {"resxtalkTree", runTool<RESOLVE>},
      {"memoryTree", runTool<MEMORY>},     {"busTree", runTool<BUS>},
      {"riverTree", runTool<RIVER>},       {"shieldTree", runTool<SHIELD>},
      {"rotateTree", runTool<ROTATE>},     {"swapTree", runTool<SWAP>},
  };
}

}  // namespace kavit::editor
