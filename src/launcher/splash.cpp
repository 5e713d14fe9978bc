/*
 * Draws circuit-board tracks into a borderless window and shows it. Each track is a list of
 * corners, walked pixel by pixel and stamped with disks, with a drilled pad at both ends. What is
 * painted later covers what was there: first the tracks of the far side, then the name, then the
 * line of print and the frame.
 */
#include "launcher/splash.h"

#include <string_view>
#include <vector>

#include "screen/font.h"
#include "screen/painter.h"

namespace kavit::launcher {

using namespace screen;

namespace {

constexpr int WIDTH = 460, HEIGHT = 240, TRACK_WIDTH = 7, PAD_WIDTH = 19, HOLE_WIDTH = 7;

// The values are indices into COLOURS, so both keep the same order.
enum : colour_t { BOARD, FAR_SIDE, COPPER, PRINT };
constexpr colour_table_t COLOURS{rgb_t{14, 52, 40}, {26, 84, 62}, {226, 168, 74}, {240, 244, 240}};

// Each runs from a pad to a pad, straight or at 45 degrees.
using track_t = std::vector<pixel_t>;

// The program's name, routed.
const track_t NAME[] = {
    {{70, 50}, {70, 150}},
    {{120, 90}, {90, 120}, {120, 150}},
    {{155, 90},
     {185, 90},
     {200, 105},
     {200, 150},
     {162, 150},
     {152, 140},
     {152, 128},
     {162, 118},
     {178, 118}},
    {{232, 90}, {232, 124}, {258, 150}, {284, 124}, {284, 90}},
    {{318, 90}, {318, 150}},
    {{318, 56}},
    {{360, 50}, {360, 135}, {375, 150}, {394, 150}},
    {{345, 90}, {390, 90}},
};
// Ends such as x = -20 or 480 lie outside the window together with their pads, so these tracks
// seem to run on past its edge.
const track_t BEHIND[] = {
    {{-20, 22}, {150, 22}, {178, 50}, {270, 50}},
    {{480, 60}, {440, 60}, {424, 76}, {424, 200}},
    {{-20, 110}, {16, 110}, {32, 126}, {32, 204}},
    {{210, -20}, {210, 8}, {224, 22}, {400, 22}},
};

void paintDisk(const painter_t& painter, pixel_t centre, int width) {
  painter.fillEllipse({centre.x - width / 2, centre.y - width / 2, width, width});
}

// The painter is a copy, so the ink for the holes does not reach the caller. A track of one point,
// such as {318, 56}, takes no step and is just a pad with its hole.
void paintTrack(painter_t painter, const track_t& track) {
  pixel_t at = track.front();
  for (const pixel_t corner : track)
    while (at != corner) {
      // One pixel at most on each axis: {90, 120} to {120, 150} takes 30 diagonal steps. Clamping
      // lands exactly on the corner, which ends the loop.
      at = {at.x + std::clamp(corner.x - at.x, -1, 1), at.y + std::clamp(corner.y - at.y, -1, 1)};
      paintDisk(painter, at, TRACK_WIDTH);
    }
  for (const pixel_t end : {track.front(), track.back()}) paintDisk(painter, end, PAD_WIDTH);
  painter.ink = BOARD;
  for (const pixel_t end : {track.front(), track.back()}) paintDisk(painter, end, HOLE_WIDTH);
}

void paintSplash(surface_t& surface) {
  for (const track_t& track : BEHIND) paintTrack({.target = &surface, .ink = FAR_SIDE}, track);
  for (const track_t& track : NAME) paintTrack({.target = &surface, .ink = COPPER}, track);
  const painter_t print{.target = &surface, .ink = PRINT};
  constexpr std::string_view LINE = "Autorouter and routing editor";
  print.drawText({(WIDTH - static_cast<int>(LINE.size()) * FONT_WIDTH) / 2, 202}, LINE);
  print.drawBox(surface.box());
}

}  // namespace

window_id_t showSplash() {
  setColourTable(COLOURS);
  // On a screen smaller than the picture the corner stays at 0 instead of going negative.
  const pixel_box_t box{std::max((screenBox().width - WIDTH) / 2, 0),
                        std::max((screenBox().height - HEIGHT) / 2, 0), WIDTH, HEIGHT};
  const window_id_t window = openWindow({.box = box, .borderless = true, .background = BOARD}, {});
  paintSplash(*surfaceOf(window));
  showWindow(window);
  syncScreen();
  return window;
}

}  // namespace kavit::launcher
