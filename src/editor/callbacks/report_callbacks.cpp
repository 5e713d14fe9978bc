// Reports, the lists that can be sorted, and crosstalk.

#include <algorithm>
#include <utility>

#include "checks/clearance_check.h"
#include "checks/delay_rules.h"
#include "design/connectivity/net_walk.h"
#include "design/file/description.h"
#include "design/interaction/board_view.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/wire_bonds.h"
#include "editor/callbacks/slices.h"
#include "editor/glue/application.h"
#include "editor/reports/list_dialogue.h"
#include "editor/reports/report_window.h"
#include "editor/windows/message_line.h"
#include "reports/report_commands.h"
#include "reports/tables/components.h"
#include "reports/tables/diff_pairs.h"
#include "reports/tables/net_statistics.h"
#include "runtime/text/formatted.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// Binds the names of report and check commands to functions that do the work and add a note where
// the result needs a word of explanation. A handler lists what it needs as parameters, such as the
// workspace, the message line or a list dialogue. Checks run first and the design is looked at
// afterwards, so their notes are added once the run is over. The three sortable lists end the
// active tool, build a table from what is selected and hand it to the dialogue with a layout,
// which their heading clicks and written reports must name too.
void boardStatus(workspace_t& workspace, message_line_t& line) {
  brdstat(workspace.reporter);
  line.addNote(workspace.markers.areOfCheck() ? "Errors are those of the last Check"
                                              : "Errors: not all checked (Ctrl-K)");
}

void compRep(workspace_t& workspace, list_dialogue_t& dialogue, message_line_t& line) {
  endActiveTool(workspace.design);
  // A named object, so it lives until the function returns and spans the dialogue's run as well as
  // the building of the table. A temporary would be gone at the end of this line.
  const operation_name_t name("Component Report");
  sortable_table_t table = componentReportList(workspace.design, workspace.footprints.fileName);
  if (table.rows.empty()) return line.note("No component is selected");
  dialogue.run(COMPONENT_LIST, std::move(table));
}

void diffList(design_t& design, list_dialogue_t& dialogue, message_line_t& line) {
  endActiveTool(design);
  const operation_name_t name("Differential Pair Listing");
  sortable_table_t table = diffPairList(design, selectedNets(design));
  // The note tells two cases apart: a design without pairs, where selecting more does not help,
  // and one whose pairs are all outside the selection.
  if (table.rows.empty())
    line.note(design.diffPairs.empty() ? "The design has no pairs" : "No net of a pair is selected");
  dialogue.run(DIFF_PAIR_LIST, std::move(table));
}

// Who has hidden a layer may have forgotten it.
std::string partOfBoard(design_t& design) {
  const bool isSelection = !noSelection(design);
  bool leavesSeen = false, leavesHidden = false;
  for (const auto& net : design.nets)
    for (const item_t* item : itemsOf(*net)) {
      // What remains after this line was left out of the check. With no selection the selected
      // flags are not looked at, so each item that takes part in checks is sorted into seen or
      // hidden.
      if (!takesPartInChecks(*item) || (isSelection && item->selected)) continue;
      (design.view->isShown(design, *item) ? leavesSeen : leavesHidden) = true;
    }
  // Hidden layers are named only when they account for all that a selection left out. If it leaves
  // three items on a hidden layer, they are the cause; one more in plain sight makes the general
  // answer the right one.
  if (!leavesHidden || (isSelection && leavesSeen)) return "Part of the board was checked";

  const layer_table_t& layers = design.layers;
  // With used layers 2 and 5 switched off this becomes "2, 5". It stays empty when the items are
  // hidden by something other than their layer, and the text then points to Colours.
  std::string hidden;
  for (int layer = layers.first; layer <= layers.last; ++layer)
    if (layers[layer].hasUse() && !layers[layer].displayed)
      hidden += formatted(hidden.empty() ? "%d" : ", %d", layer);
  return "Checked without what is hidden " + (hidden.empty() ? "in Colours" : "on layer " + hidden);
}

// No rule forbids them, but they cut the plane up.
int tracksOnPlanes(const design_t& design) {
  // Counts over the nets of the whole design, selected or not. The test for a track comes first,
  // so the layer of other items is not looked up, and a track's layer is read from the low end of
  // its range.
  int count = 0;
  for (const auto& net : design.nets)
    for (const item_t* item : itemsOf(*net))
      count += isTrack(item->kind) && design.layers[item->layers.low].isPlane();
  return count;
}

