// What the buttons of the mouse put into the input in a graphics window: the pointer's position, then a word
// that the framework has chosen.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "runtime/point.h"

namespace kavit {

// The input gets an escape, the name and a line feed; with an empty name it gets nothing.
void vddSetMouseLeftDownMacro(std::string_view name);
void vddSetMouseMiddleDownMacro(std::string_view name);
void vddSetMouseRightDownMacro(std::string_view name);
void vddSetMouseLeftUpMacro(std::string_view name);
void vddSetMouseMiddleUpMacro(std::string_view name);
void vddSetMouseRightUpMacro(std::string_view name);

// Asked after each press and release of the left button: an answer that begins with 'f' ends the rubber band.
void vddSetAppHooks(std::function<std::string()> leftDownText, std::function<std::string()> leftUpText);

// The times of button events in milliseconds, oldest first; 0 when nobody has entered one.
void winPushEventTime(uint32_t milliseconds);
uint32_t vgetEventTime();

namespace device {

enum class button_result_t { no_button, goes_on, ends_echo };
// For an event at a point in window coordinates.
button_result_t runMouseMacro(int code, point_t position);
void resetMouseMacros();

}  // namespace device

}  // namespace kavit
