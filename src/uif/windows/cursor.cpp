#include "uif/windows/cursor.h"

#include <utility>

#include "device/device.h"
#include "uif/core/call_frame.h"
#include "uif/input/focus.h"
#include "uif/windows/window.h"

namespace kavit {
namespace uif {
namespace {

constexpr int NO_CURSOR = -1;

struct cursor_t {
  int shape = UIF_POINTER_CURSOR;
  int busyCount = 0;
} cursor;

void showShape(int shape, view_id stream, bool on) {
  if (!stream || shape == NO_CURSOR) return;
  if (shape == UIF_CROSS_HAIR_CURSOR)
    vsetCrossHair(stream, on);
  else
    vsetCursorShown(stream, on);
  if (shape == UIF_BUSY_CURSOR) vsetBusyCursor(stream, on);
}

void changeShape(int shape) {
  if (shape == cursor.shape) return;
  showShape(std::exchange(cursor.shape, shape), currentFocus().stream, false);
  showShape(shape, currentFocus().stream, true);
}

int wantedShape() {
  if (cursor.busyCount > 0) return UIF_BUSY_CURSOR;
  const focus_t& focus = currentFocus();
  const UIFwindow_t* window = focus.recordClass == UIFrecordClass::window ? UIFfindWindow(focus.id) : nullptr;
  if (!window) return UIF_POINTER_CURSOR;
  const bool crossesOtherPanes =
      window->cursorType == UIF_CROSS_HAIR_CURSOR && vgetVisibility(focus.stream) != 0;
  return crossesOtherPanes ? UIF_POINTER_CURSOR : window->cursorType;
}

void showBusyEverywhere(bool on) {
  for (const view_id stream : registeredViewports())
    if (!parentRecord(stream)) vsetBusyCursor(stream, on);
}

}  // namespace

void takeCrossHairAway(bool restore) {
  if (cursor.shape == UIF_CROSS_HAIR_CURSOR) changeShape(NO_CURSOR);
  if (restore && cursor.busyCount == 0) changeShape(UIF_POINTER_CURSOR);
}

void showCursorForFocus() {
  changeShape(wantedShape());
}

bool isBusy() {
  return cursor.busyCount > 0;
}

void resetCursor() {
  cursor = {};
}

}  // namespace uif

using namespace uif;

int UIFbusy(bool busy) {
  return traced("UIFbusy", {{"busy", busy}}, [&] {
    const bool changes = busy ? cursor.busyCount++ == 0 : cursor.busyCount > 0 && --cursor.busyCount == 0;
    if (!changes) return UIF_OK;
    showBusyEverywhere(busy);
    showCursorForFocus();
    return UIF_OK;
  });
}

}  // namespace kavit
