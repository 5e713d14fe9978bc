// The commands that work on the selection. Each is one step to undo, under the title that its row gives, and
// one that changes nothing says why in the message line.
#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "checks/crosstalk/conductors.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/records/inactive_layers.h"
#include "design/records/spacing_rules.h"
#include "design/settings/units.h"
#include "editor/callbacks/autoroute_command.h"
#include "editor/callbacks/opened_connections.h"
#include "editor/callbacks/slices.h"
#include "editor/callbacks/tool_step.h"
#include "editor/editor.h"
#include "editor/glue/user.h"
#include "editor/windows/message_line.h"
#include "router/passes/connection_counts.h"
#include "router/passes/memory_routing.h"
#include "runtime/text/formatted.h"
#include "tools/drag/corner_legs.h"
#include "tools/drag/track_ends.h"
#include "tools/edit/component_edit.h"
#include "tools/edit/mitre.h"
#include "tools/edit/optimum_spacing.h"
#include "tools/edit/selection_commands.h"
#include "tools/edit/spread_crosstalk.h"
#include "tools/edit/unmitre.h"
#include "tools/hidden_items.h"
#include "tools/river/river_route.h"
#include "tools/route/bus_route.h"
#include "tools/route/join_tracks.h"
#include "tools/route/shielding.h"
#include "tools/why_unchanged.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

struct tool_t {
  const char* title;
  const workpiece_t& worksOn;
  void (*run)(workspace_t&);
  std::string (*otherwise)(const design_t&);  // why nothing changed although there was something to work on
};

int openConnections(const design_t& design) {
  return countOpenConnections(selectedNets(design));
}

// A part of those that stay open, to be told behind their number.
std::string outsideText(const design_t& design) {
  std::ptrdiff_t outside = 0;
  for (const net_t* net : selectedNets(design))
    outside += std::ranges::count_if(net->connections, [&](const item_t* connection) {
      return connection->selected && leadsOutside(design, *connection);
    });
  return outside > 0 ? formatted(", %td lead outside", outside) : "";
}

template <const tool_t& Tool>
void runTool(editor_t& editor, workspace_t& workspace) {
  const opened_connections_t opened(workspace.design);
  const bool changed = changesBoard(editor, workspace, Tool.title, Tool.worksOn, Tool.run, Tool.otherwise);
  const int open = &Tool.worksOn == &workpieces::CONNECTION ? selectedConnections(workspace.design) : 0;
  if (open > 0 && changed)
    tell(*editor.messageLine, Tool.title, formatted("%d stay open", open) + outsideText(workspace.design));
  if (open > 0) editor.messageLine->addNote(inactiveLayersText(workspace.design.layers));
  opened.tell(*editor.messageLine);
}

std::vector<net_t*> netsOf(workspace_t& workspace) {
  return selectedNets(workspace.design);
}

// --- Editing ---

// A piece that is still to be connected stays: the route may go on there.
std::string whyNotTidied(const design_t& design) {
  const auto isLooseEnd = [](const item_t* item) {
    const contact_counts_t counts = countContacts(*item);
    return item->kind == item_kind_t::junction && counts.tracks == 1 && counts.connections > 0;
  };
  const bool anyLoose = std::ranges::any_of(
      selectedNets(design), [&](const net_t* net) { return std::ranges::any_of(itemsOf(*net), isLooseEnd); });
  return anyLoose ? "loose ends have open connections" : "no loose end on active layers";
}
constexpr tool_t TIDY{"Tidy", workpieces::TRACK_OR_VIA,
                      [](workspace_t& workspace) { tidySelectedNets(workspace.design); }, whyNotTidied};

bool mayChange(const design_t& design, item_t& track) {
  return !isFixedOrHeld(track) && itemInRoutingArea(design, track);
}

// In nets with a pin order corners and mitres stay as well where the order or delays need them.
const char* whyCornersStay(const design_t& design) {
  const bool hasRules = std::ranges::any_of(selectedNets(design), &net_t::ordered);
  return hasRules ? "no room or net rules" : "no room";
}

// Corners on inactive layers count as none.
void tellOfTracksLeft(message_line_t& line, const design_t& design) {
  const bool anyLeft = std::ranges::any_of(selectedTracks(design), [&](item_t* track) {
    return !isWireBond(design, *track) && itemWithinArea(design, *track) &&
           !itemInRoutingArea(design, *track);
  });
  if (anyLeft) line.addNote(inactiveLayersText(design.layers));
}

