// The measures by which text is laid out in a font. The characters themselves are in the font store.
#pragma once

#include <memory>

#include "display/calls/fonts.h"

namespace kavit::display {

struct font_metrics_t : dpxFont {
  point_t definedOrigin;  // in the units in which the caller draws the characters
  bool tidied = false;

  int64_t pitch() const { return int64_t(width) + gap; }
};

// With bar offset, gap and line spacing from their factors.
font_metrics_t metricsOf(dpxFont font);
// The same in units in which the largest measure is as large as 16 bits allow.
font_metrics_t fittedMetricsOf(const dpxFont& font);

// Of the built-in font in a size, before anything is derived.
dpxFont strokeFontOfHeight(length_t height);
// For text that is drawn before any font was set.
std::shared_ptr<font_metrics_t> standardFontMetrics();

}  // namespace kavit::display
