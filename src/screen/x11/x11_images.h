// Brings pixels to an X window in true colour, or in those that a display with a palette has: through shared
// memory where the server can reach it, else down the connection.
#pragma once

#include <X11/Xlib.h>
#include <X11/extensions/XShm.h>
#include <map>
#include <vector>

#include "screen/pixels.h"

namespace kavit::screen {

// Errors of requests are only counted: most are about windows that have vanished meanwhile.
int countXError(Display*, XErrorEvent*);

class image_sender_t {
 public:
  explicit image_sender_t(Display* display);
  image_sender_t(const image_sender_t&) = delete;
  image_sender_t& operator=(const image_sender_t&) = delete;
  ~image_sender_t();

  unsigned long pixelValueOf(rgb_t colour);
  void send(Window window, const surface_t& surface, const pixel_box_t& box, const colour_table_t& colours);

 private:
  using pixel_values_t = std::array<uint32_t, COLOUR_COUNT>;

  bool attachSharedMemory();
  unsigned long paletteEntryOf(rgb_t colour);
  void sendBand(Window window, const surface_t& surface, const pixel_box_t& band,
                const pixel_values_t& values);

  Display* display_;
  Visual* visual_;
  XShmSegmentInfo shared_{};
  std::vector<char> ownMemory_;  // empty when memory is shared
  std::map<std::array<uint8_t, 3>, unsigned long> paletteEntries_;
};

}  // namespace kavit::screen
