/*
 * Builds a scroll bar out of parts of a dialogue item and moves its slider later on. A short-lived
 * drawing object turns scroll values into world units, has an upright layout worked out and gives
 * the parts their boxes and looks. Adding a bar leaves its description in the data of the trough
 * part; moving the slider finds it there, puts the new slider in and renews the parts that move.
 * The scale and origin between scroll values and coordinates lie in the view's dialogue and must
 * be set before a bar is added.
 */
#include "widgets/bars/scroll_bar.h"

#include <algorithm>
#include <cmath>

#include "device/input/graphics_input.h"
#include "runtime/program/log.h"
#include "widgets/bars/scroll_layout.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/parts/state_parts.h"

namespace kavit {

using namespace widgets;

namespace {

// Shared by all bars and read when one is laid out, so a new value shows when a bar is next added
// or moved.
int sliderMinPercent = 5;

// The kinds of parts at the bar's two ends.
struct end_parts_t {
  wgt_part_kind_t endMark, trough, arrow;
};
struct bar_parts_t {
  end_parts_t low, high;
};
// Low is the end with the smaller coordinate, the bottom or the left. The layout knows only low
// and high; these tables lead from there to the kinds.
constexpr bar_parts_t VERTICAL_PARTS{{wgt_part::bottomEnd, wgt_part::troughBelow, wgt_part::downArrow},
                                     {wgt_part::topEnd, wgt_part::troughAbove, wgt_part::upArrow}};
constexpr bar_parts_t HORIZONTAL_PARTS{{wgt_part::leftEnd, wgt_part::troughLeft, wgt_part::leftArrow},
                                       {wgt_part::rightEnd, wgt_part::troughRight, wgt_part::rightArrow}};

// This rests on the order of the constants: a kind put between the arrows and the slider would
// count as an arrow.
bool isArrow(wgt_part_kind_t kind) {
  return kind >= wgt_part::upArrow && kind < wgt_part::slider;
}
bool isEndMark(wgt_part_kind_t kind) {
  return kind >= wgt_part::topEnd && kind <= wgt_part::rightEnd + 1;
}
bool isTroughArea(wgt_part_kind_t kind) {
  return kind >= wgt_part::troughAbove && kind <= wgt_part::troughRight;
}
// Arrows are among them because the openlook style has them on the slider.
bool moves(wgt_part_kind_t kind) {
  return isArrow(kind) || kind == wgt_part::slider || isTroughArea(kind);
}

// A bar laid out for one position of its slider.
class bar_drawing_t {
 public:
  bar_drawing_t(view_id view, const wgt_scroll_bar_t& bar, wgt_placement_t placement);

  const bar_parts_t& parts() const { return vertical_ ? VERTICAL_PARTS : HORIZONTAL_PARTS; }
  box_t boxOf(wgt_part_kind_t kind) const;
  void draw(wgt_part_kind_t kind) const;
  // Keeps the pointer on the part, so that holding the button goes on scrolling.
  void carryPointer(wgt_part_kind_t kind) const;

 private:
  // Between the world and the upright layout, both ways.
  point_t turned(point_t point) const { return vertical_ ? point : point_t{point.y, point.x}; }
  box_t turned(const box_t& box) const { return {turned(box.ll), turned(box.ur)}; }

  void drawArrow(wgt_direction_t direction, const box_t& box, bool pressed) const;
  void drawSlider(const box_t& box) const;
  void drawTroughArea(const box_t& box) const;
  void drawTrough(const box_t& box) const;

