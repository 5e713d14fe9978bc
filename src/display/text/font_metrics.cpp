/*
 * Derives a font's bar offset, gap and line spacing from its factors, and can then rescale the
 * measures to fill 16 bits. The factors apply to height and width, so both must be set first.
 */
#include "display/text/font_metrics.h"

#include "display/retained/font_store.h"
#include "display/transform/fixed_point.h"

namespace kavit::display {

font_metrics_t metricsOf(dpxFont font) {
  font.barOffset = truncated(font.height * font.barFactor);
  font.gap = truncated(font.width * font.gapFactor);
  font.lineSpacing = truncated(font.height * font.lineFactor);
  return {font, font.origin};
}

font_metrics_t fittedMetricsOf(const dpxFont& font) {
  font_metrics_t metrics = metricsOf(font);
  int64_t largest = std::max<int64_t>({metrics.height, metrics.pitch(), metrics.barOffset});
  if (largest <= 0) return metrics;
  // Halves both numbers together, which keeps their ratio nearly the same, until the largest
  // measure fits. With a largest of 100000 they go from 32767 and 100000 to 8191 and 25000, so
  // that measure becomes about 32764. Line spacing doesn't count towards the largest.
  int numerator = INT16_MAX;
  for (; largest > INT16_MAX && numerator >= 2; largest >>= 1) numerator >>= 1;
  metrics.scaleNumerator = int16_t(numerator);
  metrics.scaleDenominator = int16_t(std::min<int64_t>(largest, INT16_MAX));

  const dsp_fix_t scale = fix_div(metrics.scaleNumerator, metrics.scaleDenominator);
  for (length_t* measure : {&metrics.origin.x, &metrics.origin.y, &metrics.height, &metrics.width,
                            &metrics.barOffset, &metrics.gap})
    *measure = fix_mul_int(*measure, scale);
  metrics.lineSpacing = truncated(metrics.height * metrics.lineFactor);
  return metrics;
}

dpxFont strokeFontOfHeight(length_t height) {
  return {.id = STDFONT,
          .height = height,
          .width = length_t(int64_t(height) * 8 / 9),
          .barFactor = 0.125,
          .lineFactor = 1.5};
}

std::shared_ptr<font_metrics_t> standardFontMetrics() {
  return std::make_shared<font_metrics_t>(metricsOf(strokeFontOfHeight(STANDARD_FONT_HEIGHT)));
}

}  // namespace kavit::display
