/*
 * Settles the window style, the frame sizes and the use of title bars once, from the device and
 * the environment, and keeps them in one shared record. startLookAndFeel fills that record and has
 * to run before the getters mean anything. Afterwards only UIFenableOldStyleTitleBars changes it,
 * within the limits set at the start.
 */
#include "uif/core/look_and_feel.h"

#include "device/device.h"
#include "runtime/system/environment.h"
#include "uif/core/call_frame.h"
#include "uif/windows.h"

namespace kavit {
namespace uif {
namespace {

constexpr int STYLE_WHEN_UNKNOWN = 7;

struct frame_row_t {
  int style, top, sides;
};
constexpr frame_row_t FRAMES[] = {{1, 26, 5},  {2, 34, 11},  {3, 24, 3},   {4, 23, 2},
                                  {5, 25, 8},  {6, 31, 11},  {7, 24, 3},   {8, 0, 0},
                                  {9, 31, 11}, {10, 31, 11}, {11, 30, 11}, {12, 28, 11}};

struct look_t {
  int style = WINDOW_SYSTEM_STYLE;
  UIFframeSizes_t frame;
  bool oldStyleTitleBars = false;
  bool titleBarsFixed = false;  // by the environment
} look;

frame_row_t frameOf(int style) {
  for (const frame_row_t& row : FRAMES)
    if (row.style == style) return row;
  // A style without a row, such as 13, takes its sizes from the device: the caption counts towards
  // the top only.
  return {style, winCaptionHeight() + winFrameWidth(), winFrameWidth()};
}

}  // namespace

int windowSystemStyle() {
  return look.style;
}

bool oldStyleTitleBars() {
  return look.oldStyleTitleBars;
}

std::string deviceFontName(std::string_view name) {
  const std::optional<std::string> programs = environmentVariable("vmr_programs");
  // The folder is put in front only when the style is frameless and the variable is set; otherwise
  // the name goes through unchanged.
  const bool hasOwnFolder = look.style == FRAMELESS_STYLE && programs;
  return (hasOwnFolder ? *programs + "/node_data/apollo/" : "") + std::string(name);
}

void startLookAndFeel() {
  look = {};
  look.style = vgetWindowSystemStyle() == -1 ? STYLE_WHEN_UNKNOWN : vgetWindowSystemStyle();
  const bool frameless = look.style == FRAMELESS_STYLE;
  const frame_row_t frame = frameOf(look.style);
  look.frame.top = frame.top;
  look.frame.left = look.frame.right = look.frame.bottom = frame.sides;
  if (frameless) look.frame.minimumInnerHeight = 80;

  const std::string choice = environmentVariable("vmr_uifoldstyletitlebars").value_or("");
  // Any value other than exactly "true" or "false" counts as no choice and leaves the decision to
  // the style.
  look.titleBarsFixed = choice == "true" || choice == "false";
  const bool usual = look.style == 4 || look.style == 7;
  // Frameless outranks the environment, which outranks the default of the style: with "false",
  // style 4 has no such title bars but style 8 still does.
  look.oldStyleTitleBars = frameless || (look.titleBarsFixed ? choice == "true" : usual);
}

}  // namespace uif

using namespace uif;

const UIFframeSizes_t& uifFrameWidths() {
  return look.frame;
}

int UIFenableOldStyleTitleBars(bool enable) {
  return traced("UIFenableOldStyleTitleBars", {{"enable", enable}}, [&] {
    // A choice from the environment is kept without an error, and a frameless style keeps its
    // title bars even when enable is false.
    if (!look.titleBarsFixed) look.oldStyleTitleBars = enable || look.style == FRAMELESS_STYLE;
    return UIF_OK;
  });
}

}  // namespace kavit