  bool vertical_;
  colidx_t colour_;
  point_t pixel_;
  scroll_layout_t layout_;
};

bar_drawing_t::bar_drawing_t(view_id view, const wgt_scroll_bar_t& bar, wgt_placement_t placement)
    : vertical_(bar.vertical), colour_(faceOr(bar.colour)), pixel_(pixel_grid_t(view).pixel()) {
  const dtl_dialog_t& dialogue = *dtlFindDialog(view);
  // The clamp comes before the rounding, since a long range can give more than coord_t holds. A
  // position is taken from the value at coordinate 0, a length is only scaled: with 4 values per
  // unit and -80 at coordinate 0, position 120 lies at (120 + 80) / 4 = 50 and length 160 becomes
  // 40.
  const auto inUnits = [&](double values) {
    return static_cast<coord_t>(
        std::lround(std::clamp<double>(values / dialogue.scrollValuesPerUnit, MINCOORD, MAXCOORD)));
  };
  layout_ =
      wgtLayoutScrollBar({.box = turned(pixel_grid_t(view).rounded(bar.box)),
                          .pixel = turned(pixel_),
                          .endArea = bar.endArea && bar.vertical,
                          .sliderLength = inUnits(double(bar.slider.length)),
                          .sliderPosition = inUnits(double(bar.slider.position) - dialogue.firstScrollValue),
                          .minPercent = sliderMinPercent,
                          .placement = placement},
                         wgtGetGuiStyle());
}

// A raised kind is even and its pressed form is the odd number after it, so halving makes both
// find the same box. Trough areas have no pressed form and are compared as they are.
box_t bar_drawing_t::boxOf(wgt_part_kind_t kind) const {
  const end_parts_t& low = parts().low;
  if (isArrow(kind)) return turned(kind / 2 == low.arrow / 2 ? layout_.lowArrow : layout_.highArrow);
  if (isEndMark(kind)) return turned(kind / 2 == low.endMark / 2 ? layout_.lowEnd : layout_.highEnd);
  if (isTroughArea(kind)) return turned(kind == low.trough ? layout_.belowSlider : layout_.aboveSlider);
  if (kind == wgt_part::slider) return turned(layout_.slider);
  return turned(kind == wgt_part::endArea ? layout_.endArea : layout_.trough);
}

void bar_drawing_t::draw(wgt_part_kind_t kind) const {
  const box_t box = boxOf(kind);
  const bool pressed = kind % 2 != 0;
  if (isArrow(kind)) {
    // Each direction has two kinds, so half the distance from upArrow is the direction. The values
    // of wgt_direction_t must keep the order of the arrow kinds.
    drawArrow(static_cast<wgt_direction_t>((kind - wgt_part::upArrow) / 2), box, pressed);
  } else if (isEndMark(kind)) {
    if (isOpenLook())
      wgtDrawBevel(pressed ? wgt_bevel_t::pressed : wgt_bevel_t::raised, colour_, box, pixel_.x);
  } else if (isTroughArea(kind)) {
    drawTroughArea(box);
  } else if (kind == wgt_part::slider) {
    drawSlider(box);
  } else if (kind == wgt_part::trough) {
    drawTrough(box);
  } else if (isWindows()) {
    fill(wgtColours().scrollTrough, box);
  } else if (!isOpenLook()) {
    wgtDrawBevel(wgt_bevel_t::raised, colour_, box, pixel_.x);
  }
}

void bar_drawing_t::drawArrow(wgt_direction_t direction, const box_t& box, bool pressed) const {
  constexpr int ARROW_MARGIN = 4;
  const wgt_colours_t& colours = wgtColours();
  const auto pictureFrom = [&](picture_t up) { return picture_t(int(up) + int(direction)); };
  if (isOpenLook()) {
    const colidx_t ground = pressed ? colours.face : GROUND;
    fill(ground, box);
    drawPicture(pictureFrom(picture_t::wedgeUp), upperLeft(box), colours.bevelDark, ground);
    wgtDrawBevelFrame(box, pixel_.x, pressed);
  } else if (isWindows()) {
    const box_t face = shrunk(box, pixel_.x, pixel_.y);
    fill(colours.buttonFace, box);
    drawPicture(pictureFrom(picture_t::arrowUp), upperLeft(pressed ? face : box), colours.text,
                colours.buttonFace);
    outline(colours.frameLine, box);
    if (pressed)
      polyline(colours.bevelDark, {face.ll, upperLeft(face), face.ur});
    else
      wgtDrawWindowsEdge(box, pixel_);
  } else {
    // The whole square answers to the pointer, not only the triangle.
    fill(colours.face, shrunk(box, 2 * pixel_.x, 2 * pixel_.y));
    wgtDrawArrow(direction, box, pressed, colours.face, ARROW_MARGIN, pixel_);
  }
}

void bar_drawing_t::drawSlider(const box_t& box) const {
  if (!isWindows()) return wgtDrawBevel(wgt_bevel_t::raised, colour_, box, pixel_.x);
  // The layout makes this slider a pixel narrower than the trough on both sides. Growing it by
  // that pixel puts the button's outline on the trough's frame lines.
  const box_t button = turned(shrunk(layout_.slider, -turned(pixel_).x, 0));
  fill(wgtColours().buttonFace, box);
  outline(wgtColours().frameLine, button);
  wgtDrawWindowsEdge(button, pixel_);
}

void bar_drawing_t::drawTroughArea(const box_t& box) const {
  const wgt_colours_t& colours = wgtColours();
  if (!isOpenLook()) return fill(isWindows() ? colours.scrollTrough : colours.face, box);
  const box_t area = turned(box), &indicator = layout_.indicator;
  const box_t cable{{indicator.ll.x, area.ll.y}, {indicator.ur.x, area.ur.y}};
  // The stretch of this area that the indicator covers. An area from 10 to 40 and an indicator
  // from 30 to 70 give 30 to 40; an indicator from 50 to 70 gives 50 to 40, which has no height
  // and is not filled.
  const box_t inSight{{cable.ll.x, std::max(cable.ll.y, indicator.ll.y)},
                      {cable.ur.x, std::min(cable.ur.y, indicator.ur.y)}};
  fill(GROUND, box);
  fill(colours.bevelDark, turned(cable));
  if (heightOf(inSight) > 0) fill(colours.text, turned(inSight));
}

void bar_drawing_t::drawTrough(const box_t& box) const {
  if (isWindows()) {
    fill(wgtColours().buttonFace, box);
    outline(wgtColours().frameLine, box);
  } else if (!isOpenLook()) {
    wgtDrawBevel(wgt_bevel_t::pressed, wgtColours().face, box, pixel_.x);
  }
}

// Needs the layout after the move. An arrow has gone along with the slider, so the pointer goes to
// its new centre. In a trough area it is moved only when the slider has caught up with it: held
// above the slider at 190, with the slider's top now at 200 and pixels of one unit, it goes to
// 210.
void bar_drawing_t::carryPointer(wgt_part_kind_t kind) const {
  constexpr int PIXELS_AHEAD = 10;
  if (isArrow(kind)) return dspMoveCursor(centreOf(boxOf(kind)));
  point_t pointer;
  ginGetRawCursorPos(pointer);
  const auto [across, along] = turned(pointer);
  const coord_t ahead = PIXELS_AHEAD * turned(pixel_).y;
  if (kind == parts().high.trough && along < layout_.slider.ur.y)
    dspMoveCursor(turned(point_t{across, layout_.slider.ur.y + ahead}));
  else if (kind == parts().low.trough && along > layout_.slider.ll.y)
    dspMoveCursor(turned(point_t{across, layout_.slider.ll.y - ahead}));
}

}  // namespace

void wgtAddScrollBarData(view_id view, int item, const wgt_scroll_bar_t& bar) {
  const bar_drawing_t drawing(view, bar, wgt_placement_t::elevator);
  const auto add = [&](wgt_part_kind_t kind, bool shown, bool pickable) -> dtl_resource_t& {
    dtl_resource_t& part = dtlOpenResource(item, kind, shown, pickable);
    part.box = drawing.boxOf(kind);
    drawing.draw(kind);
    return part;
  };
  // Both looks are put in at once, the pressed one hidden and not pickable;
  // wgtSetScrollPartPressed chooses between them later.
  const auto addButton = [&](wgt_part_kind_t kind) {
    add(kind, true, true);
    add(kind + 1, false, false);
  };
  const auto [low, high] = drawing.parts();

  dtlBeginUpdate(view);
  add(wgt_part::trough, true, false).data = bar;
  if (bar.endArea && bar.vertical) add(wgt_part::endArea, true, false);
  addButton(low.endMark);
  addButton(high.endMark);
  for (const wgt_part_kind_t kind : {high.trough, low.trough, +wgt_part::slider}) add(kind, true, true);
  // The arrows come after the slider because in the openlook style they lie on it and would be
  // covered.
  addButton(low.arrow);
  addButton(high.arrow);
  openGroundPart(item, wgt_part::background, drawing.boxOf(wgt_part::trough), false);
  dtlEndUpdate();
}

void wgtMoveScrollBarSlider(view_id view, int item, wgt_slider_t slider, wgt_part_kind_t heldPart,
                            wgt_placement_t placement) {
  dtl_resource_t* trough = dtlFindPart(view, item, wgt_part::trough);
  wgt_scroll_bar_t* bar = trough ? std::any_cast<wgt_scroll_bar_t>(&trough->data) : nullptr;
  if (!bar) {
    logFprintf(stderr, "wgt WARNING : wgtMoveScrollBarSlider - Couldn't find data for %d\n", item);
    return;
  }
  // This changes the stored description itself, so the next move starts from it with the same box,
  // colour and end area.
  bar->slider = slider;
  const bar_drawing_t drawing(view, *bar, placement);
  {
    const dsp_state_scope_t state;
    for (dtl_resource_t* part : dtlItemParts(view, item)) {
      if (!moves(part->kind)) continue;
      // Hidden parts get their box and orders too, so that an arrow's other look is in the right
      // place when it is shown.
      part->box = drawing.boxOf(part->kind);
      dtlReplaceOrders(*part, [&] { drawing.draw(part->kind); });
      if (part->shown && part->visible) dtlDrawPart(*part);
    }
    if (isOpenLook()) drawing.carryPointer(heldPart);
  }
  dspFlush();
}

// `part` must be the raised kind, since the pressed one is taken to be the next number.
void wgtSetScrollPartPressed(view_id view, int item, wgt_part_kind_t part, bool pressed) {
  if (isArrow(part) || isEndMark(part))
    wgtShowItemPart(view, item, pressed ? part + 1 : part, {part, part + 1});
}

// Reverses the conversion of a position for drawing: with -80 at coordinate 0 and 4 values per
// unit, coordinate 50 gives -80 + 200 = 120. Without a dialogue a coordinate is its own value.
int64_t wgtScrollValueAt(view_id view, coord_t coordinate) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  if (!dialogue) return coordinate;
  return std::llround(dialogue->firstScrollValue + coordinate * dialogue->scrollValuesPerUnit);
}

// A length has no origin, so only the scale counts: 45 pixels of one unit at 4 values per unit
// make 180.
int64_t wgtScrollLengthOf(view_id view, bool vertical, int pixels) {
  const dtl_dialog_t* dialogue = dtlFindDialog(view);
  const pixel_grid_t grid(view);
  return std::llround((vertical ? grid.height(pixels) : grid.width(pixels)) *
                      (dialogue ? dialogue->scrollValuesPerUnit : 1));
}

int64_t wgtSliderSizeOpenLook(view_id view, bool vertical) {
  return wgtScrollLengthOf(view, vertical, ELEVATOR_LENGTH);
}

int64_t wgtSliderSizeWindows(view_id view, bool vertical) {
  return wgtScrollLengthOf(view, vertical, WINDOWS_SLIDER_LENGTH);
}

// A negative value acts as 0 in the layout.
void wgtSetSliderMinPercent(int percent) {
  sliderMinPercent = percent;
}

}  // namespace kavit
