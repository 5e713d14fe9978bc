#include "display/state/window.h"

#include "device/drawing/world_units.h"
#include "device/viewports/driver.h"
#include "device/viewports/view_control.h"
#include "display/state/package.h"

namespace kavit::display {

namespace {

// A window spans no more device units than this, so that what lies round it still fits 16 bits.
constexpr int64_t NDC_SPAN = 16384;
constexpr int LARGEST_SHIFT = 31;

point_t pixelSizeOf(view_id view) {
  point_t size;
  return view != NO_VIEW && vgetWindowSize(view, size.x, size.y) == VIEW_OK ? size : point_t{};
}

bool usesDynamicsWindow(const dsp_state_t& now) {
  return package().settings.chunks && now.lld.ndc && now.lld.ndc->offset.x != 0 &&
         now.lld.ndc->offset.y != 0 && !now.ppLock;
}

// Whether, along one axis, a window can be drawn in the units of the chunks: a unit is no coarser than a
// pixel, and both windows fit 16 bits, the one in pixels and the other in units.
bool fitsAlong(int64_t windowSize, int64_t dynamicsSize, int32_t shift, int pixels) {
  const double units = double(dynamicsSize >> shift), zoom = double(dynamicsSize) / double(windowSize);
  return zoom * pixels <= std::min<double>(units, INT16_MAX) && units / zoom <= INT16_MAX;
}

bool fitsDynamicsWindow(const box_t& window, const dsp_state_t& now) {
  const point_t pixels = pixelSizeOf(now.viewport);
  return fitsAlong(widthOf(window), widthOf(now.lld.box), now.lld.ndc->shift, pixels.x) &&
         fitsAlong(heightOf(window), heightOf(now.lld.box), now.lld.ndc->shift, pixels.y);
}

// The least number of device units a pixel with which the pixels cover the window.
int64_t unitsPerPixel(const box_t& window, const ndc_t& ndc, point_t pixels) {
  const auto along = [&](coord_t low, coord_t high, coord_t offset, int count) {
    const int64_t units =
        (difference(high, offset) >> ndc.shift) - (difference(low, offset) >> ndc.shift) + 1;
    return (units + count - 1) / count;
  };
  return std::max({int64_t(1), along(window.ll.x, window.ur.x, ndc.offset.x, pixels.x),
                   along(window.ll.y, window.ur.y, ndc.offset.y, pixels.y)});
}

// Widens the window about its middle until a pixel is a whole number of device units. Only then can a pan
// move the picture by whole pixels.
box_t snappedToPixels(box_t window, ndc_t& ndc, point_t pixels) {
  for (bool again = true; again;) {
    again = unitsPerPixel(window, ndc, pixels) * std::max(pixels.x, pixels.y) > NDC_SPAN &&
            ndc.shift < LARGEST_SHIFT;
    if (again) ++ndc.shift;
    const int64_t pixelSize = unitsPerPixel(window, ndc, pixels) << ndc.shift;
    const auto widen = [&](coord_t& low, coord_t& high, int count) {
      const int64_t size = pixelSize * count;
      const int64_t start = (low - (size - (difference(high, low) + 1)) / 2) >> ndc.shift << ndc.shift;
      low = clamped(start);
      high = clamped(start + size - 1);
    };
    widen(window.ll.x, window.ur.x, pixels.x);
    widen(window.ll.y, window.ur.y, pixels.y);
    again = again && !vgetAltRenderMode();
  }
  ndc.offset = window.ll;
  return window;
}

// Sets the state's device coordinates for the window, and gives the window, perhaps widened.
box_t chooseCoordinates(const box_t& window, bool maySnap) {
  dsp_state_t& now = state();
  const point_t pixels = pixelSizeOf(now.viewport);
  now.ndc = {window.ll, ndcShiftFor(window)};
  now.windowSnapped = maySnap && (package().bltPans || !package().settings.chunks) && !now.ppLock &&
                      pixels.x > 0 && pixels.y > 0 && widthOf(window) >= NDC_SPAN &&
                      heightOf(window) >= NDC_SPAN;
  return now.windowSnapped ? snappedToPixels(window, now.ndc, pixels) : window;
}

bool liesInside(const box_t& box, const box_t& area) {
  return box_relation(area, box, package().settings.oversize) == relation_t::inside;
}

// Tells the stages in which units the device will work, and gives the rectangle that they must clip to.
box_t sendCoordinates(const box_t& window) {
  dsp_state_t& now = state();
  const bool inChunkUnits = usesDynamicsWindow(now) && now.lld.fits &&
                            (liesInside(now.lld.box, window) || liesInside(window, now.lld.box));
  buff_nogeom(plainOrder(WINNDCOP, now.ndc));
  buff_nogeom(shortOrder(RANGECHECKOP, inChunkUnits));
  if (now.ndcOn) {
    dspFlushOrderBuffer(flushWindow);
    buff_nogeom(plainOrder(NDCOP, inChunkUnits ? *now.lld.ndc : now.ndc));
    if (!inChunkUnits) dspFlushOrderBuffer(flushWindow);
  }
  dspFlushOrderBuffer(flushState);
  if (!inChunkUnits) return window;
  now.ndc.offset = now.lld.ndc->offset;
  return liesInside(now.lld.box, window) ? window : now.lld.box;
}

}  // namespace

int32_t ndcShiftFor(const box_t& box) {
  int32_t shift = 0;
  while (std::max(widthOf(box), heightOf(box)) >> shift > NDC_SPAN) ++shift;
  return shift;
}

box_t worldBox(point_t p, point_t q) {
  return boxBetween(trans_p(state().xform, p), trans_p(state().xform, q));
}

int64_t clipMarginOf(const box_t& box) {
  return (std::max(widthOf(box), heightOf(box)) - 1) / 100;
}

box_t dspApplyWindow(point_t p, point_t q, bool fromSetWin) {
  dsp_state_t& now = state();
  box_t window = intersection(worldBox(p, q), now.limits);
  window.ur = moved(window.ur, widthOf(window) == 0, heightOf(window) == 0);
  if (usesDynamicsWindow(now)) now.lld.fits = fitsDynamicsWindow(window, now);
  window = chooseCoordinates(window, fromSetWin);

  const box_t clipRectangle = sendCoordinates(window);
  now.window = window;
  now.clipBox = now.ppLock ? box_t{p, q} : window;
  now.declutterHeight = now.perMilleOfHeight(package().declutterPerMille);
  buff_nogeom(plainOrder(WINDOWOP, window));
  buff_nogeom(plainOrder(CLIPRECTOP, clipRectangle));
  buff_nogeom(plainOrder(CLIPBOXOP, now.clipBox));
  buff_nogeom(plainOrder(HWCLIPOP, window));
  sendDeclutter();
  dspFlushOrderBuffer(flushState);
  // The device's font has another size in this window.
  package().measuredHwFont.reset();

  if (fromSetWin && !now.ppLock && !vddNoDisplayMode()) vgetDeviceWindow(now.viewport, window);
  return window;
}

void sendDeclutter() {
  buff_nogeom(plainOrder(DECLUTTEROP, state().declutterHeight, uint8_t(state().declutterBox)));
}

}  // namespace kavit::display
