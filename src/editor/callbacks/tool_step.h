// Commands on the selection as steps that can be taken back, with a word for the user when they change
// nothing.
#pragma once

#include <functional>
#include <string>

#include "tools/left_over.h"

namespace kavit {
struct design_t;
struct editor_t;
struct workpiece_t;
struct workspace_t;
}  // namespace kavit

namespace kavit::editor {

class message_line_t;

// In the message line. A short one has no room for the tool.
void tell(message_line_t& line, const char* tool, const std::string& what);

// What was selected as a whole stays so.
enum class outcome_t { unchanged, changed, stopped };
outcome_t runAsStep(workspace_t& workspace, message_line_t& line, const char* title,
                    const std::function<void(workspace_t&)>& run);

struct tool_t {
  const char* title;
  const workpiece_t& worksOn;
  left_over_t (*run)(workspace_t&);
  const char* otherwise;          // nothing has changed, and nothing else says why
  bool opensConnections = false;  // and is meant to
};
// As a step. The message line tells what is left, or why nothing has changed, unless a box has told it.
void runTool(editor_t& editor, workspace_t& workspace, const tool_t& tool);
template <const tool_t& Tool>
void runTool(editor_t& editor, workspace_t& workspace) {
  runTool(editor, workspace, Tool);
}

}  // namespace kavit::editor
