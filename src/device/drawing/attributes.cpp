/*
 * Keeps the drawing attributes of a viewport and passes them on to the window layer. The draw
 * state holds what callers asked for next to what it resolves to, such as a colour and the pixel
 * value and planes it becomes. Since the window layer has one current setting, vpSwitchDrawState
 * must send a state's values again when drawing turns to it. Patterns are the exception: they are
 * only recorded, and vpPatternPainter turns them into a painter on demand.
 */
#include "device/drawing/attributes.h"

#include "device/drawing/back_end.h"
#include "device/drawing/bitmaps.h"
#include "device/drawing/mapping.h"
#include "device/drawing/pixel_values.h"
#include "device/viewports/driver_errors.h"

namespace kavit {

namespace {

constexpr int basePixel = vgetBasePixel();
constexpr int upperThreePlanes = 112;
constexpr int widestLine = 32767;
constexpr uint32_t dottedStyle = 0xCCCCCCCC, dashedStyle = 0xC3C3C3C3;

constexpr screen::pattern_t builtInPatterns[] = {
    {0xCC, 0xCC, 0x33, 0x33, 0xCC, 0xCC, 0x33, 0x33},
    {0xF0, 0xF0, 0xF0, 0xF0, 0x0F, 0x0F, 0x0F, 0x0F},
    {0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55},
};

struct resolved_colour_t {
  int colour, planes;
};

// Turns a colour index into a pixel value and the planes it may change. The first three modes fix
// the planes themselves; the others leave that to fgbgMode.
resolved_colour_t resolveColour(const draw_state_t& state, int asked, int mode, int fgbgMode) {
  const colour_planes_t& planes = state.planes;
  // As an unsigned number a negative index is huge, so it ends at colourMax.
  const int colour = int(std::clamp<unsigned>(asked, planes.colourMin, planes.colourMax));
  if (mode == modeBGtoFG) return {colour != 0 ? planes.upperPlanes : basePixel, planes.allPlanes};
  if (mode == modeFGtoBG) return {colour, planes.allPlanes};
  if (mode == modeUpperPlanes) return {colour, upperThreePlanes};

  const bool erases = colour == 0 || mode == modeUndraw;
  if (fgbgMode == modeFG) {
    // With a single overlay plane there is only on or off, so every colour that does not erase
    // looks the same.
    if (planes.singleUpperPlane) return {erases ? basePixel : planes.upperPlanes, planes.upperPlanes};
    return {erases ? planes.lowerPlanes : colour, planes.upperPlanes};
  }
  // Colour 0 and the background's index change places, so that nothing drawn is lost in the background.
  return {erases                       ? state.backgroundColour()
          : colour == state.background ? basePixel
                                       : colour,
          fgbgMode == modeBG ? planes.lowerPlanes : planes.allPlanes};
}

screen::dashes_t dashesOf(int32_t style) {
  if (style == solidStyle) return screen::SOLID_LINE;
  // Compared as unsigned, since these bit patterns are negative as int32_t. Any style not known
  // here is drawn as dash-dot.
  if (uint32_t(style) == dottedStyle) return screen::DOTTED_LINE;
  return uint32_t(style) == dashedStyle ? screen::DASHED_LINE : screen::DASH_DOT_LINE;
}

// The top left corner of the bitmap; a smaller one is repeated.
screen::pattern_t patternOf(const screen::mask_t& image) {
  screen::pattern_t pattern{};
  // An empty image would make the remainders below divide by zero; it gives a blank pattern.
  if (image.width() == 0 || image.height() == 0) return pattern;
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) pattern[y] |= image.at(x % image.width(), y % image.height()) << (7 - x);
  return pattern;
}

}  // namespace

void vpSetColour(draw_state_t& state, int colour, int mode) {
  // The colour and mode are stored as asked, not as resolved, so that vpSetMode and
  // vpSwitchDrawState can resolve them again under other conditions.
  state.colour = colour;
  state.drawMode = mode;
  const resolved_colour_t resolved = resolveColour(state, colour, mode, state.fgbgMode);
  state.appliedColour = resolved.colour;
  state.planeValue = resolved.planes;
  winSetForeground(resolved.colour);
  // Only the overlay is masked: the desktop's colours have its bit set, and are drawn in background mode.
  winSetPlaneMask(resolved.planes == state.planes.upperPlanes ? resolved.planes : screen::ALL_PLANES);
}

