/*
 * Runs an editing command as one undo step and puts its result into the message line. The tool
 * runner first takes stock of the design and of the boxes shown, then has the command run inside
 * an undo step where it can be interrupted. Whether the run changed something, changed nothing or
 * was stopped decides which text the user reads. A selection that covered a whole net, or all its
 * tracks, is completed again before the step closes.
 */
#include "editor/callbacks/tool_step.h"

#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/board_view.h"
#include "design/interaction/selection.h"
#include "editor/callbacks/left_text.h"
#include "editor/callbacks/opened_connections.h"
#include "editor/editor.h"
#include "editor/glue/user.h"
#include "editor/windows/message_line.h"
#include "tools/why_unchanged.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// Tools replace items. What was selected as a whole stays so: a net, or all tracks of one.
class whole_selection_t {
 public:
  // Hidden items count on neither side, so a net is whole when all its visible items are selected.
  // With three tracks selected and two other items not, the counts are 3 and 2 for all but 3 and 0
  // for tracks, so only the tracks are recorded.
  explicit whole_selection_t(design_t& design) : design_(design) {
    for (net_t* net : selectedNets(design))
      for (const part_t part : {part_t::all, part_t::tracks})
        if (const counts_t counts = countsOf(*net, part); counts.selected > 0 && counts.others == 0)
          wholes_.emplace_back(net, part);
  }
  ~whole_selection_t() {
    for (const auto& [net, part] : wholes_)
      for (item_t* item : itemsOf(*net))
        if (!item->selected && belongsTo(*item, part)) selectItem(design_, *item, true);
  }

 private:
  enum class part_t { all, tracks };
  struct counts_t {
    int selected = 0, others = 0;
  };

  bool belongsTo(const item_t& item, part_t part) const {
    return (part == part_t::all || isTrack(item.kind)) && isObjectVisible(design_, item, true);
  }
  counts_t countsOf(const net_t& net, part_t part) const {
    counts_t counts;
    for (const item_t* item : itemsOf(net))
      if (belongsTo(*item, part)) ++(item->selected ? counts.selected : counts.others);
    return counts;
  }

  design_t& design_;
  std::vector<std::pair<net_t*, part_t>> wholes_;
};

}  // namespace

void tell(message_line_t& line, const char* tool, const std::string& what) {
  if (what.empty()) return line.note({});
  const std::string whole = std::string(tool) + ": " + what;
  line.note(whole.size() <= line.room() ? whole : what);  // the reason can do without its tool
}

outcome_t runAsStep(workspace_t& workspace, message_line_t& line, const char* title,
                    const std::function<void(workspace_t&)>& run) {
  const undo_operation_t step(workspace.undo, title);
  // Declared after the undo step and so destroyed before it: selecting the replacements still
  // happens within the step.
  const whole_selection_t whole(workspace.design);
  workspace.markers.remember();
  {
    const interrupt_scope_t interruptible;
    run(workspace);
    // Asked while the scope is open and before the look at changes, so a stopped run is reported
    // as stopped even if it changed something.
    if (wasInterrupted()) {
      tell(line, title, "stopped before its end");
      return outcome_t::stopped;
    }
  }
  if (workspace.undoStore.hasChanges()) return outcome_t::changed;
  workspace.markers.bringBack(true);
  workspace.undo.noteUnchanged();
  return outcome_t::unchanged;
}

void runTool(editor_t& editor, workspace_t& workspace, const tool_t& tool) {
  message_line_t& line = *editor.messageLine;
  const opened_connections_t opened(workspace.design);
  // Taken before the run, as the tool may alter what the reasons depend on. The count of boxes is
  // compared with a later one.
  const left_over_t untouched = whyUntouched(workspace.design, tool.worksOn);
  const int boxes = editor.user->boxesShown();
  left_over_t left;
  const outcome_t outcome =
      runAsStep(workspace, line, tool.title, [&](workspace_t& same) { left = tool.run(same); });
  if (outcome == outcome_t::stopped) return;
  if (outcome == outcome_t::unchanged && untouched.mainReason()) left = untouched;
  // That connections stay open is no reason.
  const bool hasReason = left.mainReason().value_or(why_left_t::staysOpen) != why_left_t::staysOpen;
  const std::string text =
      outcome == outcome_t::unchanged && !hasReason ? tool.otherwise : leftText(left, tool.worksOn.name);
  // A box that came up during the run has already told the user; the line then speaks only if
  // something is left.
  if (left.total() > 0 || editor.user->boxesShown() == boxes) tell(line, tool.title, text);
  if (!tool.opensConnections) opened.tell(line);
}

}  // namespace kavit::editor
