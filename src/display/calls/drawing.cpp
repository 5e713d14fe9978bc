/*
 * Turns points, lines, arcs, fills, drills, pads and bitmaps into orders for the buffer, with the
 * pen kept in state().currentPoint. Calls that take an offset add it to the pen with fromPen and
 * hand over to the absolute call. What is drawn to or at a point usually moves the pen there,
 * often through drawUpTo, while rectangles, grids, bitmaps and icons leave it alone. The box
 * queries ask the device and send no order.
 */
#include "display/calls/drawing.h"

#include "device/drawing/world_units.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

constexpr size_t LONGEST_PAD_NAME = 16;

// The sum wraps around at the ends of the coordinate range instead of overflowing. It has to be
// taken before the pen is moved.
point_t fromPen(point_t offset) {
  return wrappingSum(state().currentPoint, offset);
}

void drawUpTo(point_t end, order_bytes_t order) {
  buff_geom(order);
  state().currentPoint = end;
}

// The two corners at p.x, then the two at q.x.
corners_t markerCorners(point_t p, point_t q) {
  return {p, {p.x, q.y}, {q.x, p.y}, q};
}

// Both limits are allowed. A value that is not a number fails both comparisons and is refused as
// well, so what passes can be converted to an integer coordinate.
bool inRange(double coordinate) {
  return coordinate >= MINCOORD && coordinate <= MAXCOORD;
}

}  // namespace

void dspMove(point_t p) {
  const traced_call_t call(p, "dspMove(p);\n\r");
  drawUpTo(p, moveOrder(p));
}

void dspRMove(point_t offset) {
  const traced_call_t call(offset, "dspRMove(p);\n\r");
  dspMove(fromPen(offset));
}

void dspDraw(point_t p) {
  const traced_call_t call(p, "dspDraw(p);\n\r");
  package().buffer.addPoint(LINEOP, p);
  state().currentPoint = p;
}

void dspRDraw(point_t offset) {
  const traced_call_t call(offset, "dspRDraw(p);\n\r");
  dspDraw(fromPen(offset));
}

void dspPoint(point_t p) {
  const traced_call_t call(p, "dspPoint(p);\n\r");
  package().buffer.addPoint(POINTOP, p);
  state().currentPoint = p;
}

void dspRPoint(point_t offset) {
  const traced_call_t call(offset, "dspRPoint(p);\n\r");
  dspPoint(fromPen(offset));
}

void dspARect(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspARect(p,q);\n\r");
  buff_geom(moveOrder(p));
  buff_geom(sidesOrder(anticlockwiseCorners({p, q})));
  // The orders above have moved the device's pen to the corners; this brings it back to the one in
  // state(), which has not changed.
  buff_geom(moveOrder(state().currentPoint));
}

void dspRRect(length_t width, length_t height) {
  const traced_call_t call("dspRRect((length_t)%d,(length_t)%d);\n\r", width, height);
  // Either length may be negative: with the pen at (10,10), -4 by 6 spans (10,10) and (6,16).
  const box_t box = boxBetween(state().currentPoint, fromPen({width, height}));
  dspARect(box.ll, box.ur);
}

void dspRfill(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspRfill(p,q);\n\r");
  buff_geom(rectangleOrder(RFILLOP, {p, q}));
}

void dspRHilite(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspRHilite(p,q);\n\r");
  buff_geom(rectangleOrder(HILITERECTOP, {p, q}));
}

void dspAArc(real_point_t centre, point_t end, int direction) {
  const traced_call_t call("c.x= %f;c.y= %f;p.x= %d;p.y= %d;dspAArc(c,p,(short)%d);\n\r", centre.x, centre.y,
                           end.x, end.y, direction);
  // The pen goes to the end even if the arc is refused below, so that drawing which follows starts
  // from the right place.
  state().currentPoint = end;
  if (!inRange(centre.x) || !inRange(centre.y))
    return dspReportError(dsp_error_t::arcCentreOutOfRange, "arcs/dspAArc");
  // The radius is taken from the end point alone, in doubles so that large distances do not
  // overflow: centre (0,0) and end (300,400) give 500. The start is not checked against it.
  const double dx = centre.x - end.x, dy = centre.y - end.y;
  buff_geom(arcOrder(rounded(std::sqrt(dx * dx + dy * dy)), {truncated(centre.x), truncated(centre.y)}, end,
                     direction != DSP_ANTICLOCKWISE));
}

