/*
 * Filters and rewrites the stream for the later stages. process asks judge about each order: kept
 * orders gather in a run that is passed on in one piece, while the others are dropped, replaced or
 * given something ahead of them. judge also records attributes and switches in the shared context,
 * and in a cache of what the later stages were last told, which lets repeated attributes be
 * dropped. Each order must therefore be judged once, in stream order.
 */
#include "display/expansion/expander.h"

namespace kavit::display {

namespace {

// The largest 16-bit datum. While it is the current colour, judgeDrawing drops live drawing.
constexpr colidx_t INVISIBLE_COLOUR = 0x7FFF;

// Whether the value is news to the later stages.
template <class value_t>
bool update(std::optional<value_t>& cached, const std::type_identity_t<value_t>& value) {
  // Stores the new value and compares the old one with it. An empty cache differs from every
  // value, so after a reset the next attribute goes through even if its number is the same.
  return std::exchange(cached, value) != value;
}

}  // namespace

void expander_t::process(order_bytes_t orders, flush_code_t code) {
  if (settings().interrupted) return giveUp();
  pending_run_t run(orders);
  for (const dsp_order_t order : orders_t(orders)) {
    const verdict_t verdict = judge(order);
    if (verdict == verdict_t::keep) continue;
    // The kept orders ahead go out first, so that what is now inserted lands in its right place.
    // An order to be preceded stays at the head of the next run; a dropped or replaced one is left
    // out.
    passAny(verdict == verdict_t::precede ? run.before(order) : run.without(order));
    if (verdict == verdict_t::precede) precede(order);
    if (verdict == verdict_t::replace) replace(order);
  }
  // Only this last piece carries the caller's flush code.
  passAny(run.rest(), code);
  // The interrupt may also arrive while the orders are being worked through.
  if (settings().interrupted) giveUp();
}

void expander_t::giveUp() {
  pass({}, flushStore);
  // Only a segment with a number is abandoned here, and its number is kept in interruptedSegment_.
  // The definition of a character has no segment number and stays open.
  if (!context_->defining || context_->definedSegment == 0) return;
  interruptedSegment_ = std::exchange(context_->definedSegment, 0);
  context_->defining = false;
}

expander_t::verdict_t expander_t::judge(dsp_order_t order) {
  const expander_context_t& context = *context_;
  switch (order.opcode()) {
    case MOVEOP:
    case LINEOP:
    case POINTOP:
    case ARCOP:
    case CIRCLEOP:
    case FCIRCLEOP:
    case CFILLOP:
    case SFILLOP:
    case EFILLOP:
    case RFILLOP:
    case FINGEROP:
    case BULLETOP:
    case DRILLOP:
    case GRIDOP:
    case HTEXTOP:
    case STEXTOP:
      return judgeDrawing(order);
    case COLOUROP:
    case MODEOP:
    case STYPEOP:
    case PATTERNOP:
    case REALWIDTHOP:
    case WIDTHOP:
    case HWSTYLEOP:
    case SWSTYLEOP:
      return judgeAttribute(order);
    case ISEGOP:
    case IASEGOP:
    case IPSEGOP:
      return verdict_t::replace;
    case CSEGOP:
    case CAUXSEGOP:
      // At depth zero within a definition the call is kept as a call; everywhere else callSegment
      // works it out.
      return depth_ == 0 && context.defining ? verdict_t::keep : verdict_t::replace;
    case SHILITEOP:
    case EHILITEOP:
      return context.highlightingEnabled && !context.picking && !context.fastDynamics ? verdict_t::replace
                                                                                      : verdict_t::keep;
    case SBOUNDOP:
    case ABOUNDOP:
    case NULLOP:
      return keepIf(context.defining);
    case LABELOP:
    case PMASKOP:
      return keepIf(context.defining || context.picking);
    case COLSTYLEOFFOP:
    case COLSTYLEONOP:
    case COLSTYLECAPOP:
      return keepIf(settings().onePlane);
    case PADOP:
    case EPADOP:
      return keepIf(context.defining || (settings().ppLock && !context.invisible));
    case MAPPADOP:
    case LAYEROP:
    case LAYERPAIROP:
    case LAYERUSAGEOP:
      return keepIf(context.defining || settings().ppLock);
    default:
      return judgeContextOrder(order);
  }
}

expander_t::verdict_t expander_t::judgeDrawing(dsp_order_t order) const {
  const expander_context_t& context = *context_;
  if (context.invisible && context.live()) return verdict_t::drop;
  const auto replaceIf = [](bool needed) { return needed ? verdict_t::replace : verdict_t::keep; };
  switch (order.opcode()) {
    case MOVEOP:
    case LINEOP:
      return replaceIf(settings().expander.trackLines);
    case SFILLOP:
    case EFILLOP:
      // Live shapes need their line style changed first. While defining or picking they are
      // treated like a rectangle below.
      if (!context.defining && !context.picking) return verdict_t::precede;
      [[fallthrough]];
    case RFILLOP:
      return replaceIf(context.picksOutlines());
    case GRIDOP:
      return replaceIf(context.clipping);
    case HTEXTOP:
      return replaceIf(context.picking);
    case STEXTOP:
      return replaceIf(context.expand);
    default:
      return verdict_t::keep;
  }
}

expander_t::verdict_t expander_t::judgeAttribute(dsp_order_t order) {
  expander_context_t& context = *context_;
  const int16_t datum = order.datum();
  // Inside a live filled shape a new style is only recorded, because the edges must stay solid.
  // precede sends the recorded style when the shape ends.
  const bool stylesApply = !context.inShape || context.picking;
  switch (order.opcode()) {
    case COLOUROP:
      if (!context.live()) return verdict_t::keep;
      context.invisible = datum == INVISIBLE_COLOUR;
      // The cache takes the invisible colour too, although it is not passed on. After 5, invisible
      // and 5 again, the second 5 therefore counts as new and goes through.
      return keepIf(update(cache_.colour, datum) && !context.invisible);
    case MODEOP:
      (datum == modeDraw || datum == modeUndraw ? context.drawMode : context.mode) = datum;
      // The test for live comes first, so an order that is not live passes without touching the
      // cache. The cached mode is shared by both fields above, since either kind of datum replaces
      // the other.
      return keepIf(!context.live() || update(cache_.mode, datum));
    case STYPEOP:
      context.spotType = datum;
      return keepIf(!context.live() || update(cache_.spotType, datum));
    case PATTERNOP:
      context.pattern = datum;
      if (context.live()) context.shownPattern = datum;
      return verdict_t::keep;
    case REALWIDTHOP:
      context.realWidths = datum != 0;
      return verdict_t::keep;
    case HWSTYLEOP:
      context.hardwareStyle = order.operand();
      return keepIf(!context.live() || (stylesApply && update(cache_.hardwareStyle, context.hardwareStyle)));
    case SWSTYLEOP:
      context.softwareStyle = order.operand<software_style_t>();
      return keepIf(!context.live() || (stylesApply && update(cache_.softwareStyle, context.softwareStyle)));
    default:
      return judgeWidth(order.length());
  }
}

expander_t::verdict_t expander_t::judgeWidth(length_t width) {
  context_->width = width;
  // Passed on without a look at the cache, which therefore says nothing about such widths.
  if (!context_->picking && (context_->defining || settings().expander.passWidths)) return verdict_t::keep;
  if (cache_.width == width) return verdict_t::drop;
  // Here every width becomes 0, and that is sent once. Starting from an empty cache, width 12 is
  // replaced by 0 and a following 20 is dropped, because the cache already holds 0.
  if (settings().ppLock && !context_->realWidths)
    return update(cache_.width, 0) ? verdict_t::replace : verdict_t::drop;
  cache_.width = width;
  return verdict_t::keep;
}

// What concerns only the expander goes no further.
expander_t::verdict_t expander_t::judgeContextOrder(dsp_order_t order) {
  expander_context_t& context = *context_;
  switch (order.opcode()) {
    case EXPTEXTOP:
    case NOEXPTEXTOP:
      context.expand = order.opcode() == EXPTEXTOP;
      break;
    case ENHILITEOP:
    case DISHILITEOP:
      context.highlightingEnabled = order.opcode() == ENHILITEOP;
      break;
    case CLIPBOXOP:
      context.clipBox = order.operand<box_t>();
      break;
    case PICKTHROUGHOP:
      context.pickThrough = order.datum() != 0;
      break;
    default:
      followSwitches(order);
      return verdict_t::keep;
  }
  return verdict_t::drop;
}

void expander_t::followSwitches(dsp_order_t order) {
  expander_context_t& context = *context_;
  switch (order.opcode()) {
    case VIEWOP:
      // Nothing cached for the previous viewport may be relied on in this one.
      cache_ = {};
      [[fallthrough]];
    case CLOSEVIEWOP:
      return context_.follow(order);
    case TRANSOP:
      // A width is scaled when it is given, so the same number may now mean another width.
      if (const dsp_xform_t block = unpacked(order.operand<packed_xform_t>());
          std::exchange(context.transformation, block).scale != block.scale)
        cache_.width.reset();
      return;
    case DECLUTTEROP:
      context.declutterHeight = order.operand();
      context.declutterBox = order.operand<uint8_t>(4) != 0;
      return;
    case SPICKOP:
      context.picking = true;
      context.pickMask = order.operand();
      // The clip stage holds the width in device units, and a pick works in world units.
      cacheBeforePick_ = cache_;
      cache_.width.reset();
      return;
    case EPICKOP:
      context.picking = false;
      // Attributes cached during the pick no longer count; those from before it do.
      cache_ = cacheBeforePick_;
      return;
    case CLIPONOP:
    case CLIPOFFOP:
      context.clipping = order.opcode() == CLIPONOP;
      return;
    case CLIPRECTOP:
      context.clipRectangle = order.operand<box_t>();
      return;
    case WINDOWOP:
      context.window = order.operand<box_t>();
      return;
    case NDCOP:  // the device has the width in the old units
      return cache_.width.reset();
    case LLDWINOP:
      context.dynamicsWindow = order.operand<box_t>();
      context.rangeCheck = false;  // until the next window, the stages work in the units of the old chunks
      return;
    case RANGECHECKOP:
      context.rangeCheck = order.datum() != 0;
      return;
    case SDYNSEGOP:
    case EDYNSEGOP:
      context.fastDynamics = order.opcode() == SDYNSEGOP;
      cache_ = {};
      return;
    case SSEGOP:
    case ASEGOP:
      // A character definition enters below this line, so it sets defining but no segment number.
      context.definedSegment = order.operand();
      [[fallthrough]];
    case SCHAROP:
    case ACHAROP:
      context.defining = true;
      return;
    case ESEGOP:
      context.definedSegment = 0;
      [[fallthrough]];
    case ECHAROP:
      context.defining = false;
      return;
    default:
      return;
  }
}

void expander_t::replace(dsp_order_t order) {
  switch (order.opcode()) {
    case ISEGOP:
    case IASEGOP:
      return insertSegments(order);
    case IPSEGOP:
      return insertParts(order);
    case CSEGOP:
    case CAUXSEGOP:
      return callSegment(order);
    case SHILITEOP:
      return startHighlighting();
    case EHILITEOP:
      return endHighlighting();
    case STEXTOP:
      return expandText(order);
    case HTEXTOP:
      // The text is picked by its box: five characters of width 8 and height 12 at 100,200 fill
      // 100,200 to 140,212.
      return passFilledBox(
          {order.point(), moved(order.point(), std::ssize(order.text()) * order.length(1), order.length(0))});
    case GRIDOP:
      return passTrimmedGrid(order.operand<grid_t>());
    case WIDTHOP:
      return pass(widthOrder(0));
    case MOVEOP:
    case LINEOP:
      return passTrackedLines(order);
    default:
      return passOutline(order);
  }
}

// The edges of a filled shape are never dashed.
void expander_t::precede(dsp_order_t order) {
  expander_context_t& context = *context_;
  context.inShape = order.opcode() == SFILLOP;
  // A solid style needs no change at either end. Otherwise solid goes out before the shape and the
  // recorded style at its end, and the cache follows what was sent.
  if (context.softwareStyle.pattern != DSP_SOLID_LINE) {
    cache_.softwareStyle = context.inShape ? software_style_t{} : context.softwareStyle;
    pass(plainOrder(SWSTYLEOP, *cache_.softwareStyle));
  }
  if (context.hardwareStyle != DSP_SOLID_LINE) {
    cache_.hardwareStyle = context.inShape ? DSP_SOLID_LINE : context.hardwareStyle;
    pass(plainOrder(HWSTYLEOP, *cache_.hardwareStyle));
  }
}

void expander_t::passOutline(dsp_order_t order) {
  if (order.opcode() == RFILLOP) {
    pass(moveOrder(order.point(0)));
    return pass(sidesOrder(clockwiseCorners({order.point(0), order.point(1)})));
  }
  // Draws the closing edge back to where the outline began. Another SFILLOP closes the outline
  // before it as well, and the exchange makes sure that this happens once.
  if (const auto start = std::exchange(context_->outlineStart, {})) pass(lineOrder(*start));
  if (order.opcode() == EFILLOP) return;
  context_->outlineStart = order.point();
  pass(moveOrder(order.point()));
}

void expander_t::passTrackedLines(dsp_order_t order) {
  for (int i = 0; i < order.pointCount(); ++i) {
    // The pen moves on for every point, including those whose line is then skipped, so the next
    // line starts in the right place.
    const point_t end = order.point(i), start = std::exchange(trackedPen_, end);
    if (order.opcode() == MOVEOP ||
        !(pointInBox(start, context_->window) || pointInBox(end, context_->window)))
      continue;
    // Each line gets its own move, because the one before it may have been skipped.
    pass(moveOrder(start));
    pass(lineOrder(end));
  }
}

void expander_t::passTrimmedGrid(grid_t grid) {
  const box_t& window = context_->window;
  // A step of zero would be a division by zero in the remainder below.
  if (grid.step.x == 0 || grid.step.y == 0) return;
  if (boxesOverlap(grid.area, window)) {
    const auto first = [](coord_t from, coord_t edge, coord_t origin, coord_t step) {
      // Moves the start close to the window's edge without leaving the grid. With edge 103, origin
      // 0 and step 10, the remainder of -103 is -3 and the start becomes 100. A start already at
      // or beyond the edge is left alone.
      return from < edge ? clamped(edge + difference(origin, edge) % step) : from;
    };
    grid.origin = {first(grid.area.ll.x, window.ll.x, grid.origin.x, grid.step.x),
                   first(grid.area.ll.y, window.ll.y, grid.origin.y, grid.step.y)};
    // The lower left corner is the new origin, so the lines still fall on the old grid; only the
    // upper right is cut at the window.
    grid.area = {grid.origin, intersection(grid.area, window).ur};
  }
  pass(plainOrder(GRIDOP, grid));
}

}  // namespace kavit::display
