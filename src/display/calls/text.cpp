/*
 * Splits text into lines and turns them into orders, or measures them, by the attributes in
 * state().text. Setting the text finds or loads a font record and stores it there with height,
 * orientation and flags; drawing and measuring read that record, so a font has to be set first.
 * Drawing writes stroke text, hardware text or frames between orders that switch dashing off and
 * on again. Measuring uses the same layout but sends no orders. Bars found while splitting are
 * drawn in a second pass as stroke text.
 */
#include "display/calls/text.h"

#include <algorithm>

#include "display/calls/drawing.h"
#include "display/calls/segments.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/state/package.h"
#include "display/text/stroke_font.h"
#include "display/text/text_layout.h"
#include "runtime/scoped_value.h"

namespace kavit {

using namespace display;

namespace {

// In tight measuring a line with none of these letters is boxed as having no descenders.
constexpr std::string_view DESCENDING_LETTERS = "fgjpqy";

// Keeps an index within the text. For "abc", -2 gives 0 and 9 gives 3; the callers take a result
// equal to the size to mean that nothing is left.
size_t placeIn(std::string_view text, int index) {
  return std::min(size_t(std::max(index, 0)), text.size());
}

std::vector<text_line_t> linesFrom(std::string_view text, int start) {
  return linesOf(text, placeIn(text, start), state().text.bars);
}

// ---- Fonts

// The built-in font has a record for each height. Null when there is none.
std::shared_ptr<font_metrics_t> loadedMetrics(font_id font, length_t height) {
  // A pick needs only the measures. It would clip characters defined now, and they would end its recording.
  if (font == STDFONT && package().pick)
    return std::make_shared<font_metrics_t>(metricsOf(strokeFontOfHeight(height)));
  // The built-in font is made here for the height asked for; other fonts are fetched through the
  // font store.
  if (font == STDFONT)
    loadStrokeFont(height);
  else
    package().fonts.getfont(font, height);
  // Looked up after loading, so that a record just added is found. The built-in font must match in
  // height too, while others match by id alone.
  for (const auto& metrics : package().fontMetrics)
    if (metrics->id == font && (font != STDFONT || metrics->height == height)) return metrics;
  return nullptr;
}

// Falls back on the built-in font at the same height, after reporting the missing one. Null, with
// a second report, when that cannot be had either.
std::shared_ptr<font_metrics_t> fontOrStandIn(font_id font, length_t height) {
  const char* const tag = "deftext/dspSetText";
  if (auto metrics = loadedMetrics(font, height)) return metrics;
  dspReportError(dsp_error_t::fontDoesNotExist, tag);
  auto standIn = loadedMetrics(STDFONT, height);
  if (!standIn) dspReportError(dsp_error_t::noStrokeFont, tag);
  return standIn;
}

void measureHardwareFont(int16_t font) {
  hardware_text_metrics_t cell;
  // On failure the old measures stay and the font is not noted as measured, so the next
  // dspHWSetText tries again.
  if (!vHardwareTextMetrics(state().viewport, font, cell)) return;
  // This record is shared, so whoever else holds it sees the new measures as well.
  font_metrics_t& metrics = *state().text.font;
  metrics.origin = cell.origin;
  metrics.height = state().text.height = cell.height;
  metrics.width = cell.width;
  metrics.barOffset = truncated(cell.height * double(cell.barFactor));
  // Adding 0.75 before truncating rounds up from a quarter onwards: 2.25 gives 3, but 2.2 gives 2.
  metrics.gap = truncated(cell.width * double(cell.gapFactor) + 0.75);
  metrics.lineSpacing = truncated(cell.height * double(cell.lineFactor));
  package().measuredHwFont = font;
}

// ---- Drawing

void writeStrokeLine(point_t offset, std::string_view characters) {
  // The order carries both the height in force and the height of the font record, as the two need
  // not be equal.
  const text_attributes_t& text = state().text;
  order_stream_t order;
  order_writer_t(order, STEXTOP, text.mirrored ? orderMirrored : 0)
      .rotation(text.orientation)
      .lengths({text.height})
      .point(state().currentPoint)
      .operand(stroke_text_t{text.font->id, text.font->height, clamped(text.font->pitch()), offset})
      .operand(int16_t(characters.size()))
      .unused(2)
      .text(characters);
  buff_geom(order);
}

void writeHardwareLine(point_t offset, std::string_view characters) {
  const text_attributes_t& text = state().text;
  order_stream_t order;
  // The rotation is 0 because writeLines has already pushed the transformation that places and
  // turns the text.
  order_writer_t(order, HTEXTOP)
      .rotation(0)
      .lengths({text.font->height, clamped(text.font->pitch())})
      .point(offset)
      .operand(text.hwFont)
      .operand(int16_t(characters.size()))
      .text(characters);
  buff_geom(order);
}

// A frame that continues what was drawn before it stays open on that side.
void writeFrame(const box_t& frame, bool openOnTheLeft) {
  const corners_t corners = anticlockwiseCorners(frame);
  buff_geom(moveOrder(corners[0]));
  // Three sides are drawn from the first corner on; the fourth, back to that corner, is the one
  // left out for an open frame.
  for (const point_t corner : std::span(corners).subspan(1)) package().buffer.addPoint(LINEOP, corner);
  if (!openOnTheLeft) package().buffer.addPoint(LINEOP, corners[0]);
}

// Frames and hardware text are given in the text's own coordinates; stroke text carries its placement with
// it.
void writeLines(std::span<const text_line_t> lines, int flags) {
  const text_layout_t layout(state());
  const bool software = flags & DSP_SOFTWARE_TEXT, framed = flags & DSP_FRAMED_TEXT;
  // Stroke text wins when both flags are set, so a line is not written twice.
  const bool hardware = !software && (flags & DSP_HARDWARE_TEXT);
  if (framed || hardware) {
    dspPushTransform(layout.transformation());
    // The frames of all lines come before the characters, so the characters are drawn over them.
    for (const text_line_t& line : lines)
      if (framed) writeFrame(layout.frameOf(line), line.firstColumn() > 0);
    for (const text_line_t& line : lines)
      if (hardware) writeHardwareLine(layout.hardwareOffset(line), line.characters);
    // Goes back to the caller's transformation; without this, what follows would be placed as if
    // it were part of the text.
    dspPushTransform(state().xform);
  }
  for (const text_line_t& line : lines)
    if (software) writeStrokeLine(layout.strokeOffset(line), line.characters);
  // Frames move the pen, so it is put back where the state says it is.
  buff_geom(moveOrder(state().currentPoint));
}

void sendStyles(const software_style_t& software, style_t hardware) {
  // Nothing is sent for a style that is solid already. The state itself is not changed while the
  // text is drawn, so the same tests hold when the styles are set back.
  if (state().swStyle.pattern != DSP_SOLID_LINE) buff_geom(plainOrder(SWSTYLEOP, software));
  if (state().hwStyle != DSP_SOLID_LINE) buff_nogeom(plainOrder(HWSTYLEOP, hardware));
}

// Text is never dashed.
template <class draw_t>
void withSolidLines(const draw_t& draw) {
  sendStyles({}, DSP_SOLID_LINE);
  buff_nogeom(shortOrder(COLSTYLEOFFOP));
  draw();
  buff_nogeom(shortOrder(COLSTYLEONOP));
  sendStyles(state().swStyle, state().hwStyle);
}

// ---- Measuring

dsp_text_boxes_t measure(std::string_view text, int start, int lineLimit, bool tight) {
  const dsp_state_t& now = state();
  // Nothing left to measure: the box shrinks to the current point, with no lines and no corners.
  if (placeIn(text, start) == text.size()) return {.box = {now.currentPoint, now.currentPoint}};
  const text_layout_t layout(now);
  const dsp_xform_t placed = layout.transformation();
  dsp_text_boxes_t boxes;
  for (const text_line_t& line : linesFrom(text, start)) {
    // Lines past the limit are still counted but add no corners. Five lines that are not empty
    // with a limit of 3 give lines = 5 and 12 corners, and the box goes round those 12.
    if (line.characters.empty() || boxes.lines++ >= lineLimit) continue;
    const bool descenders = !tight || line.characters.find_first_of(DESCENDING_LETTERS) != std::string::npos;
    const box_t box = now.text.flags & DSP_HARDWARE_TEXT ? layout.hardwareBoxOf(line)
                                                         : layout.strokeBoxOf(line, descenders);
    // Each corner is transformed by itself, so turned text keeps its slanted outline in `corners`,
    // while `box` is the upright box round it.
    for (const point_t corner : anticlockwiseCorners(box)) boxes.corners.push_back(trans_p(placed, corner));
  }
  if (boxes.lines == 0) boxes.box = {now.currentPoint, now.currentPoint};  // line ends alone
  if (!boxes.corners.empty()) boxes.box = boxAround(boxes.corners);
  return boxes;
}

}  // namespace

void dspSetBar(char startBar, char endBar) {
  const traced_call_t call("dspSetBar('%c','%c');\n\r", startBar, endBar);
  state().text.bars = {startBar, endBar};
}

void dspSetText(font_id font, length_t height, orien_t orientation, int justification, bool mirrored,
                int flags) {
  const traced_call_t call(
      "dspSetText((font_id)%d,(length_t)%d,(orien_t)%d,(short)%d,(rboolean_t)%d,(short)%d);\n\r", font,
      height, orientation, justification, mirrored, flags);
  // A font that has to be made is a definition too, and only one can be open.
  const std::optional<seg_id> openSegment = package().openSegment;
  // Closes the segment while the font is loaded; it is opened again below by appending to it.
  if (openSegment) {
    dspESeg();
    dspFlushOrderBuffer(flushState);
  }
  if (std::shared_ptr<font_metrics_t> metrics = fontOrStandIn(font, height)) {
    text_attributes_t& text = state().text;
    text.font = std::move(metrics);
    text.height = height;
    text.orientation = orientation;
    text.justification = justification;
    text.mirrored = mirrored;
    text.flags = flags;
    // Comes after the new font is in place, because it measures the hardware font just when that
    // is HARDFONT. Measuring may then replace the height set above.
    dspHWSetText(text.hwFont);
  }
  if (openSegment) {
    // The orders that define the font must be out before the segment is open again.
    dspFlushOrderBuffer(flushState);
    dspASeg(*openSegment);
  }
}

void defChar(int size, int angle) {
  const traced_call_t call("defChar((int)%d,(int)%d);\n\r", size, angle);
  // The sums are done in 64 bits so that large values do not overflow. A full turn is 65535: an
  // angle of 16384 gives 16384 * 360 / 65535 = 90.
  dspSetText(STDFONT, clamped(int64_t(size) + 4), orien_t(int64_t(angle) * 360 / UINT16_MAX), DSP_LEFT, false,
             DSP_SOFTWARE_TEXT);
}

void dspHWSetText(int font) {
  const traced_call_t call("dspHWSetText((long)%d);\n", font);
  text_attributes_t& text = state().text;
  text.hwFont = int16_t(font);
  // A font measured last time is not measured again; dspHWTextOpt(0) forgets it and so forces a
  // new measurement.
  if (text.font->id == HARDFONT && package().measuredHwFont != text.hwFont) measureHardwareFont(text.hwFont);
}

void dspSetDefaultHWText() {
  const traced_call_t call("dspSetDefaultHWText();\n");
  dspHWSetText(state().text.defaultHwFont);
}

void dspHWTextOpt(int option) {
  const traced_call_t call("dspHWTextOpt((long)%d);\n", option);
  if (option == 0) package().measuredHwFont.reset();
}

void dspText(std::string_view text, int start) {
  const traced_call_t call("dspText(\"%s\",(short)%d);\n\r", tracedText(text).c_str(), start);
  if (placeIn(text, start) == text.size()) return;
  int flags = state().text.flags;
  // During a pick the frames stand in for the hardware characters.
  if (package().pick && (flags & DSP_HARDWARE_TEXT)) flags = (flags & ~DSP_HARDWARE_TEXT) | DSP_FRAMED_TEXT;
  std::vector<text_line_t> lines = linesFrom(text, start);
  withSolidLines([&] { writeLines(lines, flags); });

  const auto isBarred = [](const text_line_t& line) {
    return line.bars.find(BAR_CHARACTER) != std::string::npos;
  };
  // Bars are drawn for stroke text alone, and the second pass is left out when no line has one.
  if (!(flags & DSP_SOFTWARE_TEXT) || std::ranges::none_of(lines, isBarred)) return;
  for (text_line_t& line : lines) line.characters = line.bars;
  // The lines keep their layout but now hold the bars as characters. Passing the one flag keeps
  // the frames from being drawn twice.
  withSolidLines([&] { writeLines(lines, DSP_SOFTWARE_TEXT); });
}

void dspFFText(std::string_view text, int count) {
  const traced_call_t call("dspFFText(\"%s\",(short)%d);\n\r", tracedText(text).c_str(), count);
  // `count` is a length here, not a starting place as in dspText. The text is taken as one line
  // without splitting, so bar characters get no treatment; a negative count gives an empty line.
  const text_line_t line{.characters = std::string(text.substr(0, placeIn(text, count)))};
  writeLines({&line, 1}, state().text.flags & ~DSP_FRAMED_TEXT);
}

void dspNthC(std::string_view text, int n, char character) {
  const traced_call_t call("dspNthC(\"%s\",(short)%d,'%c');\n\r", tracedText(text).c_str(), n, character);
  withSolidLines([&] {
    // The place is that of the text from `n` on, but the one character given is drawn there in its
    // stead.
    writeStrokeLine(text_layout_t(state()).strokeOffset(linesFrom(text, n).front()), {&character, 1});
    buff_geom(moveOrder(state().currentPoint));
  });
}

void dspStr(point_t p, std::string_view text) {
  const traced_call_t call("p.x= %d;p.y= %d;dspStr(p,\"%s\");\n\r", p.x, p.y, tracedText(text).c_str());
  // dspText starts at the current point, so the pen is moved there and afterwards back to where
  // the caller had it.
  const point_t pen = state().currentPoint;
  dspMove(p);
  dspText(text);
  dspMove(pen);
}

void drawChar(std::string_view text, length_t x, length_t y) {
  const traced_call_t call("drawChar(\"%s\",(length_t)%d,(length_t)%d);\n\r", tracedText(text).c_str(), x, y);
  dspStr({x, y}, text);
}

dsp_text_boxes_t dspBxText(std::string_view text, int start, int lineLimit) {
  const traced_call_t call("dspBxText(\"%s\",(short)%d,(short)%d,&box,lrp,&lp);\n\r",
                           tracedText(text).c_str(), start, lineLimit);
  return measure(text, start, lineLimit, false);
}

dsp_text_boxes_t dspSmBxText(std::string_view text, int start, int lineLimit) {
  const traced_call_t call("dspSmBxText(\"%s\",(short)%d,(short)%d,&box,lrp,&lp);\n\r",
                           tracedText(text).c_str(), start, lineLimit);
  return measure(text, start, lineLimit, true);
}

box_t boxText(std::string_view text, int start) {
  const traced_call_t call("boxText(\"%s\",(short)%d,&box);\n\r", tracedText(text).c_str(), start);
  const text_layout_t layout(state());
  // Takes in all lines, with no limit, and gives the upright box round the rough one after it is
  // placed.
  return trans_box(layout.transformation(), layout.roughBoxOf(linesFrom(text, start)));
}

box_t boxChar(std::string_view text, length_t x, length_t y) {
  const traced_call_t call("boxChar(\"%s\",(length_t)%d,(length_t)%d,&box);\n\r", tracedText(text).c_str(), x,
                           y);
  // Changes the current point in the state for the measuring alone; no move order is sent.
  const scoped_value_t pen(state().currentPoint, {x, y});
  return boxText(text, 0);
}

void dspInqHWTextExtent(std::string_view text, int& width, int& ascent, int& descent) {
  text_extent_t extent;
  // Asks about the hardware font in force whatever the text flags say, so the answer does not fit
  // stroke text.
  vTextExtentPixels(state().viewport, state().text.hwFont, text, extent);
  width = extent.width;
  ascent = extent.height;
  descent = extent.descent;
}

}  // namespace kavit
