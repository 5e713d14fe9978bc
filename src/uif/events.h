// Event loops, application events, keys and the pointer: the input side of the framework's interface.
// Every entry answers UIF_OK or an error code.
#pragma once

#include <functional>
#include <string_view>

#include "display/display.h"
#include "uif/errors.h"
#include "uif/types.h"

namespace kavit {

// What a viewport shows.
enum class UIFrecordClass {
  none = -1,  // also the hidden start-up viewport
  dialogue = 1,
  scrollBar = 2,
  window = 3,  // or a pane
  palette = 4,
  topBar = 5,
  menu = 6,
  titleBar = 7,
  optionMenu = 8,
};

struct UIFevent_t {
  int action = 0;  // one action type
  UIFrecordClass recordClass = UIFrecordClass::none;
  int id = UIF_NONE;     // the window, the dialogue, or the id of an application event
  coord_t x = 0, y = 0;  // the pointer in the viewport's world
  int modifiers = 0;
  int value = 0;          // activate: 1 entered, 0 left
  int character = 0;      // input: 0 to 255
  int menuId = UIF_NONE;  // or the palette
  UIFresourceId_t resId = UIF_NONE;
  int argument = 0;        // of an application event
  UIFaction_t completion;  // of a dialogue that is to be opened
  view_id stream = 0;
  bool popUp = false;  // a menu of the top-level window is open
};

using UIFeventFtn_t = std::function<int(const UIFevent_t&)>;

// Loops. A loop that is ended while others run inside it returns after them.
int UIFwaitAction();  // handles input until UIFexit
int UIFexit();        // ends the innermost UIFwaitAction
int UIFeventLoop(int id);
int UIFexitEventLoop(int id);
// Called whenever a loop is about to sleep, so also after a signal has woken it. Holds until UIFquit.
void UIFsetIdleAction(std::function<void()> action);

// Handles all input and all events that wait.
int UIFflushEvents();
// Handles only what the mask names; all other input waits, in its order.
inline constexpr int UIF_FLUSH_UPDATES = 1;
inline constexpr int UIF_FLUSH_VIEW_KEYS = 2;
int UIFflush(int events);

// Groups of controls whose input is swallowed while they are disabled.
inline constexpr int UIF_MENU_EVENTS = 1;
inline constexpr int UIF_WINDOW_EVENTS = 2;  // title bars, scroll bars, pan and zoom keys
inline constexpr int UIF_PALETTE_EVENTS = 4;
inline constexpr int UIF_DIALOGUE_EVENTS = 8;
int UIFenableEvents(int events);
int UIFdisableEvents(int events);

// Application events wait in a queue; their actions are told (eventId, argument), the newest first.
inline constexpr int UIF_PEER_MESSAGE_EVENT = 11111;  // a message from another program
int UIFnotifyEvent(int eventId, int argument);
int UIFsetEventAction(int eventId, UIFaction_t eventFtn);
inline int UIFattachEventAction(int eventId, UIFaction_t eventFtn) {
  return UIFsetEventAction(eventId, std::move(eventFtn));
}
int UIFdeleteEventAction(int eventId);  // the newest

// The event handler gets every event that is meant for the application. The default one calls the actions.
int UIFsetEventHandler(UIFeventFtn_t ftn);
int UIFdespatchEvent(const UIFevent_t* event);
int UIFdefaultEventHandler(const UIFevent_t& event);
// Called with (UIF_NONE, 0) when the input asks the program to quit.
int UIFsetWaitLoopHook(UIFaction_t hook);

// Reads a file of key names and the characters that replace them.
int UIFloadKeyDefs(UIFwindowId_t windowId, std::string_view pathname);
int UIFgetModifierKeys(int& mods);
// Whether moves carry the position snapped to the grid. On at the start.
int UIFenableMouseGridding(bool enable);
// Where the pointer last was over a window, in its world.
int UIFgetMousePosition(UIFwindowId_t windowId, UIFpoint_t& pos);
int UIFgetGriddedMousePosition(UIFwindowId_t windowId, UIFpoint_t& pos);

// The iconise key calls this action, and iconises the application unless it answers non-zero.
int UIFsetIconiseAction(UIFaction_t ftn);
int UIFsetDefaultIconise(std::string_view iconPath, std::string_view iconName);
int UIFiconise(std::string_view iconPath, std::string_view iconName);
int UIFdeiconise();

// Hundredths of a second since UIFinit.
int UIFgetClock(int& time);

}  // namespace kavit