void dspRArc(real_point_t centre, point_t end, int direction) {
  const traced_call_t call("c.x= %f;c.y= %f;p.x= %d;p.y= %d;dspRArc(c,p,(short)%d);\n\r", centre.x, centre.y,
                           end.x, end.y, direction);
  // Centre and end both count from the pen as it was before the arc. With the pen at (100,50),
  // centre (0,25) and end (0,50) become (100,75) and (100,100), so the radius is 25.
  const point_t pen = state().currentPoint;
  dspAArc({pen.x + centre.x, pen.y + centre.y}, fromPen(end), direction);
}

void dspCircle(length_t radius) {
  const traced_call_t call("dspCircle((length_t)%d);\n\r", radius);
  // The order carries no point and the pen stays; dspCfill, by contrast, names its own centre and
  // moves the pen to it.
  buff_geom(circleOrder(radius));
}

void dspFCircle(length_t radius) {
  const traced_call_t call("dspFCircle((length_t)%d);\n\r", radius);
  buff_geom(lengthOrder(FCIRCLEOP, orderPickable, radius));
}

void dspCfill(point_t p, length_t radius) {
  const traced_call_t call("p.x = %d; p.y = %d; dspCfill(p, (length_t)%d);\n\r", p.x, p.y, radius);
  drawUpTo(p, lengthOrder(CFILLOP, orderPickable | withPoints(1), radius, p));
}

void dspFinger(point_t p, point_t q) {
  const traced_call_t call("p.x = %d; p.y = %d; q.x = %d; q.y = %d; dspFinger(p, q);\n\r", p.x, p.y, q.x,
                           q.y);
  // The two points are opposite corners: (0,0) and (10,4) send (0,0), (0,4), (10,0) and (10,4),
  // and the pen ends at q.
  drawUpTo(q, longOrder(FINGEROP, orderPickable | withPoints(4), markerCorners(p, q)));
}

void dspBullet(point_t p, point_t q, int end) {
  const traced_call_t call("p.x = %d; p.y = %d; q.x = %d; q.y = %d; dspBullet(p, q, %d);\n\r", p.x, p.y, q.x,
                           q.y, end);
  drawUpTo(q, longOrder(BULLETOP, orderPickable | withPoints(4), markerCorners(p, q), int16_t(end)));
}

void dspSFill(point_t p) {
  const traced_call_t call(p, "dspSFill(p);\n\r");
  drawUpTo(p, startFillOrder(p));
}

void dspRSFill(point_t offset) {
  const traced_call_t call(offset, "dspRSFill(p);\n\r");
  dspSFill(fromPen(offset));
}

void dspEFill() {
  const traced_call_t call("dspEFill();\n\r");
  buff_geom(shortOrder(EFILLOP));
}

void dspRGrid(length_t xStep, length_t yStep, point_t origin, point_t p, point_t q) {
  const traced_call_t call(
      "p.x= %d;p.y= %d;q.x= %d;q.y= %d;o.x= %d,o.y= %d;dspRGrid((length_t)%d,(length_t)%d,o,p,q);\n\r", p.x,
      p.y, q.x, q.y, origin.x, origin.y, xStep, yStep);
  // A step of zero would make the remainders below divide by zero, so such a grid is not drawn.
  if (xStep == 0 || yStep == 0) return;
  // Shifts p by less than one step onto a grid line counted from the origin. With step 10, origin
  // 25 and p 3 the remainder of 22 is 2, which gives 5; with origin 0 and p 13 it is -3, which
  // gives 10, so the first line can also lie before p.
  const point_t first = moved(p, difference(origin.x, p.x) % xStep, difference(origin.y, p.y) % yStep);
  buff_nogeom(plainOrder(GRIDOP, grid_t{{first, q}, origin, {xStep, yStep}}));
}

void dspInsertBitmap(int bitmap, point_t p, int colour) {
  const traced_call_t call("p.x= %d;p.y= %d;dspInsertBitmap(%d, p);\n\r", p.x, p.y, bitmap);
  buff_geom(longOrder(BITMAPOP, withPoints(1), p, bitmap, colour));
}

box_t dspBxBitmap(int bitmap, point_t p) {
  const traced_call_t call("p.x= %d;p.y= %d;dspBxBitmap(%d, p, &box);\n\r", p.x, p.y, bitmap);
  // Starts as the bare point p, which is what the caller gets if the device leaves the box as it
  // is.
  box_t box{p, p};
  vgetBitmapBox(state().viewport, bitmap, p, box);
  return box;
}

