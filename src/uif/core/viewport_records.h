// Every viewport that the framework opens has a record that says what it shows. Input finds its way by these
// records, and by what each class of them has registered here.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "uif/events.h"

namespace kavit {

// Hold a record by its stream across anything that may call the application.
struct UIFvpRecord_t {
  view_id stream = 0;
  view_id parentStream = 0;  // 0 for a top-level viewport
  UIFrecordClass recordClass = UIFrecordClass::none;
  int value = UIF_NONE;     // the id that its events carry
  int argument = UIF_NONE;  // a resource id, or the id of a decoration
  bool redrawQueued = false;
  bool reopenQueued = false;  // top level: its menus open again after the redraw
  bool active = false;        // top level: the window that was last used
  bool wantsDoubleClicks = false;
  bool shown = true;
  bool releaseAnywhere = false;  // a release here ends a click that began elsewhere
};

// Enters the record, selects the viewport and gives it the drawing defaults.
UIFvpRecord_t& UIFregisterVp(view_id stream, UIFrecordClass recordClass, int value, int argument);
UIFvpRecord_t* UIFfindVpRecord(view_id stream);
void UIFsetVpRecord(view_id stream, UIFrecordClass recordClass, int value, int argument);
// To close a viewport use uif::detachViewport, which ends with this.
void UIFunregisterVp(view_id stream);
inline bool UIFisRegisteredVp(view_id stream) {
  return UIFfindVpRecord(stream) != nullptr;
}
// The oldest viewport; 0 when there is none.
view_id UIFfirstVp();
// The same, but the hidden start-up viewport is opened when there is none.
view_id UIFinputVp();
// Maps or unmaps a top-level viewport, unless the whole application is invisible.
void UIFshowVpWindow(UIFvpRecord_t& record, bool show);
// Has an update event sent to the viewport later; many requests make one event.
void UIFrequestRedraw(view_id stream);

namespace uif {

// All registered viewports, oldest first.
std::vector<view_id> registeredViewports();
// Null when the viewport has no record, or no parent.
UIFvpRecord_t* parentRecord(view_id stream);
UIFvpRecord_t* topLevelRecord(view_id stream);
// The top-level window that a viewport lies in; UIF_NONE when its top-level viewport is no window.
UIFwindowId_t windowAround(view_id stream);
// The id that its events carry: its own, or for a scroll bar or a title bar that of its owner.
int ownerId(const UIFvpRecord_t& record);

// What a class of viewport does differently from the others. Every member may stay empty.
struct viewport_class_t {
  // Completes an event that has its class, stream, position and modifiers, and `value` as its id.
  std::function<void(UIFevent_t& event, int value)> fillEvent;
  // The pointer came in. False: the viewport takes no input at present.
  std::function<bool(const UIFvpRecord_t&)> entered;
  // The device is about to tell of a new size or of damage. Empty: the viewport is selected.
  std::function<void(const UIFvpRecord_t&)> aboutToChange;
  // It has a new size. False: that had to be corrected, and the damage that follows is dropped.
  std::function<bool(const UIFvpRecord_t&)> resized;
  // A world rectangle, or all of it, must be drawn again. Empty: UIFrequestRedraw.
  std::function<void(const UIFvpRecord_t&, std::optional<UIFrect_t>)> exposed;
  // The default event handler's work for this class: calls the application's actions.
  std::function<int(const UIFevent_t&)> deliver;
  // World units in one pixel. Empty: 1.
  std::function<coord_t(const UIFvpRecord_t&)> worldPerPixel;
  // For a viewport that can have a title bar: its text, and whether it is highlighted although the pointer is
  // not in it. Empty: no text, and highlighted under the pointer.
  std::function<std::string(const UIFvpRecord_t&)> title;
  std::function<bool(const UIFvpRecord_t&)> titleHighlighted;
};

// Holds until UIFquit.
void defineViewportClass(UIFrecordClass recordClass, viewport_class_t handlers);
const viewport_class_t& viewportClass(UIFrecordClass recordClass);
// At least 1.
coord_t uifWorldPerPixel(const UIFvpRecord_t& record);

// Closes the start-up viewport and forgets all records and classes.
void resetViewportRecords();

}  // namespace uif
}  // namespace kavit
