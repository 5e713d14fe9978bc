// What the 128 colour indices look like: 64 of the application, 44 white ones, and 20 of the desktop. Colour
// map files change them. There is one table for all windows, so a colour map is only a token for it.
#pragma once

#include <string>

#include "device/drawing/draw_state.h"

namespace kavit {

constexpr int noColourMap = -1;
constexpr int sharedColourMap = 1;

// Sets the built-in colours, and answers with the number of bit planes.
int winSetupPalette();
// True unless vmr_inhibitPalette is TRUE.
bool winUsesPalette();
void winFreePalette();

// Reads lines of index, red, green and blue. 0; or -1 and noColourMap, with the entries before the error
// kept.
int vloadColourMap(const std::string& path, int& map);
// On first use the named file, or with an empty name that of dpx_defaultColorMap; failing that, the built-in
// colours.
void vloadDefaultColourMap(draw_state_t& state, const std::string& name);
// Shows the colours that have been read. Answers with `map`.
int vinstallColourMapOn(draw_state_t& state, int map);
void vreinstallColourMap(draw_state_t& state, bool alternative);
void winFreeColourMap();
// -1 until a map has been installed.
int vsetColour(int index, int red, int green, int blue);
inline int vgetAvailableColours(const draw_state_t& state) {
  return state.planes.lowerPlanes + 1;
}

}  // namespace kavit
