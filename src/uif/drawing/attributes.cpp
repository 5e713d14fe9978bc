/*
 * Keeps the drawing attributes of a window in its record and tells the display package only what
 * differs from that record. A setter typically goes through change, which stores the value in the
 * window and its duplicates and then sends the order to their viewports. That works only while
 * record and device agree, so sendAllAttributes brings a new viewport into line regardless of
 * comparisons, and widget_drawing_t spoils the recorded values that widgets may have overruled on
 * the device. The public entries at the end add tracing and the lookup of an open window to these
 * setters.
 */
#include "uif/drawing/attributes.h"

#include <algorithm>
#include <utility>

#include "device/device.h"
#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/drawing/fonts.h"
#include "uif/windows/entry.h"
#include "uif/windows/updates.h"

namespace kavit {
namespace uif {
namespace {

constexpr int FIRST_COLOUR = 1;

// Stores the value in the window and its duplicates; false when it had it already.
template <class T>
bool store(UIFwindow_t& window, T drawing_attributes_t::*attribute, std::type_identity_t<T> value) {
  if (std::exchange(window.drawing.*attribute, value) == value) return false;
  for (UIFwindow_t* duplicate : duplicatesOf(window)) duplicate->drawing.*attribute = value;
  return true;
}

// The same, and sends a new value. The display package keeps attributes for every viewport, and an order that
// reaches duplicates changes its own for the first only; so each is told.
template <class T, class Send>
void change(UIFwindow_t& window, T drawing_attributes_t::*attribute, std::type_identity_t<T> value,
            Send send) {
  if (!store(window, attribute, value)) return;
  for (UIFwindow_t* duplicate : duplicatesOf(window)) {
    // A duplicate without a viewport keeps the value in its record, from which sendAllAttributes
    // can send it later.
    if (!duplicate->viewport) continue;
    // Lives for one turn of the loop, so that the order sent below reaches this duplicate's
    // viewport alone.
    const single_viewport_t alone(duplicate->viewport);
    send(*duplicate);
  }
  // The window itself comes last and so stays selected for the drawing that follows. When it
  // cannot be selected, the value is in the record only.
  if (UIFselRecordVp(window)) send(window);
}

// Splits a mode into three switches of the device and sends those that differ from what this
// window was last sent. Going from UIF_DRAW (1) to UIF_ERASE_FOREGROUND (4) turns on foreground
// and erase, two orders, and leaves the raster operation alone. With `everything` all three are
// sent, for a viewport that has been told nothing yet.
void sendDrawMode(UIFwindow_t& window, bool everything) {
  drawing_state_t& state = window.drawing;
  const int mode = state.drawMode;
  // A number outside 1 to 6 sends nothing, and the device stays in its former mode.
  if (mode < UIF_DRAW || mode > UIF_XOR_FOREGROUND) return;
  const bool foreground =
      mode == UIF_DRAW_FOREGROUND || mode == UIF_ERASE_FOREGROUND || mode == UIF_XOR_FOREGROUND;
  const bool erase = mode == UIF_ERASE || mode == UIF_ERASE_FOREGROUND;
  const bool exclusive = mode == UIF_XOR || mode == UIF_XOR_FOREGROUND;
  const auto differs = [&](bool drawing_state_t::*sent, bool wanted) {
    // The exchange has to stand before the `||`: the other way round, `everything` would skip it
    // and the flags would no longer tell what was sent.
    return std::exchange(state.*sent, wanted) != wanted || everything;
  };
  if (differs(&drawing_state_t::foregroundSent, foreground)) dspMode(foreground ? DSP_FG : DSP_BOTH);
  if (differs(&drawing_state_t::eraseSent, erase)) dspErase(erase);
  if (differs(&drawing_state_t::xorSent, exclusive)) dspSetRasterOp(exclusive ? DSP_XOR : DSP_COPY);
}

// The built-in patterns lie in one run, so the device's number is the distance from the solid one:
// UIF_SOLID_FILL gives 0, UIF_TRANSPARENT_FILL 1 and UIF_LAST_HATCH_FILL 5. An id outside that run
// is looked up as an icon's bitmap, and if this fails nothing is sent and the error is returned.
int sendFillPattern(int patternId) {
  int pattern = patternId - UIF_SOLID_FILL;
  if (patternId < UIF_SOLID_FILL || patternId > UIF_LAST_HATCH_FILL)
    if (const int error = iconHooks().bitmapOf(patternId, pattern)) return error;
  dspPattern(static_cast<fpat_id>(pattern));
  return UIF_OK;
}

void sendEndStyle(int style) {
  if (style == UIF_SQUARE_ENDS || style == UIF_ROUND_ENDS)
    dspSType(style == UIF_SQUARE_ENDS ? DSP_SQUARE : DSP_ROUND);
}

// A loaded font is chosen by its handle; the device font, which has no record, gets the default
// hardware text. For the stroke font no font order is needed, since uifApplyTextAttributes itself
// switches between software and hardware text.
void sendFont(UIFwindow_t& window) {
  const font_t* font = uifFindFont(window.drawing.font);
  if (font && font->handle)
    dspHWSetText(font->handle);
  else if (window.drawing.font != UIF_STROKE_FONT)
    dspSetDefaultHWText();
  uifApplyTextAttributes(window);
}

// The common start for a newly opened window and for widgets. Colour is left out, because only the
// former sets it here.
void setPlainAttributes(UIFwindow_t& window) {
  setDrawMode(window, UIF_DRAW);
  setLineWidth(window, 0);
  setLineStyle(window, UIF_SOLID_LINE, 1);
  setFillPattern(window, UIF_SOLID_FILL);
}

}  // namespace

void setDrawMode(UIFwindow_t& window, int drawMode) {
  change(window, &drawing_attributes_t::drawMode, drawMode,
         [](UIFwindow_t& told) { sendDrawMode(told, false); });
}

void setLineWidth(UIFwindow_t& window, coord_t width) {
  // A negative width is stored and sent as 0, so -5 after 0 counts as no change.
  change(window, &drawing_attributes_t::lineWidth, std::max(width, 0),
         [](const UIFwindow_t& told) { dspWidth(told.drawing.lineWidth); });
}

void setColour(UIFwindow_t& window, int colour) {
  change(window, &drawing_attributes_t::colour, colour,
         [](const UIFwindow_t& told) { dspColor(static_cast<colidx_t>(told.drawing.colour)); });
}

void setBackground(UIFwindow_t& window, int colour) {
  // Uses store rather than change, because the background is set by viewport id and needs no
  // selected window. Without a viewport of its own the window only records the colour.
  if (!store(window, &drawing_attributes_t::background, colour) || !window.viewport) return;
  dspFlush();  // what is on its way was drawn for the old one
  vsetBackground(window.viewport, colour);
  for (const UIFwindow_t* duplicate : duplicatesOf(window))
    if (duplicate->viewport) vsetBackground(duplicate->viewport, colour);
  // What is already on the screen was drawn on the old background, so a window that is shown is
  // asked to be drawn again.
  if (window.isShown()) uifRequestWindowUpdate(window, true);
}

int setFillPattern(UIFwindow_t& window, int patternId) {
  // Filled in by the callback, so the answer is that of the last viewport told. It stays UIF_OK
  // when the pattern was already set or no viewport was told.
  int error = UIF_OK;
  change(window, &drawing_attributes_t::fillPattern, patternId,
         [&](const UIFwindow_t&) { error = sendFillPattern(patternId); });
  return error;
}

void setLineStyle(UIFwindow_t& window, int32_t style, int size) {
  // Sends the arguments and not the record: when the size is changed first, the record still holds
  // the old style. The device takes both in one order, so either change alone must send the pair.
  const auto send = [&](const UIFwindow_t&) { dspStyle(style, size); };
  change(window, &drawing_attributes_t::lineStyleSize, size, send);
  change(window, &drawing_attributes_t::lineStyle, style, send);
}

int setFont(UIFwindow_t& window, UIFfontId_t fontId) {
  // The stroke font and the device font have no entry in the font table and are let through by id.
  // An unknown id is refused before the record is touched.
  if (fontId != UIF_STROKE_FONT && fontId != UIF_DEVICE_FONT && !uifFindFont(fontId)) return UIF_NOT_FOUND;
  if (std::exchange(window.drawing.font, fontId) != fontId && UIFselRecordVp(window)) sendFont(window);
  return UIF_OK;
}

// The scale is pixels per world unit, so 12 pixels at a scale of 0.5 become 24 world units. With
// text scaling on, the size is in world units already; a scale of 0 or less cannot be divided by
// and leaves it as it is. The clamp comes before the cast, as a tiny scale could give more than a
// coordinate holds.
coord_t textSizeInWorld(const UIFwindow_t& window, coord_t size) {
  if (window.drawing.textScaling || window.scale <= 0) return size;
  return static_cast<coord_t>(std::clamp<double>(size / window.scale, 0, MAXCOORD));
}

// The device knows one mirroring, so the others are made with a half turn: mirror 1 is mirrored
// and turned, 2 mirrored only, 3 turned only. Text at 270 degrees with mirror 3 is sent as (270 +
// 180) % 360 = 90. All of this goes in one order, which is why a change of height or scaling alone
// comes through here too.
void uifApplyTextAttributes(UIFwindow_t& window) {
  const drawing_state_t& state = window.drawing;
  const bool turned = state.mirror == 1 || state.mirror == 3,
             mirrored = state.mirror == 1 || state.mirror == 2;
  // Neither is set before the first text or after widgets have drawn; the marker must not be taken
  // for an angle.
  const int orientation = state.orientation == NEVER_SET && state.mirror == NEVER_SET ? 0 : state.orientation;
  const bool justified =
      state.justification == UIF_JUSTIFY_CENTRE || state.justification == UIF_JUSTIFY_RIGHT;
  const bool strokes = state.font == UIF_STROKE_FONT;
  // A height that comes out as 0 is raised to 1. A justification other than centre or right, also
  // one never set, counts as left.
  dspSetText(strokes ? STDFONT : HARDFONT, std::max(textSizeInWorld(window, state.textHeight), 1),
             static_cast<orien_t>((orientation % 360 + (turned ? 180 : 0)) % 360),
             justified ? state.justification : DSP_LEFT, mirrored,
             strokes ? DSP_SOFTWARE_TEXT : DSP_HARDWARE_TEXT);
}

void setOpeningAttributes(UIFwindow_t& window) {
  setPlainAttributes(window);
  setColour(window, FIRST_COLOUR);
}

// Sends without comparing, since the values in the record say nothing about a viewport that has
// just been made. Only this window's viewport is addressed; its duplicates are left alone.
void sendAllAttributes(UIFwindow_t& window) {
  drawing_state_t& state = window.drawing;
  const single_viewport_t alone(window.viewport);
  dspColor(static_cast<colidx_t>(state.colour));
  sendFillPattern(state.fillPattern);
  sendDrawMode(window, true);
  dspWidth(state.lineWidth);
  dspStyle(state.lineStyle, state.lineStyleSize);
  sendEndStyle(state.endStyle);
  // A window on the stroke font whose text height was never set has no text attributes worth
  // sending yet.
  if (state.font != UIF_STROKE_FONT || state.textHeight != NEVER_SET) sendFont(window);
  // The pen of the new viewport is not at the recorded point, so the next movePen must send a
  // move.
  state.penLost = true;
}

widget_drawing_t::widget_drawing_t(UIFwindowId_t windowId) : windowId_(windowId) {
  withWindow(windowId, [](UIFwindow_t& window) {
    setPlainAttributes(window);
    setFont(window, UIF_DEVICE_FONT);
    // Setters that find their value unchanged select nothing, so the window is selected explicitly
    // before the widgets draw.
    UIFselRecordVp(window);
  });
}

// Looks the window up again by its id, since only that is kept between construction and
// destruction.
widget_drawing_t::~widget_drawing_t() {
  withWindow(windowId_, [](UIFwindow_t& window) {
    drawing_state_t& state = window.drawing;
    state.penLost = true;
    // These may no longer match the device. NEVER_SET differs from a value that is set next, so
    // even the former colour will be sent again.
    state.colour = state.orientation = state.justification = state.mirror = NEVER_SET;
  });
}

}  // namespace uif

using namespace uif;

int UIFsetDrawMode(UIFwindowId_t windowId, int drawMode) {
  return onOpenWindow("UIFsetDrawMode", {{"windowId", windowId}, {"drawMode", drawMode}}, windowId,
                      [&](UIFwindow_t& window) { setDrawMode(window, drawMode); });
}

int UIFsetLineWidth(UIFwindowId_t windowId, coord_t lineWidth) {
  return onOpenWindow("UIFsetLineWidth", {{"windowId", windowId}, {"lineWidth", lineWidth}}, windowId,
                      [&](UIFwindow_t& window) { setLineWidth(window, lineWidth); });
}

int UIFsetColour(UIFwindowId_t windowId, int colour) {
  return onOpenWindow("UIFsetColour", {{"windowId", windowId}, {"colour", colour}}, windowId,
                      [&](UIFwindow_t& window) { setColour(window, colour); });
}

int UIFsetBackground(UIFwindowId_t windowId, int colour) {
  return onOpenWindow("UIFsetBackground", {{"windowId", windowId}, {"colour", colour}}, windowId,
                      [&](UIFwindow_t& window) { setBackground(window, colour); });
}

int UIFsetFillPattern(UIFwindowId_t windowId, int patternId) {
  return onOpenWindow("UIFsetFillPattern", {{"windowId", windowId}, {"patternId", patternId}}, windowId,
                      [&](UIFwindow_t& window) { return setFillPattern(window, patternId); });
}

int UIFsetLineStyle(UIFwindowId_t windowId, int32_t lineStyle, int size) {
  // Has its own trace text because the style is a bit pattern and is printed in hexadecimal.
  const auto print = [&] {
    trace("\nwindowId = %d;\nlineStyle = 0x%x;\nsize = %d;\nUIFsetLineStyle(windowId, lineStyle, size);\n",
          windowId, static_cast<unsigned>(lineStyle), size);
  };
  const auto set = [&](UIFwindow_t& window) { setLineStyle(window, lineStyle, size); };
  return tracedAs("UIFsetLineStyle", print, [&] { return withOpenWindow(windowId, set); });
}

int UIFsetEndStyle(UIFwindowId_t windowId, int style) {
  return onOpenWindow("UIFsetEndStyle", {{"windowId", windowId}, {"style", style}}, windowId,
                      [&](UIFwindow_t& window) {
                        // An unknown style is recorded, but sendEndStyle sends nothing for it.
                        change(window, &drawing_attributes_t::endStyle, style,
                               [&](const UIFwindow_t&) { sendEndStyle(style); });
                      });
}

int UIFsetTextHeight(UIFwindowId_t windowId, coord_t textHeight) {
  const arguments_t arguments = {{"windowId", windowId}, {"textHeight", textHeight}};
  return onOpenWindow("UIFsetTextHeight", arguments, windowId, [&](UIFwindow_t& window) {
    change(window, &drawing_attributes_t::textHeight, textHeight, uifApplyTextAttributes);
  });
}

int UIFsetTextLineWidth(UIFwindowId_t windowId, coord_t lineWidth) {
  // Only recorded: no order goes to the device, so store is enough.
  return onOpenWindow(
      "UIFsetTextLineWidth", {{"windowId", windowId}, {"lineWidth", lineWidth}}, windowId,
      [&](UIFwindow_t& window) { store(window, &drawing_attributes_t::textLineWidth, lineWidth); });
}

int UIFsetTextScaling(UIFwindowId_t windowId, bool scaling) {
  const arguments_t arguments = {{"windowId", windowId}, {"scaling", scaling}};
  // The height itself stays as it was given; uifApplyTextAttributes reads it anew as world units
  // or pixels.
  return onOpenWindow("UIFsetTextScaling", arguments, windowId, [&](UIFwindow_t& window) {
    change(window, &drawing_attributes_t::textScaling, scaling, uifApplyTextAttributes);
  });
}

int UIFsetFont(UIFwindowId_t windowId, UIFfontId_t fontId) {
  return onOpenWindow("UIFsetFont", {{"windowId", windowId}, {"fontId", fontId}}, windowId,
                      [&](UIFwindow_t& window) { return setFont(window, fontId); });
}

int UIFgetFont(UIFwindowId_t windowId, UIFfontId_t& fontId) {
  const auto print = [&] {
    // fontId is a result, so the trace shows its address inside a comment and not a value.
    trace("\nwindowId = %d;\n/* fontId = 0x%x; */\nUIFgetFont(windowId, &fontId);\n", windowId,
          tracedAddress(&fontId));
  };
  const auto get = [&](UIFwindow_t& window) { fontId = window.drawing.font; };
  return tracedAs("UIFgetFont", print, [&] { return withOpenWindow(windowId, get); });
}

}  // namespace kavit
