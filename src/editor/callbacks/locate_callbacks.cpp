// Finding things one after another, and the dialogue of differential pairs.
#include <algorithm>

#include "checks/crosstalk/crosstalk_check.h"
#include "design/interaction/selection.h"
#include "editor/callbacks/slices.h"
#include "editor/dialogues/rows.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/windows/message_line.h"
#include "uic/interpreter.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// Wraps a collecting method of the locator so that it reports success like the other setups. True
// says that the search was prepared, not that it has something to find; that comes out at the
// first findNext.
template <void (locator_t::*Collect)()>
bool setUp(locator_t& locator) {
  (locator.*Collect)();
  return true;
}

// One step of a search. The sort must be the one the matching setup filled, since the locator is
// asked by sort.
template <locate_sort_t Sort>
bool findNext(application_t& application, locator_t& locator, message_line_t& line) {
  const bool found = locator.find(Sort);
  // The application hears of the outcome in both cases, also when the search has run out, and
  // before the hint is shown.
  application.settleSearch(found);
  if (found) line.note("F3 finds the next");
  return found;
}

template <locate_sort_t Sort>
void endLocate(locator_t& locator) {
  locator.end(Sort);
}

// False means that the user cancelled, in contrast to the other setups, which have no dialogue and
// return true.
bool locatePinSetup(editor_t& editor, locator_t& locator) {
  // The earlier pin search ends before the dialogue opens, so cancelling does not bring it back.
  locator.end(locate_sort_t::pin);
  pin_patterns_t& patterns = locator.pinPatterns;
  // Starting from false makes a dialogue that leaves the flag alone count as cancelled.
  bool accepted = false;
  editor.interpreter->UICdoModalArgs("pinDlg", patterns.component, patterns.number, patterns.net, accepted);
  if (!accepted) return false;
  clearSelection(editor.design);  // what comes next is not meant for it, also when no pin matches
  locator.locatePinSetup();
  return true;
}

// The tracks that induce it, the worst first.
bool locateCrosstalkSetup(workspace_t& workspace) {
  const operation_scope_t operation("Crosstalk checking");
  // A check that yields no value is treated as one without results, so the search is still set up,
  // with an empty list.
  xtalk_results_t results =
      checkNetsXtalk(workspace.design, workspace.reporter.crosstalkNets).value_or(xtalk_results_t());
  // Sorting by value in descending order puts the strongest coupling first; the stable sort keeps
  // equal values in the order of the check, so repeated searches visit them alike.
  std::ranges::stable_sort(results, std::greater(), &xtalk_result_t::value);
  std::vector<item_t*> inducers;
  // One entry is made for each result, so a track that induces crosstalk in several places is
  // visited once for each of them.
  for (const xtalk_result_t& result : results)
    inducers.push_back(workspace.design.store.find(result.inducer.item));
  workspace.locator.setUp(locate_sort_t::crosstalk, inducers);
  return true;
}

// Rows follow the order of design.diffPairs, and getDiffPFromDialog turns a row back into a pair
// by the same order. Sorting the list here alone would make it pick the wrong names.
void setUpDiffPDialog(design_t& design) {
  UIFclearList(DIFFP_DLG_ID, DLG_DIFFP_NAMELIST);
  // ROOT_DIFFP is the number before the first row, since the counter is raised before use: the
  // first pair lands on ROOT_DIFFP + 1.
  int row = ROOT_DIFFP;
  for (const auto& pair : design.diffPairs)
    UIFaddItemToList(DIFFP_DLG_ID, DLG_DIFFP_NAMES_COL, ++row, pair->name);
}

// When no row is selected, name keeps what the caller put there, so a caller can tell by its own
// initial value.
void getDiffPFromDialog(design_t& design, uic::dialogue_id_t dialogue, uic::resource_id_t beforeFirst,
                        std::string& name) {
  if (const std::optional<size_t> row = rows_t{dialogue, beforeFirst}.firstSelected(design.diffPairs.size()))
    name = design.diffPairs[*row]->name;
}

}  // namespace

// Each kind of search has a setup, a find and an end, and all three must use the same sort.
// Crosstalk and pins have setups of their own because one runs a check first and the other asks
// the user.
uic::slice_t locateCallbacks() {
  using enum locate_sort_t;
  return {
      {"locatePinSetup", locatePinSetup},
      {"locatePinFind", findNext<pin>},
      {"locatePinEnd", endLocate<pin>},
      {"locateSMDSetup", setUp<&locator_t::locateSMDSetup>},
      {"locateSMDFind", findNext<smd>},
      {"locateSMDEnd", endLocate<smd>},
      {"locateErrorSetup", setUp<&locator_t::locateErrorSetup>},
      {"locateErrorFind", findNext<error>},
      {"locateErrorEnd", endLocate<error>},
      {"locateWrongSetup", setUp<&locator_t::locateWrongSetup>},
      {"locateWrongFind", findNext<wrongWay>},
      {"locateWrongEnd", endLocate<wrongWay>},
      {"locateConnSetup", setUp<&locator_t::locateConnSetup>},
      {"locateConnFind", findNext<connection>},
      {"locateConnEnd", endLocate<connection>},
      {"locateCrosstalkSetup", locateCrosstalkSetup},
      {"locateCrosstalkFind", findNext<crosstalk>},
      {"locateCrosstalkEnd", endLocate<crosstalk>},

      {"locatePair", locatePair},
      {"setUpDiffPDialog", setUpDiffPDialog},
      {"getDiffPFromDialog", getDiffPFromDialog},
  };
}

}  // namespace kavit::editor
