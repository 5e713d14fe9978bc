/*
 * Draws the built-in font from a table of pen strokes. A request for a height that the font store
 * lacks puts the caller's viewport aside, runs every table entry through the ordinary move and
 * draw calls as a character definition, and then selects the viewport again. The steps depend on
 * their order: what is buffered must be flushed before the viewport changes, and the pushed state
 * must be popped before the old viewport comes back.
 */
#include "display/text/stroke_font.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include "display/display.h"
#include "display/pipeline/pipeline.h"
#include "display/state/package.h"
#include "runtime/scoped_value.h"

namespace kavit::display {

namespace {

// The font's height is nine steps of the grid. Capitals reach from 0 to 8, descenders down to -3.
constexpr int GRID_STEPS = 9;

// The points of the grid that the pen goes through; it is lifted at a semicolon.
struct glyph_t {
  char code;
  // Pairs of x and y in grid steps. A space continues the line and a semicolon starts another, so
  // the T is a stem from 3,0 to 3,8 and a bar from 0,8 to 6,8.
  std::string_view strokes;
};

// Some codes show a sign that drawings need more than the usual one.
constexpr glyph_t GLYPHS[] = {
    {' ', ""},
    {'A', "0,0 1,3 3,8 5,3 6,0; 5,3 1,3"},
    {'B', "0,0 0,8 5,8 6,7 6,5 5,4 6,3 6,1 5,0 0,0; 0,4 5,4"},
    {'C', "6,1 5,0 1,0 0,1 0,7 1,8 5,8 6,7"},
    {'D', "0,0 0,8 4,8 6,6 6,2 4,0 0,0"},
    {'E', "6,0 0,0 0,8 6,8; 0,4 4,4"},
    {'F', "0,0 0,8 6,8; 0,4 4,4"},
    {'G', "6,7 5,8 1,8 0,7 0,1 1,0 5,0 6,1 6,4 3,4"},
    {'H', "0,0 0,8; 6,0 6,8; 0,4 6,4"},
    {'I', "1,0 5,0; 3,0 3,8; 1,8 5,8"},
    {'J', "0,2 0,1 1,0 4,0 5,1 5,8; 3,8 6,8"},
    {'K', "0,0 0,8; 6,8 2,4 6,0; 0,4 2,4"},
    {'L', "0,8 0,0 6,0"},
    {'M', "0,0 0,8 3,3 6,8 6,0"},
    {'N', "0,0 0,8 6,0 6,8"},
    {'O', "0,1 1,0 5,0 6,1 6,7 5,8 1,8 0,7 0,1"},
    {'P', "0,0 0,8 5,8 6,7 6,5 5,4 0,4"},
    {'Q', "0,1 1,0 4,0 6,2 6,7 5,8 1,8 0,7 0,1; 3,3 6,0"},
    {'R', "0,0 0,8 5,8 6,7 6,5 5,4 0,4; 3,4 6,0"},
    {'S', "0,1 1,0 5,0 6,1 6,3 5,4 1,4 0,5 0,7 1,8 5,8 6,7"},
    {'T', "3,0 3,8; 0,8 6,8"},
    {'U', "0,8 0,1 1,0 5,0 6,1 6,8"},
    {'V', "0,8 3,0 6,8"},
    {'W', "0,8 1,0 3,5 5,0 6,8"},
    {'X', "0,0 6,8; 0,8 6,0"},
    {'Y', "0,8 3,4 6,8; 3,4 3,0"},
    {'Z', "0,8 6,8 0,0 6,0"},
    {'0', "0,1 0,7 1,8 5,8 6,7 6,1 5,0 1,0 0,1; 0,0 6,8"},
    {'1', "0,0 6,0; 3,0 3,8 1,6"},
    {'2', "0,7 1,8 5,8 6,7 6,5 0,1 0,0 6,0"},
    {'3', "0,7 1,8 5,8 6,7 6,5 5,4 6,3 6,1 5,0 1,0 0,1; 2,4 5,4"},
    {'4', "5,0 5,8 0,3 0,2 6,2"},
    {'5', "0,1 1,0 5,0 6,1 6,4 5,5 0,5 0,8 6,8"},
    {'6', "5,8 2,8 0,6 0,1 1,0 5,0 6,1 6,4 5,5 0,5"},
    {'7', "0,8 6,8 6,7 2,0"},
    {'8', "1,4 0,3 0,1 1,0 5,0 6,1 6,3 5,4 1,4 0,5 0,7 1,8 5,8 6,7 6,5 5,4"},
    {'9', "1,0 4,0 6,2 6,7 5,8 1,8 0,7 0,4 1,3 6,3"},
    {'!', "0,0 2,0 2,2 0,4 0,6 2,8 4,8 6,6 6,4 4,2 4,0 6,0"},                 // ohm
    {'#', "1,2 0,3 0,5 1,6 5,6 6,5 6,3 5,2 1,2; 3,0 3,8; 1,0 5,0; 1,8 5,8"},  // phi
    {'a', "1,5 4,5 5,4 5,0 1,0 0,1 0,2 1,3 5,3"},
    {'b', "0,8 0,0 4,0 5,1 5,4 4,5 0,5"},
    {'c', "5,1 4,0 1,0 0,1 0,4 1,5 4,5 5,4"},
    {'d', "5,8 5,0 1,0 0,1 0,4 1,5 5,5"},
    {'e', "4,0 1,0 0,1 0,4 1,5 4,5 5,4 5,3 0,3"},
    {'f', "2,0 2,7 3,8 5,8; 0,5 4,5"},
    {'g', "0,-2 1,-3 4,-3 5,-2 5,4 4,5 1,5 0,4 0,1 1,0 5,0"},
    {'h', "0,0 0,8; 0,5 4,5 5,4 5,0"},
    {'i', "2,0 4,0; 3,0 3,5 2,5; 2,6 2,7 3,7 3,6 2,6"},
    {'j', "0,-2 1,-3 3,-3 4,-2 4,5 3,5; 3,6 3,7 4,7 4,6 3,6"},
    {'k', "0,0 0,8; 4,5 0,1; 2,3 5,0"},
    {'l', "2,8 3,8 3,0; 2,0 4,0"},
    {'m', "0,0 0,5 5,5 6,4 6,0; 3,5 3,0"},
    {'n', "0,0 0,5 4,5 5,4 5,0"},
    {'o', "0,1 1,0 4,0 5,1 5,4 4,5 1,5 0,4 0,1"},
    {'p', "0,-3 0,5 4,5 5,4 5,1 4,0 0,0"},
    {'q', "5,-3 5,5 1,5 0,4 0,1 1,0 5,0"},
    {'r', "0,0 0,5; 0,3 2,5 4,5 5,4"},
    {'s', "0,0 4,0 5,1 5,2 4,3 1,3 0,4 1,5 5,5"},
    {'t', "2,8 2,1 3,0 5,0; 0,5 4,5"},
    {'u', "0,5 0,1 1,0 5,0 5,5"},
    {'v', "0,5 3,0 6,5"},
    {'w', "0,5 1,0 3,3 5,0 6,5"},
    {'x', "0,0 5,5; 0,5 5,0"},
    {'y', "0,5 0,1 1,0 5,0; 5,5 5,-2 4,-3 1,-3 0,-2"},
    {'z', "0,5 5,5 0,0 5,0"},
    {'.', "3,0 2,1 3,2 4,1 3,0"},
    {',', "3,0 2,1 3,2 4,1 4,0 2,-2"},
    {'-', "0,4 6,4"},
    {'/', "0,0 6,8"},
    {'+', "0,4 6,4; 3,1 3,7"},
    {'(', "4,8 2,6 2,2 4,0"},
    {')', "2,8 4,6 4,2 2,0"},
    {'_', "0,-1 7,-1"},
    {'%', "0,0 6,8; 0,6 0,8 2,8 2,6 0,6; 4,0 4,2 6,2 6,0 4,0"},
    {'|', "0,-3 0,5; 0,1 1,0 4,0 5,1 5,5; 5,1 6,0"},  // micro
    {'~', "0,1 6,1; 6,4 0,4; 3,7 3,1"},               // plus or minus
    {'{', "5,8 4,8 3,7 3,5 1,4 3,3 3,1 4,0 5,0"},
    {'&', "6,0 1,6 1,7 2,8 3,8 4,7 4,6 0,3 0,1 1,0 3,0 6,3"},
    {'}', "1,8 2,8 3,7 3,5 5,4 3,3 3,1 2,0 1,0"},
    {':', "3,0 2,1 3,2 4,1 3,0; 3,4 2,5 3,6 4,5 3,4"},
    {';', "3,0 2,1 3,2 4,1 4,0 2,-2; 3,4 2,5 3,6 4,5 3,4"},
    {'*', "3,1 3,7; 0,2 6,6; 0,6 6,2"},
    {'"', "2,8 2,6; 4,8 4,6"},
    {'$', "0,1 5,1 6,2 6,3 5,4 1,4 0,5 0,6 1,7 6,7; 3,8 3,0"},
    {'\'', "3,8 3,7 2,6"},
    {'`', "2,5 1,6 1,7 2,8 3,8 4,7 4,6 3,5 2,5"},  // degree
    {'<', "6,7 0,4 6,1"},
    {'>', "0,7 6,4 0,1"},
    {'=', "0,5 6,5; 0,2 6,2"},
    {'?', "0,7 1,8 5,8 6,7 6,5 3,4 3,2; 3,1 3,0"},
    {'@', "5,0 1,0 0,1 0,7 1,8 5,8 6,7 6,3 3,3 2,4 2,5 3,6 4,6 4,3"},
    {'[', "4,8 2,8 2,0 4,0"},
    {']', "2,8 4,8 4,0 2,0"},
    {'\\', "0,8 6,0"},
    {'^', "2,1 0,3 0,5 2,7 4,7 6,5 6,3 4,1 2,1; 0,0 6,8"},  // diameter
    {26, "1,0 2,7; 4,0 5,7; 0,2 6,2; 0,5 6,5"},             // hash
    {27, "5,7 4,7 3,6 3,5 2,4 3,3 3,2 4,1 5,1"},            // small left brace
    {28, "1,7 2,7 3,6 3,5 4,4 3,3 3,2 2,1 1,1"},            // small right brace
    {29, "3,0 3,3; 3,5 3,8"},                               // broken bar
    {30, "2,8 4,6"},                                        // grave accent
    {31, "0,4 0,6 1,7 2,7 3,6 3,5 4,4 5,4 6,5 6,7"},        // tilde
};

// Reads the table text in one pass, with `next` moving on past each number. An entry must hold
// complete pairs and end with a digit: where from_chars finds no number it stays where it is, and
// the loop would not come to its end.
void drawStrokes(std::string_view strokes, length_t height) {
  const char* const end = strokes.data() + strokes.size();
  const char* next = strokes.data();
  const auto readCoordinate = [&] {
    while (*next == ',' || *next == ';' || *next == ' ') ++next;
    int64_t steps = 0;
    next = std::from_chars(next, end, steps).ptr;
    // Multiplies before dividing, in 64 bits, so that small heights keep their precision and large
    // ones don't overflow. At height 900 a step is 100, and a descender at -3 lies at -300; at
    // height 10 the top of a capital is 80 / 9, cut to 8.
    return coord_t(height * steps / GRID_STEPS);
  };
  while (next != end) {
    // Must be decided before the coordinates are read, since reading skips the semicolon. At this
    // point `next` is at the start of the text or just behind a finished pair, so one character
    // tells whether the pen is lifted.
    const bool lifted = next == strokes.data() || *next == ';';
    // The braces guarantee that x is read before y; as arguments of an ordinary function call the
    // two reads could happen in either order.
    const point_t p{readCoordinate(), readCoordinate()};
    if (lifted)
      dspMove(p);
    else
      dspDraw(p);
  }
}

// The font's width is 8/9 of its height and a step is 1/9, so a character is eight steps wide.
// Most capitals use six of them, which leaves two as space before the next character.
void defineCharacters(length_t height) {
  const scoped_value_t defining(package().definingStrokeFont, true);
  const dpxFont font = strokeFontOfHeight(height);
  dspSFont(STDFONT, font.origin, font.height, font.width, font.barFactor, font.gapFactor, font.lineFactor);
  for (const glyph_t& glyph : GLYPHS) {
    dspSChar(STDFONT, glyph.code);
    drawStrokes(glyph.strokes, height);
    dspEChar();
  }
  dspTFont(STDFONT);
}

// The caller's drawing goes on as if nothing had come between.
void dspStrokeFont(length_t height) {
  // Copied, not held by reference, because the calls below that select a viewport and push a state
  // make references to the state invalid.
  const view_id selected = state().viewport;
  dspFlushOrderBuffer(flushState);
  // A copy of the list taken before the selection changes, so that the same viewports can be added
  // again afterwards.
  const std::vector<view_id> added = package().pipeline->addedViewports();
  dspSelVp(NO_VIEW);
  // Pushes a state for the definition to work on, so that the change of transformation and
  // whatever the characters alter are dropped again by dspEnd. That call has to come before the
  // old viewport is selected, because it pops from the stack of the selected one.
  dspBegin();
  dspUnity();
  defineCharacters(height);
  dspEnd();
  dspSelVp(selected);
  std::for_each(added.rbegin(), added.rend(), dspAddVp);
  dspFlushOrderBuffer(flushState);
}

}  // namespace

// Fonts are looked up by height, so a height already made costs no flush and no change of
// viewport.
void loadStrokeFont(length_t height) {
  if (!package().fonts.builtIn(height)) dspStrokeFont(height);
}

}  // namespace kavit::display
