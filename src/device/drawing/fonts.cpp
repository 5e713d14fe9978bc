/*
 * Hands out font handles as a running count and checks later queries against that count. Loading
 * reads no font data, and the sizes come from the screen's constants.
 */
#include "device/drawing/fonts.h"

#include "device/viewports/driver.h"
#include "device/viewports/driver_errors.h"
#include "screen/font.h"

namespace kavit {

namespace {

constexpr int mostFonts = 256;

struct fonts_t {
  int count = 0;
  int base = -1;
} fonts;

}  // namespace

int vddLoadFont(std::string_view, int& handle) {
  if (vddNoDisplayMode()) return 0;
  if (fonts.count == mostFonts) {
    vddReportError(VDD_TOO_MANY_FONTS, "vddLoadFont");
    return -1;
  }
  handle = fonts.count++;
  return 0;
}

int vddBaseFont(int& handle) {
  // A load that fails or is left out for want of a display keeps the base at -1, so the next call
  // tries again.
  const int result = fonts.base < 0 ? vddLoadFont("vmr_font_", fonts.base) : 0;
  handle = fonts.base;
  return result;
}

int vddGetBaseFont() {
  return fonts.base;
}

int vddQueryFontExtent(int font, int& width, int& ascent, int& descent) {
  if (font < 0 || font >= fonts.count) {
    vddReportError(VDD_INVALID_FONT, "vddQueryFontExtent");
    return -1;
  }
  width = screen::FONT_WIDTH;
  ascent = screen::FONT_ASCENT;
  descent = screen::FONT_DESCENT;
  return 0;
}

void vddGetCharSize(int& width, int& height) {
  width = screen::FONT_WIDTH;
  height = screen::FONT_HEIGHT;
}

void vddFreeFonts() {
  // Handles start from 0 again, so none from before may be kept.
  fonts = {};
}

}  // namespace kavit
