// Lets the user move and size a pane by handles on its frame. Positions are pixels of the pane's parent, with
// y upwards. Each call answers 0, or -1 when there is no such pane or no edit under way.
// The programs here call nothing of this.
#pragma once

#include "display/types.h"

namespace kavit {

constexpr int PANE_HANDLE_MISSED = -2;

// An edit that is still under way is cancelled.
int vstartPaneEdit(view_id pane);
// The handle at this place follows the pointer; PANE_HANDLE_MISSED unless there is exactly one.
int vpickPaneHandle(int x, int y);
// Lets go of the handle, and the edit goes on.
int vdragPaneHandle(int x, int y);
// Lets go of it, and the pane takes the frame's place.
int vendPaneEdit(int x, int y);
int vcancelPaneEdit();

}  // namespace kavit