// Corners that were not cut, and why. Those of routes that begin in pins beside the grid lie beside it.
std::string cornersLeft(const design_t& design) {
  std::set<std::pair<coord_t, coord_t>> corners;
  size_t offGrid = 0;
  for (item_t* track : selectedTracks(design))
    for (item_t* next : listContacts(*track)) {
      if (next->kind == track->kind || !isOrthogonalTrack(track->kind) || !isOrthogonalTrack(next->kind) ||
          !mayChange(design, *track) || !mayChange(design, *next) ||
          asTrack(*track).width != asTrack(*next).width)
        continue;
      const point_t corner = contactPosition(*track, *next);
      if (corners.emplace(corner.x, corner.y).second)
        offGrid += corner != nearGridPoint(corner, design.rules.trackGrid);
    }
  if (offGrid == corners.size())
    return offGrid == 0 ? "" : formatted("%zu corner(s) stay: off the track grid", offGrid);
  return formatted("%zu corner(s) stay: %s", corners.size() - offGrid, whyCornersStay(design)) +
         (offGrid == 0 ? "" : formatted(", %zu off grid", offGrid));
}
std::string whyNotMitred(const design_t& design) {
  const coord_t longest = design.options.mitreMax;
  if (longest > 0 && design.options.mitreMin > longest) return "shortest is above longest";
  const std::string left = cornersLeft(design);
  return left.empty() ? "no corner can be cut" : left;
}
void mitreTree(editor_t& editor, workspace_t& workspace) {
  constexpr const char* TITLE = "Mitre";
  const auto run = [](workspace_t& same) { mitreSelectedNets(same.design); };
  if (!changesBoard(editor, workspace, TITLE, workpieces::TRACK, run, whyNotMitred)) return;
  const std::string left = cornersLeft(workspace.design);
  if (!left.empty()) tell(*editor.messageLine, TITLE, left);
  tellOfTracksLeft(*editor.messageLine, workspace.design);
}

std::string whyNotUnmitred(const design_t& design) {
  const bool curved = design.options.curvedRoutes;
  const item_kind_t mitre = curved ? item_kind_t::curved_track : item_kind_t::angled_track;
  const std::vector<item_t*> tracks = selectedTracks(design);
  const auto isAnyOf = [&](item_kind_t kind) {
    return std::ranges::any_of(tracks, [kind](const item_t* track) { return track->kind == kind; });
  };
  if (isAnyOf(curved ? item_kind_t::angled_track : item_kind_t::curved_track))
    return curved ? "set Corners to Straight" : "set Corners to Curved";
  if (isAnyOf(mitre)) {
    const bool any = curved || design.options.angle == 0 ||
                     std::ranges::any_of(tracks, [](const item_t* track) { return isDiagonalTrack(*track); });
    return any ? "no mitre has room for a corner" : "set Angles to Any";
  }
  const auto hasMitre = [mitre](const net_t* net) {
    return std::ranges::any_of(itemsOf(*net), [mitre](const item_t* item) { return item->kind == mitre; });
  };
  return std::ranges::any_of(selectedNets(design), hasMitre) ? "the mitres are not selected"
                                                             : "no corner is mitred";
}
void unmitreTree(editor_t& editor, workspace_t& workspace) {
  constexpr const char* TITLE = "Unmitre";
  const auto run = [](workspace_t& same) { unmitreSelectedNets(same.design); };
  if (!changesBoard(editor, workspace, TITLE, workpieces::TRACK, run, whyNotUnmitred)) return;
  const design_t& design = workspace.design;
  const std::ptrdiff_t left = std::ranges::count_if(selectedTracks(design), [&](item_t* track) {
    const bool isCurve = track->kind == item_kind_t::curved_track;
    return (design.options.curvedRoutes ? isCurve : isDiagonalTrack(*track)) && mayChange(design, *track);
  });
  if (left > 0)
    tell(*editor.messageLine, TITLE, formatted("%td mitre(s) stay: %s", left, whyCornersStay(design)));
  tellOfTracksLeft(*editor.messageLine, design);
}

constexpr const char* NO_SPACING = "Options > Crosstalk has no spacing";

