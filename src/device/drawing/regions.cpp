/*
 * Works on the pixels of the current target: saves and restores boxes, moves them, pans and
 * samples colours. Callers give inclusive lower left and upper right corners, which boxFrom turns
 * into a box with its top left corner and a size. Saved pictures and the collected colours live in
 * `regions`, shared by all viewports, until vddFreeBackBuffer drops both. For panning, vddpan
 * shifts the pixels and vpanView works out the matching world boxes; both take their step from
 * panStepOf, so they agree on the distance.
 */
#include "device/drawing/regions.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <vector>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/mapping.h"
#include "device/input/cross_hair.h"
#include "device/input/readout.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

using screen::pixel_box_t;
using screen::pixel_t;

constexpr size_t mostPickColours = 16;
constexpr int largestRegion = 1 << 13;  // pixels a side: more than any window has

struct regions_t {
  std::map<int, screen::surface_t> saved;
  std::vector<int> pickColours;
} regions;

// Both corners belong to the box, hence the + 1. Lower left (10, 50) and upper right (29, 41) give
// x 10, y 41, width 20 and height 10.
pixel_box_t boxFrom(pixel_t lowerLeft, pixel_t upperRight) {
  return {lowerLeft.x, upperRight.y, upperRight.x - lowerLeft.x + 1, lowerLeft.y - upperRight.y + 1};
}

void saveBox(int id, const pixel_box_t& box) {
  // Whatever was saved under this number goes first, so after an empty or too large box the number
  // holds nothing, not an outdated picture.
  regions.saved.erase(id);
  if (box.empty() || std::max(box.width, box.height) > largestRegion) return;
  // The cross hair must be off the screen while the pixels are read, or it would become part of
  // the saved picture.
  const cross_hair_hidden_t hidden;
  regions.saved[id] = winReadArea(box);
}

void copyWithinTarget(const pixel_box_t& from, pixel_t topLeft) {
  if (winTarget()) winPlainPainter().copy(*winTarget(), from, topLeft);
}

// In pixels, sideways and up or down.
pixel_t panStepOf(const draw_state_t& state) {
  const vpmap_t& map = state.map();
  // Multiplied in 64 bits before dividing; fractions are dropped. 25 percent of 803 pixels is a
  // step of 200.
  return {int(int64_t(state.panStepPercent) * (state.area().width - map.offLeft - map.offRight) / 100),
          int(int64_t(state.panStepPercent) * (state.area().height - map.offTop - map.offBottom) / 100)};
}

}  // namespace

void vddStorereg(int id, pixel_t lowerLeft, pixel_t upperRight) {
  saveBox(id, boxFrom(lowerLeft, upperRight));
}

pixel_box_t vddSavreg(const draw_state_t& state, int id, pixel_t lowerLeft, pixel_t upperRight) {
  // Unlike vddStorereg this clips first. A caller that restores the region later needs the lower
  // left corner of the returned box, which may differ from the one it gave.
  const pixel_box_t box = intersection(boxFrom(lowerLeft, upperRight), state.area());
  saveBox(id, box);
  return box;
}

bool vddRestorereg(int id, pixel_t lowerLeft) {
  const auto found = regions.saved.find(id);
  if (found == regions.saved.end()) return false;
  const screen::surface_t& picture = found->second;
  const cross_hair_hidden_t hidden;
  // The copy wants the top left corner: a picture 10 high with its lower left at y 50 starts at y
  // 41.
  winPlainPainter().copy(picture, picture.box(), {lowerLeft.x, lowerLeft.y - picture.height() + 1});
  return true;
}

bool vddDeletereg(int id) {
  return regions.saved.erase(id) != 0;
}

void vddFreeBackBuffer() {
  regions = {};
}

void vddCopyArea(pixel_t lowerLeft, pixel_t upperRight, pixel_t to) {
  const pixel_box_t from = boxFrom(lowerLeft, upperRight);
  const cross_hair_hidden_t hidden;
  copyWithinTarget(from, {to.x, to.y - from.height + 1});
}

void vddMoveArea(const draw_state_t& state, pixel_t lowerLeft, pixel_t upperRight, pixel_t to) {
  const cross_hair_hidden_t hidden;
  // The copy comes before any clearing, because the cleared strips lie in the area that is being
  // read.
  vddCopyArea(lowerLeft, upperRight, to);
  const pixel_box_t from = boxFrom(lowerLeft, upperRight);
  const int dx = to.x - lowerLeft.x, dy = to.y - lowerLeft.y;
  const screen::painter_t eraser = winPlainPainter(state.backgroundColour());
  if (std::abs(dx) > from.width || std::abs(dy) > from.height) return eraser.fillBox(from);
  if (dx != 0) eraser.fillBox({dx > 0 ? from.x : from.right() + dx, from.y, std::abs(dx) + 1, from.height});
  if (dy != 0) eraser.fillBox({from.x, dy > 0 ? from.y : from.bottom() + dy, from.width, std::abs(dy) + 1});
}

