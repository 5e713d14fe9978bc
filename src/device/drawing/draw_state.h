// All that drawing knows of one viewport: where it lies, how stream units become its pixels, and the
// attributes that the orders have set. The driver's device state is built on it.
#pragma once

#include <memory>
#include <optional>

#include "device/drawing/ndc.h"
#include "device/drawing/opcodes.h"
#include "runtime/point.h"
#include "screen/pixels.h"

namespace kavit {

// The scale and the margins that put a window onto an area without distorting it.
struct vpmap_t {
  int offLeft = 0, offTop = 0, offRight = 0, offBottom = 0;
  int den = 1, num = 1;  // den units are num pixels
  bool exact = false;    // a whole number of units a pixel, and no margins
};

// How the bits of a colour index are shared between the picture and the overlay above it.
struct colour_planes_t {
  int highestPlane = 6;
  int colourMin = 0, colourMax = 127;
  int upperPlanes = 64, lowerPlanes = 63, allPlanes = 127;
  bool singleUpperPlane = true;
};

enum raster_op_t { rasterInvert = 6, rasterXor = 7, rasterCopy = 13 };

// Numbers from patternFirstBitmap on are those of bitmaps.
enum fill_pattern_t {
  patternSolid,
  patternOutline,
  patternSmallChecks,
  patternLargeChecks,
  patternHalfTone,
  patternHatch,
  patternFirstBitmap
};

constexpr int32_t solidStyle = -1;

// Changed through attributes.h, which also tells the back end.
struct draw_attributes_t {
  point_t curPoint;
  screen::pixel_t devPoint;
  int colour = 1;           // as asked for
  int drawMode = modeDraw;  // or undraw, or a change of planes
  int fgbgMode = modeBG;
  int appliedColour = 1;  // what these three come to ...
  int planeValue = 63;    // ... and in which planes
  int rasterOp = rasterCopy;
  int32_t hwStyle = solidStyle, swStyle = solidStyle;
  int swStyleLength = 0;
  bool colourStyleMapOff = false, colourStyleCapable = false;
  bool realWidths = true;
  int width = 0;
  int savedWidth = 0;  // parked while a filled shape is open
  int pixelWidth = 0;  // 0 is a thin line
  bool squareSpot = false;
  int pattern = patternSolid;
  bool fillOpen = false;
};

struct draw_state_t : draw_attributes_t {
  screen::pixel_box_t windowBox;  // the viewport in its window
  colour_planes_t planes;
  int background = -1;  // -1: none was given
  int colourMap = 0;
  int hwFont = -1;

  // Set A shows the window. Set B lays the whole low-level dynamics window out at the same scale, so that
  // stored chunks can be drawn at any pan and zoom.
  screen::pixel_box_t areaA, areaB;
  box_t windowBoxA{{0, 0}, {16383, 16383}}, windowBoxB = windowBoxA;
  vpmap_t mapA, mapB;
  bool setBInUse = false;
  bool lldActive = false;    // set B has been built
  bool remapPending = true;  // the next window order maps anew, even if it names the same window
  bool rangeCheck = false;
  box_t lldWindow, limits, ndcWindow{{}, {}};
  ndc_t ndcWin, ndcLld, ndcMap;
  screen::pixel_t echoOffset;  // added to what is drawn while the echo is in this viewport; y counts upwards

  int declutterHeight = 0;
  bool declutterBox = false;
  int panZonePercent = 0, panStepPercent = 50;
  struct {
    int left = 0, top = 0, right = 0, bottom = 0;
  } panZone;                                 // beyond these the pointer pans
  std::optional<screen::pixel_t> panReturn;  // where a pan has just put it

  screen::pixel_box_t savedClip;  // applied whenever the viewport is selected
  screen::pixel_box_t clipRect;
  std::shared_ptr<const screen::mask_t> clipLine;

  screen::pixel_box_t& area() { return setBInUse ? areaB : areaA; }
  const screen::pixel_box_t& area() const { return setBInUse ? areaB : areaA; }
  const box_t& windowBoxCurrent() const { return setBInUse ? windowBoxB : windowBoxA; }
  const vpmap_t& map() const { return setBInUse ? mapB : mapA; }
  int backgroundColour() const { return background < 0 ? 0 : background; }
};

}  // namespace kavit
