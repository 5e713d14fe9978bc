#include "uif/windows/window_life.h"

#include <algorithm>
#include <utility>

#include "device/device.h"
#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/drawing/attributes.h"
#include "uif/drawing/grids.h"
#include "uif/input/focus.h"
#include "uif/windows/entry.h"
#include "uif/windows/geometry.h"
#include "uif/windows/panes.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/updates.h"
#include "uif/windows/views.h"
#include "uif/windows/window_events.h"
#include "uif/windows/window_viewports.h"

namespace kavit {
namespace uif {
namespace {

// A pane in a pane takes a strip of its room.
void updateParentOf(const UIFwindow_t& pane) {
  if (pane.isPane() && parentRecord(pane.parent->viewport)) vredrawUnderPane(pane.viewport);
}

int openWindow(UIFwindow_t& window, std::optional<uint32_t> existingWindow, UIFrect_t worldRect,
               UIFrect_t& viewRect) {
  window.view = window.checkRects ? oriented(viewRect, window.view) : viewRect;
  window.worldArea = worldRect;
  if (!window.visible) return UIF_OK;
  if (window.viewport) {
    UIFapplyView(window);
    uifRequestWindowUpdate(window, true);
  } else {
    if (window.isPane() && !window.parent->viewport) return UIF_NOT_OPENED;
    if (!(window.isPane() ? openPaneViewport(window) : openTopLevelViewport(window, existingWindow)))
      return UIF_FAILED_TO_OPEN;
    window.opened = true;
    setOpeningAttributes(window);
    furnishViewport(window);
    updateParentOf(window);
  }
  viewRect = window.view;
  return UIF_OK;
}

// With the panes in it that were not hidden themselves, oldest first as they were opened.
bool reopenPane(UIFwindow_t& pane) {
  if (!pane.opened || !pane.visible || pane.viewport || !pane.parent->viewport) return true;
  if (!openPaneViewport(pane)) return false;
  furnishViewport(pane);
  updateParentOf(pane);
  const std::vector<UIFwindow_t*> inner = panesOf(pane);
  return std::all_of(inner.rbegin(), inner.rend(), [](UIFwindow_t* one) { return reopenPane(*one); });
}

void mapTopLevel(const UIFwindow_t& window) {
  if (UIFvpRecord_t* record = UIFfindVpRecord(window.outerViewport()))
    UIFshowVpWindow(*record, window.visible);
}

// The leave events call the application, which may do anything; so they go out before any record is held.
void leaveBeforeClosing(UIFwindowId_t id) {
  liftMenusAround(id);
  const UIFwindow_t* window = UIFfindWindow(id);
  if (window && window->viewport) leaveViewport(window->outerViewport());
}

void closeOwnMenus(UIFwindow_t& window) {
  const view_id viewport = topWindowOf(window).outerViewport();
  if (!viewport || !menuHooks().hasOpenMenus(viewport)) return;
  const auto ownsThem = [](UIFwindowId_t id) { return menuHooks().ownsOpenMenus(*UIFfindWindow(id)); };
  if (!window.isPane() || std::ranges::any_of(windowTree(window), ownsThem))
    menuHooks().closeMenus(viewport, true, true);
}

// When the pane had the pointer or the selection, its top-level window takes them over.
void closePane(UIFwindow_t& pane) {
  const bool hadGinView = UIFgetCachedGinView() != 0;
  closeViewports(pane);
  const UIFwindow_t& top = topWindowOf(pane);
  if (!top.viewport) return;
  if (hadGinView && !UIFgetCachedGinView()) UIFcacheGinSetView(top.viewport);
  if (!UIFisRegisteredVp(dspInqVp())) UIFselRecordVp(top);
}

void runClosingSteps(UIFwindowId_t id) {
  for (UIFwindow_t* window; (window = UIFfindWindow(id)) && !window->beforeClosing.empty();) {
    const std::function<void()> step = std::move(window->beforeClosing.back());
    window->beforeClosing.pop_back();
    step();
  }
}

void destroyWindow(UIFwindow_t& doomed) {
  const UIFwindowId_t id = doomed.id;
  const std::vector<UIFwindowId_t> ids = windowTree(doomed);
  closeOwnMenus(doomed);
  if (doomed.extension && !doomed.extension->dockedDialogues.empty()) dialogueHooks().undock(id);
  std::for_each(ids.rbegin(), ids.rend(), runClosingSteps);
  leaveBeforeClosing(id);

  UIFwindow_t* window = UIFfindWindow(id);
  if (!window) return;
  const UIFwindowId_t topId = topWindowOf(*window).id;
  const UIFaction_t splitCallback =
      window->madeBySplitting && !isSplitId(id) ? window->splitCallback : nullptr;
  if (window->isPane()) {
    closePane(*window);
  } else {
    vddSetDamageNotify(false);  // nothing of it needs drawing again
    closeViewports(*window);
    vddSetDamageNotify(true);
  }
  UIFremoveWindow(*window);
  if (const UIFwindow_t* top = UIFfindWindow(topId); top && !top->extension->dockedDialogues.empty())
    dialogueHooks().paneDestroyed(topId);
  splitCallback(id, 0);
}

}  // namespace

void furnishViewport(UIFwindow_t& window) {
  prepareViewport(window);
  UIFcreateScrollBars(window);
  sendAllAttributes(window);
  applySnapGrid(window);
  UIFapplyView(window);
  UIFselRecordVp(window, true);
}

}  // namespace uif

using namespace uif;

void UIFdestroyAllWindows() {
  for (const UIFwindowId_t id : topLevelWindows()) withWindow(id, destroyWindow);
  setOwnedWindowCreation(false);
}

int UIFcreateWindow(UIFwindowId_t windowId, UIFwindowId_t parentId, int windowType, UIFtitle_t title,
                    int iconId, std::string_view icontext) {
  const arguments_t arguments = {{"windowId", windowId}, {"parentId", parentId}, {"windowType", windowType},
                                 {"title", title},       {"iconId", iconId},     {"icontext", icontext}};
  return traced("UIFcreateWindow", arguments, [&] {
    if (windowId == UIF_NONE || UIFfindWindow(windowId)) return UIF_WINDOW_EXISTS;
    UIFwindow_t& window = addWindow(windowId, nullptr);
    window.title = title;
    window.extension->windowType = windowType;
    window.extension->iconText = icontext;
    return UIF_OK;
  });
}

int UIFcreateWindowInst(UIFwindowId_t windowId, UIFwindowId_t parentId, UIFresourceId_t resId) {
  return traced("UIFcreateWindowInst", {{"windowId", windowId}, {"parentId", parentId}, {"resId", resId}},
                [] { return UIF_NOT_IMPLEMENTED; });
}

int UIFcreatePane(UIFwindowId_t paneId, UIFwindowId_t parentId, UIFtitle_t title, bool sizeable) {
  const arguments_t arguments = {
      {"paneId", paneId}, {"parentId", parentId}, {"title", title}, {"sizeable", sizeable}};
  return traced("UIFcreatePane", arguments, [&] {
    if (paneId == UIF_NONE || UIFfindWindow(paneId)) return UIF_PANE_EXISTS;
    return withWindow(parentId, [&](UIFwindow_t& parent) {
      UIFwindow_t& pane = addWindow(paneId, &parent);
      pane.title = title;
      pane.sizeable = sizeable;
    });
  });
}

int UIFinitWindow(UIFwindowId_t windowId, bool visible, bool border, bool autoScroll, bool tiled,
                  int cursorType, bool scaleLines, bool split, bool shrinkToFit, bool topbar) {
  const auto print = [&] {
    const std::string lines = argumentLines({{"windowId", windowId},
                                             {"visible", visible},
                                             {"border", border},
                                             {"autoScroll", autoScroll},
                                             {"tiled", tiled},
                                             {"cursorType", cursorType},
                                             {"scaleLines", scaleLines},
                                             {"split", split},
                                             {"shrinkToFit", shrinkToFit},
                                             {"topbar", topbar}});
    trace("%sUIFinitWindow(windowId, visible, border, autoScroll, tiled,\n", lines.c_str());
    trace("              cursorType, scaleLines, split, shrinkToFit, topbar);\n");
  };
  const auto initialise = [&](UIFwindow_t& window) {
    window.visible = visible;
    window.border = border;
    window.autoScroll = autoScroll;
    window.cursorType = cursorType;
    window.scaleLines = scaleLines;
    window.split = split;
    window.shrinkToFit = shrinkToFit;
    window.hasTopBar = topbar;
    if (window.isPane())
      window.duplication = true;
    else
      window.tiled = tiled;
    if (!topbar) return;
    UIFwindowExt_t& top = *topWindowOf(window).extension;
    top.baseMinimum.height = top.currentMinimum.height =
        std::max(top.currentMinimum.height, minimumHeightWithTopBar(window));
  };
  return tracedAs("UIFinitWindow", print, [&] { return withWindow(windowId, initialise); });
}

int UIFopenWindow(UIFwindowId_t windowId, UIFrect_t worldRect, UIFrect_t& viewRect) {
  liftMenusAround(windowId);
  const auto open = [&](UIFwindow_t& window) {
    return openWindow(window, std::nullopt, worldRect, viewRect);
  };
  return onWindow("UIFopenWindow",
                  {{"windowId", windowId}, {"worldRect", worldRect}, {"&viewRect", viewRect}}, windowId, open,
                  UIF_NOT_FOUND);
}

int UIFuseWindow(UIFwindowId_t windowId, uint32_t xid, UIFrect_t worldRect, UIFrect_t& viewRect) {
  const auto open = [&](UIFwindow_t& window) { return openWindow(window, xid, worldRect, viewRect); };
  return onWindow("UIFuseWindow",
                  {{"windowId", windowId}, {"xid", xid}, {"worldRect", worldRect}, {"&viewRect", viewRect}},
                  windowId, open, UIF_NOT_FOUND);
}

int UIFidToXid(UIFwindowId_t windowId, uint32_t& xid) {
  const auto ask = [&](UIFwindow_t& window) {
    unsigned long handle = 0;
    vgetWindowHandle(topWindowOf(window).outerViewport(), handle);
    xid = static_cast<uint32_t>(handle);
  };
  return onWindow("UIFidToXid", {{"windowId", windowId}, out("&xid", xid)}, windowId, ask, UIF_NOT_FOUND);
}

int UIFshowWindow(UIFwindowId_t windowId) {
  liftMenusAround(windowId);
  return onWindow("UIFshowWindow", {{"windowId", windowId}}, windowId, [](UIFwindow_t& window) {
    if (!window.opened || window.visible) return UIF_OK;
    window.visible = true;
    if (!window.isPane()) {
      mapTopLevel(window);
      UIFapplyView(window);
      uifRequestWindowUpdate(window, true);
      return UIF_OK;
    }
    window.visible =
        std::ranges::all_of(splitRingOf(window), [](UIFwindow_t* pane) { return reopenPane(*pane); });
    return window.visible ? UIF_OK : UIF_FAILED_TO_OPEN;
  });
}

int UIFhideWindow(UIFwindowId_t windowId) {
  return traced("UIFhideWindow", {{"windowId", windowId}}, [&] {
    leaveBeforeClosing(windowId);
    return withWindow(windowId, [](UIFwindow_t& window) {
      if (!std::exchange(window.visible, false)) return;
      closeOwnMenus(window);
      if (!window.isPane()) return mapTopLevel(window);
      for (UIFwindow_t* pane : splitRingOf(window)) closePane(*pane);
    });
  });
}

int UIFdestroyWindow(UIFwindowId_t windowId) {
  return onWindow("UIFdestroyWindow", {{"windowId", windowId}}, windowId, destroyWindow);
}

int UIFsetOwnedWindowCreation(bool owned) {
  return traced("UIFsetOwnedWindowCreation", {{"owned", owned}}, [&] {
    setOwnedWindowCreation(owned);
    return UIF_OK;
  });
}

}  // namespace kavit
