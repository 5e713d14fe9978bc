/*
 * Works out the boxes of a scroll bar's parts from its box, the pixel size and the slider's length
 * and position. The end area is taken off the foot first; the rest is the trough, which is divided
 * in one of two ways. Either arrows stand at the ends and the slider runs between them, or end
 * marks stand there and the slider carries the arrows, with an indicator beside it. Boxes include
 * both their edges, hence the many steps of one unit or one pixel.
 */
#include "widgets/bars/scroll_layout.h"

#include <algorithm>

#include "widgets/look/box.h"

namespace kavit::widgets {

namespace {

// The stretch between the arrows or end marks; both ends belong to it.
struct track_t {
  coord_t low, high;
  coord_t length() const { return high - low + 1; }
};

// The box over the same width, from `low` to `high`.
box_t stretch(const box_t& across, coord_t low, coord_t high) {
  return {{across.ll.x, low}, {across.ur.x, high}};
}

// On a track that is too short the lower limit wins.
coord_t heldWithin(coord_t value, coord_t low, coord_t high) {
  return std::max(low, std::min(value, high));
}

// The wanted length, but at least the given share of the track and short enough to leave a pixel
// at both ends. On a track of 200 with 5 per cent and pixels of one unit, 4 becomes 10 and 300
// becomes 198. The product is taken in 64 bits so that a long track does not overflow.
coord_t sliderLengthOn(const scroll_geometry_t& bar, track_t track) {
  const auto least = static_cast<coord_t>(int64_t{track.length()} * bar.minPercent / 100);
  return heldWithin(bar.sliderLength, std::max(least, 0), track.length() - 2 * bar.pixel.y);
}

void layOutWithArrows(const scroll_geometry_t& bar, coord_t arrowLength, bool windows,
                      scroll_layout_t& layout) {
  const box_t& box = layout.trough;
  const auto [tx, ty] = bar.pixel;
  layout.lowArrow = stretch(box, box.ll.y, box.ll.y + arrowLength - 1);
  layout.highArrow = stretch(box, box.ur.y - arrowLength + 1, box.ur.y);
  const track_t track{layout.lowArrow.ur.y + ty, layout.highArrow.ll.y - ty};

  // The windows slider is about as long as an arrow, whatever length was asked for. Otherwise, on
  // a track from 20 to 179 with length 40 and pixels of one unit, half is 20 and reach 21: the
  // centre stays within 41 to 158, and position 10 gives a slider from 21 to 61.
  const coord_t half = (windows ? std::min(arrowLength, track.length() - 1) : sliderLengthOn(bar, track)) / 2;
  const coord_t reach = windows ? half : half + ty;
  const coord_t centre = heldWithin(bar.sliderPosition, track.low + reach, track.high - reach);
  layout.slider = stretch(shrunk(box, windows ? tx : 4 * tx), centre - half, centre + half);
  const box_t groove = shrunk(box, windows ? tx : 2 * tx);
  layout.belowSlider = stretch(groove, track.low, layout.slider.ll.y);
  layout.aboveSlider = stretch(groove, layout.slider.ur.y, track.high);
}

// How far `value` is along a way of this length; 0 when there is no way.
double shareOf(coord_t value, coord_t way) {
  return way > 0 ? std::clamp(double(value) / way, 0.0, 1.0) : 0;
}

void layOutOpenLook(const scroll_geometry_t& bar, scroll_layout_t& layout) {
  constexpr int END_MARK_LENGTH = 6;
  const box_t& box = layout.trough;
  const auto [tx, ty] = bar.pixel;
  const box_t shaft{{box.ll.x + 3 * tx, box.ll.y}, {box.ll.x + 16 * tx, box.ur.y}};
  layout.lowEnd = stretch(shaft, box.ll.y, box.ll.y + END_MARK_LENGTH * ty - 1);
  layout.highEnd = stretch(shaft, box.ur.y - END_MARK_LENGTH * ty + 1, box.ur.y);
  const track_t track{layout.lowEnd.ur.y + ty, layout.highEnd.ll.y - ty};

  // Elevator and indicator each go the same share of their way; the position names the centre of one of them.
  const coord_t elevator = ELEVATOR_LENGTH * ty, indicator = sliderLengthOn(bar, track);
  const coord_t named = bar.placement == wgt_placement_t::elevator ? elevator : indicator;
  // On a track from 10 to 254 with pixels of one unit, an elevator of 45 and an indicator of 145,
  // position 132 for the elevator gives (132 - 10 - 22) / 200 = 0.5. The elevator then begins at
  // 110 and the indicator at 10 + 0.5 * 100 = 60.
  const double share = shareOf(bar.sliderPosition - track.low - named / 2, track.length() - named);
  const auto placed = [&](const box_t& across, coord_t length) {
    const coord_t low = heldWithin(track.low + static_cast<coord_t>(share * (track.length() - length)),
                                   track.low + ty, track.high - ty - length + 1);
    return stretch(across, low, low + length - 1);
  };
  layout.slider = placed(shaft, elevator);
  layout.indicator = placed({{box.ll.x + 9 * tx, 0}, {box.ll.x + 11 * tx, 0}}, indicator);

  const coord_t low = layout.slider.ll.y, high = layout.slider.ur.y;
  layout.lowArrow = stretch(shaft, low, low + elevator / 3 - 1);
  layout.highArrow = stretch(shaft, high - elevator / 3 + 1, high);
  layout.belowSlider = stretch(box, track.low, low);
  layout.aboveSlider = stretch(box, high, track.high);
}

}  // namespace

scroll_layout_t wgtLayoutScrollBar(const scroll_geometry_t& bar, wgt_gui_style_t style) {
  // Counts the pixels across the bar and takes as many along it, so that arrows are square on the
  // screen even when pixels are not: width 40 with pixels of 2 by 3 gives 20 pixels, or 60 units.
  const coord_t arrowLength = widthOf(bar.box) / bar.pixel.x * bar.pixel.y;
  scroll_layout_t layout;
  layout.trough = bar.box;
  if (bar.endArea) {
    layout.endArea = stretch(bar.box, bar.box.ll.y, bar.box.ll.y + arrowLength - 1);
    layout.trough.ll.y = layout.endArea.ur.y + bar.pixel.y;
  }
  if (style == wgt_gui_style_t::openlook)
    layOutOpenLook(bar, layout);
  else
    layOutWithArrows(bar, arrowLength, style == wgt_gui_style_t::windows, layout);
  return layout;
}

}  // namespace kavit::widgets