std::string whyNotSpread(const design_t& design) {
  return hasOptimumToKeep(design) ? "no track has more room" : NO_SPACING;
}
void optimumSpaceTree(editor_t& editor, workspace_t& workspace) {
  constexpr const char* TITLE = "Optimum Spacing";
  double kept = 0;
  const auto run = [&](workspace_t& same) { kept = optimumSpaceSelection(same.push); };
  if (changesBoard(editor, workspace, TITLE, workpieces::TRACK, run, whyNotSpread))
    tell(*editor.messageLine, TITLE, formatted("%.0f%% of the tracks have it", std::floor(kept)));
}

std::string whyNotResolved(const design_t& design) {
  if (design.description.crosstalk.empty()) return "the design has no rules";
  if (!canResolveCrosstalk(design)) return NO_SPACING;
  const auto hasLimit = [](const net_t* net) { return xtalkNetLimit(*net) > 0; };
  return std::ranges::none_of(selectedNets(design), hasLimit) ? "the nets have no limit"
                                                              : "no net can be improved";
}
void resolveCrosstalkTree(editor_t& editor, workspace_t& workspace) {
  constexpr const char* TITLE = "Resolve Crosstalk";
  int left = 0;
  const auto run = [&](workspace_t& same) { left = resolveCrosstalk(same.push, netsOf(same)); };
  if (changesBoard(editor, workspace, TITLE, workpieces::TRACK, run, whyNotResolved))
    tell(*editor.messageLine, TITLE, formatted("%d net(s) over their limit", left));
}

std::string atAngle(const design_t& design) {
  return design.options.angle > 1 ? formatted(" at %d degrees", design.options.angle) : " at 1 degree";
}
std::string noRoomToTurn(const design_t& design) {
  return "no room" + atAngle(design);
}

// --- Routing ---

constexpr tool_t JOIN{"Join", workpieces::CONNECTION,
                      [](workspace_t& workspace) { joinTracksOfNets(workspace.router, netsOf(workspace)); },
                      always<"no clear way between the ends">};

std::string whyNotByMemory(const design_t& design) {
  const coord_t grid = design.rules.trackGrid;
  const auto isOnGrid = [grid](const item_t* end) {
    return end && referencePoint(*end) == nearGridPoint(referencePoint(*end), grid);
  };
  for (const net_t* net : selectedNets(design))
    for (const item_t* connection : net->connections)
      if (isOnGrid(connection->start.first()) && isOnGrid(connection->end.first()))
        return "no pins in rows with room";
  return "the pins are off the track grid";
}
constexpr tool_t MEMORY{"Memory Route", workpieces::CONNECTION,
                        [](workspace_t& workspace) { memoryRouteSelected(workspace.router); },
                        whyNotByMemory};
void shieldTree(editor_t& editor, workspace_t& workspace) {
  constexpr const char* TITLE = "Shield";
  const opened_connections_t opened(workspace.design);
  shields_left_t left;
  const auto run = [&](workspace_t& same) { left = shieldNets(same.router, netsOf(same)); };
  constexpr auto otherwise = always<"no room, or done before">;
  const bool hasLaid = changesBoard(editor, workspace, TITLE, workpieces::TRACK, run, otherwise);
  if (hasLaid) {
    std::string text;
    if (left.unchanged > 0) text = formatted("no new shield for %d net(s)", left.unchanged);
    if (left.unnamed > 0) text += (text.empty() ? "" : ", ") + formatted("%d net(s) name none", left.unnamed);
    if (left.bareTracks > 0)
      text += (text.empty() ? "" : ", ") + formatted("no room beside %d track(s)", left.bareTracks);
    if (!text.empty()) tell(*editor.messageLine, TITLE, text);
  }
  tellOfTracksLeft(*editor.messageLine, workspace.design);
  opened.tell(*editor.messageLine);
  // Autoroute connects the shield, and may lay the signal anew outside it.
  const auto isLoose = [](const item_t* track) { return track->fixState == fix_state_t::unfixed; };
  if (hasLaid && workspace.design.options.reroute &&
      std::ranges::any_of(selectedTracks(workspace.design), isLoose))
    editor.messageLine->addNote("Fix the signal, too");
}

// --- Those with something to tell in any case ---

