/*
 * Keeps a list of font measures in the package, newest first, and sends the matching orders to the
 * device. A font is started, its characters are drawn between a start and dspEChar, and once it is
 * tidied further characters are refused. The start of a character normally pushes state and then
 * applies the font's scale and origin; dspEChar pops as many states as were pushed. Starting a
 * font other than HARDFONT defines two characters at once through these same calls.
 */
#include "display/calls/fonts.h"

#include <algorithm>

#include "device/viewports/driver.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/display.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

constexpr double LARGEST_FACTOR = 5.0;

// The newest of this number. Null, and reported as `error`, when there is none.
std::shared_ptr<font_metrics_t> metricsOfFont(font_id font, dsp_error_t error, const char* tag) {
  for (const auto& metrics : package().fontMetrics)
    if (metrics->id == font) return metrics;
  dspReportError(error, tag);
  return nullptr;
}

// Too large a factor is reported and cut, not refused: 7.5 becomes 5.0 and the font is still
// started. There is no limit at the lower end.
double limitedFactor(double factor, dsp_error_t warning) {
  if (factor > LARGEST_FACTOR) dspReportError(warning, factor, "deftext/dspSFont");
  return std::min(factor, LARGEST_FACTOR);
}

// In the caller's units, like any other character.
void defineBarCharacters(const dpxFont& font) {
  // Declared out here so that the scope, once made, lasts until the function returns and covers
  // both characters.
  std::optional<dsp_state_scope_t> untransformed;
  if (vgetAltRenderMode()) {
    untransformed.emplace();
    dspUnity();
  }
  // Ended with nothing drawn, so this character is empty.
  dspSChar(font.id, PLAIN_CHARACTER);
  dspEChar();

  // The bar sticks out by half the gap on either side, so that it bridges the space between
  // neighbours. With origin (0,0), width 8, height 16, gapFactor 0.5 and barFactor 0.25 the
  // overhang is 2 and the line runs from (-2,20) to (10,20).
  const double overhang = font.width * font.gapFactor / 2;
  const coord_t y = truncated(font.height * font.barFactor + (double(font.origin.y) + font.height));
  dspSChar(font.id, BAR_CHARACTER);
  dspMove({truncated(font.origin.x - overhang), y});
  dspDraw({truncated(overhang + (double(font.origin.x) + font.width)), y});
  dspEChar();
}

// The entry must be at the front before the bar characters are defined, because dspSChar looks the
// font up there and would otherwise find none, or an older one of the same number. The order and
// the bar use the given measures, the list those in `metrics`.
void startFont(const dpxFont& given, const font_metrics_t& metrics) {
  auto& all = package().fontMetrics;
  all.insert(all.begin(), std::make_shared<font_metrics_t>(metrics));
  buff_nogeom(plainOrder(SFONTOP, int32_t(given.id), given.height));
  if (given.id != HARDFONT) defineBarCharacters(given);
}

// The caller must hold a pointer of its own. The list's entry is erased first and the id is read
// afterwards, so a reference to the list's own element would dangle.
void killFont(const std::shared_ptr<font_metrics_t>& metrics) {
  std::erase(package().fontMetrics, metrics);
  buff_nogeom(plainOrder(KFONTOP, metrics->id));
  dspFlushOrderBuffer(flushStore);
}

// A character is drawn in no viewport. That one gets a state of its own for it, or the font's scale would
// stay.
void enterCharacterState() {
  // Each dspBegin is counted so that dspEChar can undo it: one when vgetAltRenderMode answers
  // true, otherwise two.
  const auto push = [] {
    dspBegin();
    ++package().characterStates;
  };
  push();
  if (!vgetAltRenderMode()) {
    dspSelVp(NO_VIEW);
    push();
  }
  dspCatTc();
}

// Both refusals return before any state is pushed, so a dspEChar after a refused start has nothing
// of it to pop.
void startCharacter(dsp_opcode_t opcode, font_id font, char character, const char* tag) {
  const std::shared_ptr<font_metrics_t> metrics = metricsOfFont(font, dsp_error_t::fontNotDefined, tag);
  if (!metrics) return;
  if (metrics->tidied) return dspReportError(dsp_error_t::fontTidied, tag);
  if (!package().definingStrokeFont) enterCharacterState();
  if (metrics->scaleNumerator != metrics->scaleDenominator)
    dspScale(metrics->scaleNumerator, metrics->scaleDenominator);
  // Brings the origin of the cell to zero: an origin of (3,2) gives an offset of (-3,-2).
  if (const point_t origin = metrics->definedOrigin; origin != point_t{})
    dspOffset(moved({}, -int64_t(origin.x), -int64_t(origin.y)));
  // The cast through int8_t fixes the sign whether or not char is signed: code 200 is always sent
  // as -56.
  buff_nogeom(plainOrder(opcode, font, uint8_t(0), int16_t(int8_t(character))));
}

// Looks at the standard height only, so other sizes of a font play no part. HARDFONT, a code
// without a slot and a font that is not stored all give an empty stream.
order_stream_t definitionOf(font_id font, char character) {
  if (font == HARDFONT || !hasSlot(character)) return {};
  dsp_font_t* const stored = package().fonts.getfont(font, STANDARD_FONT_HEIGHT);
  return stored ? stored->definition(character) : order_stream_t{};
}

}  // namespace

