#include "uif/drawing/text.h"

#include <algorithm>
#include <utility>

#include "uif/core/selection.h"
#include "uif/drawing/attributes.h"
#include "uif/drawing/pen.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"

namespace kavit {
namespace uif {
namespace {

struct text_settings_t {
  int declutterPixels = 5;
  char barChar = '$';
} textSettings;

struct placement_t {
  UIFpoint_t at;
  int orientation, justification, mirror;
};

bool isTooSmallToRead(const UIFwindow_t& window) {
  const drawing_state_t& state = window.drawing;
  const int64_t pixel = state.textScaling ? window.unitsPerPixel : 1;
  return state.font == UIF_STROKE_FONT && pixel * textSettings.declutterPixels >= state.textHeight;
}

void uifDrawTextAt(UIFwindow_t& window, const placement_t& place, std::string_view text, int start) {
  if (!UIFselRecordVp(window)) return;
  drawing_state_t& state = window.drawing;
  const bool changed = place.orientation != state.orientation || place.justification != state.justification ||
                       place.mirror != state.mirror;
  state.orientation = place.orientation;
  state.justification = place.justification;
  state.mirror = place.mirror;
  // A height in pixels is another one in the world after each zoom.
  if (changed || !state.textScaling) uifApplyTextAttributes(window);

  const coord_t width = textSizeInWorld(window, state.textLineWidth);
  if (width != state.lineWidth) dspWidth(width);
  movePen(window, place.at);
  dspText(text, start);
  if (width != state.lineWidth) dspWidth(state.lineWidth);
  state.penLost = true;
}

size_t endOfLine(std::string_view text, size_t index) {
  return std::min(text.find('\n', index), text.size());
}

coord_t topOfLastLine(std::string_view text) {
  return dspBxText(text).corners.back().y;
}

// The part of one line from `first` up to, not with, `last`. It is measured in its place in the whole line,
// which justification decides.
UIFrect_t lineBox(std::string_view line, size_t first, size_t last, coord_t x) {
  if (first >= line.size()) {
    const box_t sample = dspBxText(line.empty() ? "X" : line).box;
    const coord_t end = line.empty() ? x : sample.ur.x;
    return {{end, sample.ur.y}, {end, sample.ll.y}};
  }
  UIFrect_t box = rectOf(dspBxText(line, static_cast<int>(first)).box);
  if (last < line.size()) box.botR.x = dspBxText(line, static_cast<int>(last)).box.ll.x;
  return box;
}

}  // namespace

text_extents_t uifTextExtents(std::string_view text, UIFpoint_t at, int start, int end) {
  const size_t first = std::min<size_t>(std::max(start, 0), text.size());
  const size_t last = end < 0 ? text.size() : std::clamp<size_t>(size_t(end) + 1, first, text.size());
  if (end >= 0) text = text.substr(0, endOfLine(text, std::max<size_t>(first, end)));
  dspMove(at);
  const coord_t advance =
      text.find('\n') == text.npos ? 0 : (topOfLastLine("X") - topOfLastLine("X\n\nX")) / 2;

  text_extents_t extents;
  for (size_t from = 0; from <= text.size(); at.y -= advance) {
    const size_t to = endOfLine(text, from);
    if (to >= first) {
      dspMove(at);
      const UIFrect_t box =
          lineBox(text.substr(from, to - from), std::max(first, from) - from, last - from, at.x);
      extents.box = extents.lines.empty() ? box : united(extents.box, box);
      extents.lines.push_back(box);
    }
    from = to + 1;
  }
  return extents;
}

text_extents_t uifTextExtents(UIFwindowId_t windowId, std::string_view text, UIFpoint_t at, int start,
                              int end) {
  UIFwindow_t* window = UIFfindWindow(windowId);
  if (!window || !UIFselRecordVp(*window)) return {};
  uifSharePoint(*window, at);
  window->drawing.penLost = true;
  return uifTextExtents(text, at, start, end);
}

int uifSetTextJustification(UIFwindowId_t windowId, int justification) {
  const auto set = [&](UIFwindow_t& window) {
    if (std::exchange(window.drawing.justification, justification) != justification && UIFselRecordVp(window))
      uifApplyTextAttributes(window);
  };
  return withWindow(windowId, set, UIF_NOT_FOUND);
}

void uifApplyBarChar() {
  dspSetBar(textSettings.barChar, textSettings.barChar);
}

void resetTextSettings() {
  textSettings = {};
}

}  // namespace uif

using namespace uif;

int UIFdrawText(UIFwindowId_t windowId, UIFpoint_t pt, std::string_view text, int orientation,
                int justification, int mirror) {
  const arguments_t arguments = {
      {"windowId", windowId},           {"pt", pt},        {"text", text}, {"orientation", orientation},
      {"justification", justification}, {"mirror", mirror}};
  return onOpenWindow("UIFdrawText", arguments, windowId, [&](UIFwindow_t& window) {
    if (!isTooSmallToRead(window)) uifDrawTextAt(window, {pt, orientation, justification, mirror}, text, 0);
  });
}

int UIFdrawTextByIndex(UIFwindowId_t windowId, UIFpoint_t pos, std::string_view text, int orientation,
                       int justification, int mirror, int startIndex, int endIndex) {
  const arguments_t arguments = {{"windowId", windowId},
                                 {"pos", pos},
                                 {"text", text},
                                 {"orientation", orientation},
                                 {"justification", justification},
                                 {"mirror", mirror},
                                 {"startIndex", startIndex},
                                 {"endIndex", endIndex}};
  return onWindow("UIFdrawTextByIndex", arguments, windowId, [&](UIFwindow_t& window) {
    // Lines that are centred or set right must stay whole, or they would move.
    if (endIndex >= startIndex && endIndex >= 0)
      text = text.substr(
          0, justification == UIF_JUSTIFY_LEFT ? size_t(endIndex) + 1 : endOfLine(text, endIndex));
    uifDrawTextAt(window, {pos, orientation, justification, mirror}, text, startIndex);
  });
}

int UIFsetDeclutterHeight(int height) {
  return traced("UIFsetDeclutterHeight", {{"height", height}}, [&] {
    textSettings.declutterPixels = height;
    return UIF_OK;
  });
}

int UIFsetBarChar(char barChar) {
  return traced("UIFsetBarChar", {{"barChar", barChar}}, [&] {
    textSettings.barChar = barChar;
    uifApplyBarChar();
    return UIF_OK;
  });
}

}  // namespace kavit
