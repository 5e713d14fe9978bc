// Between colour indices and what a pixel holds, for those who read pictures or write them directly.
#pragma once

namespace kavit {

// The pixel of colour 0, which is also what is drawn where no colour applies.
constexpr int vgetBasePixel() {
  return 0;
}
constexpr int vcolourToPixel(int colour) {
  return vgetBasePixel() + colour;
}
constexpr int vpixelToColour(int pixel) {
  return pixel - vgetBasePixel();
}

}  // namespace kavit
