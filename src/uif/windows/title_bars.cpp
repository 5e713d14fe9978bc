/*
 * Makes, redraws and closes title bars, handles presses on them and keeps track of which windows
 * are current. A press on a button is remembered in one shared variable and pushes a state that
 * follows the pointer until the release, which acts if the pointer is still on that button. A
 * press elsewhere on the bar may change the current windows, depending on the mode. All changes of
 * a window's current flag go through uifSetCurrentFlag, which keeps the highlight in step. The
 * states are defined by startTitleBars, which has to run first.
 */
#include "uif/windows/title_bars.h"

#include <optional>
#include <string>
#include <utility>

#include "device/device.h"
#include "uif/core/id_pools.h"
#include "uif/core/look_and_feel.h"
#include "uif/core/selection.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/state_stack.h"
#include "uif/windows/entry.h"
#include "uif/windows/geometry.h"
#include "widgets/widgets.h"

namespace kavit {
namespace uif {
namespace {

// Applies when a title is read back; the stored title is not shortened.
constexpr size_t LONGEST_TITLE = 255;

// After the release `bar` and `kind` keep their values, since titleButtonReleased still reads the
// kind; the pushed state tells whether a press is under way.
struct pressed_button_t {
  title_bar_t bar;
  wgt_part_kind_t kind = 0;
  bool shownPressed = false;
};

struct titles_t {
  int currentWindowMode = UIF_CURRENT_UNDER_POINTER;
  pressed_button_t pressed;
} titles;

wgt_title_bar_t lookOf(std::string_view title, bool closable) {
  // The left button is always there; `closable` decides about the right one.
  return {.title = std::string(title), .leftButton = true, .rightButton = closable};
}

void setFrameTitle(view_id owner, std::string_view title) {
  // A view without a parent record has a frame of its own that shows the title; for others this
  // does nothing.
  if (!parentRecord(owner)) vsetTitle(owner, std::string(title));
}

std::optional<wgt_part_kind_t> partUnder(const UIFevent_t& event) {
  UIFcacheSelVp(event.stream);
  const std::optional<dtl_pick_t> pick = dtlPickResource(event.stream, {event.x, event.y});
  return pick ? std::optional(pick->kind) : std::nullopt;
}

// ---- Current windows

std::vector<UIFwindowId_t> windowsBelow(UIFwindowId_t parentId) {
  // An id that finds no window, such as UIF_NONE, stands for the windows under every top-level
  // one. Callers that want an error for an unknown id have to check it first.
  if (const UIFwindow_t* parent = UIFfindWindow(parentId)) return windowTree(*parent);
  std::vector<UIFwindowId_t> ids;
  for (const UIFwindowId_t top : topLevelWindows())
    std::ranges::copy(windowsBelow(top), std::back_inserter(ids));
  return ids;
}

// The middle button takes a window away from the current ones.
void titlePressed(UIFwindow_t& window, bool middleButton) {
  const int mode = titles.currentWindowMode;
  // In the other modes a press on the title changes nothing.
  if (mode != UIF_CURRENT_PER_WINDOW && mode != UIF_CURRENT_OVERALL) return;
  if (middleButton) return uifSetCurrentFlag(window, false);
  // The pressed window becomes the single current one, among all windows or just within its own
  // top-level window. The flags of the rest are cleared in the same pass.
  for (const UIFwindowId_t id : windowsBelow(mode == UIF_CURRENT_OVERALL ? UIF_NONE : topWindowOf(window).id))
    uifSetCurrentFlag(*UIFfindWindow(id), id == window.id);
}

// ---- The bar's buttons

void showButton(bool pressed) {
  const auto& [bar, kind, shownPressed] = titles.pressed;
  // Draws on a change only. The bar may have been closed while its button was held, so it has to
  // be registered still.
  if (std::exchange(titles.pressed.shownPressed, pressed) == pressed || !UIFisRegisteredVp(bar.viewport))
    return;
  UIFcacheSelVp(bar.viewport);
  (kind == wgt_part::titleLeftButtonPick ? wgtSetTitleLeftButton : wgtSetTitleRightButton)(bar.viewport,
                                                                                           bar.id, pressed);
}

bool isOverPressedButton(const UIFevent_t& event) {
  return event.stream == titles.pressed.bar.viewport && partUnder(event) == titles.pressed.kind;
}

void endButtonPress() {
  showButton(false);
  removeState(state_t::titleButtonPress);
}

bool titleButtonReleased(const UIFevent_t& event) {
  // The button acts only if the release is on it; sliding off first cancels the press.
  const bool chosen = isOverPressedButton(event);
  endButtonPress();
  const UIFvpRecord_t* owner = chosen ? parentRecord(event.stream) : nullptr;
  // The left button asks the owner to close, whatever its class. The right one switches full
  // screen, and just for windows.
  if (owner && titles.pressed.kind == wgt_part::titleLeftButtonPick)
    uifRequestClose(owner->stream);
  else if (owner && owner->recordClass == UIFrecordClass::window)
    uifToggleFullScreen(owner->value);
  return true;
}

bool buttonFollowsPointer(const UIFevent_t& event) {
  // The button looks released while the pointer is off it and pressed again when it returns.
  showButton(isOverPressedButton(event));
  return true;
}

bool buttonLeft(const UIFevent_t& event) {
  if (event.value == 0) endButtonPress();
  // The event is passed on, as others may need to know that the pointer left.
  return false;
}

// ---- The bar

bool titleBarPressed(const UIFevent_t& event) {
  if (event.recordClass != UIFrecordClass::titleBar) return false;
  const UIFvpRecord_t* owner = parentRecord(event.stream);
  if (!owner || !eventsEnabled(UIF_WINDOW_EVENTS)) return true;
  // A pick that hits no part counts as the frame, so it is treated as a press on the title.
  const wgt_part_kind_t kind = partUnder(event).value_or(wgt_part::titleFrame);
  if (kind == wgt_part::titleLeftButtonPick || kind == wgt_part::titleRightButtonPick) {
    // The record's argument is the bar's id, stored there by UIFcreateTitleBar. `shownPressed`
    // starts as false, so the next call does draw.
    titles.pressed = {{event.stream, UIFfindVpRecord(event.stream)->argument}, kind};
    showButton(true);
    UIFpushState(state_t::titleButtonPress);
  } else if (owner->recordClass == UIFrecordClass::window) {
    withWindow(owner->value,
               [&](UIFwindow_t& window) { titlePressed(window, event.modifiers & UIF_MIDDLE_BUTTON); });
  }
  return true;
}

bool redrawTitleBar(const UIFevent_t& event) {
  if (event.recordClass != UIFrecordClass::titleBar) return false;
  UIFcacheSelVp(event.stream);
  dtlRedrawDialog(event.stream);
  return true;
}

bool barResized(const UIFvpRecord_t& record) {
  const UIFvpRecord_t* owner = parentRecord(record.stream);
  if (!owner) return true;
  const viewport_class_t& ownerClass = viewportClass(owner->recordClass);
  // Whether there is a right button is read from the old bar, before the rebuild replaces it.
  const bool closable =
      dtlFindPart(record.stream, record.argument, wgt_part::titleRightButtonPick) != nullptr;
  // A class may say itself when it is highlighted; otherwise having the pointer or focus entered
  // decides.
  const bool highlighted =
      ownerClass.titleHighlighted ? ownerClass.titleHighlighted(*owner) : isEntered(owner->stream);
  UIFsetTitleBarText(owner->stream, {record.stream, record.argument},
                     ownerClass.title ? ownerClass.title(*owner) : "", closable, highlighted);
  return true;
}

}  // namespace

void highlightTitleBar(title_bar_t bar, bool highlighted) {
  if (!bar.viewport) return;
  UIFcacheSelVp(bar.viewport);
  wgtSetTitleBarState(bar.viewport, bar.id, highlighted);
}

int uifCurrentWindowMode() {
  return titles.currentWindowMode;
}

void setCurrentWindowMode(int mode) {
  titles.currentWindowMode = mode;
}

void uifSetCurrentFlag(UIFwindow_t& window, bool current) {
  // An unchanged flag costs no redraw, so callers may set it for whole window trees.
  if (std::exchange(window.current, current) != current) highlightTitleBar(window.titleBar, current);
}

void startTitleBars() {
  // This also puts the current window mode back to its default.
  titles = {};
  defineViewportClass(UIFrecordClass::titleBar, {.resized = barResized});
  defineState(state_t::titleBars, {.mouseDown = titleBarPressed, .update = redrawTitleBar});
  defineState(state_t::titleButtonPress, {.click = titleButtonReleased,
                                          .move = buttonFollowsPointer,
                                          .endDrag = titleButtonReleased,
                                          .activate = buttonLeft});
}

}  // namespace uif

using namespace uif;

title_bar_t UIFcreateTitleBar(view_id owner, std::string_view title, bool closable) {
  // The frame gets its title even when no bar is made.
  setFrameTitle(owner, title);
  // Views with a parent get a bar in either case, those without one just with the old style. The
  // empty result is accepted by the other functions as no bar.
  if (!parentRecord(owner) && !oldStyleTitleBars()) return {};
  const int id = uifTakeId(id_pool_t::items);
  const view_id viewport = wgtCreateTitleBar(owner, id, lookOf(title, closable));
  if (!viewport) {
    // A failed bar must give its id back to the pool.
    uifReleaseId(id_pool_t::items, id);
    return {};
  }
  UIFregisterVp(viewport, UIFrecordClass::titleBar, UIFfindVpRecord(owner)->value, id);
  return {viewport, id};
}

void UIFsetTitleBarText(view_id owner, title_bar_t bar, std::string_view title, bool closable,
                        bool highlighted) {
  setFrameTitle(owner, title);
  if (!bar.viewport) return;
  UIFcacheSelVp(bar.viewport);
  // The new look says nothing about highlighting, so that is set again after the rebuild.
  wgtRebuildTitleBar(bar.viewport, bar.id, lookOf(title, closable));
  highlightTitleBar(bar, highlighted);
}

void UIFcloseTitleBar(title_bar_t& bar) {
  // The caller's bar is emptied first, so closing it twice does no harm.
  const auto [viewport, id] = std::exchange(bar, {});
  if (!viewport) return;
  detachViewport(viewport);
  wgtCloseWindowBar(viewport);
  uifReleaseId(id_pool_t::items, id);
}

int UIFsetWindowTitle(UIFwindowId_t windowId, std::string_view text) {
  return onWindow("UIFsetWindowTitle", {{"windowId", windowId}, {"text", text}}, windowId,
                  [&](UIFwindow_t& window) {
                    // Kept even while the window has no viewport; there is then nothing to redraw.
                    window.title = text;
                    if (window.viewport)
                      UIFsetTitleBarText(window.outerViewport(), window.titleBar, *window.title,
                                         window.sizeable, window.current);
                  });
}

int UIFgetWindowTitle(UIFwindowId_t windowId, std::optional<std::string>& text) {
  return onWindow(
      "UIFgetWindowTitle", {{"windowId", windowId}, out("&text", text)}, windowId, [&](UIFwindow_t& window) {
        // A window that was given no title yields no value, which differs from an empty title.
        text = window.title ? std::optional(window.title->substr(0, LONGEST_TITLE)) : std::nullopt;
      });
}

int UIFsetCurrentWindowMode(int mode) {
  return traced("UIFsetCurrentWindowMode", {{"mode", mode}}, [&] {
    setCurrentWindowMode(mode);
    return UIF_OK;
  });
}

int UIFsetCurrentWindow(UIFwindowId_t windowId, bool current) {
  // Unlike a press on the title, this leaves the flags of other windows alone.
  return onWindow("UIFsetCurrentWindow", {{"windowId", windowId}, {"current", current}}, windowId,
                  [&](UIFwindow_t& window) { uifSetCurrentFlag(window, current); });
}

int UIFgetCurrentWindow(UIFwindowId_t windowId, bool& current) {
  return onWindow("UIFgetCurrentWindow", {{"windowId", windowId}, out("&current", current)}, windowId,
                  [&](UIFwindow_t& window) { current = window.current; });
}

int UIFapplyToCurrent(UIFwindowId_t parentId, const UIFaction_t& applyFtn) {
  return traced("UIFapplyToCurrent", {{"parentId", parentId}, out("applyFtn", applyFtn)}, [&] {
    // An unknown id is refused here, because windowsBelow would take it for all windows.
    if (parentId != UIF_NONE && !UIFfindWindow(parentId)) return UIF_NOT_FOUND;
    // The ids are collected before the first call. The function may close windows, so each id is
    // looked up again when its turn comes.
    for (const UIFwindowId_t id : windowsBelow(parentId))
      if (const UIFwindow_t* window = UIFfindWindow(id); window && window->current) applyFtn(id);
    return UIF_OK;
  });
}

}  // namespace kavit
