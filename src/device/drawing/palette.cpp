/*
 * Keeps the program's one colour table and hands it to the screen layer. winSetupPalette has to
 * come first, because it resets everything the other functions rely on. Colour map files are read
 * straight into the table, but their colours show only once vinstallColourMapOn has passed the
 * table on. All draw states share `palette`; a draw state itself holds just a token. The last real
 * token installed also decides whether vsetColour may change an entry.
 */
#include "device/drawing/palette.h"

#include <algorithm>
#include <cstdio>

#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "screen/system_colours.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using namespace screen::system_colour;

// 2 to the power of 7 gives the 128 indices, 0 to 127.
constexpr int planeCount = 7;
constexpr screen::rgb_t black{0, 0, 0}, white{255, 255, 255};

// Index 0 is not quite black; black is 63.
constexpr screen::rgb_t paletteColours[] = {
    {1, 0, 0},       {255, 0, 0},     {0, 255, 0},     {0, 0, 255},      // 0
    {0, 255, 255},   {255, 255, 0},   {255, 0, 255},   {255, 255, 255},  // 4
    {255, 189, 128}, {180, 0, 0},     {255, 197, 0},   {255, 152, 8},    // 8
    {255, 175, 0},   {255, 129, 20},  {255, 106, 34},  {255, 83, 49},    // 12
    {148, 99, 45},   {17, 255, 126},  {32, 255, 105},  {50, 255, 84},    // 16
    {69, 255, 65},   {89, 255, 47},   {110, 255, 30},  {132, 255, 16},   // 20
    {189, 128, 255}, {0, 125, 255},   {0, 0, 200},     {70, 70, 255},    // 24
    {0, 154, 255},   {0, 29, 255},    {0, 62, 255},    {0, 94, 255},     // 28
    {166, 0, 239},   {160, 160, 255}, {175, 175, 255}, {200, 200, 255},  // 32
    {0, 230, 226},   {170, 170, 190}, {0, 181, 254},   {0, 207, 241},    // 36
    {184, 99, 117},  {230, 230, 200}, {240, 240, 240}, {255, 255, 150},  // 40
    {155, 255, 4},   {177, 255, 0},   {199, 255, 0},   {221, 255, 0},    // 44
    {255, 128, 189}, {100, 100, 100}, {115, 115, 115}, {150, 150, 150},  // 48
    {180, 180, 180}, {120, 120, 150}, {0, 190, 120},   {0, 130, 0},      // 52
    {255, 204, 255}, {241, 237, 0},   {255, 217, 0},   {0, 255, 190},    // 56
    {0, 255, 169},   {4, 255, 148},   {0, 251, 209},   {0, 0, 0},        // 60
};

// From the highest index downwards.
constexpr screen::rgb_t desktopColours[] = {WINDOW,
                                            BUTTON_FACE,
                                            BUTTON_HIGHLIGHT,
                                            BUTTON_SHADOW,
                                            black,
                                            white,
                                            WINDOW_TEXT,
                                            MENU,
                                            MENU_TEXT,
                                            WINDOW_FRAME,
                                            SCROLL_BAR,
                                            BUTTON_FACE,
                                            BUTTON_TEXT,
                                            GREY_TEXT,
                                            HIGHLIGHT,
                                            HIGHLIGHT_TEXT,
                                            INACTIVE_CAPTION,
                                            ACTIVE_CAPTION,
                                            INACTIVE_CAPTION_TEXT,
                                            CAPTION_TEXT};

struct palette_t {
  screen::colour_table_t colours{};
  bool paletteDevice = true;
  // Set at the first attempt, even if that fails, so a bad file is reported once and not at every
  // call.
  bool defaultLoaded = false;
  // Installing noColourMap does not overwrite this, which is how vreinstallColourMap can find its
  // way back.
  int lastMap = noColourMap;
} palette;

bool isIndex(int index) {
  return index >= 0 && index < screen::COLOUR_COUNT;
}