void dspInsertIcon(int icon, point_t p) {
  const traced_call_t call("p.x= %d;p.y= %d;dspInsertIcon(%d, p);\n\r", p.x, p.y, icon);
  buff_geom(longOrder(ICONOP, withPoints(1), p, icon));
}

box_t dspBxIcon(int icon) {
  const traced_call_t call("dspBxIcon(%d, &box);\n\r", icon);
  point_t size;
  vgetIconBox(state().viewport, icon, size.x, size.y);
  // Only the size is known here, so the box stands at (0,0) and the caller has to shift it to
  // where the icon goes.
  return {{0, 0}, size};
}

void dspSetClipToLine(point_t p, point_t q) {
  const traced_call_t call("p.x= %d;p.y= %d;q.x=%d;q.y=%d;dspSetClipToLine(p, q);\n\r", p.x, p.y, q.x, q.y);
  buff_geom(longOrder(CLIPLINEOP, withPoints(2), p, q, int32_t(true)));
}

void dspClearClipToLine() {
  const traced_call_t call("dspClearClipToLine ();\n");
  // The order has the same layout as the one that sets the line, so two points must be sent
  // although only the false flag counts.
  buff_geom(longOrder(CLIPLINEOP, withPoints(2), point_t{}, point_t{}, int32_t(false)));
}

void dspDrill(point_t p, length_t size, char plating) {
  const traced_call_t call("p.x= %d;p.y= %d;dspDrill(p,(length_t)%d,(char)%d);\n\r", p.x, p.y, size, plating);
  // Going through int8_t gives the same operand whether or not plain char is signed on the
  // platform: the byte 0xFF arrives as -1 on both.
  drawUpTo(p, lengthOrder(DRILLOP, withPoints(1), size, p, int16_t(int8_t(plating))));
}

void dspRDrill(point_t offset, length_t size, char plating) {
  const traced_call_t call("p.x= %d;p.y= %d;dspRDrill(p,(length_t)%d,(char)%d);\n\r", offset.x, offset.y,
                           size, plating);
  dspDrill(fromPen(offset), size, plating);
}

void dspPad(point_t p, length_t padSize, length_t holeSize, int padType) {
  const traced_call_t call("p.x= %d;p.y= %d;dspPad(p,(length_t)%d,(length_t)%d,(short)%d);\n\r", p.x, p.y,
                           padSize, holeSize, padType);
  order_stream_t pad;
  // Written out by hand because this order has two lengths as well as a rotation, which is 0 here.
  order_writer_t(pad, PADOP).rotation(0).lengths({padSize, holeSize}).point(p).operand(int16_t(padType));
  drawUpTo(p, pad);
}

void dspRPad(point_t offset, length_t padSize, length_t holeSize, int padType) {
  const traced_call_t call("p.x= %d;p.y= %d;dspRPad(p,(length_t)%d,(length_t)%d,(short)%d);\n\r", offset.x,
                           offset.y, padSize, holeSize, padType);
  dspPad(fromPen(offset), padSize, holeSize, padType);
}

void dspEPad() {
  const traced_call_t call("dspEPad();\n\r");
  buff_geom(shortOrder(EPADOP));
}

void dspMapPad(int padType, std::string_view name) {
  const traced_call_t call("dspMapPad((short)%d,\"%s\");\n\r", padType, tracedText(name).c_str());
  // The check must come before the copy, which has no limit of its own. A name of 16 characters
  // just fits, and the zero-filled 17th place still ends it.
  if (name.size() > LONGEST_PAD_NAME)
    return dspReportError(dsp_error_t::padNameTooLong, std::string(name), "points/dspMapPad");
  std::array<char, LONGEST_PAD_NAME + 1> field{};
  std::ranges::copy(name, field.begin());
  buff_nogeom(plainOrder(MAPPADOP, int16_t(padType), field));
}

void dspLayer(uint8_t layer) {
  const traced_call_t call("dspLayer((unsigned char) %d);\n\r", layer);
  buff_nogeom(plainOrder(LAYEROP, layer));
}

void dspLayerPair(uint8_t first, uint8_t second) {
  const traced_call_t call("dspLayerPair((unsigned char) %d, (unsigned char) %d);\n\r", first, second);
  buff_nogeom(plainOrder(LAYERPAIROP, first, second));
}

void dspLayerUsage(uint8_t layer, int usage) {
  const traced_call_t call("dspLayerUsage((unsigned char) %d, (short) %d);\n\r", layer, usage);
  // In the order the usage stands before the layer, the reverse of the arguments.
  buff_nogeom(plainOrder(LAYERUSAGEOP, int16_t(usage), layer));
}

}  // namespace kavit
