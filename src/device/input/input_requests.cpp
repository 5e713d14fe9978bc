/*
 * Thin calls over the input viewport, the pointer and the view; the one state kept here is the
 * switch that lets vddWarpOnRequest pass on to winWarpPointerTo.
 */
#include "device/input/input_requests.h"

#include <cstdlib>

#include "device/input/graphics_input.h"
#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

constexpr int CLICK_SLOP = 8;  // pixels

bool followsWarpRequests = false;

}  // namespace

view_id vddCurrentStream() {
  return vddInputViewport() ? vddInputViewport()->stream : NO_VIEW;
}

bool vddIsTwoPartSequence(std::string_view item) {
  // The escape test must come first, since substr(1, 1) throws on an empty item. For a lone escape
  // it is empty and the answer is false.
  return item.starts_with(ESCAPE) && item.substr(1, 1).find_first_of("fdTk") != item.npos;
}

bool winWithinClickSlop(screen::pixel_t press) {
  const screen::pixel_t at = winPointerPosition();
  // The area is a square: 8 pixels off in both directions still counts.
  return std::abs(at.x - press.x) <= CLICK_SLOP && std::abs(at.y - press.y) <= CLICK_SLOP;
}

void winWarpPointerTo(screen::pixel_t position) {
  if (ginView()) device::warpPointer(*ginView(), position);
}

void vddWarpOnRequest(screen::pixel_t position) {
  if (followsWarpRequests) winWarpPointerTo(position);
}

void vddSetWarpHook(bool on) {
  followsWarpRequests = on;
}

}  // namespace kavit