void checkBoard(workspace_t& workspace, message_line_t& line) {
  if (noSelection(workspace.design)) return;  // a macro lacks what it is to check
  // The two notes exclude each other: planes are looked at only when checkTree returns true. A
  // count of 0 adds nothing.
  if (!checkTree(workspace.reporter, workspace.markers))
    line.addNote(partOfBoard(workspace.design));
  else if (const int tracks = tracksOnPlanes(workspace.design); tracks > 0)
    line.addNote(formatted("%d track(s) run on power planes", tracks));
}

// The check runs even without rules; the note then explains why it had none to go by.
void checkCrosstalk(workspace_t& workspace, message_line_t& line) {
  xtalkTree(workspace.reporter);
  if (workspace.design.description.crosstalk.empty()) line.addNote("The design has no crosstalk rules");
}

void checkPinOrder(reporter_t& reporter, message_line_t& line) {
  if (daisyTree(reporter)) line.addNote("No pin order or stub length errors");
}

void measureGap(reporter_t& reporter, message_line_t& line, point_t first, point_t second) {
  if (!gapReport(reporter, first, second)) line.addNote("Click on two items on active layers");
}

// Tracks there take no time, so signals that are late may pass. 0 when there are none.
int layerWithoutDelay(const design_t& design) {
  // Stops at the first track that fits, so where layers 3 and 5 both lack a delay only one of them
  // is named. The class is tested for null before its delays are read.
  for (const net_t* net : selectedNets(design)) {
    if (!net->ordered || !net->netClass() || net->netClass()->layerDelays.empty()) continue;
    for (const item_t* item : itemsOf(*net))
      if (isTrack(item->kind) && !isWireBond(design, *item) && layerDelay(*net, item->layers.low) == 0)
        return item->layers.low;
  }
  // Free to mean "none", as layers are counted from 1.
  return 0;
}

void checkDelays(workspace_t& workspace, message_line_t& line) {
  delayTree(workspace.reporter);
  const design_t& design = workspace.design;
  // Asks less than layerWithoutDelay, which also wants the class to hold layer delays. An ordered
  // net whose class has none therefore counts as having rules here, is passed over there, and
  // brings up neither note. With no net selected none_of is true, and the first note appears.
  const auto hasRules = [](const net_t* net) { return net->ordered && net->netClass(); };
  if (std::ranges::none_of(selectedNets(design), hasRules))
    line.addNote("No selected net has delay rules");
  else if (const int layer = layerWithoutDelay(design); layer != 0)
    line.addNote(formatted("No delay known for layer %d", layer));
}

void netStats(design_t& design, list_dialogue_t& dialogue, message_line_t& line) {
  endActiveTool(design);
  const operation_name_t name("Net Statistics");
  sortable_table_t table = netStatisticsList(design, selectedNets(design));
  if (table.rows.empty()) return line.note("No net is selected");
  dialogue.run(NET_LIST, std::move(table));
}

// The layout is a template argument, which leaves only the dialogue and the heading as parameters
// for a row of the table to supply. It must be an object with static storage.
template <const list_layout_t& Layout>
void clickColumn(list_dialogue_t& dialogue, uic::resource_id_t heading) {
  dialogue.clickColumn(Layout, heading);
}

template <const list_layout_t& Layout>
void writeReport(list_dialogue_t& dialogue) {
  dialogue.writeReport(Layout);
}

}  // namespace

uic::slice_t reportCallbacks() {
  // The rows of one list belong together: the layout given to its click and report rows is the one
  // that its opening function passes to run.
  return {
      {"brdstat", boardStatus},
      {"assignrep", assignrep},
      {"checkTree", checkBoard},
      {"daisyTree", checkPinOrder},
      {"delayTree", checkDelays},
      {"xtalkTree", checkCrosstalk},
      {"queryTree", queryTree},
      {"gapReport", measureGap},
      {"clearReport", closeReportWindow},
      {"hasClosedReport", [](const application_t& application) { return application.hasClosedReport; }},
      {"getTextView", [](uic::window_id_t& view) { view = 0; }},  // no text view is lent to state machines

      {"compRep", compRep},
      {"clickCompColumn", clickColumn<COMPONENT_LIST>},
      {"comprepReport", writeReport<COMPONENT_LIST>},
      {"diffList", diffList},
      {"clickDiffColumn", clickColumn<DIFF_PAIR_LIST>},
      {"diffListReport", writeReport<DIFF_PAIR_LIST>},
      {"netStats", netStats},
      {"clickNetColumn", clickColumn<NET_LIST>},
      {"netstatReport", writeReport<NET_LIST>},
  };
}

}  // namespace kavit::editor
