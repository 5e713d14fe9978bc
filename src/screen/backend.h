// The edge between the screen layer and what really shows its windows: an X server, or memory. Windows, queue
// and painting are the same above both. For this room only.
#pragma once

#include <memory>
#include <poll.h>
#include <span>

#include "screen/windows.h"

namespace kavit::screen {

struct window_t {
  window_id_t id = NO_WINDOW;
  window_options_t options;  // box and title follow what happens to the window
  handler_t handler;
  surface_t surface;
  uint64_t nativeNumber = 0;
  bool shown = false;

  // From the frame's corner to the client area's.
  pixel_t clientOffset() const {
    if (options.borderless) return {};
    return {FRAME_WIDTH, CAPTION_HEIGHT - BORDER_HEIGHT + FRAME_WIDTH};
  }
  // On the screen.
  pixel_box_t clientBox() const {
    const pixel_box_t& box = options.box;
    return {box.x + clientOffset().x, box.y + clientOffset().y, box.width, box.height};
  }
};

enum class window_request_t { open, close, place, show, hide, iconify, raise, lower, take_keyboard, retitle };

class backend_t {
 public:
  virtual ~backend_t() = default;

  virtual pixel_box_t screenBox() const = 0;
  // The record holds the new state already.
  virtual void carryOut(window_request_t request, window_t& window) = 0;
  // Fills in box and state of the window with the record's native number; false when there is none.
  virtual bool adopt(window_t&) { return false; }
  virtual void present(const window_t&, const pixel_box_t&) {}
  virtual void sync() {}

  virtual pixel_t pointerIn(const window_t& window) = 0;
  virtual void warpPointer(const window_t& window, pixel_t position) = 0;
  virtual void setCursorShape(cursor_shape_t shape) = 0;
  virtual void registerMessage(const char*) {}
  virtual void showForeignWindow(uint64_t, bool) {}
  virtual void ringBell() {}

  virtual int64_t now() const = 0;
  // Reports all that has arrived, by the functions below.
  virtual void collectInput() {}
  // As poll does, but input ends it too. It may end early.
  virtual int sleep(std::span<pollfd> descriptors, std::optional<int> milliseconds) = 0;
};

// The screen must be open.
backend_t& backend();
// Stands in for the display until it is taken away with null.
void useBackend(backend_t* replacement);
// Null when there is no such display.
std::unique_ptr<backend_t> connectToXServer(const std::string& displayName);

// Null when it is not open.
window_t* findWindow(window_id_t id);
window_t* findNativeWindow(uint64_t nativeNumber);

// --- What a backend reports ---

void reportPlace(window_t& window, const pixel_box_t& box);
void reportShown(window_t& window, bool shown);
void reportMove(window_id_t window, pixel_t position, modifiers_t modifiers);
// The time, in milliseconds, tells a double click.
void reportButton(const message_t& downOrUp, int64_t time);
// The character is what the key types without Control, or 0.
void reportKey(const message_t& downOrUp, int character);
void reportFocusLost(window_id_t window);

// --- The queue's share in the life of windows ---

void openQueue();
void closeQueue();
void requestPaint(window_id_t window);
void forgetMessagesOf(window_id_t window);
bool isMessageQueued();
// The program has moved the pointer: a user who holds the mouse still goes on with a double click there.
void followWarp(window_id_t window, pixel_t position);

}  // namespace kavit::screen
