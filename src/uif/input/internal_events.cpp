/*
 * Puts the framework's own events into the device's queue and carries out what comes back from it.
 * handleQueuedEvent looks up the type: with a handler it is internal, without one it goes to the
 * application as UIF_NOTIFIED. While updates are suspended, internal events other than the flush
 * marker are collected, and they are posted anew when the suspension ends. Actions set for
 * application events are kept in a stack per id, which callEventActions calls.
 */
#include "uif/input/internal_events.h"

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "device/device.h"
#include "uif/core/action_stack.h"
#include "uif/core/call_frame.h"
#include "uif/input/event_routing.h"
#include "uif/windows.h"

namespace kavit {
namespace uif {
namespace {

struct queued_events_t {
  std::map<int, std::function<void(int)>> handlers;
  std::map<int, action_stack_t> actions;
  bool suspended = false;
  // In order of arrival, with their arguments; duplicates are kept.
  std::vector<std::pair<internal_event_t, int>> heldBack;
} queued;

// Redraws come first, then what lies over them. The flush marker has none: it waits behind everything.
std::optional<int> priorityOf(internal_event_t event) {
  switch (event) {
    case internal_event_t::flushMarker:
      return std::nullopt;
    case internal_event_t::autoScroll:
      return 80;
    case internal_event_t::reopenMenus:
      return 85;
    case internal_event_t::reopenOptionMenu:
      return 90;
    case internal_event_t::restoreDockedDialogues:
      return 100;
    default:
      return 128;
  }
}

}  // namespace

void postInternalEvent(internal_event_t event, int argument) {
  if (const std::optional<int> priority = priorityOf(event))
    dpxNotifyRangeEvent(static_cast<int>(event), argument, *priority);
  else
    dpxNotifyEvent(static_cast<int>(event), argument);
}

bool updatesAreSuspended() {
  return queued.suspended;
}

void onInternalEvent(internal_event_t event, std::function<void(int)> handler) {
  queued.handlers[static_cast<int>(event)] = std::move(handler);
}

// Suspension does not touch events without a handler. A handler is called through a copy, so that
// it may replace its own entry or clear the table while it runs.
void handleQueuedEvent(int type, int argument) {
  const auto found = queued.handlers.find(type);
  const auto event = static_cast<internal_event_t>(type);
  if (found == queued.handlers.end())
    UIFdeliverEvent(
        {.action = UIF_NOTIFIED, .recordClass = UIFrecordClass::window, .id = type, .argument = argument});
  else if (queued.suspended && event != internal_event_t::flushMarker)
    queued.heldBack.emplace_back(event, argument);
  else
    std::function<void(int)>(found->second)(argument);
}

// Returns 0 when no action has been set for the id.
int callEventActions(int eventId, int argument) {
  const auto found = queued.actions.find(eventId);
  if (found == queued.actions.end()) return 0;
  trace("\n/* application defined event eventId = %d */\n", eventId);
  const int result = found->second.call(eventId, argument);
  trace("\n/* application defined event - END */\n");
  return result;
}

void resetQueuedEvents() {
  queued = {};
}

}  // namespace uif

using namespace uif;

int UIFsuspendUpdates(bool suspend) {
  return traced("UIFsuspendUpdates", {{"suspend", suspend}}, [&] {
    queued.suspended = suspend;
    // The events are queued again, not carried out here, so their priorities count once more. The
    // flag is already cleared by then.
    if (!suspend)
      for (const auto& [event, argument] : std::exchange(queued.heldBack, {}))
        postInternalEvent(event, argument);
    return UIF_OK;
  });
}

// The id shares its number range with internal_event_t: one that has a handler in the table
// reaches that handler and not the application.
int UIFnotifyEvent(int eventId, int argument) {
  return traced("UIFnotifyEvent", {{"eventId", eventId}, {"argument", argument}}, [&] {
    dpxNotifyEvent(eventId, argument);
    return UIF_OK;
  });
}

int UIFsetEventAction(int eventId, UIFaction_t eventFtn) {
  return traced("UIFsetEventAction", {{"eventId", eventId}, callback("eventFtn", eventFtn)}, [&] {
    queued.actions[eventId].push(std::move(eventFtn));
    return UIF_OK;
  });
}

// Takes back the action set last. UIF_UNKNOWN_ID means that none has been set for this id since
// the last reset.
int UIFdeleteEventAction(int eventId) {
  return traced("UIFdeleteEventAction", {{"eventId", eventId}}, [&] {
    const auto found = queued.actions.find(eventId);
    if (found == queued.actions.end()) return UIF_UNKNOWN_ID;
    found->second.pop();
    return UIF_OK;
  });
}

}  // namespace kavit