void dspSFont(font_id font, point_t origin, length_t height, length_t width, double barFactor,
              double gapFactor, double lineFactor) {
  const traced_call_t call(
      "p.x= %d;p.y= %d;dspSFont((font_id)%d,p,(length_t)%d,(length_t)%d,(float)%f,(float)%f,(float)%f);\n\r",
      origin.x, origin.y, font, height, width, barFactor, gapFactor, lineFactor);
  const dpxFont given{.id = font,
                      .origin = origin,
                      .height = height,
                      .width = width,
                      .barFactor = limitedFactor(barFactor, dsp_error_t::badFontBarOffset),
                      .gapFactor = limitedFactor(gapFactor, dsp_error_t::badFontGap),
                      .lineFactor = limitedFactor(lineFactor, dsp_error_t::badFontLineSpacing)};
  startFont(given, font == STDFONT || font == HARDFONT ? metricsOf(given) : fittedMetricsOf(given));
}

void dspLFont(font_id font, const dpxFont& record) {
  const traced_call_t call("dspLFont((font_id)%d, dpxFont)\n\r", font);
  if (font == STDFONT || font == HARDFONT)
    return dspReportError(dsp_error_t::loadingBuiltInFont, "deftext/dspLFont");
  font_metrics_t metrics{record, record.origin};
  // The argument wins over the id in the record, so the measures of one font can start another.
  // With both scale numbers at 1, startCharacter adds no scaling to its characters.
  metrics.id = font;
  metrics.scaleNumerator = metrics.scaleDenominator = 1;
  startFont(metrics, metrics);
}

void dspTFont(font_id font) {
  const traced_call_t call("dspTFont((font_id)%d);\n\r", font);
  const auto metrics = metricsOfFont(font, dsp_error_t::fontDoesNotExist, "deftext/dspTFont");
  if (!metrics) return;
  // The entry stays in the list, so its measures can still be asked for, while startCharacter
  // refuses new characters.
  metrics->tidied = true;
  buff_nogeom(plainOrder(TFONTOP, font));
  dspFlushOrderBuffer(flushStore);
}

void dspKFont(font_id font) {
  const traced_call_t call("dspKFont((font_id)%d);\n\r", font);
  // Where several fonts share the number only the newest goes, and the next older one is found
  // from then on.
  if (const auto metrics = metricsOfFont(font, dsp_error_t::fontDoesNotExist, "deftext/dspKFont"))
    killFont(metrics);
}

void dspKAFonts() {
  const traced_call_t call("dspKAFonts();\n\r");
  // Walks a copy, since killFont erases from the list itself. The copy also keeps each entry alive
  // until its order has been written.
  for (const auto& metrics : std::vector(package().fontMetrics))
    if (metrics->id == STDFONT && metrics->height != STANDARD_FONT_HEIGHT) killFont(metrics);
}

void dspSChar(font_id font, char character) {
  const traced_call_t call("dspSChar((font_id)%d,'%c');\n\r", font, character);
  startCharacter(SCHAROP, font, character, "deftext/dspSChar");
}

void dspAChar(font_id font, char character) {
  const traced_call_t call("dspAChar((font_id)%d,'%c');\n\r", font, character);
  startCharacter(ACHAROP, font, character, "deftext/dspAChar");
}

void dspEChar() {
  const traced_call_t call("dspEChar();\n\r");
  buff_nogeom(shortOrder(ECHAROP));
  // While definingStrokeFont is set, startCharacter pushes no state, so there is none to pop, and
  // the flush is left out too.
  if (package().definingStrokeFont) return;
  for (int& pushed = package().characterStates; pushed > 0; --pushed) dspEnd();
  dspFlushOrderBuffer(flushStore);
}

// The record stays untouched for HARDFONT, without an error, and for an unknown font, with one.
// STDFONT can be listed in several heights, and only the standard one answers.
void dspInqFont(font_id font, dpxFont& record) {
  const traced_call_t call("dspInqFont((font_id)%d, &dpxFont);\n\r", font);
  if (font == HARDFONT) return;
  const auto& all = package().fontMetrics;
  const auto found = std::ranges::find_if(all, [&](const auto& metrics) {
    return metrics->id == font && (font != STDFONT || metrics->height == STANDARD_FONT_HEIGHT);
  });
  if (found == all.end()) return dspReportError(dsp_error_t::fontNotDefined, "deftext/dspInqFont");
  record = **found;
}

std::vector<uint8_t> dspInqCharDef(font_id font, char character) {
  const traced_call_t call("dspInqCharDef((font_id)%d, (char)%c, def);\n\r", font, character);
  return definitionOf(font, character);
}

int dspInqCharSize(font_id font, char character) {
  const traced_call_t call("dspInqCharSize((font_id)%d, (char)%c, &size);\n\r", font, character);
  // Fetches the definition just to count it; 0 can mean an unknown font as well as an empty
  // character.
  return int(definitionOf(font, character).size());
}

}  // namespace kavit
