// The user's choices that steer router and tools. Plain values with defaults; read and written by name in the
// settings file. Setters exist only where a change has side effects.
#pragma once

#include <string>

#include "geometry/types.h"

namespace kavit {

enum class width_type_t { necked = 0, unnecked = 1, typed = 2 };

struct tool_options_t {
  bool vias = true;
  bool contour = false;  // follow obstacles closely instead of the grid
  bool errors = false;   // routes with errors may stay
  bool pushing = false;  // other nets may be pushed aside
  bool slide = false;
  bool reroute = false;  // existing unfixed routing is routed again
  bool onlineDrc = false;
  bool autoneck = false;
  bool smoothing = false;  // autoroute runs as smoothing
  bool moveComponents = false;
  int effort = 5;
  width_type_t widthType = width_type_t::necked;
  coord_t widthValue = 0;  // the typed width
  int angle = 0;           // 0 any, 45, 90
  int undoLimit = 5;
  int passes = 1;  // the count, 99999 for "until done"
  bool sameNetCheck = false;
  coord_t mitreMin = 0, mitreMax = 0;
  bool spiralVias = false;
  coord_t spiralSeparation = 0, spiralRadialStep = 0;
  int spiralStartAngle = 0, spiralAngleStep = 0;
  std::string shieldSignal;
  bool routeOnComponentMove = false;
  bool curvedRoutes = false;
  bool viasUnderSmd = false;

  coord_t optimumTrackTrack = 0, optimumTrackVia = 0, optimumTrackPad = 0;  // 0: none
  bool lockGraphics = false;                                                // no redraw while a command runs
};

}  // namespace kavit
