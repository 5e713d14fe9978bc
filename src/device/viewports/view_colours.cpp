/*
 * Reads and sets the colour state of a viewport found by its stream, and holds the one switch
 * between two sets of colours that the viewports share. Planes are kept as bit masks, the upper
 * ones shifted up by the number of lower ones. Selecting a set only records the choice;
 * vswapBackgrounds has to follow to change the viewports.
 */
#include "device/viewports/view_colours.h"

#include <algorithm>

#include "device/drawing/palette.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

constexpr int SUBSTITUTE_BACKGROUND = 47;
constexpr int FEW_PLANES = 3;

bool alternativeSet = false;

// Gives at least one bit, also for 0 planes: 0 and 1 give 1, 3 gives 7.
int maskOf(int planeCount) {
  return (1 << std::max(planeCount, 1)) - 1;
}

}  // namespace

int vgetBackground(view_id stream) {
  const viewport_t* const viewport = vfindViewport(stream);
  return viewport ? viewport->state.background : 0;
}

void vsetBackground(view_id stream, int colour) {
  if (viewport_t* viewport = vfindViewport(stream)) viewport->state.background = colour;
}

int vsetPlanes(view_id stream, int count, int first, int& lowerMask, int& upperMask) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || !(viewport->isGraphics() || viewport->isPane())) return VIEW_FAILED;
  if (count < 0 || first < 0 || count + first > DISPLAY_PLANES) {
    vddReportError(VDD_UNKNOWN_ERROR, "vsetPlanes");
    return VIEW_FAILED;
  }
  colour_planes_t& planes = viewport->state.planes;
  planes.lowerPlanes = lowerMask = maskOf(count);
  planes.upperPlanes = upperMask = maskOf(first) << count;
  // Here the viewport gets one upper plane more than the caller's upperMask shows. For count 2 and
  // first 1 the caller sees 3 and 4, while the viewport keeps 12 as upperPlanes and 15 as
  // allPlanes and colourMax. The test for a single upper plane below sees the raised number.
  if (count <= FEW_PLANES && first <= FEW_PLANES) {
    planes.upperPlanes = maskOf(++first) << count;
    planes.allPlanes = planes.upperPlanes | planes.lowerPlanes;
  }
  planes.colourMin = 0;
  planes.colourMax = planes.allPlanes;
  planes.singleUpperPlane = first == 1;
  return VIEW_OK;
}

int vgetColourCount(view_id stream) {
  const viewport_t* const viewport = vfindViewport(stream);
  return viewport ? vgetAvailableColours(viewport->state) : 0;
}

int vinstallColourMap(const std::string& fileName, int& map) {
  return vloadColourMap(fileName, map);
}

int vsetColourMap(view_id stream, int map) {
  viewport_t* const viewport = vfindViewport(stream);
  return viewport ? vinstallColourMapOn(viewport->state, map) : 0;
}

void vfreeColourMap(int) {
  winFreeColourMap();
}

void vselectColourMapSet(bool alternative) {
  alternativeSet = alternative;
}

bool vddActiveColourMap() {
  return alternativeSet;
}

void vswapBackgrounds() {
  const int desktop = vgetSystemColours().front();
  // Goes by the colour a viewport has now, not by a record of what was replaced, so any background
  // equal to this one is changed.
  const int from = alternativeSet ? desktop : SUBSTITUTE_BACKGROUND;
  for (viewport_t& viewport : device::viewports())
    if (viewport.state.background == from)
      viewport.state.background = alternativeSet ? SUBSTITUTE_BACKGROUND : desktop;
}

}  // namespace kavit
