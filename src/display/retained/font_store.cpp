/*
 * Finds stroke fonts by searching a list that has the newest in front, so a later font hides an
 * earlier one of the same number.
 */
#include "display/retained/font_store.h"

#include <algorithm>

#include "display/diagnostics/errors.h"

namespace kavit::display {

dsp_font_t* font_store_t::find(font_id id, const char* tag) {
  const auto found = std::ranges::find(fonts_, id, &dsp_font_t::id);
  if (found != fonts_.end()) return &*found;
  dspReportError(dsp_error_t::fontDoesNotExist, tag);
  return nullptr;
}

void font_store_t::kill(font_id id, const char* tag) {
  const dsp_font_t* victim = find(id, tag);
  // Compares addresses, so an older font of the same number survives and becomes visible again. A
  // null victim matches nothing.
  fonts_.remove_if([&](const dsp_font_t& font) { return &font == victim; });
}

dsp_font_t* font_store_t::builtIn(length_t height) {
  const auto found = std::ranges::find_if(
      fonts_, [&](const dsp_font_t& font) { return font.id == STDFONT && font.height == height; });
  return found == fonts_.end() ? nullptr : &*found;
}

// A missing size of the built-in font falls back to its newest size.
dsp_font_t* font_store_t::getfont(font_id id, length_t height) {
  dsp_font_t* exact = id == STDFONT ? builtIn(height) : nullptr;
  return exact ? exact : find(id, "manager/getfont");
}

}  // namespace kavit::display