void changeComponents(editor_t& editor, workspace_t& workspace, const char* title,
                      components_left_t (*change)(design_t&), std::string (*otherwise)(const design_t&)) {
  const opened_connections_t opened(workspace.design);
  components_left_t left;
  const auto run = [&](workspace_t& same) { left = change(same.design); };
  const auto why = [&](const design_t& design) {
    return left.obstacle.empty() ? otherwise(design) : left.obstacle;
  };
  if (!changesBoard(editor, workspace, title, workpieces::COMPONENT_PAD, run, why)) return;
  std::string reasons;
  if (left.withoutRoom > 0) reasons = formatted("%d not fitting", left.withoutRoom);
  if (left.fixed > 0) reasons += (reasons.empty() ? "" : ", ") + formatted("%d fixed", left.fixed);
  if (!reasons.empty()) tell(*editor.messageLine, title, "left out: " + reasons);
  if (left.parked > 0) editor.messageLine->addNote(PARKED);
  opened.tell(*editor.messageLine);
}

void rotateTree(editor_t& editor, workspace_t& workspace) {
  constexpr auto rotate = [](design_t& design) {
    components_left_t left = rotateSelectedComponents(design);
    if (!left.obstacle.empty()) left.obstacle += atAngle(design);
    return left;
  };
  changeComponents(editor, workspace, "Rotate", rotate, noRoomToTurn);
}
void swapTree(editor_t& editor, workspace_t& workspace) {
  changeComponents(editor, workspace, "Swap Side", swapSelectedComponents, whyNotSwapped);
}

size_t fixedComponents(const design_t& design) {
  std::set<const component_t*> fixed;
  for (const net_t* net : selectedNets(design))
    for (const item_t* item : itemsOf(*net)) {
      const component_t* component =
          item->selected && item->kind == item_kind_t::pad ? asPad(*item).component : nullptr;
      if (component && component->isFixed()) fixed.insert(component);
    }
  return fixed.size();
}

size_t fixedBondPads(const design_t& design) {
  size_t fixed = 0;
  for (const net_t* net : selectedNets(design))
    for (const item_t* item : itemsOf(*net))
      if (item->selected && item->kind == item_kind_t::bond_pad && item->fixState == fix_state_t::fixed)
        ++fixed;
  return fixed;
}

std::string changedToo(size_t before, size_t after, const char* what) {
  if (after == before) return "";
  return after > before ? formatted("%zu %s(s) fixed, too", after - before, what)
                        : formatted("%zu %s(s) freed, too", before - after, what);
}

std::ptrdiff_t selectedItemsThatAre(const design_t& design, fix_state_t state) {
  std::ptrdiff_t items = 0;
  for (const net_t* net : selectedNets(design))
    items += std::ranges::count_if(
        itemsOf(*net), [state](const item_t* item) { return item->selected && item->fixState == state; });
  return items;
}

struct left_routing_t {
  std::ptrdiff_t onInactiveLayers = 0, outsideArea = 0;
};

// Tracks and vias that a command would have changed, did they not lie where they do.
template <class Condition>
left_routing_t leftWhereItIs(const design_t& design, Condition wouldChange) {
  left_routing_t left;
  for (const net_t* net : selectedNets(design))
    for (item_t* item : itemsOf(*net)) {
      if (!item->selected || !isRouting(item->kind) || isWireBond(design, *item) || !wouldChange(*item))
        continue;
      if (!itemWithinArea(design, *item))
        ++left.outsideArea;
      else if (!itemInRoutingArea(design, *item))
        ++left.onInactiveLayers;
    }
  return left;
}

// Empty when nothing was left.
std::string leftText(const design_t& design, const left_routing_t& left) {
  std::string text;
  const auto add = [&text](const std::string& part) { text += (text.empty() ? "" : ", ") + part; };
  if (left.onInactiveLayers > 0) add(formatted("%td left on inactive layers", left.onInactiveLayers));
  if (left.outsideArea > 0) add(formatted("%td outside the routing area", left.outsideArea));
  if (const std::string hidden = hiddenText(design, hidden_t::routing); !hidden.empty())
    add(hidden + " stay");
  return text;
}

