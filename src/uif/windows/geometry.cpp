#include "uif/windows/geometry.h"

#include <algorithm>
#include <cstdlib>

#include "device/device.h"
#include "runtime/system/environment.h"
#include "uif/core/selection.h"
#include "uif/core/viewport_records.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/views.h"
#include "uif/windows/window_events.h"

namespace kavit {
namespace uif {
namespace {

pixel_size_t smaller(pixel_size_t a, pixel_size_t b) {
  return {std::min(a.width, b.width), std::min(a.height, b.height)};
}

// The minimum wins where the two cross.
pixel_size_t limited(pixel_size_t size, pixel_size_t minimum, pixel_size_t maximum) {
  size = smaller(size, maximum);
  return {std::max(size.width, minimum.width), std::max(size.height, minimum.height)};
}

// Percentages are rounded on their way to pixels, so one pixel is no difference.
bool nearlyEqual(pixel_size_t a, pixel_size_t b) {
  return std::abs(a.width - b.width) <= 1 && std::abs(a.height - b.height) <= 1;
}

pixel_size_t containerSize(view_id parent) {
  return parent ? viewportExtent(parent, extent_t::inner).size() : screenSize();
}

// A box that is too large keeps the container's left and top.
pixel_box_t uifShiftIntoBox(pixel_box_t box, pixel_size_t container) {
  const coord_t left = std::max(std::min(box.ll.x, container.width - box.width()), 0);
  const coord_t bottom = std::min(std::max(box.ll.y, 0), container.height - box.height());
  return {{left, bottom}, {left + box.width() - 1, bottom + box.height() - 1}};
}

void placeViewport(view_id viewport, pixel_box_t box, pixel_size_t container) {
  const percent_box_t place = UIFpixelsToPercent(box, container);
  vsetPaneArea(viewport, place.llx, place.lly, place.urx, place.ury);
}

UIFrect_t turnedOver(pixel_box_t box, int top) {
  return {{box.ll.x, top - box.ur.y}, {box.ur.x, top - box.ll.y}};
}

void setDimensions(UIFwindow_t& window, UIFrect_t rect) {
  if (window.extension) {
    const pixel_size_t size = limited({rect.botR.x - rect.topL.x + 1, rect.botR.y - rect.topL.y + 1},
                                      window.extension->currentMinimum, window.extension->maximum);
    rect.botR = {rect.topL.x + size.width - 1, rect.topL.y + size.height - 1};
  }
  window.pixels = rect;
  window.fullScreen = false;
  if (!window.viewport) return;
  if (window.isPane()) vredrawUnderPane(window.viewport);  // it leaves room to others, or takes some
  const pixel_size_t container = containerSize(window.isPane() ? window.parent->viewport : 0);
  placeViewport(
      window.outerViewport(),
      {{rect.topL.x, container.height - rect.botR.y}, {rect.botR.x, container.height - rect.topL.y}},
      container);
}

// Panes are measured in their top-level window, and that on the screen.
template <class Measure>
int measureWindow(call_name_t call, UIFwindowId_t windowId, UIFrect_t& rect, Measure measure) {
  return onWindow(call, {{"windowId", windowId}, out("&rect", rect)}, windowId, [&](UIFwindow_t& window) {
    if (!window.viewport) return UIF_NOT_OPENED;
    rect = measure(window.outerViewport(), window.isPane() ? topWindowOf(window).outerViewport() : 0);
    return UIF_OK;
  });
}

template <class Work>
int withTopLevelViewport(UIFwindowId_t windowId, Work work) {
  const UIFwindow_t* window = UIFfindWindow(windowId);
  const UIFvpRecord_t* top = window ? topLevelRecord(window->viewport) : nullptr;
  if (top) work(top->stream);
  return top ? UIF_OK : UIF_NOT_FOUND;
}

// Everything in the top-level viewport that is no window: bars, palettes, docked dialogues.
void layOutDecorations(view_id topLevel) {
  for (const view_id stream : registeredViewports()) {
    const UIFvpRecord_t* record = UIFfindVpRecord(stream);
    if (!record || record->recordClass == UIFrecordClass::window ||
        topLevelRecord(stream)->stream != topLevel)
      continue;
    UIFcacheSelVp(stream);
    if (const auto& resized = viewportClass(record->recordClass).resized) resized(UIFvpRecord_t(*record));
  }
}

}  // namespace

std::string cornersText(percent_box_t box) {
  using std::to_string;
  return "ll=(" + to_string(box.llx) + "," + to_string(box.lly) + "):ur=(" + to_string(box.urx) + "," +
         to_string(box.ury) + ")";
}

pixel_box_t viewportExtent(view_id viewport, extent_t kind) {
  const int deviceKind = kind == extent_t::outer   ? EXTENT_OUTER
                         : kind == extent_t::inner ? EXTENT_AREA
                                                   : EXTENT_ON_SCREEN;
  pixel_box_t box;
  vgetWindowExtent(viewport, deviceKind, box.ll, box.ur);
  return box;
}

pixel_size_t screenSize() {
  pixel_size_t size;
  vgetScreenSize(size.width, size.height);
  return size;
}

bool uifLimitViewportSize(view_id viewport, pixel_size_t minimum, pixel_size_t maximum) {
  const UIFvpRecord_t* parent = parentRecord(viewport);
  pixel_box_t box = viewportExtent(viewport, parent ? extent_t::inner : extent_t::onScreen);
  const pixel_size_t size =
      limited(box.size(), smaller(minimum, screenSize()), smaller(maximum, screenSize()));
  if (nearlyEqual(size, box.size())) return false;
  box.ur.x = box.ll.x + size.width - 1;
  box.ll.y = box.ur.y - size.height + 1;
  const pixel_size_t container = containerSize(parent ? parent->stream : 0);
  placeViewport(viewport, uifShiftIntoBox(box, container), container);
  return true;
}

UIFrect_t uifScreenRect(view_id viewport, view_id parent) {
  return turnedOver(viewportExtent(viewport, parent ? extent_t::outer : extent_t::onScreen),
                    containerSize(parent).height - 1);
}

void uifToggleFullScreen(UIFwindowId_t windowId) {
  UIFwindow_t* window = UIFfindWindow(windowId);
  if (!window || window->isPane() || !window->viewport) return;
  if (window->fullScreen) return setDimensions(*window, window->pixels);
  window->pixels = uifScreenRect(window->outerViewport(), 0);
  uifLimitViewportSize(window->outerViewport(), window->extension->maximum, window->extension->maximum);
  window->fullScreen = true;
}

bool enforceSizeLimits(UIFwindow_t& window) {
  const UIFwindowExt_t& limits = *window.extension;
  const pixel_size_t size = viewportExtent(window.outerViewport(), extent_t::onScreen).size();
  const pixel_size_t screen = screenSize(), largest = smaller(limits.maximum, screen);
  // The frame that we reckon with is not the real one, so a window that fills the screen may seem larger than
  // it. That is no reason to fight the window manager.
  const bool tooLarge = (largest.width < screen.width && size.width > largest.width) ||
                        (largest.height < screen.height && size.height > largest.height);
  const bool tooSmall =
      size.width < limits.currentMinimum.width || size.height < limits.currentMinimum.height;
  if ((tooLarge || tooSmall) &&
      uifLimitViewportSize(window.outerViewport(), limits.currentMinimum, limits.maximum))
    return true;
  window.fullScreen = nearlyEqual(smaller(size, screen), largest);
  return false;
}

int minimumHeightWithTopBar(const UIFwindow_t& window) {
  const UIFframeSizes_t& sizes = uifFrameWidths();
  return sizes.topBar + sizes.minimumInnerHeight + (window.title ? sizes.titleBar : 0);
}

}  // namespace uif

using namespace uif;

percent_box_t UIFpixelsToPercent(pixel_box_t box, pixel_size_t container) {
  const double width = std::max(container.width, 1), height = std::max(container.height, 1);
  return {std::max(100.0 * box.ll.x / width, 0.0), std::max(100.0 * box.ll.y / height, 0.0),
          std::min(100.0 * (box.ur.x + 1) / width, 100.0), std::min(100.0 * (box.ur.y + 1) / height, 100.0)};
}

int UIFgetWindowSize(UIFwindowId_t windowId, int& width, int& height) {
  return traced("UIFgetWindowSize", {{"windowId", windowId}, out("&width", width), out("&height", height)},
                [&] {
                  const UIFwindow_t* window = UIFfindWindow(windowId);
                  if (!window && windowId != UIF_NONE) return UIF_WINDOW_NOT_FOUND;
                  if (window && !window->viewport) return UIF_NOT_OPENED;
                  const pixel_size_t size = containerSize(window ? window->viewport : 0);
                  width = size.width;
                  height = size.height;
                  return UIF_OK;
                });
}

int UIFgetWindowDimensions(UIFwindowId_t windowId, UIFrect_t& rect) {
  return measureWindow("UIFgetWindowDimensions", windowId, rect, uifScreenRect);
}

int UIFgetInternalDimensions(UIFwindowId_t windowId, UIFrect_t& rect) {
  return measureWindow("UIFgetInternalDimensions", windowId, rect, [](view_id viewport, view_id parent) {
    return turnedOver(viewportExtent(viewport, extent_t::inner), containerSize(parent).height);
  });
}

int UIFsetWindowDimensions(UIFwindowId_t windowId, UIFrect_t rect) {
  liftMenusAround(windowId);
  return onWindow("UIFsetWindowDimensions", {{"windowId", windowId}, {"rect", rect}}, windowId,
                  [&](UIFwindow_t& window) { setDimensions(window, rect); });
}

int UIFgetInternalWinSize(UIFwindowId_t windowId, int& width, int& height) {
  const auto print = [&] {
    trace("\nwindowId = %d;\n/* width = 0x%x; */\n/* height = 0x%x; */\n", windowId, tracedAddress(&width),
          tracedAddress(&height));
    trace("UIFgetInternalWinSize(windowId, &width, &height);\n");
  };
  const auto measure = [&](view_id top) {
    const pixel_box_t box = viewportExtent(top, extent_t::outer);
    width = box.width();
    height = box.height();
  };
  return tracedAs("UIFgetInternalWinSize", print, [&] { return withTopLevelViewport(windowId, measure); });
}

int UIFsetInternalWinSize(UIFwindowId_t windowId, int width, int height) {
  const auto resize = [&](view_id top) {
    if (environmentVariable("vmr_uifsetinternalwinsize") != "old") return vresizeWindow(top, width, height);
    UIFselWindowVp(windowId);
    dspFlush();
    return vresizeCurrentWindow(width, height);
  };
  return traced("UIFsetInternalWinSize", {{"windowId", windowId}, {"width", width}, {"height", height}},
                [&] { return withTopLevelViewport(windowId, resize); });
}

int UIFlimitSize(UIFwindowId_t windowId, int minx, int miny, int maxx, int maxy) {
  const auto limit = [&](UIFwindow_t& window) {
    if (window.isPane() || !window.sizeable) return UIF_BAD_OP;
    UIFwindowExt_t& limits = *window.extension;
    limits.baseMinimum = {minx, window.hasTopBar ? std::max(miny, minimumHeightWithTopBar(window)) : miny};
    if (limits.dockedDialogues.empty()) limits.currentMinimum = limits.baseMinimum;
    limits.maximum = {std::max(maxx, minx), std::max(maxy, limits.baseMinimum.height)};
    if (window.isShown()) uifLimitViewportSize(window.outerViewport(), limits.baseMinimum, limits.maximum);
    return UIF_OK;
  };
  return onWindow("UIFlimitSize",
                  {{"windowId", windowId}, {"minx", minx}, {"miny", miny}, {"maxx", maxx}, {"maxy", maxy}},
                  windowId, limit, UIF_NOT_FOUND);
}

int UIFnotifyResize(UIFwindowId_t windowId) {
  const auto layOut = [](UIFwindow_t& window) {
    if (!window.viewport) return;
    UIFwindow_t& top = topWindowOf(window);
    vrefreshGeometry(top.outerViewport());
    enforceSizeLimits(top);
    window.update.resized = true;
    UIFapplyView(window);
    UIFrebuildScrollBars(window);
    layOutDecorations(top.outerViewport());
    UIFselRecordVp(window);
  };
  return onWindow("UIFnotifyResize", {{"windowId", windowId}}, windowId, layOut, UIF_NOT_FOUND);
}

int UIFaspectMatchPixels(UIFrect_t viewRect, UIFrect_t& pixRect, double& scale) {
  const auto print = [&] {
    trace("%sUIFaspectMatchPixels(viewRect, &pixRect, &scale);\n",
          argumentLines({{"pixRect", pixRect}, {"viewRect", viewRect}, out("scale", scale)}).c_str());
  };
  return tracedAs("UIFaspectMatchPixels", print, [&] {
    const int pixelsAcross = pixRect.botR.x - pixRect.topL.x + 1,
              pixelsUp = pixRect.botR.y - pixRect.topL.y + 1;
    const double across = std::max<double>(widthOf(viewRect) + 1, 1),
                 up = std::max<double>(heightOf(viewRect) + 1, 1);
    scale = std::min(pixelsAcross / across, pixelsUp / up);
    const point_t margin = {(pixelsAcross - static_cast<int>(across * scale)) / 2,
                            (pixelsUp - static_cast<int>(up * scale)) / 2};
    pixRect = {{pixRect.topL.x + margin.x, pixRect.topL.y + margin.y},
               {pixRect.botR.x - margin.x, pixRect.botR.y - margin.y}};
    return UIF_OK;
  });
}

}  // namespace kavit
