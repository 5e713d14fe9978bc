/*
 * Opens and closes the viewports behind windows and panes: it writes a settings string, defines a
 * named viewport from it, opens that and registers the result. A window that needs scroll bars,
 * tiling or splitting gets two, an outer frame and an inner pane, which takes over as
 * window.viewport. A viewport of 0 means that there is none, and the opening functions derive
 * their result from it. Closing runs from the inside out: panes, bars, inner viewport, then frame.
 */
#include "uif/windows/window_viewports.h"

#include <string>
#include <utility>

#include "device/device.h"
#include "uif/core/selection.h"
#include "uif/drawing/colour_maps.h"
#include "uif/drawing/text.h"
#include "uif/input/focus.h"
#include "uif/windows/geometry.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/title_bars.h"
#include "uif/windows/top_bar.h"
#include "widgets/widgets.h"

namespace kavit::uif {
namespace {

constexpr int WINDOW_BORDER_COLOUR = 7;
constexpr int NO_BORDER = -1;

// Read when a top-level viewport is defined, so a change leaves windows that are already open as
// they are.
bool createsOwnedWindows = false;

std::string nameOf(view_id viewport) {
  std::string name;
  vgetName(viewport, name);
  return name;
}

// Pixel rows count from the top and percentages from the bottom, so y is turned over. In a
// container of 200 by 100, a box from (50, 10) to (150, 60) becomes 25, 40, 75, 90. A width or
// height of zero counts as 1, which avoids a division by zero.
percent_box_t placeIn(const UIFrect_t& pixels, pixel_size_t container) {
  const double width = std::max(container.width, 1), height = std::max(container.height, 1);
  return {100.0 * pixels.topL.x / width, 100 - 100.0 * pixels.botR.y / height, 100.0 * pixels.botR.x / width,
          100 - 100.0 * pixels.topL.y / height};
}

std::string commonSettings(const UIFwindow_t& window, percent_box_t place, int borderColour) {
  return cornersText(place) + ":border=" + std::to_string(window.border ? borderColour : NO_BORDER) +
         ":colours=256:backgnd=" + std::to_string(window.drawing.background) + ":highlight:track:";
}

view_id openAs(UIFwindow_t& window, const std::string& name, const std::string& settings,
               std::optional<uint32_t> existingWindow = std::nullopt) {
  if (!vcfDefineViewport(name + "=" + settings)) return 0;
  const view_id viewport = existingWindow ? vUseXWindow(name, *existingWindow) : vopen(name);
  if (!viewport) {
    // The definition has already been made, so a failed open removes it again.
    vcfDeleteViewport(name);
    return 0;
  }
  UIFregisterVp(viewport, UIFrecordClass::window, window.id, UIF_NONE);
  uifApplyColourMap(viewport);
  uifApplyPlanes(viewport);
  return viewport;
}

view_id openPaneIn(view_id parent, UIFwindow_t& window, percent_box_t place) {
  return openAs(window, "gra$pane$" + std::to_string(window.id),
                "pane:parent=" + nameOf(parent) + ":minwidth=" + std::to_string(window.minimumPane.width) +
                    ":minheight=" + std::to_string(window.minimumPane.height) + ":" +
                    commonSettings(window, place, wgtColours().frameLine));
}

void addTitleBar(UIFwindow_t& window) {
  if (window.title) window.titleBar = UIFcreateTitleBar(window.viewport, *window.title, window.sizeable);
}

// Whatever is still registered inside it goes first, so that no record outlives its parent's.
void closeViewport(view_id viewport) {
  for (const view_id stream : registeredViewports())
    if (const UIFvpRecord_t* record = UIFfindVpRecord(stream); record && record->parentStream == viewport)
      closeViewport(stream);
  // The name is read while the viewport still exists, since the definition is deleted by name
  // after the close.
  const std::string name = nameOf(viewport);
  detachViewport(viewport);
  if (dtlFindDialog(viewport)) dtlDeleteDialog(viewport);
  vclosePane(viewport, true);
  vcfDeleteViewport(name);
}

}  // namespace

bool openTopLevelViewport(UIFwindow_t& window, std::optional<uint32_t> existingWindow) {
  const std::string settings =
      commonSettings(window, placeIn(window.pixels, screenSize()), WINDOW_BORDER_COLOUR);
  window.viewport = openAs(window, "gra$graphics$" + std::to_string(window.id),
                           "graphics:" + settings + (createsOwnedWindows ? "owned:" : ""), existingWindow);
  if (!window.viewport) return false;
  addTitleBar(window);
  if (window.hasTopBar) UIFcreateTopBar(window);
  const bool needsFrame =
      window.horizontalBar.wanted || window.verticalBar.wanted || window.tiled || window.split;
  // closeViewports sets window.viewport to 0, so a window whose frame cannot be made is reported
  // as not opened.
  if (needsFrame && !giveFrame(window)) closeViewports(window);
  return window.viewport != 0;
}

bool openPaneViewport(UIFwindow_t& pane) {
  const view_id parent = pane.parent->viewport;
  pane.viewport =
      openPaneIn(parent, pane, placeIn(pane.pixels, viewportExtent(parent, extent_t::inner).size()));
  if (pane.viewport) addTitleBar(pane);
  return pane.viewport != 0;
}

bool giveFrame(UIFwindow_t& window) {
  const view_id inner = openPaneIn(window.viewport, window, {0, 0, 100, 100});
  // The old viewport becomes the frame and the new pane becomes window.viewport. On failure
  // nothing is swapped. The window must have an extension.
  if (inner) window.extension->frame = std::exchange(window.viewport, inner);
  return inner != 0;
}

void prepareViewport(UIFwindow_t& window) {
  const single_viewport_t alone(window.viewport);
  window.update.windowQueued = window.update.exposeQueued = window.update.regionQueued = false;
  dsp90Clear();
  dspFlush();
  uifApplyBarChar();
  dspRealWidth(window.scaleLines);
  dspBltPans(true);
  dspSetPan(0, 0);
  window.panPercent = 0;
}

void closeViewports(UIFwindow_t& window) {
  for (UIFwindow_t* pane : panesOf(window)) closeViewports(*pane);
  // A second call ends here, because the viewport is set to 0 below.
  if (!window.viewport) return;
  if (window.extension) UIFcloseTopBar(window);
  closeScrollBars(window);
  UIFcloseTitleBar(window.titleBar);
  closeViewport(std::exchange(window.viewport, 0));
  // The frame goes last, since the viewport closed above is a pane inside it.
  if (window.extension && window.extension->frame) closeViewport(std::exchange(window.extension->frame, 0));
}

void setOwnedWindowCreation(bool owned) {
  createsOwnedWindows = owned;
}

}  // namespace kavit::uif
