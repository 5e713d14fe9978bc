#include "uif/input/focus.h"

#include <algorithm>
#include <vector>

#include "device/device.h"
#include "uif/core/selection.h"
#include "uif/input/event_routing.h"
#include "uif/input/pointer.h"
#include "uif/windows/cursor.h"
#include "uif/windows/window.h"

namespace kavit {
namespace uif {
namespace {

focus_t focus;
std::vector<view_id> entered;  // the viewports that hold the pointer, outermost first

// Actions may close viewports while the events go out, so each is looked up when its turn comes.
void sendActivate(view_id stream, bool isIn) {
  const UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (!record) return;
  UIFevent_t event = eventFor(*record, UIF_ACTIVATE);
  event.value = isIn;
  UIFrouteEvent(event);
}

void leaveInnermost() {
  const view_id stream = entered.back();
  entered.pop_back();
  sendActivate(stream, false);
}

// The viewport and those that it lies in, outermost first.
std::vector<view_id> chainTo(view_id stream) {
  std::vector<view_id> chain;
  for (const UIFvpRecord_t* record = UIFfindVpRecord(stream); record; record = parentRecord(record->stream))
    chain.insert(chain.begin(), record->stream);
  return chain;
}

focus_t focusOn(view_id stream) {
  const UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (!record || record->recordClass == UIFrecordClass::none) return {};
  const auto& takesInput = viewportClass(record->recordClass).entered;
  if (takesInput && !takesInput(*record)) return {};
  return {record->recordClass, ownerId(*record), stream, windowAround(stream)};
}

}  // namespace

const focus_t& currentFocus() {
  return focus;
}

bool isEntered(view_id stream) {
  return std::ranges::count(entered, stream) > 0;
}

view_id outermostEntered() {
  return entered.empty() ? 0 : entered.front();
}

void pointerEntered(view_id stream) {
  const std::vector<view_id> chain = chainTo(stream);
  while (!entered.empty() && !std::ranges::count(chain, entered.back())) leaveInnermost();
  if (chain.empty()) setModifier(currentModifiers(), false);

  takeCrossHairAway(true);
  const view_id before = focus.stream;
  focus = focusOn(stream);
  // A press that opened a menu goes on in it.
  const bool inMenu =
      focus.recordClass == UIFrecordClass::menu || focus.recordClass == UIFrecordClass::optionMenu;
  if (focus.stream != before && !inMenu) uifCancelHold();
  if (!focus.stream) return;

  UIFcacheGinSetView(stream);
  const std::vector<view_id> newlyEntered(chain.begin() + std::min(entered.size(), chain.size()),
                                          chain.end());
  entered = chain;
  for (const view_id viewport : newlyEntered) sendActivate(viewport, true);
  showCursorForFocus();
}

void leaveViewport(view_id stream) {
  while (isEntered(stream)) leaveInnermost();
}

void detachViewport(view_id stream) {
  leaveViewport(stream);
  if (focus.stream == stream) {
    takeCrossHairAway(true);
    focus = {};
  }
  UIFforgetGinView(stream);
  forgetSelection(stream);
  UIFunregisterVp(stream);
}

void resetFocus() {
  focus = {};
  entered.clear();
}

}  // namespace uif

void UIFraiseViewport(view_id stream) {
  // Raising a pane would bury the dialogues that are docked over it.
  const UIFwindow_t* window = UIFfindWindow(uif::focus.topWindow);
  if (window && !window->extension->dockedDialogues.empty()) return;
  while (stream) {
    view_id parent = 0;
    if (vgetPaneParent(stream, parent) != VIEW_OK) parent = 0;
    if (!parent && visIconic(stream)) vshowWindow(stream);
    // The device cannot tell whether a top-level window is covered.
    if (!parent || vgetVisibility(stream) != 0) vpopToFront(stream);
    stream = parent;
  }
}

}  // namespace kavit
