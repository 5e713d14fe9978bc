// The start and the end of the display driver, and what it found out about the display. The framework starts
// it; a batch run never does.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "runtime/point.h"

namespace kavit {

// Connects to the display, unless a screen is open already. The arguments are the command line with the
// program's path first; "-display NAME" is taken out of them. A display that cannot be opened is a failure_t.
void vddInit(std::vector<std::string>& arguments);
// Closes every viewport, file and window and forgets everything, so that vddInit can run again.
void vddShutDown();

// Before vddInit: viewports open, but no window does.
void vddSetNoDisplayMode();
bool vddNoDisplayMode();
// While this is on, the display package sends software styles and other extra orders.
bool vgetAltRenderMode();
void vsetAltRenderMode(bool on);
// Whether the display package prints its errors.
void vsetErrorLog(bool on);
bool vgetErrorLog();

// What the drawing area of such a viewport leaves free at its left and top.
constexpr point_t NO_DISPLAY_MARGIN{46, 60};

// A pixel is a colour index of seven planes: 64 colours for the application, and the overlay plane above
// them.
constexpr int DISPLAY_PLANES = 7;
constexpr int SYSTEM_COLOUR_COUNT = 20;
using system_colours_t = std::array<int16_t, SYSTEM_COLOUR_COUNT>;

int vgetNumPlanes();
int vgetNumColours();
bool visColourDisplay();
// The indices of the user interface's colours, from the highest index downwards.
system_colours_t vgetSystemColours();
void vgetScreenSize(int& width, int& height);

// Screen pixels with y downwards, and percent of the screen with y upwards; both are kept on the screen.
struct percent_point_t {
  double x = 0, y = 0;
};
point_t vpPercentToDevice(double x, double y);
percent_point_t vpDeviceToPercent(int x, int y);

// The frame that the driver reckons with around every window, in pixels.
int winFrameWidth();
int winCaptionHeight();

constexpr int WINDOW_SYSTEM_STYLE = 13;  // unless the server-data file names another
int vgetWindowSystemStyle();

// What the environment and the server-data file say to those who draw.
struct display_settings_t {
  std::string applicationName = "vomar";  // the title of a new window
  int style = WINDOW_SYSTEM_STYLE;
  point_t windowOffset;     // added to the place of a new window
  bool scanCircles = true;  // dpx_XScanCircs
  bool simpleClip = true;   // vmr_dpxsimpleclip
  bool warpPointer = true;  // dpx_cursorWarping
};
const display_settings_t& displaySettings();

}  // namespace kavit
