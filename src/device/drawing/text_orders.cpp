// Text in the screen's font, and stroked text that is too small to be read.
#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/order_actions.h"
#include "device/drawing/wide_lines.h"
#include "screen/font.h"

namespace kavit::device {

namespace {

constexpr size_t longestText = 256;
constexpr int directionCount = 8;

// From one upright character to the next, in eighths of a turn.
constexpr int w = screen::FONT_WIDTH, h = screen::FONT_HEIGHT;
// Index 0 steps to the right and each further one an eighth of a turn anticlockwise. As y grows
// downwards, index 2 goes up by h; slanted steps are w both ways.
constexpr screen::pixel_t characterSteps[directionCount] = {{w, 0},  {w, -w}, {0, -h}, {-w, -w},
                                                            {-w, 0}, {-w, w}, {0, h},  {w, w}};

// Adding 23 before dividing by 45 rounds instead of cutting off, and the last remainder brings 350
// degrees back to 0. Minus 90 becomes 270 and so direction 6, down. Mirroring turns 0 into 4,
// while 2 and 6 stay.
int directionOf(int degrees, bool mirrored) {
  const int direction = ((degrees % 360 + 360) % 360 + 23) / 45 % directionCount;
  return mirrored ? (directionCount + directionCount / 2 - direction) % directionCount : direction;
}

void drawTextBox(const interpreter_t& run, order16_t order) {
  screen::pixel_t corners[5];
  // The fifth corner is the first again, which closes the box.
  for (int i = 0; i < 5; ++i) corners[i] = run.map(order.point(i % 4));
  run.flush();
  if (run.state.pixelWidth) {
    wide_line_t line(run.state);
    for (int i = 0; i < 4; ++i) line.vpWideSegment(corners[i], corners[i + 1]);
  } else {
    winDrawLines(corners);
  }
  vpSetCurrentPoint(run.state, order.point(0));
}

}  // namespace

void hardwareTextOrder(const interpreter_t& run, order16_t order) {
  const std::string_view whole = order.text().substr(0, longestText);
  const int direction = directionOf(int16_t(order.rotation()), order.mirrored());
  screen::pixel_t at = run.map(order.point());
  if (direction == 0) return winDrawString(at, whole);

  const std::string text = screen::inFontCodes(whole);

  const screen::pixel_t step = characterSteps[direction];
  // Mirroring leaves a text that runs straight up or down in its direction, so its characters are
  // taken last first instead.
  const bool reversed = order.mirrored() && step.x == 0;
  for (size_t i = 0; i < text.size(); ++i) {
    winDrawString(at, {&text[reversed ? text.size() - 1 - i : i], 1});
    at = {at.x + step.x, at.y + step.y};
  }
}

void textVectorsOrder(const interpreter_t& run, order16_t order) {
  // From declutterHeight on nothing is done here; below it skipText is set, with or without a box.
  if (order.operand() >= run.state.declutterHeight) return;
  if (run.state.declutterBox) drawTextBox(run, order);
  run.skipText = true;
}

}  // namespace kavit::device
