/*
 * Resizes surfaces, hands over what has changed on them, and unpacks bits into masks.
 */
#include "screen/pixels.h"

#include <utility>

namespace kavit::screen {

void surface_t::resize(int width, int height, colour_t colour) {
  // Rows change their length, so the picture moves to new memory and pointers from row() become
  // stale.
  surface_t resized(width, height, colour);
  const pixel_box_t kept = intersection(box(), resized.box());
  for (int y = 0; y < kept.height; ++y) std::copy_n(row(y), kept.width, resized.row(y));
  resized.markChanged(resized.box());
  *this = std::move(resized);
}

pixel_box_t surface_t::takeChanged() {
  // Reading empties the box, so a second call with nothing marked in between gives an empty one.
  return intersection(std::exchange(changed_, {}), box());
}

mask_t::mask_t(int width, int height, std::span<const uint8_t> packed, int bytesPerRow)
    : bits_(width, height) {
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width && x / 8 < bytesPerRow; ++x) {
      const size_t byte = static_cast<size_t>(y) * bytesPerRow + x / 8;
      set(x, y, byte < packed.size() && (packed[byte] << x % 8 & 0x80));
    }
}

}  // namespace kavit::screen
