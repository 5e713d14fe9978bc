// Repairing the picture. The editor asks for it with a message, which the design tool answers or, without
// peers, the editor's own state machines; the answer ends in handleExposed or handleRefresh.
#pragma once

#include "runtime/point.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

// Both return when the picture has been repaired: the damaged region if there is one, else the whole view.
void requestRepaint(editor_t& editor);
void requestExposed(editor_t& editor);  // the window has a new size

// A report window covers that part of the main window, or no longer. Only peers care.
void CEDrequestTextBoxStart(editor_t& editor, point_t topLeft, point_t bottomRight);
void CEDrequestTextBoxEnd(editor_t& editor);

}  // namespace kavit::editor