// Components are fixed and freed along with a net only while they may be dragged, which is easily forgotten.
// Bond pads always are, and most designs fix some of them.
void changeFixing(workspace_t& workspace, message_line_t& line, const char* title, void (*change)(design_t&),
                  const char* otherwise) {
  const size_t before = fixedComponents(workspace.design), bondPads = fixedBondPads(workspace.design);
  // Pre-routes are neither, and both change them.
  const fix_state_t state = change == unfixSelectedItems ? fix_state_t::unfixed : fix_state_t::fixed;
  const std::ptrdiff_t itemsBefore = selectedItemsThatAre(workspace.design, state);
  const outcome_t outcome =
      runAsStep(workspace, line, title, [change](workspace_t& same) { change(same.design); });
  if (outcome == outcome_t::stopped) return;
  const size_t after = fixedComponents(workspace.design);
  const std::string left = leftText(
      workspace.design,
      leftWhereItIs(workspace.design, [state](const item_t& item) { return item.fixState != state; }));
  if (after != before)
    tell(line, title, changedToo(before, after, "component"));
  else if (after > 0 && change == unfixSelectedItems)
    tell(line, title, formatted("%zu component(s) stay fixed", after));
  else if (outcome == outcome_t::unchanged && left.empty())
    tell(line, title, whyUnchanged(workspace.design, workpieces::FIXABLE, otherwise));
  else
    tell(line, title,
         formatted("%td item(s)", selectedItemsThatAre(workspace.design, state) - itemsBefore) +
             (left.empty() ? "" : ", " + left));
  line.addNote(changedToo(bondPads, fixedBondPads(workspace.design), "bond pad"));
}

void fixTree(workspace_t& workspace, message_line_t& line) {
  changeFixing(workspace, line, "Fix", fixSelectedItems, "it is fixed");
}
void unfixTree(workspace_t& workspace, message_line_t& line) {
  changeFixing(workspace, line, "Unfix", unfixSelectedItems, "nothing is fixed");
}

// Why selected tracks have another width than they should. Empty when all have theirs. Their number would
// grow with each piece that finds room.
std::string whyOtherWidth(const design_t& design) {
  double whole = 0, withoutRoom = 0, inactive = 0, outside = 0;
  const char* rules = "";
  for (item_t* track : selectedTracks(design)) {
    if (isFixedOrHeld(*track) || isWireBond(design, *track)) continue;
    const net_t& net = *track->net();
    const int layer = track->layers.low;
    const double length = itemLength(*track);
    whole += length;
    const coord_t width = netTrackWidth(design, net, layer, design.options.widthType);
    if (width == 0)
      rules = "the net has no track width";
    else if (rulesAskForMoreWidth(design, net, layer))
      rules = "the nets' rules ask for more";
    else if (asTrack(*track).width != width)
      (!itemWithinArea(design, *track) ? outside
       : design.layers[layer].active   ? withoutRoom
                                       : inactive) += length;
  }
  const auto percent = [whole](double length) { return std::ceil(100 * length / whole); };
  const std::string hidden =
      inactive > 0 ? formatted("%.0f%% stays, ", percent(inactive)) + inactiveLayers(design.layers, true)
                   : "";
  if (withoutRoom > 0)
    return hidden.empty() ? formatted("%.0f%% stays: too short or no room", percent(withoutRoom))
                          : hidden + formatted(", %.0f%% has no room", percent(withoutRoom));
  if (!hidden.empty()) return hidden;
  if (outside > 0) return formatted("%.0f%% is outside the routing area", percent(outside));
  return rules;
}

void changeWidthTree(editor_t& editor, workspace_t& workspace) {
  const int boxes = editor.user->boxesShown();
  const outcome_t outcome = runAsStep(workspace, *editor.messageLine, "Change Width",
                                      [](workspace_t& same) { changeWidthOfSelection(same.push); });
  if (outcome == outcome_t::stopped || editor.user->boxesShown() > boxes) return;
  std::string text = whyOtherWidth(workspace.design);
  if (text.empty() && outcome == outcome_t::unchanged)
    text = whyUnchanged(workspace.design, workpieces::TRACK, "already that wide");
  if (!text.empty()) tell(*editor.messageLine, "Change Width", text);
}

void unrouteTree(editor_t& editor, workspace_t& workspace) {
  message_line_t& line = *editor.messageLine;
  const int boxes = editor.user->boxesShown();
  const bool hadTracks = !selectedTracks(workspace.design).empty();
  int left = 0;
  const outcome_t outcome =
      runAsStep(workspace, line, "Unroute", [&](workspace_t& same) { left = unrouteSelection(same.design); });
  if (outcome == outcome_t::stopped) return;
  left_routing_t routing;
  if (outcome == outcome_t::changed) {
    routing = leftWhereItIs(workspace.design, [](const item_t& item) { return !isFixedOrHeld(item); });
    routing.onInactiveLayers = left;  // also vias whose tracks are there
  }
  const std::string text = leftText(workspace.design, routing);
  if (!text.empty())
    tell(line, "Unroute", text);
  else if (outcome == outcome_t::unchanged && hadTracks && selectedTracks(workspace.design).empty())
    tell(line, "Unroute", "another track lies there");
  else if (outcome == outcome_t::unchanged && editor.user->boxesShown() == boxes)
    tell(line, "Unroute",
         whyUnchanged(workspace.design, workpieces::TRACK_OR_VIA,
                      left > 0 ? "a layer is not active" : "wire bonds stay"));
}

