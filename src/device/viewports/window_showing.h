// Hiding and showing the windows of viewports.
#pragma once

namespace kavit {
struct viewport_t;
}

namespace kavit::device {

// A window that was hidden at one level does not come back at a lower one.
enum hide_level_t : int { SHOWN = 0, HIDDEN_WITH_MAIN_WINDOW = 1, HIDDEN_BY_APPLICATION = 2 };

void hideViewport(viewport_t& viewport, hide_level_t level);
void showViewport(viewport_t& viewport, hide_level_t level);
// The user has brought a window back: if it stood for the whole application, the others follow.
void windowRestored(viewport_t& viewport);

}  // namespace kavit::device
