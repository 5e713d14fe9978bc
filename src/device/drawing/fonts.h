// The fonts of hardware text. Whatever its name, each is the screen's one font of fixed pitch.
#pragma once

#include <string_view>

#include "device/drawing/draw_state.h"

namespace kavit {

// 0, or -1 after a warning when there are too many.
int vddLoadFont(std::string_view name, int& handle);
// Loads it on first use.
int vddBaseFont(int& handle);
// -1 until it is loaded.
int vddGetBaseFont();
inline void vddSetViewportFont(draw_state_t& state, int font) {
  state.hwFont = font;
}
// In pixels. 0, or -1 after a warning for a handle that was not given out.
int vddQueryFontExtent(int font, int& width, int& ascent, int& descent);
void vddGetCharSize(int& width, int& height);
void vddFreeFonts();

}  // namespace kavit
