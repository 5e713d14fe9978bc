/*
 * Sends the device the orders for a rubber band: a segment that moves as a whole, lines that
 * stretch, and the order that sets both going. Perform mode, read from the package, keeps all of
 * these back except the one in dspDynDefPos. dspDynLines also names the caller's lines as the
 * place for the echo's result.
 */
#include "display/calls/dynamics.h"

#include <string>

#include "display/diagnostics/call_trace.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

// How a stretch of a rubber line lies. The device keeps it so while the line follows the pointer.
enum relation_of_ends_t : int16_t { slanted, level, upright, coincident, slantedBeyondCorner };

// Equal points are tested first, since (3,4) and (3,4) would also pass as level.
relation_of_ends_t relationOf(point_t p, point_t q) {
  if (p == q) return coincident;
  if (p.y == q.y) return level;
  return p.x == q.x ? upright : slanted;
}

std::string tracedLines(std::span<const dyn_line_t> lines) {
  std::string text;
  // tracingNextCall stands in the loop condition, so no text is built for a call that goes
  // untraced.
  for (size_t i = 0; i < lines.size() && tracingNextCall(); ++i) {
    for (const auto& [name, p] : {std::pair("fixpnt", lines[i].fixpnt), std::pair("defpnt", lines[i].defpnt),
                                  std::pair("movpnt", lines[i].movpnt)}) {
      const std::string field = "dyn[" + std::to_string(i) + "]." + name;
      text +=
          field + ".x = " + std::to_string(p.x) + ";\n\r" + field + ".y = " + std::to_string(p.y) + ";\n\r";
    }
  }
  return text;
}

}  // namespace

void dspDynInit() {
  const traced_call_t call("dspDynInit();\n\r");
  if (package().performMode) return;
  dspFlushOrderBuffer(flushWindow);
  buff_nogeom(shortOrder(DYNINITOP));
}

void dspDynDefPos(point_t p) {
  const traced_call_t call(p, "dspDynDefPos(p);\n\r");
  dspFlushOrderBuffer(flushWindow);
  buff_geom(longOrder(DYNDEFPOSOP, withPoints(1), p));
}

// In perform mode no order is sent, but the suppression stays set until dspDynMovEnd clears it, so
// the two calls must come in pairs.
void dspDynMovStart() {
  const traced_call_t call("dspDynMovStart();\n\r");
  package().dynamicSuppression = package().performMode;
  if (package().performMode) return;
  buff_nogeom(shortOrder(CLIPOFFOP));
  dspFlushOrderBuffer(flushState);
  buff_nogeom(shortOrder(SDYNSEGOP));
}

void dspDynMovEnd() {
  const traced_call_t call("dspDynMovEnd();\n\r");
  package().dynamicSuppression = false;
  if (package().performMode) return;
  dspFlushOrderBuffer(flushState);
  buff_nogeom(shortOrder(EDYNSEGOP));
  buff_nogeom(shortOrder(CLIPONOP));
}

void dspDynLines(std::span<dyn_line_t> lines, bool update) {
  const traced_call_t call("%sdspDynLines(%zu, dyn, %d);\n\r", tracedLines(lines).c_str(), lines.size(),
                           update);
  if (package().performMode) return;
  vddSetEchoResult(lines);
  order_buffer_t& buffer = package().buffer;
  buffer.buff_nogeom(plainOrder(DYNLINESOP, int32_t(lines.size()), int32_t(update)));
  // The points go out by kind, not line by line. Two lines give fix 0, fix 1, def 0, def 1, mov 0,
  // mov 1, and then a pair of relations for each line.
  for (const dyn_line_t& line : lines) buffer.addPoint(DYNFIXOP, line.fixpnt);
  for (const dyn_line_t& line : lines) buffer.addPoint(DYNDEFOP, line.defpnt);
  for (const dyn_line_t& line : lines) buffer.addPoint(DYNMOVOP, line.movpnt);
  for (const dyn_line_t& line : lines) {
    // A slanted second stretch overrides the relation of the first. From (0,0) by (10,0) to (10,5)
    // gives level and upright; ending at (20,5) instead gives slantedBeyondCorner and slanted.
    const relation_of_ends_t second = relationOf(line.defpnt, line.movpnt);
    buffer.addRelations(second == slanted ? slantedBeyondCorner : relationOf(line.fixpnt, line.defpnt),
                        second);
  }
}

void dspDynBegin(point_t defining, point_t drawing, bool modeGrid, bool move) {
  const traced_call_t call("p.x= %d;p.y= %d;q.x= %d;q.y= %d;dspDynBegin(p, q, %d, %d);\n\r", defining.x,
                           defining.y, drawing.x, drawing.y, modeGrid, move);
  if (package().performMode) return;
  dspFlushOrderBuffer(flushWindow);
  // Both points are sent twice, which fills the four places that withPoints(4) announces.
  buff_geom(longOrder(DYNBEGINOP, withPoints(4), defining, drawing, defining, drawing, int32_t(modeGrid),
                      int32_t(move)));
  dspFlushOrderBuffer(flushState);
}

}  // namespace kavit
