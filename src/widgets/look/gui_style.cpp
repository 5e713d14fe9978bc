/*
 * Holds the look that all widgets share in one static record: style, colours, bevels and text
 * type. Setting a style rebuilds the bevels and colours at once and marks the colours stale, so
 * that the next refresh takes them again and then looks at the alternative colour map as well. The
 * number of colour planes decides where colours come from: the device's own above four, fixed
 * indices at exactly four. With fewer planes the colours stay as they were.
 */
#include "widgets/look/gui_style.h"

#include <bit>

#include "device/viewports/driver.h"
#include "device/viewports/view_colours.h"
#include "runtime/system/environment.h"
#include "widgets/look/bevels.h"
#include "widgets/look/pen.h"

namespace kavit {

namespace {

struct {
  wgt_gui_style_t style = wgt_gui_style_t::windows;
  wgt_colours_t colours;
  wgt_bevels_t bevels;
  bool coloursStale = false;
  int textType = DSP_HARDWARE_TEXT;
} gui;

constexpr int SIXTEEN_COLOUR_PLANES = 4;

// For a display that has no room for the desktop's colours.
void useSixteenColours() {
  // Sets only the six colours that all styles share; those of the windows style keep their values.
  constexpr colidx_t LIGHT = 7, DARK = 13, FACE = 15;
  gui.colours.face = FACE;
  gui.colours.bevelLight = gui.colours.selectedText = LIGHT;
  gui.colours.dialogueBackground = gui.colours.bevelDark = gui.colours.text = DARK;
}

// While the device's alternative colour map is active.
void useAlternativeColours() {
  constexpr colidx_t FACE = 15, LIGHT = 31, BACKGROUND = 47, DARK = 63;
  gui.colours.dialogueBackground = BACKGROUND;
  gui.colours.face = FACE;
  gui.colours.bevelLight = gui.colours.selectedText = LIGHT;
  gui.colours.bevelDark = gui.colours.text = DARK;
}

void useDesktopColours() {
  // The cast copies the bits as they are, so the fields of wgt_colours_t must stay in the device's
  // order. A difference in size fails to compile, but a swapped pair of fields does not.
  wgt_colours_t& colours = gui.colours = std::bit_cast<wgt_colours_t>(vgetSystemColours());
  // The desktop's background, light edges and selected text are all white, and would vanish on each other.
  colours.selectedText = colours.highlightBackground;
  if (gui.style == wgt_gui_style_t::windows) return;
  colours.dialogueBackground = colours.buttonFace;
  colours.face = colours.scrollTrough;
}

void takeColours() {
  if (vgetNumPlanes() > SIXTEEN_COLOUR_PLANES)
    useDesktopColours();
  else if (vgetNumPlanes() == SIXTEEN_COLOUR_PLANES)
    useSixteenColours();
}

// Starts from the defaults, so whatever was changed through wgtBevels is lost each time a style is
// set.
wgt_bevels_t bevelsOf(wgt_gui_style_t style) {
  wgt_bevels_t bevels;
  if (style == wgt_gui_style_t::motif) bevels.menuEntry.on = bevels.topBarEntry.on = wgt_bevel_t::raised;
  if (style == wgt_gui_style_t::openlook) bevels.topBarEntry.off = wgt_bevel_t::raised;
  return bevels;
}

}  // namespace

wgt_gui_style_t wgtInitGuiStyle() {
  const bool testing = environmentVariable("AUTOTEST") == "TRUE";
  return wgtSetGuiStyle(testing ? wgt_gui_style_t::motif : wgt_gui_style_t::windows);
}

wgt_gui_style_t wgtSetGuiStyle(wgt_gui_style_t style) {
  // Below four planes the request is dropped, yet the bevels and colours are still set up for the
  // style that stays. The result tells the caller which style holds.
  if (vgetNumPlanes() >= SIXTEEN_COLOUR_PLANES) gui.style = style;
  gui.bevels = bevelsOf(gui.style);
  takeColours();
  gui.coloursStale = true;
  return gui.style;
}

wgt_gui_style_t wgtGetGuiStyle() {
  return gui.style;
}

const wgt_colours_t& wgtColours() {
  return gui.colours;
}

wgt_bevels_t& wgtBevels() {
  return gui.bevels;
}

void wgtRefreshColours() {
  if (!gui.coloursStale) return;
  takeColours();
  // Has to follow takeColours, which would overwrite the alternative indices.
  if (vgetNumPlanes() > SIXTEEN_COLOUR_PLANES && vddActiveColourMap()) useAlternativeColours();
  gui.coloursStale = false;
}

// Setting the same style again marks the colours stale; without that the refresh would return at
// once.
void wgtResetGuiStyle() {
  wgtSetGuiStyle(gui.style);
  wgtRefreshColours();
}

void wgtSetTextType(int type) {
  gui.textType = type;
}

int wgtTextType() {
  return gui.textType;
}

// Leaves the text attributes changed. The size is the plain difference of the corners, without the
// 1 that widthOf adds.
wgt_size_t wgtTextExtent(std::string_view text) {
  constexpr length_t HEIGHT = 40;
  dspSetText(HARDFONT, HEIGHT, 0, DSP_LEFT, false, gui.textType);
  const box_t box = widgets::textBox(text);
  return {box.ur.x - box.ll.x, box.ur.y - box.ll.y};
}

wgt_size_t wgtCharCellSize() {
  // An eighth is added in whole units: a letter 16 wide gets 18, one 7 wide stays at 7.
  const wgt_size_t letter = wgtTextExtent("X");
  return {letter.width * 9 / 8, letter.height};
}

}  // namespace kavit