double lengthOfConnections(design_t& design) {
  double length = 0;
  for (const net_t* net : selectedNets(design))
    for (const item_t* connection : net->connections) length += itemLength(*connection);
  return length;
}

void minconTree(workspace_t& workspace, message_line_t& line) {
  if (openConnections(workspace.design) == 0)
    return tell(line, "Shorten Connections", "no connection is open");
  const double before = lengthOfConnections(workspace.design);
  if (runAsStep(workspace, line, "Shorten Connections",
                [](workspace_t& same) { kavit::minconTree(same.design); }) == outcome_t::stopped)
    return;
  const display_units_t& units = workspace.design.rules.units;
  const coord_t saved = toCoord(before - lengthOfConnections(workspace.design));
  tell(line, "Shorten Connections",
       saved > 0 ? formatLength(units, saved) + ' ' + units.name + " shorter" : "none is shorter");
}

void busTree(editor_t& editor, workspace_t& workspace) {
  const int boxes = editor.user->boxesShown();
  bus_result_t bus;
  const outcome_t outcome = runAsStep(workspace, *editor.messageLine, "Bus Route", [&](workspace_t& same) {
    bus = routeBusOfNets(same.router, netsOf(same));
  });
  if (editor.user->boxesShown() > boxes || outcome == outcome_t::stopped) return;
  // New tracks would lie beside the selected one.
  std::vector<item_t*> guide = selectedTracks(workspace.design);
  if (const std::string why = whyOutOfReach(workspace.design, guide); bus.notLaid > 0 && !why.empty())
    return tell(*editor.messageLine, "Bus Route", why);
  std::string text = bus.hasStart ? "" : "select the track's pad";
  if (bus.unfinished > 0) text = formatted("%zu end in the open", bus.unfinished);
  if (bus.notLaid > 0) text += (text.empty() ? "" : ", ") + formatted("no room for %zu net(s)", bus.notLaid);
  if (text.empty()) text = outcome == outcome_t::changed ? "all nets are laid" : "no net is open";
  tell(*editor.messageLine, "Bus Route", text);
}

// It takes the selected tracks away first, and finds no way for many of them.
void riverTree(workspace_t& workspace, message_line_t& line) {
  const outcome_t outcome = runAsStep(workspace, line, "River Route",
                                      [](workspace_t& same) { riverRouteNets(same.router, netsOf(same)); });
  if (outcome == outcome_t::stopped) return line.note(stoppedText(workspace.design));
  const int open = openConnections(workspace.design);
  const std::string left = formatted("%d open in the selected nets", open) + outsideText(workspace.design);
  tell(line, "River Route",
       outcome == outcome_t::unchanged ? whyUnchanged(workspace.design, workpieces::CONNECTION, left)
       : open > 0                      ? left
                                       : "the selected nets are connected");
  if (open > 0) line.addNote(inactiveLayersText(workspace.design.layers));
}

}  // namespace

uic::slice_t toolCallbacks() {
  return {
      {"autoRouteTree", autoRouteTree},
      {"unrouteTree", unrouteTree},
      {"fixTree", fixTree},
      {"unfixTree", unfixTree},
      {"changeWidthTree", changeWidthTree},
      {"minconTree", minconTree},

      {"tidyTree", runTool<TIDY>},
      {"mitreTree", mitreTree},
      {"unmitreTree", unmitreTree},
      {"optimumSpaceTree", optimumSpaceTree},
      {"joinTree", runTool<JOIN>},
      {"resxtalkTree", resolveCrosstalkTree},
      {"memoryTree", runTool<MEMORY>},
      {"busTree", busTree},
      {"riverTree", riverTree},
      {"shieldTree", shieldTree},
      {"rotateTree", rotateTree},
      {"swapTree", swapTree},
  };
}

}  // namespace kavit::editor
