// Small services for a program that reads the input itself: whose it is, what kind an item is, how two clicks
// lie to each other, and putting the pointer somewhere.
// The programs here call nothing of this.
#pragma once

#include <cstdint>
#include <string_view>

#include "device/viewports/view_id.h"
#include "screen/pixels.h"

namespace kavit {

// Of the viewport that gets the input; NO_VIEW before there is any.
view_id vddCurrentStream();

// Whether the item is of those that come behind the pointer's position: buttons, function keys and their
// like.
bool vddIsTwoPartSequence(std::string_view item);

// Whether the pointer is still near enough to the press for a click.
bool winWithinClickSlop(screen::pixel_t press);
// Of two event times in milliseconds, which may have wrapped around in between.
constexpr double winSecondsBetween(uint32_t later, uint32_t earlier) {
  return (later - earlier) / 1000.0;
}

// To a pixel of the window that graphics input follows. A mere request is followed only after the hook is
// set.
void winWarpPointerTo(screen::pixel_t position);
void vddWarpOnRequest(screen::pixel_t position);
void vddSetWarpHook(bool on);

}  // namespace kavit
