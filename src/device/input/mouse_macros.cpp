/*
 * Turns button events of the mouse into input text. The setters and hooks fill one shared record;
 * runMouseMacro looks the button code up there, queues the pointer's position, pushes the word and
 * tells its caller whether the rubber band must end. Event times wait in the same record as a
 * first-in, first-out queue that the macros do not touch.
 */
#include "device/input/mouse_macros.h"

#include <deque>
#include <map>

#include "device/input/graphics_input.h"
#include "device/input/key_table.h"
#include "device/input/typeahead.h"

namespace kavit {

namespace {

struct mouse_macros_t {
  std::map<int, std::string> names{{EVENT_LEFT_PRESS, "fl"},   {EVENT_MIDDLE_PRESS, "fm"},
                                   {EVENT_RIGHT_PRESS, "fr"},  {EVENT_LEFT_RELEASE, ""},
                                   {EVENT_MIDDLE_RELEASE, ""}, {EVENT_RIGHT_RELEASE, ""}};
  std::function<std::string()> leftDownText, leftUpText;
  std::deque<uint32_t> eventTimes;
} macros;

// The left button asks its hook anew at each event, and a hook that is not set counts as no. The
// right button ends the echo on press and release, the middle button on neither.
bool endsEcho(int code) {
  if (code == EVENT_LEFT_PRESS) return macros.leftDownText && macros.leftDownText().starts_with('f');
  if (code == EVENT_LEFT_RELEASE) return macros.leftUpText && macros.leftUpText().starts_with('f');
  return code == EVENT_RIGHT_PRESS || code == EVENT_RIGHT_RELEASE;
}

}  // namespace

void vddSetMouseLeftDownMacro(std::string_view name) {
  macros.names[EVENT_LEFT_PRESS] = name;
}

void vddSetMouseMiddleDownMacro(std::string_view name) {
  macros.names[EVENT_MIDDLE_PRESS] = name;
}

void vddSetMouseRightDownMacro(std::string_view name) {
  macros.names[EVENT_RIGHT_PRESS] = name;
}

void vddSetMouseLeftUpMacro(std::string_view name) {
  macros.names[EVENT_LEFT_RELEASE] = name;
}

void vddSetMouseMiddleUpMacro(std::string_view name) {
  macros.names[EVENT_MIDDLE_RELEASE] = name;
}

void vddSetMouseRightUpMacro(std::string_view name) {
  macros.names[EVENT_RIGHT_RELEASE] = name;
}

void vddSetAppHooks(std::function<std::string()> leftDownText, std::function<std::string()> leftUpText) {
  macros.leftDownText = std::move(leftDownText);
  macros.leftUpText = std::move(leftUpText);
}

void winPushEventTime(uint32_t milliseconds) {
  macros.eventTimes.push_back(milliseconds);
}

uint32_t vgetEventTime() {
  if (macros.eventTimes.empty()) return 0;
  const uint32_t time = macros.eventTimes.front();
  macros.eventTimes.pop_front();
  return time;
}

device::button_result_t device::runMouseMacro(int code, point_t position) {
  const auto macro = macros.names.find(code);
  if (macro == macros.names.end()) return button_result_t::no_button;
  // A button with an empty name pushes nothing but still gives goes_on or ends_echo, so the caller
  // does not take its code for a key. By default a left press pushes an escape, "fl" and a line
  // feed.
  if (!macro->second.empty()) {
    vddQueueExternalEvent(position);
    vddPushInput(ESCAPE + macro->second + '\n');
  }
  return endsEcho(code) ? button_result_t::ends_echo : button_result_t::goes_on;
}

void device::resetMouseMacros() {
  macros = {};
}

}  // namespace kavit
