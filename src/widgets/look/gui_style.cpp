#include "widgets/look/gui_style.h"

#include <bit>

#include "device/viewports/driver.h"
#include "runtime/environment.h"
#include "widgets/look/pen.h"

namespace kavit {

namespace {

struct {
  wgt_gui_style_t style = wgt_gui_style_t::windows;
  wgt_colours_t colours;
  bool coloursStale = false;
  int textType = DSP_HARDWARE_TEXT;
} gui;

constexpr int SIXTEEN_COLOUR_PLANES = 4;

// For displays that have no room for the user interface's own colours.
void useFixedColours(colidx_t background, colidx_t face, colidx_t light, colidx_t dark) {
  gui.colours.dialogueBackground = background;
  gui.colours.face = face;
  gui.colours.bevelLight = gui.colours.selectedText = light;
  gui.colours.bevelDark = gui.colours.text = dark;
}

void takeColours() {
  if (vgetNumPlanes() > SIXTEEN_COLOUR_PLANES)
    gui.colours = std::bit_cast<wgt_colours_t>(vgetSystemColours());
  else if (vgetNumPlanes() == SIXTEEN_COLOUR_PLANES)
    useFixedColours(13, 15, 7, 13);
}

}  // namespace

wgt_gui_style_t wgtInitGuiStyle() {
  const bool testing = environmentVariable("AUTOTEST") == "TRUE";
  return wgtSetGuiStyle(testing ? wgt_gui_style_t::motif : wgt_gui_style_t::windows);
}

wgt_gui_style_t wgtSetGuiStyle(wgt_gui_style_t style) {
  takeColours();
  if (vgetNumPlanes() >= SIXTEEN_COLOUR_PLANES) gui.style = style;
  gui.coloursStale = true;
  return gui.style;
}

wgt_gui_style_t wgtGetGuiStyle() {
  return gui.style;
}

const wgt_colours_t& wgtColours() {
  return gui.colours;
}

void wgtRefreshColours() {
  if (!gui.coloursStale) return;
  takeColours();
  gui.coloursStale = false;
}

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

wgt_size_t wgtTextExtent(std::string_view text) {
  constexpr length_t HEIGHT = 40;
  dspSetText(HARDFONT, HEIGHT, 0, DSP_LEFT, false, gui.textType);
  const box_t box = widgets::textBox(text);
  return {box.ur.x - box.ll.x, box.ur.y - box.ll.y};
}

wgt_size_t wgtCharCellSize() {
  const wgt_size_t letter = wgtTextExtent("X");
  return {letter.width * 9 / 8, letter.height};
}

}  // namespace kavit
