// The application's actions on a window: setting them, and calling them for an event.
#include <algorithm>
#include <limits>

#include "uif/input/timers.h"
#include "uif/windows/entry.h"
#include "uif/windows/panes.h"
#include "uif/windows/updates.h"
#include "uif/windows/window_events.h"

namespace kavit {
namespace uif {
namespace {

enum class shape_t { window, point, value, character, menuItem, update };

struct event_kind_t {
  int action;
  const char* name;
  shape_t shape;
  bool ofTopLevel = false;
};
constexpr event_kind_t EVENT_KINDS[] = {
    {UIF_CLICK, "click", shape_t::point},
    {UIF_DOUBLE_CLICK, "double click", shape_t::point},
    {UIF_START_DRAG, "start drag", shape_t::point},
    {UIF_END_DRAG, "end drag", shape_t::point},
    {UIF_MOVE, "move", shape_t::point},
    {UIF_MOUSE_DOWN, "mouse down", shape_t::point},
    {UIF_ACTIVATE, "activate", shape_t::value},
    {UIF_INPUT, "input", shape_t::character},
    {UIF_CLOSE, "close", shape_t::window},
    {UIF_ABORT, "abort", shape_t::window},
    {UIF_UPDATE, "update", shape_t::update},
    {UIF_GENERAL, "general", shape_t::point, true},
    {UIF_MENU_SELECTION, "menu selection", shape_t::menuItem, true},
    {UIF_CONTEXT, "context", shape_t::window, true},
};

// The application does not know the pieces of a split pane by the ids that the framework gave them.
UIFwindowId_t reportedId(UIFwindow_t& window) {
  if (!window.madeBySplitting || !isSplitId(window.id)) return window.id;
  for (const UIFwindow_t* piece : ringOf(window))
    if (!piece->madeBySplitting) return piece->id;
  return reportedId(*window.parent);
}

int callUpdateActions(const UIFwindowId_t id, UIFwindowId_t reported) {
  const int start = uifElapsed();
  const UIFregion_t region = UIFfindWindow(id)->update.delivered;
  const bool resized = UIFfindWindow(id)->update.resized;
  int result = 0;
  for (const int type : {UIF_UPDATE, UIF_LATE_UPDATE})
    if (const UIFwindow_t* window = UIFfindWindow(id); window && (window->enabledActions & type))
      result = actionsOf(*window, type)->call(reported, region, resized);
  if (UIFwindow_t* window = UIFfindWindow(id)) {
    window->update.lastDuration = uifElapsed() - start;
    if (!window->update.exposeQueued) window->update.resized = false;  // else it was resized again meanwhile
  }
  return result;
}

int callActions(const UIFwindow_t& window, UIFwindowId_t id, shape_t shape, const UIFevent_t& event) {
  const action_stack_t& actions = *actionsOf(window, event.action);
  switch (shape) {
    case shape_t::point:
      return actions.call(id, event.x, event.y, event.modifiers);
    case shape_t::value:
      return actions.call(id, event.value);
    case shape_t::character:
      return actions.call(id, event.character);
    case shape_t::menuItem:
      return actions.call(id, event.menuId, event.resId);
    case shape_t::update:
      return callUpdateActions(window.id, id);
    default:
      return actions.call(id);
  }
}

template <class Change>
void changeStacks(UIFwindow_t& window, int types, Change change) {
  for (int bit = 0; bit < ACTION_TYPE_COUNT; ++bit)
    if ((types & (1 << bit)) && window.actions[bit]) change(*window.actions[bit]);
}

int toArgument(int64_t value) {
  return static_cast<int>(
      std::clamp<int64_t>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

}  // namespace

int UIFdispatchWindowEvent(const UIFevent_t& event) {
  const event_kind_t* kind = std::ranges::find(EVENT_KINDS, event.action, &event_kind_t::action);
  UIFwindow_t* window = UIFfindWindow(event.id);
  if (!window || kind == std::end(EVENT_KINDS)) return 0;
  const UIFwindowId_t id = kind->ofTopLevel ? event.id : reportedId(*window);
  if (kind->ofTopLevel) window = &topWindowOf(*window);
  const bool enabled = (window->enabledActions & event.action) || event.action == UIF_UPDATE;
  if (!enabled || !actionsOf(*window, event.action)) return 0;

  trace("\n/* %s event - windowId = %d */\n", kind->name, id);
  const int result = callActions(*window, id, kind->shape, event);
  trace("\n/* %s event - END */\n", kind->name);
  return result;
}

void callScrollActions(const UIFwindow_t& window, bool vertical, int code, int64_t value, int64_t size) {
  actionsOf(window, vertical ? UIF_VERTICAL_SCROLL : UIF_HORIZONTAL_SCROLL)
      ->call(window.id, code, toArgument(value), toArgument(size));
}

}  // namespace uif

using namespace uif;

int UIFsetWindowAction(UIFwindowId_t windowId, int actionTypes, UIFaction_t actionFtn) {
  const arguments_t arguments = {
      {"windowId", windowId}, {"actionTypes", actionTypes}, callback("actionFtn", actionFtn)};
  return onWindow("UIFsetWindowAction", arguments, windowId, [&](UIFwindow_t& window) {
    if (!actionFtn) return changeStacks(window, actionTypes, [](action_stack_t& stack) { stack.pop(); });
    changeStacks(window, actionTypes, [&](action_stack_t& stack) { stack.push(actionFtn); });
  });
}

int UIFdeleteWindowAction(UIFwindowId_t windowId, int actionTypes) {
  return traced("UIFdeleteWindowAction", {{"windowId", windowId}, {"actionTypes", actionTypes}},
                [&] { return UIFsetWindowAction(windowId, actionTypes, nullptr); });
}

int UIFsetWindowActionEnabled(UIFwindowId_t windowId, int actionTypes, bool enabled) {
  const arguments_t arguments = {{"windowId", windowId}, {"actionTypes", actionTypes}, {"enabled", enabled}};
  return onWindow("UIFsetWindowActionEnabled", arguments, windowId, [&](UIFwindow_t& window) {
    const int types = actionTypes & ALL_ACTION_TYPES;
    window.enabledActions = enabled ? window.enabledActions | types : window.enabledActions & ~types;
    if (enabled && (types & (UIF_UPDATE | UIF_LATE_UPDATE))) postWaitingUpdate(window);
  });
}

}  // namespace kavit
