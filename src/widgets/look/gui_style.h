// Which of the four looks the widgets have, and the colours that they share. The framework chooses the style
// when it starts; every widget asks for it when it is drawn.
#pragma once

#include <string_view>

#include "display/display.h"

namespace kavit {

enum class wgt_gui_style_t { original = 0, openlook = 6, motif = 7, windows = 8 };

// As an item's colour: whatever the style uses.
constexpr colidx_t wgtDefaultColour = -1;

// In the order of the device's user-interface colours.
struct wgt_colours_t {
  colidx_t dialogueBackground = 0, face = 0, bevelLight = 0, bevelDark = 0, text = 0, selectedText = 0;
  // The windows style only.
  colidx_t windowText = 0, menuBackground = 0, menuText = 0, frameLine = 0, scrollTrough = 0, buttonFace = 0,
           buttonText = 0, disabledText = 0, highlightBackground = 0, highlightText = 0, titleBackground = 0,
           titleBackgroundSelected = 0, titleText = 0, titleTextSelected = 0;
};

// Chooses the style, once the device is open: windows, or motif when AUTOTEST is "TRUE".
wgt_gui_style_t wgtInitGuiStyle();
// For dialogues that are made from now on. A display with fewer than 16 colours keeps its style.
wgt_gui_style_t wgtSetGuiStyle(wgt_gui_style_t style);
wgt_gui_style_t wgtGetGuiStyle();
const wgt_colours_t& wgtColours();
// Takes the colours from the device again if the style was set since the last time.
void wgtRefreshColours();
void wgtResetGuiStyle();

// The text type of labels: 2, the device's font, unless another is set.
void wgtSetTextType(int type);
int wgtTextType();

struct wgt_size_t {
  coord_t width = 0, height = 0;
};
wgt_size_t wgtTextExtent(std::string_view text);
// The room that a dialogue's layout gives one character.
wgt_size_t wgtCharCellSize();

}  // namespace kavit