// The casts keep the low eight bits: 256 becomes 0 and -1 becomes 255. The index is not checked,
// so callers must have asked isIndex.
void setEntry(int index, int red, int green, int blue) {
  palette.colours[index] = {uint8_t(red), uint8_t(green), uint8_t(blue)};
}

// False at an entry that is not an index and three numbers; `index` is the last one that was read.
bool readEntries(std::FILE* file, int& index) {
  for (;;) {
    int red, green, blue;
    // At most nine characters a number always fit an int. Line ends count as blanks, so an entry
    // may be spread over several lines.
    const int count = std::fscanf(file, "%9d %9d %9d %9d", &index, &red, &green, &blue);
    // EOF means that the input ended before another entry began. A file that stops after two
    // numbers of an entry gives 2 instead and fails below. A read error can give EOF too, hence
    // the ferror.
    if (count == EOF) return !std::ferror(file);
    if (count != 4 || !isIndex(index)) return false;
    setEntry(index, red, green, blue);
  }
}

}  // namespace

int winSetupPalette() {
  // This also forgets the installed map and the default one, so vloadDefaultColourMap will read
  // its file again.
  palette = {};
  palette.paletteDevice = environmentVariable("vmr_inhibitPalette") != "TRUE";
  // White goes in first and both ends are then written over: 0 to 63 from the front, and 127 down
  // to 108 from the back. That leaves 64 to 107 white.
  palette.colours.fill(white);
  std::ranges::copy(paletteColours, palette.colours.begin());
  std::ranges::copy(desktopColours, palette.colours.rbegin());
  screen::setColourTable(palette.colours);
  return planeCount;
}

bool winUsesPalette() {
  return palette.paletteDevice;
}

void winFreePalette() {
  // The cleared table is not passed to the screen layer.
  palette = {};
}

int vloadColourMap(const std::string& path, int& map) {
  // Set before anything can fail, so both error returns leave the caller with noColourMap.
  map = noColourMap;
  std::FILE* const file = portFopen(path, "r");
  if (!file) {
    logFprintf(stderr, "DPX ERROR : Cant open color map %s\n", path.c_str());
    return -1;
  }
  int index = 0;
  const bool sound = readEntries(file, index);
  std::fclose(file);
  if (!sound) {
    logFprintf(stderr, "DPX ERROR : Bad format in color map %s\n    After color index %d\n", path.c_str(),
               index);
    return -1;
  }
  map = sharedColourMap;
  return 0;
}

void vloadDefaultColourMap(draw_state_t& state, const std::string& name) {
  if (!palette.defaultLoaded) {
    palette.defaultLoaded = true;
    const std::string path = name.empty() ? environmentPath("dpx_defaultColorMap") : name;
    // A file that breaks off halfway has already changed some entries, so the copy is needed to
    // get back to the colours from before.
    const screen::colour_table_t before = palette.colours;
    int map;
    if (!path.empty() && vloadColourMap(path, map) != 0) palette.colours = before;
  }
  vinstallColourMapOn(state, sharedColourMap);
}

int vinstallColourMapOn(draw_state_t& state, int map) {
  state.colourMap = map;
  // The draw state goes without a map, but the table on the screen and lastMap stay as they are.
  if (map == noColourMap) return map;
  palette.lastMap = map;
  screen::setColourTable(palette.colours);
  return map;
}

void vreinstallColourMap(draw_state_t& state, bool alternative) {
  // Before the first install lastMap is noColourMap, and then both choices come to the same.
  vinstallColourMapOn(state, alternative ? noColourMap : palette.lastMap);
}

void winFreeColourMap() {
  palette.lastMap = noColourMap;
}

int vsetColour(int index, int red, int green, int blue) {
  // After winFreeColourMap this refuses again until the next install, though the colours
  // themselves are kept.
  if (palette.lastMap == noColourMap || !isIndex(index)) return -1;
  setEntry(index, red, green, blue);
  screen::setColourTable(palette.colours);
  return 0;
}

}  // namespace kavit
