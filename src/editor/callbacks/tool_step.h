// Commands on the selection as steps that can be taken back, with a word for the user when they change
// nothing.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "runtime/text/constant_text.h"

namespace kavit {
struct design_t;
struct editor_t;
struct item_t;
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

// Runs what works on these pieces as a step, and tells why nothing has changed: `otherwise`, when there was
// something to work on. False when the user knows all: a box may have told more.
bool changesBoard(editor_t& editor, workspace_t& workspace, const char* title, const workpiece_t& worksOn,
                  const std::function<void(workspace_t&)>& run,
                  const std::function<std::string(const design_t&)>& otherwise);

int selectedConnections(const design_t& design);
std::vector<item_t*> selectedTracks(const design_t& design);
std::string stoppedText(const design_t& design);

template <constant_text_t Words>
std::string always(const design_t&) {
  return Words.text;
}

}  // namespace kavit::editor