// One parameter carries two kinds of mode. The foreground and background kinds choose the planes
// and bring the drawing mode back to modeDraw, unless it is modeUndraw, which survives; any other
// value becomes the drawing mode.
void vpSetMode(draw_state_t& state, int mode) {
  if (mode == modeFG || mode == modeBG || mode == modeBoth) {
    state.fgbgMode = mode;
    mode = state.drawMode == modeUndraw ? modeUndraw : modeDraw;
  }
  vpSetColour(state, state.colour, mode);
}

void vpchgraster(draw_state_t& state, int rasterOp) {
  state.rasterOp = rasterOp;
  winSetFunction(rasterOp);
}

// An unknown pattern is reported and replaced by solid, so drawing can go on.
void vpsetpat(draw_state_t& state, int pattern) {
  const bool builtIn = pattern >= patternSolid && pattern < patternFirstBitmap;
  if (!builtIn && !vddFindBitmap(pattern)) {
    vddReportError(VDD_INVALID_BITMAP, pattern, "vpsetpat");
    pattern = patternSolid;
  }
  state.pattern = pattern;
}

void vpSetWidth(draw_state_t& state, int width) {
  const int pixels = vpMapLength(state, width);
  // A width of one pixel or less is stored as 0, and a larger one is capped at 32767.
  state.pixelWidth = pixels <= 1 ? 0 : std::min(pixels, widestLine);
}

void vpSetHardwareStyle(draw_state_t& state, int32_t bits) {
  state.hwStyle = bits;
}

void vpSetSoftwareStyle(draw_state_t& state, int32_t bits, int length) {
  state.swStyle = bits;
  state.swStyleLength = length;
  winSetLineStyle(dashesOf(bits));
}

void vpSetCurrentPoint(draw_state_t& state, point_t point) {
  state.curPoint = point;
  // Mapped once, here; after a change of the mapping the point must be set again.
  state.devPoint = vpMapPoint(state, point, true);
}

screen::painter_t vpPatternPainter(const draw_state_t& state) {
  screen::painter_t painter = winPainter();
  if (state.pattern == patternHatch) {
    painter.fill = screen::fill_t::hatch;
  } else if (state.pattern >= patternSmallChecks && state.pattern <= patternHalfTone) {
    painter.fill = screen::fill_t::pattern;
    // The constants from patternSmallChecks on must keep the order of the table.
    painter.pattern = builtInPatterns[state.pattern - patternSmallChecks];
  } else if (const vbitmap_t* bitmap =
                 state.pattern >= patternFirstBitmap ? vddFindBitmap(state.pattern) : nullptr) {
    painter.fill = screen::fill_t::pattern;
    painter.pattern = patternOf(bitmap->image);
  }
  // For a solid pattern, or a bitmap that can no longer be found, the painter is returned as the
  // window layer gave it.
  return painter;
}

// Sends raster operation, dashes and colour, but not the clipping, which needs vddSetClipRect.
void vpSwitchDrawState(draw_state_t& state) {
  vpchgraster(state, state.rasterOp);
  vpSetSoftwareStyle(state, state.swStyle, state.swStyleLength);
  vpSetColour(state, state.colour, state.drawMode);
}

// Returns a copy of the attributes part of the state alone.
draw_attributes_t vpSaveDrawState(const draw_state_t& state) {
  return state;
}

void vpRestoreDrawState(draw_state_t& state, const draw_attributes_t& saved) {
  // Overwrites only that part; the rest of the state keeps its present values. The window layer is
  // then brought up to date, and the current point is mapped anew because the mapping may differ
  // from when it was saved.
  static_cast<draw_attributes_t&>(state) = saved;
  vpSwitchDrawState(state);
  vpSetCurrentPoint(state, saved.curPoint);
}

void vpDrawViewportBorder(const draw_state_t& state, int colour) {
  // The colour is resolved without being stored, so the state's own colour stays in force.
  winPlainPainter(resolveColour(state, colour, modeDraw, modeBoth).colour).drawBox(state.windowBox);
}

// Rectangle and mask are always sent together, and vddSetClipMask comes through here too, so
// neither is left over from another state.
void vddSetClipRect(draw_state_t& state, const screen::pixel_box_t& clip) {
  state.clipRect = clip;
  winSetClipRectangle(clip);
  winSetClipMask(state.clipLine);
}

void vddSetClipMask(draw_state_t& state, std::shared_ptr<const screen::mask_t> mask) {
  state.clipLine = std::move(mask);
  vddSetClipRect(state, state.clipRect);
}

// Clips to the drawing area or to the whole window box, keeping the state's mask.
void vddClipToDeviceBox(draw_state_t& state, bool drawingArea) {
  vddUseSetAOf(state);
  vddSetClipRect(state, drawingArea ? state.areaA : state.windowBox);
}

}  // namespace kavit