bool vddpan(draw_state_t& state, int direction) {
  if (!state.map().exact) {
    vddReportError(VDD_PAN_NOT_ALLOWED, "vpan/vddpan");
    return false;
  }
  // An exact mapping has no margins: the picture is the whole area.
  const pixel_box_t area = state.area();
  // Say the area is 800 wide with x 0 and the step is 200. For panRight the stripe is columns 600
  // to 799 and the shift is -200; columns 200 to 799 are kept and land at 0.
  const pixel_t step = panStepOf(state);
  pixel_box_t stripe;
  pixel_t shift;
  switch (direction) {
    case panLeft:
      stripe = {area.x, area.y, step.x, area.height};
      shift.x = step.x;
      break;
    case panRight:
      stripe = {area.right() - step.x, area.y, step.x, area.height};
      shift.x = -step.x;
      break;
    case panUp:
      stripe = {area.x, area.y, area.width, step.y};
      shift.y = step.y;
      break;
    case panDown:
      stripe = {area.x, area.bottom() - step.y, area.width, step.y};
      shift.y = -step.y;
      break;
    default:
      return false;
  }
  // A step of more than 100 percent would reach beyond the area; the stripe is then the whole area
  // and nothing is kept.
  stripe = intersection(stripe, area);
  {
    const cross_hair_hidden_t hidden;
    // The readout has to go before the copy, otherwise it would be shifted along with the picture.
    winRestoreReadoutArea();
    winFreeReadoutArea();
    const pixel_box_t kept =
        intersection(area, {area.x - shift.x, area.y - shift.y, area.width, area.height});
    // The stripe is cleared only after this, since its old pixels may be part of what is kept.
    copyWithinTarget(kept, {kept.x + shift.x, kept.y + shift.y});
    winPlainPainter(state.backgroundColour()).fillBox(stripe);
  }
  // A shape that was cut at the old right or bottom edge has left out that last column or row.
  vddSetClipRect(state,
                 intersection({stripe.x - 1, stripe.y - 1, stripe.width + 1, stripe.height + 1}, area));
  return true;
}

bool vpanView(int direction, view_id stream, box_t& exposed, box_t& window, int& shift) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return false;
  const draw_state_t& state = viewport->state;
  const auto inWorld = [&](int pixels) {
    // Pixels go back to world units by the inverse of the map's scale. With den 3, num 2 and shift
    // 4, 200 pixels become 300 and then 4800.
    return (int64_t(pixels) * state.map().den / state.map().num) << state.ndcMap.shift;
  };
  const pixel_t step = panStepOf(state);
  const int64_t dx = inWorld(step.x) * ((direction == panRight) - (direction == panLeft));
  const int64_t dy = inWorld(step.y) * ((direction == panUp) - (direction == panDown));
  const auto moved = [&](point_t p) {
    // At the limits of the coordinates the window stops instead of wrapping round, and may become
    // smaller.
    return point_t{coord_t(std::clamp<int64_t>(p.x + dx, INT32_MIN, INT32_MAX)),
                   coord_t(std::clamp<int64_t>(p.y + dy, INT32_MIN, INT32_MAX))};
  };
  const box_t old = state.ndcWindow;
  // The exposed box starts as the new window and loses what the old one already showed. If x ran
  // from 0 to 1000 and panRight adds 250, the window is 250 to 1250 and the exposed part 1000 to
  // 1250.
  exposed = window = {moved(old.ll), moved(old.ur)};
  if (direction == panLeft) exposed.ur.x = old.ll.x;
  if (direction == panRight) exposed.ll.x = old.ur.x;
  if (direction == panUp) exposed.ll.y = old.ur.y;
  if (direction == panDown) exposed.ur.y = old.ll.y;
  shift = state.ndcWin.shift;
  // From 100 percent on, no pixel of the old picture remains to be copied. The boxes are filled in
  // even then, but not when the viewport is unknown.
  return state.panStepPercent < 100;
}

void vddCollectPickColours(const draw_state_t& state, pixel_t corner, pixel_t opposite) {
  std::vector<int>& colours = regions.pickColours;
  // Cleared before the test for a target, so a failed call leaves an empty list and not the
  // colours of the last one.
  colours.clear();
  if (!winTarget()) return;
  const cross_hair_hidden_t hidden;
  // Clipped to the target as well, so that at() is asked only for pixels that exist.
  const pixel_box_t box =
      intersection(intersection(vpBoxOfCorners(corner, opposite), state.windowBox), winTarget()->box());
  for (int y = box.y; y < box.bottom(); ++y)
    for (int x = box.x; x < box.right(); ++x) {
      const int colour = winTarget()->at(x, y);
      // Rows are read from the top and each from the left, which settles which 16 colours are kept
      // when there are more.
      if (colours.size() < mostPickColours && std::ranges::find(colours, colour) == colours.end())
        colours.push_back(colour);
    }
}

std::span<const int> vddGetPickableColours() {
  // Looks into the shared list: the next vddCollectPickColours or vddFreeBackBuffer makes it
  // stale.
  return regions.pickColours;
}

}  // namespace kavit
