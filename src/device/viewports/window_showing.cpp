/*
 * Hides, shows and iconifies windows, with hideLevel recording how strongly each one is hidden. A
 * request weaker than the level in force is ignored, so a window that the application hid stays
 * hidden while the others go and come back together. viconiseAll leaves one graphics window as an
 * icon and marks it; when the user restores that window, windowRestored sees the mark and calls
 * vdeiconiseAll for the rest.
 */
#include "device/viewports/window_showing.h"

#include <algorithm>

#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/redrawing.h"
#include "device/viewports/shell_windows.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using namespace device;

bool ownsWindow(const viewport_t& viewport) {
  // A pane carries its parent's windowId, so letting it through would hide or raise the whole
  // window of its parent.
  return viewport.isOpen() && !viewport.isPane() && !viewport.isIcon();
}

viewport_t* findWindow(view_id stream) {
  viewport_t* const viewport = vfindViewport(stream);
  return viewport && viewport->isGraphics() ? viewport : nullptr;
}

// 1 for a graphics viewport.
int checkIsWindow(view_id stream) {
  if (!vfindViewport(stream)) return VIEW_NOT_A_VIEWPORT;
  return findWindow(stream) ? 1 : VIEW_WRONG_KIND;
}

}  // namespace

void device::hideViewport(viewport_t& viewport, hide_level_t level) {
  // A window at level 2 that is asked to hide at level 1 keeps its 2, and so stays away when the
  // main window comes back.
  if (!ownsWindow(viewport) || viewport.hideLevel > level) return;
  viewport.hideLevel = level;
  if (viewport.stream == VIEW_STDOUT) vddTellTerminal(terminal_code_t::hide);
  screen::hideWindow(viewport.windowId);
}

void device::showViewport(viewport_t& viewport, hide_level_t level) {
  if (!ownsWindow(viewport) || viewport.hideLevel > level) return;
  // The level drops straight to 0, whatever it was: a window at level 1 that is shown with level 2
  // does not wait for the main window any more.
  viewport.hideLevel = SHOWN;
  if (viewport.stream == VIEW_STDOUT) vddTellTerminal(terminal_code_t::show);
  screen::showWindow(viewport.windowId);
  screen::raiseWindow(viewport.windowId);
  redrawPanesOf(viewport);
}

void device::windowRestored(viewport_t& viewport) {
  if (viewport.hideLevel == HIDDEN_WITH_MAIN_WINDOW) vdeiconiseAll();
}

void vshowWindow(view_id stream) {
  if (viewport_t* window = findWindow(stream)) showViewport(*window, HIDDEN_BY_APPLICATION);
}

void vsetWindowHidden(view_id stream, bool hidden) {
  viewport_t* const viewport = vfindViewport(stream);
  if (viewport && hidden) hideViewport(*viewport, HIDDEN_BY_APPLICATION);
  if (viewport && !hidden) showViewport(*viewport, HIDDEN_BY_APPLICATION);
}

int vsetIconisable(view_id stream, bool on) {
  viewport_t* const window = findWindow(stream);
  if (!window) return VIEW_FAILED;
  return window->iconisable = on;
}

bool visIconic(view_id stream) {
  const viewport_t* const window = findWindow(stream);
  // The screen is asked and not hideLevel, because vshowIconic changes the window without touching
  // the level.
  return window && !screen::isWindowShown(window->windowId);
}

int vshowIconic(view_id stream, bool iconic) {
  const viewport_t* const window = findWindow(stream);
  if (!window) return VIEW_FAILED;
  if (!iconic)
    screen::showWindow(window->windowId);
  else if (window->iconisable)
    screen::iconifyWindow(window->windowId);
  return VIEW_OK;
}

// The first window stays, as an icon, so that the user can bring them all back.
void viconiseAll() {
  const auto main = std::ranges::find_if(viewports(), [](const viewport_t& viewport) {
    // One that the application itself has hidden is passed over, since its icon could not serve to
    // bring the others back.
    return viewport.isGraphics() && viewport.isOpen() && viewport.hideLevel <= HIDDEN_WITH_MAIN_WINDOW;
  });
  // Without a window to stand for the rest nothing is hidden, or the user would have no way back.
  if (main == viewports().end()) return;
  for (viewport_t& viewport : viewports())
    if (&viewport != &*main) hideViewport(viewport, HIDDEN_WITH_MAIN_WINDOW);
  screen::iconifyWindow(main->windowId);
  // This mark is what windowRestored looks for when the user opens the icon.
  main->hideLevel = HIDDEN_WITH_MAIN_WINDOW;
  vcloakShell(true);
}

void vdeiconiseAll() {
  // First for all, so that the message of one that is shown does not begin this again.
  for (viewport_t& viewport : viewports())
    if (viewport.hideLevel == HIDDEN_WITH_MAIN_WINDOW) viewport.hideLevel = SHOWN;
  // Level 0 is the weakest request, so windows still at level 2 refuse it; panes, icons and closed
  // viewports drop out in showViewport.
  for (viewport_t& viewport : viewports())
    if (!screen::isWindowShown(viewport.windowId)) showViewport(viewport, SHOWN);
  vcloakShell(false);
  vddPushItem('D');
}

int vsetTitle(view_id stream, const std::string& title) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_NOT_A_VIEWPORT;
  if (vddNoDisplayMode()) return VIEW_WRONG_KIND;
  screen::setWindowTitle(viewport->windowId, title);
  return 1;
}

int vgetWindowHandle(view_id stream, unsigned long& handle) {
  // The handle is written for a graphics viewport only; otherwise it keeps its value and the
  // result tells why.
  if (findWindow(stream)) vgetDrawable(stream, handle);
  return checkIsWindow(stream);
}

int vgetDrawable(view_id stream, unsigned long& handle) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_NOT_A_VIEWPORT;
  // Any kind of viewport will do here, and a pane gives the window of its parent.
  handle = screen::nativeNumberOf(viewport->windowId);
  return VIEW_OK;
}

unsigned long winGetMainWindowHandle() {
  return vddInputViewport() ? screen::nativeNumberOf(vddInputViewport()->windowId) : 0;
}

int vclaimXEvents(view_id stream) {
  return checkIsWindow(stream);
}

int vreleaseXEvents(view_id stream) {
  return checkIsWindow(stream);
}

}  // namespace kavit
