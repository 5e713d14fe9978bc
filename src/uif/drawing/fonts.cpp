/*
 * Maps font ids to device handles and the measures read when each font is loaded. Built-in and
 * application fonts share one table, which uifFindFont searches for the drawing code.
 */
#include "uif/drawing/fonts.h"

#include <map>

#include "device/drawing/fonts.h"
#include "uif/core/call_frame.h"
#include "uif/core/look_and_feel.h"
#include "uif/drawing.h"

namespace kavit {
namespace uif {
namespace {

std::map<UIFfontId_t, font_t> fonts;

// A font that the device lacks is listed all the same, as the base font.
int uifLoadFontRecord(std::string_view name, UIFfontId_t id) {
  // The entry is made before loading and stays on failure, so a second UIFloadFont with this id
  // answers UIF_DUPLICATE_ID.
  font_t& font = fonts[id];
  const bool found = vddLoadFont(name, font.handle) == 0;
  if (!found) vddBaseFont(font.handle);
  vddQueryFontExtent(font.handle, font.width, font.ascent, font.descent);
  return found ? UIF_OK : UIF_NOT_FOUND;
}

}  // namespace

const font_t* uifFindFont(UIFfontId_t id) {
  // Entries of a std::map do not move, so the pointer stays good while other fonts are loaded,
  // until resetFonts.
  const auto found = fonts.find(id);
  return found == fonts.end() ? nullptr : &found->second;
}

void loadBuiltInFonts() {
  // The ids count up with the names, from UIF_SMALL_FONT (-32765) to UIF_LARGE_BOLD_FONT (-32760),
  // so the order of the list must follow the constants.
  UIFfontId_t id = UIF_SMALL_FONT;
  for (const char* name :
       {"smalluif", "mediumuif", "largeuif", "smallbolduif", "mediumbolduif", "largebolduif"})
    uifLoadFontRecord(deviceFontName(name), id++);
}

void resetFonts() {
  fonts.clear();
}

}  // namespace uif

using namespace uif;

int UIFloadFont(UIFfontId_t fontId, int type, std::string_view pathname) {
  return traced("UIFloadFont", {{"fontId", fontId}, {"type", type}, {"pathname", pathname}}, [&] {
    if (uifFindFont(fontId)) return UIF_DUPLICATE_ID;
    if (type == UIF_DEVICE_FONT_TYPE) return uifLoadFontRecord(pathname, fontId);
    return type == UIF_STROKE_FONT_TYPE ? UIF_NOT_IMPLEMENTED : UIF_BAD_OP;
  });
}

int UIFgetFontGlyphSize(UIFfontId_t fontId, int& xSize, int& ySize) {
  return traced("UIFgetFontGlyphSize", {{"fontId", fontId}, out("&xSize", xSize), out("&ySize", ySize)}, [&] {
    const font_t* font = uifFindFont(fontId);
    // Both results are left untouched for an id without a record, which includes the stroke font.
    if (!font) return UIF_BAD_OP;
    xSize = font->width;
    // The full height of a line: an ascent of 11 and a descent of 3 give 14.
    ySize = font->ascent + font->descent;
    return UIF_OK;
  });
}

}  // namespace kavit
