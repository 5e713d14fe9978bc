#include "device/viewports/driver.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <string_view>

#include "device/drawing/back_end.h"
#include "device/drawing/interpreter.h"
#include "device/drawing/palette.h"
#include "device/drawing/private_pool.h"
#include "device/input/cross_hair.h"
#include "device/input/echo.h"
#include "device/input/event_recording.h"
#include "device/input/graphics_input.h"
#include "device/input/input_requests.h"
#include "device/input/key_table.h"
#include "device/input/mouse_macros.h"
#include "device/input/pointer.h"
#include "device/input/readout.h"
#include "device/input/typeahead.h"
#include "device/input/window_procedure.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/kept_values.h"
#include "device/viewports/notices.h"
#include "device/viewports/shell_windows.h"
#include "device/viewports/streams.h"
#include "device/viewports/view_colours.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "runtime/failures/failure.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "screen/windows.h"

namespace kavit {

namespace {

constexpr const char* PEER_MESSAGE = "Kelto-Vomar";
// What the lines of the server-data file are matched with, on any display; both its release numbers are 0.
constexpr std::string_view VENDOR = "Windows NT";

struct driver_t {
  display_settings_t settings;
  screen::pixel_box_t screenBox{0, 0, 1024, 768};  // without a display
  bool noDisplay = false, altRenderMode = false, errorLog = false;
} driver;

std::optional<bool> environmentSwitch(std::string_view name) {
  const std::optional<std::string> value = environmentVariable(name);
  if (value == "TRUE" || value == "true") return true;
  if (value == "FALSE" || value == "false") return false;
  return std::nullopt;
}

std::string takeDisplayName(std::vector<std::string>& arguments) {
  for (size_t index = 1; index + 1 < arguments.size(); ++index) {
    if (arguments[index] != "-display") continue;
    const std::string name = arguments[index + 1];
    arguments.erase(arguments.begin() + index, arguments.begin() + index + 2);
    return name;
  }
  const std::string name = environmentVariable("DISPLAY").value_or("");
  return name.empty() ? ":0.0" : name;
}

struct server_line_t {
  std::string vendor, property;
  int style = 0, scanCircles = 0, releaseA = 0, releaseB = 0;
  point_t offset;

