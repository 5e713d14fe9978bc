// The expander's work on stroke text: it becomes the strokes of its characters, its box, or nothing.
#include "display/expansion/expander.h"

namespace kavit::display {

namespace {

// In the font's units, with room for descenders.
box_t boxOfLine(const stroke_text_t& text, size_t characters) {
  // Five characters of pitch 60 and height 100 at offset (0, 0) give a box from (0, -50) to (300,
  // 100). The product is formed in 64 bits so that a long line does not overflow.
  return {moved(text.offset, 0, -(text.fontHeight / 2)),
          moved(text.offset, int64_t(characters) * text.pitch, text.fontHeight)};
}

}  // namespace

void expander_t::expandText(dsp_order_t order) {
  const expander_context_t& context = *context_;
  // A chunk serves every zoom, so there the device declutters.
  const bool decluttered = !chunkInWork_ && order.length() < context.declutterHeight;
  if (decluttered && !context.declutterBox) return;
  if (settings().ppLock) pass(order.bytes());

  const auto text = order.operand<stroke_text_t>();
  const box_t box = boxOfLine(text, order.text().size());
  dsp_xform_t placed = context.transformation;
  // Adds the text's own place, size, rotation and mirroring to a copy; the context's
  // transformation is sent again at the end.
  trans_local(placed, int16_t(order.rotation()), order.length(), text.fontHeight, order.mirrored(),
              order.point());
  const relation_t relation =
      context.clipping ? box_relation(context.clipRectangle, trans_box(placed, box), settings().oversize)
                       : relation_t::partly;
  if (relation == relation_t::outside) return;

  // True only if clipping was on, so the CLIPONOP at the end never enables clipping that was off.
  const bool unclipped = relation == relation_t::inside && !decluttered;
  if (unclipped) pass(shortOrder(CLIPOFFOP));
  pass(transformOrder(placed));
  if (decluttered) {
    // sidesOrder() needs the pen at the first corner, hence the move before it.
    pass(moveOrder(box.ll));
    pass(sidesOrder(clockwiseCorners(box)));
    pass(moveOrder(text.offset));
  } else if (context.picking) {
    // When picking, the whole box can be hit, not just the thin strokes.
    passFilledBox(box);
  } else {
    passCharacters(order, box);
  }
  pass(transformOrder(context.transformation));
  if (unclipped) pass(shortOrder(CLIPONOP));
}

void expander_t::passCharacters(dsp_order_t order, const box_t& box) {
  const auto text = order.operand<stroke_text_t>();
  dsp_font_t* font = fonts_.getfont(font_id(text.font), text.fontHeight);
  const bool bracketed = chunkInWork_ || settings().ppLock;
  // The brackets come in pairs even if the font is missing and no stroke lies between them.
  if (bracketed) pass(longOrder(STEXTVECOP, withPoints(4), clockwiseCorners(box), order.length()));

  // The size in which the text was laid out may have been killed since; another one stands in.
  const bool standIn = font && font->id == STDFONT && font->height != text.fontHeight && font->height != 0;
  // A font of height 50 standing in for 100 gives a stretch of 2: with the cursor at (60, 0), the
  // point (10, 20) lands on (80, 40). The pitch is not stretched, as it belongs to the size laid
  // out.
  const double stretch = standIn ? double(text.fontHeight) / font->height : 1;
  point_t cursor = text.offset;
  const auto place = [&](point_t p) {
    return moved(cursor, truncated(p.x * stretch), truncated(p.y * stretch));
  };

  strokes_.clear();
  for (const char character : order.text()) {
    if (!font || character == 0) break;
    // A character without a slot does not move the cursor, though boxOfLine() counts it.
    if (!hasSlot(character)) continue;
    const order_stream_t& definition = font->definition(character);
    // Sends what has gathered before the next character would exceed the batch size.
    if (strokes_.size() + definition.size() > BATCH_SIZE) passAny(std::exchange(strokes_, {}));
    appendOrders(strokes_, definition);
    // Only the copy just appended is mapped; earlier characters already have their places, and the
    // font's definition stays unchanged.
    for (const editable_order_t stroke : editable_orders_t(std::span(strokes_).last(definition.size())))
      mapPoints(stroke, place);
    cursor = moved(cursor, text.pitch, 0);
  }
  passAny(strokes_);
  if (bracketed) pass(shortOrder(ETEXTVECOP));
}

void expander_t::passFilledBox(const box_t& box) {
  pass(startFillOrder(box.ll));
  pass(sidesOrder(clockwiseCorners(box)));
  pass(shortOrder(EFILLOP));
}

}  // namespace kavit::display
