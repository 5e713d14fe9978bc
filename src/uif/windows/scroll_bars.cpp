/*
 * Makes, rebuilds and closes the scroll bars of a window and works out where their thumbs stand. A
 * bar that follows the world takes its range from the world area and its thumb from the view; for
 * the others the application gives both, through UIFsetScrollLimits and UIFposThumb. Either way
 * the range has to be set before the thumb, which is cut to fit it. Changes to the set of bars go
 * through setScrollBars, which records the wishes and then lets UIFcreateScrollBars open or close
 * what differs.
 */
#include "uif/windows/scroll_bars.h"

#include <cmath>
#include <utility>

#include "uif/core/id_pools.h"
#include "uif/core/selection.h"
#include "uif/input/focus.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/scroll_interaction.h"
#include "uif/windows/views.h"
#include "uif/windows/window_events.h"
#include "uif/windows/window_life.h"
#include "uif/windows/window_viewports.h"
#include "widgets/widgets.h"

namespace kavit {
namespace uif {
namespace {

// A bar can hold a viewport without an id: it then shares a bar that another window made, and must
// neither draw nor close it.
bool isOwn(const scroll_bar_t& bar) {
  return bar.viewport && bar.id != UIF_NONE;
}

// An empty range is no range: the bar then looks as it does at first.
void setRange(scroll_bar_t& bar, span_t range) {
  bar.rangeSet = range.extent() != 0;
  if (bar.rangeSet) {
    bar.low = static_cast<coord_t>(range.low);
    bar.high = static_cast<coord_t>(range.high);
  } else {
    // Low, high and thumb fall back to their defaults, while the viewport, the id and the two
    // settings are carried over. Limits of 5 and 5 end up here.
    bar = {.viewport = bar.viewport, .id = bar.id, .wanted = bar.wanted, .followsWorld = bar.followsWorld};
  }
}

// In two styles the slider has one length, whatever it stands for.
int64_t sliderLength(const scroll_bar_t& bar, bool vertical) {
  // Without a viewport there is no widget to ask for its slider length.
  if (!bar.viewport) return bar.thumbSize;
  if (wgtGetGuiStyle() == wgt_gui_style_t::openlook) return wgtSliderSizeOpenLook(bar.viewport, vertical);
  return wgtGetGuiStyle() == wgt_gui_style_t::windows ? wgtSliderSizeWindows(bar.viewport, vertical)
                                                      : bar.thumbSize;
}

// The slider travels its track while the view travels the world area.
void UIFcomputeThumb(UIFwindow_t& window, bool vertical) {
  scroll_bar_t& bar = window.bar(vertical);
  // A thumb that the application places is left as it is.
  if (!bar.followsWorld || !bar.rangeSet) return;
  const span_t view = spanOf(window.view, vertical), world = spanOf(window.worldArea, vertical);
  bar.thumbSize = static_cast<coord_t>(std::min(view.extent(), int64_t{bar.high} - bar.low));
  const int64_t half = sliderLength(bar, vertical) / 2;
  // How far the low edge of the view can move inside the world area. A world of 0 to 999 and a
  // view of 450 to 549 give 999 - 100 + 1 = 900, so the view is 450 / 900 = 0.5 along. With a
  // slider of 99, half is 49 and the track is 902 long, which puts the thumb at 451 + 49 = 500.
  const int64_t travel = world.extent() - 2 * ((view.extent() + 1) / 2) + 1;
  const int64_t first = world.low + half, track = world.high - half - first + 1;
  // A view outside the world area leaves the thumb at the nearer end. When the view is as large as
  // the world there is nothing to travel, and the thumb goes in the middle.
  const double along =
      travel > 0 ? std::clamp(static_cast<double>(view.low - world.low) / travel, 0.0, 1.0) : 0.5;
  bar.thumbPosition = toCoordinate(static_cast<int64_t>(along * track + first));
}

void showThumb(const scroll_bar_t& bar) {
  if (isOwn(bar)) showSlider(bar, {bar.thumbSize, bar.thumbPosition});
}

wgt_scroll_pane_t lookOf(const UIFwindow_t& window, bool vertical) {
  const scroll_bar_t& bar = window.bar(vertical);
  return {.vertical = vertical,
          .rangeStart = bar.low,
          .rangeEnd = bar.high,
          .slider = {bar.thumbSize, bar.thumbPosition},
          .endArea = vertical && window.sizeBox};
}

void openScrollBar(UIFwindow_t& window, bool vertical) {
  scroll_bar_t& bar = window.bar(vertical);
  // The pane is created with its id, so the id is taken first and given back if that fails. The
  // bar then still has no viewport, and the next UIFcreateScrollBars tries again.
  const int id = uifTakeId(id_pool_t::items);
  bar.viewport = wgtCreateScrollPane(window.viewport, id, lookOf(window, vertical));
  if (!bar.viewport) return uifReleaseId(id_pool_t::items, id);
  bar.id = id;
  // The id is stored as the record's argument, where showScrollPress reads it back.
  UIFregisterVp(bar.viewport, UIFrecordClass::scrollBar, UIF_NONE, id);
}

void rebuildScrollBar(UIFwindow_t& window, bool vertical) {
  const scroll_bar_t& bar = window.bar(vertical);
  if (!isOwn(bar)) return;
  UIFcacheSelVp(bar.viewport);
  // The pane is built from the thumb, so the thumb is fitted to the new range first. It is
  // computed again after the rebuild, because in the styles with a fixed slider the length comes
  // from the rebuilt widget.
  UIFcomputeThumb(window, vertical);
  wgtRebuildScrollPane(bar.viewport, bar.id, lookOf(window, vertical));
  // A slider of fixed length has another length in the new range.
  const coord_t before = bar.thumbPosition;
  UIFcomputeThumb(window, vertical);
  if (bar.thumbPosition != before) showThumb(bar);
}

int setScrollBars(UIFwindow_t& window, bool horiz, bool vert, bool sizebox) {
  window.horizontalBar.wanted = horiz;
  window.verticalBar.wanted = vert;
  window.sizeBox = sizebox;
  // A window that is not open just remembers the wishes.
  if (!window.viewport) return UIF_OK;
  liftMenus(window.viewport);
  // The frame must exist before the bars are made. If it cannot be had, the wishes stay recorded
  // although no bar changes.
  if (window.extension && !window.extension->frame) {
    if (!giveFrame(window)) return UIF_FAILED_TO_OPEN;
    furnishViewport(window);
  }
  UIFcreateScrollBars(window);
  window.update.resized = true;
  showNewView(window);
  return UIF_OK;
}

}  // namespace

void closeScrollBar(UIFwindow_t& window, bool vertical) {
  scroll_bar_t& bar = window.bar(vertical);
  // Viewport and id are taken out of the window first, so that a second call finds nothing to
  // close.
  const view_id viewport = std::exchange(bar.viewport, 0);
  const int id = std::exchange(bar.id, UIF_NONE);
  // A shared bar is just forgotten here; the window that has its id closes it.
  if (id == UIF_NONE) return;
  // Other panes may hold the same viewport, which is about to go.
  if (window.parent)
    for (UIFwindow_t* attached : panesOf(*window.parent))
      if (attached->bar(vertical).viewport == viewport) attached->bar(vertical).viewport = 0;
  // This comes before the viewport is detached, because drawing a held part as released needs the
  // viewport's record.
  endScrollInteraction(viewport);
  detachViewport(viewport);
  wgtCloseWindowBar(viewport);
  uifReleaseId(id_pool_t::items, id);
}

void closeScrollBars(UIFwindow_t& window) {
  for (const bool vertical : {false, true}) closeScrollBar(window, vertical);
}

int64_t thumbTravel(const UIFwindow_t& window, bool vertical) {
  const scroll_bar_t& bar = window.bar(vertical);
  // Halving and doubling rounds an odd length down, to match the half length that placeThumbAlong
  // adds at the low end. A range of 0 to 100 with a slider of 15 leaves 100 - 14 = 86. The result
  // is at least 1, so it can serve as a divisor.
  return std::max<int64_t>(int64_t{bar.high} - bar.low - sliderLength(bar, vertical) / 2 * 2, 1);
}

void placeThumbAlong(UIFwindow_t& window, bool vertical, coord_t size, double along) {
  scroll_bar_t& bar = window.bar(vertical);
  // The size is set before the lengths are asked for, since sliderLength may return it. With a
  // range of 0 to 100, a slider of 15 and `along` 0.5, the thumb then goes to 7 + 43 = 50.
  bar.thumbSize = static_cast<coord_t>(std::min<int64_t>(size, int64_t{bar.high} - bar.low + 1));
  const int64_t first = bar.low + sliderLength(bar, vertical) / 2;
  bar.thumbPosition = toCoordinate(first + std::llround(along * thumbTravel(window, vertical)));
  showThumb(bar);
}

void showSlider(const scroll_bar_t& bar, wgt_slider_t slider) {
  UIFcacheSelVp(bar.viewport);
  // The held part is passed along with the new slider, so that moving the slider keeps track of a
  // pressed arrow or trough.
  wgtMoveScrollBarSlider(bar.viewport, bar.id, slider, heldScrollPart(bar.viewport),
                         wgt_placement_t::elevator);
}

}  // namespace uif

using namespace uif;

void UIFcreateScrollBars(UIFwindow_t& window) {
  // The ranges come first, because a new bar is built from them.
  UIFsetScrollRanges(window);
  for (const bool vertical : {true, false}) {
    const scroll_bar_t& bar = window.bar(vertical);
    if (bar.wanted && !bar.viewport) openScrollBar(window, vertical);
    if (!bar.wanted && isOwn(bar)) closeScrollBar(window, vertical);
  }
}

void UIFsetScrollRanges(UIFwindow_t& window) {
  for (const bool vertical : {false, true})
    if (window.bar(vertical).followsWorld) setRange(window.bar(vertical), spanOf(window.worldArea, vertical));
}

void UIFrebuildScrollBars(UIFwindow_t& window) {
  for (const bool vertical : {false, true}) rebuildScrollBar(window, vertical);
}

void UIFupdateThumbs(UIFwindow_t& window) {
  for (const bool vertical : {false, true}) {
    // A bar without a range has no place for a thumb. One that the application controls is drawn
    // again with the thumb it has.
    if (!window.bar(vertical).rangeSet) continue;
    UIFcomputeThumb(window, vertical);
    showThumb(window.bar(vertical));
  }
}

int UIFaddScrollBars(UIFwindowId_t windowId, UIFscrollFtn_t horizFtn, UIFscrollFtn_t vertFtn,
                     UIFzoomFtn_t zoomFtn, bool sizebox) {
  const arguments_t arguments = {{"windowId", windowId},
                                 callback("horizFtn", horizFtn, "UIFscrollFtn_t"),
                                 callback("vertFtn", vertFtn, "UIFscrollFtn_t"),
                                 callback("zoomFtn", zoomFtn, "UIFzoomFtn_t"),
                                 {"sizebox", sizebox}};
  return onWindow("UIFaddScrollBars", arguments, windowId, [&](UIFwindow_t& window) {
    // This has to come before the bars are made: they take their range from the world area just
    // when they are set to follow it.
    UIFsbarControl(windowId, horizFtn.isStandard(), vertFtn.isStandard());
    // A bar is wanted where a function was given. On failure no action has been pushed yet.
    if (const int error = setScrollBars(window, !!horizFtn, !!vertFtn, sizebox)) return error;
    const auto push = [&](int type, const UIFaction_t& action, const UIFaction_t& standard) {
      // The standard marker is replaced by the real action, UIFscroll or UIFzoom.
      if (action) actionsOf(window, type)->push(action.isStandard() ? standard : action);
    };
    push(UIF_HORIZONTAL_SCROLL, horizFtn, UIFscroll);
    push(UIF_VERTICAL_SCROLL, vertFtn, UIFscroll);
    push(UIF_ZOOM, zoomFtn, UIFzoom);
    return UIF_OK;
  });
}

int UIFscrollBars(UIFwindowId_t windowId, bool horiz, bool vert, bool sizebox) {
  return onWindow("UIFscrollBars",
                  {{"windowId", windowId}, {"horiz", horiz}, {"vert", vert}, {"sizebox", sizebox}}, windowId,
                  [&](UIFwindow_t& window) { return setScrollBars(window, horiz, vert, sizebox); });
}

int UIFsbarControl(UIFwindowId_t windowId, bool horiz, bool vert) {
  const arguments_t arguments = {{"windowId", windowId}, {"horiz", horiz}, {"vert", vert}};
  return onWindow("UIFsbarControl", arguments, windowId, [&](UIFwindow_t& window) {
    // This changes the flags and nothing else; ranges and thumbs follow when they are next
    // computed.
    window.horizontalBar.followsWorld = horiz;
    window.verticalBar.followsWorld = vert;
  });
}

int UIFsetScrollLimits(UIFwindowId_t windowId, bool vertical, coord_t min, coord_t max) {
  const arguments_t arguments = {{"windowId", windowId}, {"vertical", vertical}, {"min", min}, {"max", max}};
  return onWindow("UIFsetScrollLimits", arguments, windowId, [&](UIFwindow_t& window) {
    // Limits set here would be overwritten by the next UIFsetScrollRanges.
    if (window.bar(vertical).followsWorld) return UIF_BAD_OP;
    setRange(window.bar(vertical), {min, max});
    rebuildScrollBar(window, vertical);
    return UIF_OK;
  });
}

int UIFposThumb(UIFwindowId_t windowId, bool vertical, coord_t val, coord_t size) {
  const arguments_t arguments = {
      {"windowId", windowId}, {"vertical", vertical}, {"val", val}, {"size", size}};
  return onWindow("UIFposThumb", arguments, windowId, [&](UIFwindow_t& window) {
    scroll_bar_t& bar = window.bar(vertical);
    if (bar.followsWorld) return UIF_BAD_OP;
    bar.thumbSize = static_cast<coord_t>(std::min<int64_t>(size, int64_t{bar.high} - bar.low + 1));
    const int64_t half = sliderLength(bar, vertical) / 2;
    // The slider's middle stays half a length away from both ends: in a range of 0 to 100 with a
    // slider of 20, 95 becomes 90 and 3 becomes 10. The low end is applied last, so it wins when
    // the slider is longer than the range.
    bar.thumbPosition = toCoordinate(std::max(std::min<int64_t>(val, bar.high - half), bar.low + half));
    showThumb(bar);
    return UIF_OK;
  });
}

int UIFrefreshWidgets(UIFwindowId_t windowId) {
  const auto refresh = [](UIFwindow_t& window) {
    // For a pane too, the bars of its top-level window are redrawn.
    const UIFwindow_t& top = topWindowOf(window);
    for (const view_id bar :
         {top.titleBar.viewport, top.horizontalBar.viewport, top.verticalBar.viewport, top.extension->topBar})
      UIFrequestRedraw(bar);
  };
  return onWindow("UIFrefreshWidgets", {{"windowId", windowId}}, windowId, refresh, UIF_NOT_FOUND);
}

}  // namespace kavit