  bool matchesDisplay() const {
    return VENDOR.starts_with(vendor) && (releaseA == -1 || (releaseA == 0 && releaseB == 0)) &&
           vddStrEqualIgnoreCase("none", property);
  }
};

std::optional<server_line_t> readServerLine(const std::string& text) {
  std::istringstream fields(text);
  server_line_t line;
  std::string directory, extraName;
  int restoreEvent = 0, openWindows = 0, frameWidth = 0, captionHeight = 0;
  std::getline(fields, line.vendor, ':');
  fields >> line.style >> directory >> restoreEvent >> openWindows >> line.scanCircles >> frameWidth >>
      captionHeight >> line.offset.y >> line.offset.x >> line.releaseA >> line.releaseB >> extraName >>
      line.property;
  if (!fields || line.vendor.empty()) return std::nullopt;
  return line;
}

void readServerData(display_settings_t& settings) {
  const std::string path = environmentPath("vmr_programs") + "/node_data/serverdata";
  std::ifstream file(path);
  for (std::string text; std::getline(file, text);) {
    if (vddIsBlankOrComment(text)) continue;
    const std::optional<server_line_t> line = readServerLine(text);
    if (!line) {
      logFprintf(stderr, "DPX: WARNING - format error in file '%s'\n\r", path.c_str());
    } else if (line->matchesDisplay()) {
      settings.style = line->style != 0 ? line->style : -1;
      settings.scanCircles = line->scanCircles != 0;
      settings.windowOffset = line->offset;
      return;
    }
  }
}

void connectToDisplay(std::vector<std::string>& arguments) {
  display_settings_t& settings = driver.settings;
  if (!arguments.empty()) settings.applicationName = arguments[0].substr(arguments[0].rfind('/') + 1);
  const std::string name = takeDisplayName(arguments);
  if (!screen::openScreen(name)) {
    constexpr int NO_DISPLAY = 107;  // a failure with nothing more to say
    errorLine("DPX: ERROR - unable to open display connection to " + name);
    fatalError(NO_DISPLAY);
  }
  driver.screenBox = screen::screenBox();
  screen::registerMessage(PEER_MESSAGE);

  readServerData(settings);
  settings.scanCircles = environmentSwitch("dpx_XScanCircs").value_or(settings.scanCircles);
  settings.warpPointer = environmentVariable("dpx_cursorWarping") != "warpNever";
}

}  // namespace

void vddInit(std::vector<std::string>& arguments) {
  vpsPool().reset();
  if (!driver.noDisplay) connectToDisplay(arguments);
  vpReadDrawingOptions(driver.settings.scanCircles);
  winSetupPalette();
  if (environmentSwitch("vmr_dpxTraceInput") == true) vsetInputTrace(true);
  if (const std::optional<std::string> tenths = environmentVariable("vmr_dclicktime"))
    logPrintf("DPX WARNING : Setting double click timer to %d tenths of a second\n",
              std::atoi(tenths->c_str()));
  driver.settings.simpleClip = environmentSwitch("vmr_dpxsimpleclip") != false;
  vddInitKeyTable();
}

void vddShutDown() {
  winDeleteDrawingObjects();
  vpResetDrawing();
  vddSetKeysFollowKeyboard(false);
  vddSetWarpHook(false);
  device::resetEventRecording();
  device::resetKeptValues();
  device::resetEcho();
  device::resetCrossHair();
  device::resetReadout();
  device::resetPointer();
  device::resetGraphicsInput();
  device::resetMouseMacros();
  device::resetKeyTable();
  device::resetTypeahead();
  device::resetNotices();
  device::resetVisibleParts();
  device::resetDrawingTarget();
  device::resetStreams();
  device::resetViewports();
  vselectColourMapSet(false);
  vcloakShell(false);
  if (screen::isScreenOpen()) screen::closeScreen();
  driver = {};
}

void vddSetNoDisplayMode() {
  driver.noDisplay = true;
}

bool vddNoDisplayMode() {
  return driver.noDisplay;
}

bool vgetAltRenderMode() {
  return driver.noDisplay || driver.altRenderMode;
}

void vsetAltRenderMode(bool on) {
  driver.altRenderMode = on;
}

void vsetErrorLog(bool on) {
  driver.errorLog = on;
}

bool vgetErrorLog() {
  return driver.errorLog;
}

int vgetNumPlanes() {
  return DISPLAY_PLANES;
}

int vgetNumColours() {
  return 1 << (DISPLAY_PLANES - 1);
}

bool visColourDisplay() {
  return DISPLAY_PLANES > 1;
}

system_colours_t vgetSystemColours() {
  system_colours_t colours;
  std::ranges::generate(colours,
                        [index = screen::COLOUR_COUNT]() mutable { return static_cast<int16_t>(--index); });
  return colours;
}

void vgetScreenSize(int& width, int& height) {
  width = driver.screenBox.width;
  height = driver.screenBox.height;
}

point_t vpPercentToDevice(double x, double y) {
  const double width = driver.screenBox.width, height = driver.screenBox.height;
  const auto onScreen = [](double value, double size) {
    return value > 0 ? static_cast<coord_t>(std::min(value, size - 1)) : 0;
  };
  return {onScreen(width * x / 100 + 0.5, width), onScreen(height - height * y / 100 + 0.5, height)};
}

percent_point_t vpDeviceToPercent(int x, int y) {
  return {std::clamp(x * 100.0 / driver.screenBox.width, 0.0, 100.0),
          std::clamp(100 - y * 100.0 / driver.screenBox.height, 0.0, 100.0)};
}

int winFrameWidth() {
  return screen::FRAME_WIDTH;
}

int winCaptionHeight() {
  return screen::CAPTION_HEIGHT - screen::BORDER_HEIGHT;
}

int vgetWindowSystemStyle() {
  return driver.settings.style;
}

const display_settings_t& displaySettings() {
  return driver.settings;
}

}  // namespace kavit
