// Panes that belong together: duplicates, the pieces of a split pane, and panes that scroll as one.
#pragma once

#include "uif/windows/window.h"

namespace kavit {

// The device has split a pane: makes the record of the new piece, whose viewport is open and named by its id.
void UIFadoptSplitPane(UIFwindowId_t paneId, view_id stream);

namespace uif {

// An id that the framework gave to such a piece. The application does not know it.
constexpr bool isSplitId(UIFwindowId_t id) {
  return id >= -32200 && id <= -32000;
}

}  // namespace uif
}  // namespace kavit
