// Panes are no windows, so the driver itself keeps drawing away from the panes that lie on top of a viewport.
#pragma once

#include <optional>
#include <vector>

#include "screen/pixels.h"

namespace kavit {

struct viewport_t;

using visible_parts_t = std::vector<screen::pixel_box_t>;

// Whether a pane that is not docked in it covers some of it.
bool vddIsOverlapped(const viewport_t& viewport);

// What can be seen of the viewport's clip rectangle in force, in pixels of the window; no two parts overlap.
// Nothing when the viewport is not overlapped at all, an empty list when it is wholly covered.
std::optional<visible_parts_t> vddVisibleParts(const viewport_t& viewport);
// The same for any box of it, and the box itself when the viewport is not overlapped.
visible_parts_t vddVisiblePartsOf(const viewport_t& viewport, const screen::pixel_box_t& box);

// Off, no viewport counts as overlapped.
void vddSetVisibilityTracking(bool on);

namespace device {
void resetVisibleParts();
}

}  // namespace kavit
