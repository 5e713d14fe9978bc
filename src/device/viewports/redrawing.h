// Asks the application to draw panes again.
#pragma once

#include <optional>

#include "runtime/point.h"

namespace kavit {
struct viewport_t;
}

namespace kavit::device {

// The panes of a parent, and theirs: wholly, or what lies within a box of the window's pixels, y upwards.
void redrawPanesOf(const viewport_t& parent, const std::optional<box_t>& within = std::nullopt);

}  // namespace kavit::device
