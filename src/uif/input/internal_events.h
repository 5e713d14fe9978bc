// Events that the framework queues for itself, to do something later and once.
#pragma once

#include <functional>

namespace kavit::uif {

enum class internal_event_t {
  windowUpdate = -32760,
  regionUpdate = -32759,
  exposeUpdate = -32758,
  reopenMenus = -32757,
  dialogueRedraw = -32750,
  reopenOptionMenu = -32749,
  flushMarker = -32748,
  autoScroll = -32747,
  restoreDockedDialogues = -32745,
  viewportRedraw = -32744,
  letterRefused = -32742,
};

// Queues it with the priority of its kind. While updates are suspended it is held back.
void postInternalEvent(internal_event_t event, int argument);
bool updatesAreSuspended();
// Holds until UIFquit.
void onInternalEvent(internal_event_t event, std::function<void(int argument)> handler);

// Carries out an event of the device's queue: one of those above, or an application event.
void handleQueuedEvent(int type, int argument);
// Calls the actions of an application event.
int callEventActions(int eventId, int argument);
void resetQueuedEvents();

}  // namespace kavit::uif
