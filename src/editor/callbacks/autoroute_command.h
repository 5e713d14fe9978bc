// Autoroute on the selection as one step. The message line tells what stays open and why, and what else has
// changed.
#pragma once

namespace kavit {
struct editor_t;
struct workspace_t;
}  // namespace kavit

namespace kavit::editor {

void autoRouteTree(editor_t& editor, workspace_t& workspace);

}  // namespace kavit::editor
