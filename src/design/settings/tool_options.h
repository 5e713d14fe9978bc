// The user's choices that steer router and tools. Plain values with defaults; read and written by name in the
// settings file. Setters exist only where a change has side effects.
#pragma once

#include <string>

#include "geometry/types.h"

namespace kavit {

enum class width_type_t { necked = 0, unnecked = 1, typed = 2 };
enum class screen_grid_t { off = 0, track = 1, via = 2, typed = 3 };
enum class dynamic_delay_t { off = 0, continuous = 1, click = 2 };

struct display_options_t {
  bool autopan = false;
  bool pinOrder = false, pinBranch = false;
  dynamic_delay_t dynamicDelay = dynamic_delay_t::off;
  int clearance = 0;
  screen_grid_t grid = screen_grid_t::off;
  coord_t typedGrid = 0;
  point_t windowFrom, windowTo;  // corners of the view; the same point: the whole design
};

struct report_options_t {
  bool toScreen = true, toFile = false;
  bool overwrite = false;  // else reports are added to the file
  std::string fileName;
};

// These stay when another design is opened.
struct lasting_options_t {
  coord_t mitreMin = 0, mitreMax = 0;
  bool spiralVias = false;
  coord_t spiralSeparation = 0, spiralRadialStep = 0;
  int spiralStartAngle = 0, spiralAngleStep = 0;
  coord_t optimumTrackTrack = 0, optimumTrackVia = 0, optimumTrackPad = 0;          // 0: none
  bool crosstalkFull = false, crosstalkViolations = false, crosstalkTotal = false;  // what its report lists

  // Not an option but a fact: the editor shares its job with a viewing tool.
  bool combined = false;
};

struct tool_options_t : lasting_options_t {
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
  std::string shieldSignal;
  bool routeOnComponentMove = false;
  bool curvedRoutes = false;
  bool viasUnderSmd = false;

  bool lockGraphics = false;  // no redraw while a command runs

  display_options_t display;
  report_options_t report;
};

// What smoothing works with, whatever the user chose for routing.
inline void applySmoothingPreset(tool_options_t& options) {
  options.contour = options.errors = options.pushing = false;
  options.reroute = options.smoothing = true;
  options.effort = 10;
}

}  // namespace kavit
