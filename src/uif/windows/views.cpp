/*
 * Fits the view of a window to the pixels of its viewport and keeps the record in step with the
 * device. UIFapplyView does the central work: it moves the view into the world area, fits it by
 * shrinking or by scale, hands it to the device and stores the result. Most setters store the
 * wanted rectangle or scale first and apply it only to a window that is shown. Top corners have
 * the larger y, and 64-bit sums keep the steps in between from overflowing.
 */
#include "uif/windows/views.h"

#include <cmath>

#include "device/device.h"
#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/windows/entry.h"
#include "uif/windows/geometry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/updates.h"

namespace kavit {
namespace uif {
namespace {

constexpr int64_t WHOLE_EXTENT = int64_t{MAXCOORD} - MINCOORD;

bool keepsBltPans = false;

// So many units across and down from a corner, moved back into the range of coordinates.
UIFrect_t viewFrom(int64_t left, int64_t top, int64_t width, int64_t height) {
  // Both corners belong to the view, hence the ones: a view 100 wide that starts at MAXCOORD - 10
  // is moved to MAXCOORD - 99 and ends at MAXCOORD. The width and height may not exceed the range
  // of coordinates, or the limits of the clamp would cross.
  left = std::clamp<int64_t>(left, MINCOORD, MAXCOORD - width + 1);
  top = std::clamp<int64_t>(top, MINCOORD + height - 1, MAXCOORD);
  return rectOf(left, top, left + width - 1, top - height + 1);
}

int64_t unitsAtScale(int pixels, double scale) {
  // 800 pixels make 1600 units at scale 0.5 and 400 at scale 2. A scale of zero or less counts as
  // one unit to a pixel.
  return scale > 0 ? std::llround(std::clamp<double>(pixels / scale, 1, WHOLE_EXTENT)) : pixels;
}

// Along one axis, each from its first corner to its second.
void keepInside(coord_t& first, coord_t& second, coord_t worldFirst, coord_t worldSecond) {
  // The extent keeps its sign, so an axis may run either way. In a world from 0 to 1000, 900 to
  // 1200 becomes 700 to 1000, and 1200 to 900 becomes 1000 to 700. A longer extent is cut to that
  // of the world, and a world without extent sets no limit.
  const int64_t low = std::min(worldFirst, worldSecond), high = std::max(worldFirst, worldSecond);
  if (low == high) return;
  const int64_t extent = std::clamp(int64_t{second} - first, low - high, high - low);
  const int64_t start =
      std::clamp<int64_t>(first, low - std::min<int64_t>(extent, 0), high - std::max<int64_t>(extent, 0));
  first = static_cast<coord_t>(start);
  second = static_cast<coord_t>(start + extent);
}

void centreViewAtScale(UIFwindow_t& window) {
  const pixel_size_t size = viewportExtent(window.viewport, extent_t::inner).size();
  for (const bool vertical : {false, true}) {
    const span_t span = spanOf(window.view, vertical);
    const int64_t centre = (span.low + span.high) / 2;
    // Half is negative for an axis that runs downwards, which keeps its direction. For a view from
    // 0 to 1000 on 800 pixels at scale 2, it is 200, giving 300 to 700.
    const int64_t half =
        unitsAtScale(vertical ? size.height : size.width, window.scale) / (span.extent() < 0 ? -2 : 2);
    setSpan(window.view, vertical, {centre - half, centre + half});
  }
}

void storeView(UIFwindow_t& window, UIFrect_t& rect) {
  // The turned rectangle also goes back through the reference, so the caller goes on with the one
  // that was stored.
  if (window.checkRects) rect = oriented(rect, window.view);
  window.view = rect;
}

}  // namespace

fitted_view_t fitByShrinking(const UIFrect_t& view, pixel_size_t size) {
  const int64_t w = size.width, h = size.height;
  // Units per pixel that each axis needs, always rounded up past the quotient: 100 pixels for a
  // width of 250 give 350 / 100 = 3. The size must be positive, which UIFapplyView checks.
  const int64_t across = (w + widthOf(view)) / w, up = (h + heightOf(view)) / h;
  int64_t left = view.topL.x, top = view.topL.y;
  if (across > 0 && up > 0) {  // outwards to a round number
    // Division cuts towards zero, so only a negative left and a positive top need the correction.
    // With a step of 3, left goes from 7 to 6 and from -5 to -6, and top from 7 to 9.
    const int64_t stepX = std::min(across, w), stepY = std::min(up, h);
    left = (left - (left < 0 ? stepX - 1 : 0)) / stepX * stepX;
    top = (top + (top > 0 ? stepY - 1 : 0)) / stepY * stepY;
  }
  // Both axes take the larger factor, so that nothing is distorted, held low enough for the longer
  // side to stay within the range of coordinates.
  const int64_t factor = std::clamp<int64_t>(std::max(across, up), 1, WHOLE_EXTENT / std::max(w, h));
  // The units gained on the other axis are shared between its two sides: with factor 3, up 1 and
  // 100 pixels, the top moves up by 100.
  left -= (factor - across) * w / 2;
  top += (factor - up) * h / 2;
  return {viewFrom(left, top, factor * w, factor * h), static_cast<coord_t>(factor)};
}

fitted_view_t fitByScale(const UIFrect_t& view, pixel_size_t size, double scale) {
  // Whole numbers again: 100 pixels at scale 0.5 give 200 units and 2 to a pixel; at scale 2 they
  // give 50 units and 0 to a pixel.
  const int64_t width = unitsAtScale(size.width, scale), height = unitsAtScale(size.height, scale);
  return {viewFrom(view.topL.x, view.topL.y, width, height),
          static_cast<coord_t>(std::max(width / size.width, height / size.height))};
}

UIFrect_t uifKeepViewInWorld(UIFrect_t view, const UIFrect_t& world) {
  if (widthOf(world) == 0) return view;
  keepInside(view.topL.x, view.botR.x, world.topL.x, world.botR.x);
  keepInside(view.topL.y, view.botR.y, world.topL.y, world.botR.y);
  return view;
}

void showNewView(UIFwindow_t& window) {
  if (!window.isShown()) return;
  UIFapplyView(window);
  uifRequestWindowUpdate(window, true);
}

void fitScaleToView(UIFwindow_t& window) {
  const pixel_size_t size = viewportExtent(window.viewport, extent_t::inner).size();
  const auto ratio = [](int pixels, int64_t units) {
    return units ? pixels / std::abs(static_cast<double>(units)) : 1;
  };
  // The smaller ratio lets both axes fit: 800 by 600 pixels for a view of 1600 by 600 give 0.5. An
  // axis without extent counts as 1.
  window.scale = std::min(ratio(size.width, widthOf(window.view)), ratio(size.height, heightOf(window.view)));
}

void resetViews() {
  keepsBltPans = false;
}

}  // namespace uif

using namespace uif;

void UIFapplyView(UIFwindow_t& window) {
  pixel_size_t size;
  if (!window.viewport || vgetWindowSize(window.viewport, size.width, size.height) != VIEW_OK) return;
  // Returning here leaves the view as it was and keeps the fitting below from dividing by zero.
  if (size.width <= 0 || size.height <= 0) return;
  const single_viewport_t alone(window.viewport);
  const UIFrect_t wanted = uifKeepViewInWorld(window.view, window.worldArea);
  const fitted_view_t fitted =
      window.fitsByShrinking() ? fitByShrinking(wanted, size) : fitByScale(wanted, size, window.scale);

  // The package fits a window to the pixels only while it may pan by block transfer.
  box_t shown = {lowerLeft(fitted.view), upperRight(fitted.view)};
  if (!keepsBltPans) dspBltPans(true);
  dspSetWin(shown.ll, shown.ur);
  if (!keepsBltPans) dspBltPans(false);
  // Read back from the corners passed to dspSetWin, because the package may have fitted them
  // itself.
  window.view = rectOf(shown);
  window.unitsPerPixel = fitted.unitsPerPixel;
  window.drawing.penLost = true;
  if (window.dialogue != UIF_NONE) dialogueHooks().viewApplied(window);
  // When fitting by shrinking, the scale follows from the view; otherwise it is what the view was
  // fitted to and stays as it is.
  if (window.fitsByShrinking()) window.scale = size.width / std::max<double>(widthOf(window.view), 1);
  UIFupdateThumbs(window);
  UIFcacheSelVp(window.viewport);
}

int UIFgetWindowView(UIFwindowId_t windowId, UIFrect_t& rect) {
  return onWindow("UIFgetWindowView", {{"windowId", windowId}, out("&rect", rect)}, windowId,
                  [&](UIFwindow_t& window) { rect = window.view; });
}

int UIFsetWindowView(UIFwindowId_t windowId, UIFrect_t& rect) {
  return onWindow("UIFsetWindowView", {{"windowId", windowId}, {"&rect", rect}}, windowId,
                  [&](UIFwindow_t& window) {
                    storeView(window, rect);
                    showNewView(window);
                    // The caller gets the fitted view if the window is shown, and otherwise the
                    // rectangle as stored.
                    rect = window.view;
                  });
}

int UIFdefineWindowView(UIFwindowId_t windowId, UIFrect_t& viewRect) {
  const arguments_t arguments = {{"windowId", windowId}, {"&viewRect", viewRect}};
  return onWindow("UIFdefineWindowView", arguments, windowId, [&](UIFwindow_t& window) {
    storeView(window, viewRect);
    // Unlike UIFsetWindowView this asks for no redraw, so what is on the screen is left to the
    // caller.
    if (window.isShown()) UIFapplyView(window);
    viewRect = window.view;
  });
}

int UIFforceWindowView(UIFwindowId_t windowId, UIFrect_t viewRect) {
  const arguments_t arguments = {{"windowId", windowId}, {"viewRect", viewRect}};
  return onWindow("UIFforceWindowView", arguments, windowId, [&](UIFwindow_t& window) {
    storeView(window, viewRect);
    // Goes straight to the device, past the world area and the fitting; scale and units per pixel
    // keep their old values.
    if (window.isShown() && UIFselRecordVp(window)) dspSW(lowerLeft(viewRect), upperRight(viewRect));
  });
}

int UIFsetWorldArea(UIFwindowId_t windowId, UIFrect_t rect) {
  return onWindow(
      "UIFsetWorldArea", {{"windowId", windowId}, {"rect", rect}}, windowId, [&](UIFwindow_t& window) {
        // The whole ring shares the world area, but only the view of the window named is moved
        // into it here.
        for (UIFwindow_t* pane : ringOf(window)) {
          pane->worldArea = rect;
          UIFsetScrollRanges(*pane);
        }
        const UIFrect_t before = std::exchange(window.view, uifKeepViewInWorld(window.view, rect));
        UIFrebuildScrollBars(window);
        // A redraw is needed only if the new limits have moved or cut the view.
        if (window.view != before) showNewView(window);
        UIFselRecordVp(window);
      });
}

int UIFgetWindowScale(UIFwindowId_t windowId, double& scale) {
  return onWindow("UIFgetWindowScale", {{"windowId", windowId}, out("&scale", scale)}, windowId,
                  [&](UIFwindow_t& window) { scale = window.scale; });
}

int UIFsetWindowScale(UIFwindowId_t windowId, double scale) {
  return onWindow("UIFsetWindowScale", {{"windowId", windowId}, {"scale", scale}}, windowId,
                  [&](UIFwindow_t& window) {
                    window.scale = scale;
                    // UIFapplyView derives the scale from the view when it fits by shrinking, so
                    // the wanted scale must first be turned into a view about the same centre.
                    // Otherwise the scale is used directly and the top left corner stays.
                    if (window.isShown() && window.fitsByShrinking()) centreViewAtScale(window);
                    showNewView(window);
                  });
}

int UIFsetBltPans(bool on) {
  return traced("UIFsetBltPans", {{"on", on}}, [&] {
    // Takes effect when a view is next applied; the device is not told here.
    keepsBltPans = on;
    return UIF_OK;
  });
}

}  // namespace kavit
