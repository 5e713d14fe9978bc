#include "uif/windows/about_window.h"

#include <algorithm>
#include <sstream>
#include <string>

#include "uif/drawing/attributes.h"
#include "uif/uif.h"
#include "uif/windows/entry.h"
#include "uif/windows/geometry.h"
#include "widgets/widgets.h"

namespace kavit {
namespace uif {
namespace {

constexpr size_t LINE_LENGTH = 50;
constexpr size_t LONGEST_AUTHORSHIP = 255;
constexpr int MARGIN = 40;
constexpr std::string_view NOTICE =
    "This program and its documentation are protected by copyright. They belong to their authors, and may be "
    "used and copied only under the terms of their licence.";

std::string wrapped(std::string_view text) {
  std::istringstream words{std::string(text)};
  std::string lines;
  size_t lineStart = 0;
  for (std::string word; words >> word; lines += word) {
    if (lines.empty()) continue;
    const bool fits = lines.size() - lineStart + 1 + word.size() <= LINE_LENGTH;
    lines += fits ? ' ' : '\n';
    if (!fits) lineStart = lines.size();
  }
  return lines;
}

int lineCount(const std::string& text) {
  return static_cast<int>(std::ranges::count(text, '\n')) + 1;
}

void placeAboutWindow(int lines) {
  pixel_size_t glyph;
  UIFgetFontGlyphSize(UIF_MEDIUM_BOLD_FONT, glyph.width, glyph.height);
  const UIFframeSizes_t& frame = uifFrameWidths();
  const int middle = screenSize().width / 2, top = screenSize().height / 5;
  const int half = glyph.width * static_cast<int>(LINE_LENGTH) / 2 + MARGIN;
  const int below = lines * glyph.height + frame.bottom + frame.titleBar + frame.topBar + 2 * MARGIN;
  const UIFrect_t rect = {{middle - half - frame.left, top - frame.top},
                          {middle + half + frame.right, top + below}};
  UIFsetWindowDimensions(UIF_ABOUT_WINDOW, rect);
  const int width = rect.botR.x - rect.topL.x + 1, height = rect.botR.y - rect.topL.y + 1;
  UIFlimitSize(UIF_ABOUT_WINDOW, width, height, width, height);
}

void drawAboutWindow(UIFwindow_t& window, const std::string& authorship) {
  const call_frame_t frame;
  setDrawMode(window, UIF_DRAW);
  setColour(window, wgtColours().text);
  setFont(window, UIF_MEDIUM_BOLD_FONT);
  const coord_t middle = (window.view.topL.x + window.view.botR.x) / 2;
  UIFdrawText(window.id, {middle, window.view.topL.y - MARGIN}, wrapped(NOTICE), 0, UIF_JUSTIFY_CENTRE, 0);
  UIFdrawText(window.id, {middle, window.view.botR.y + MARGIN}, authorship, 0, UIF_JUSTIFY_CENTRE, 0);
}

}  // namespace

void createAboutWindow(std::string_view systemName, std::string_view authorName) {
  const std::string byLine = "Written by " + std::string(authorName) + ".";
  const std::string authorship = authorName.empty() ? "" : wrapped(byLine.substr(0, LONGEST_AUTHORSHIP));
  UIFcreateWindow(UIF_ABOUT_WINDOW, UIF_NONE, 0, systemName, UIF_NONE, systemName);
  UIFinitWindow(UIF_ABOUT_WINDOW, true, false, false, false, UIF_POINTER_CURSOR, false, false, false, true);
  placeAboutWindow(lineCount(wrapped(NOTICE)) + (authorship.empty() ? 0 : lineCount(authorship) + 2));
  UIFsetWindowAction(UIF_ABOUT_WINDOW, UIF_UPDATE, [authorship](UIFwindowId_t id) {
    return withWindow(id, [&](UIFwindow_t& window) { drawAboutWindow(window, authorship); });
  });
  UIFsetWindowAction(UIF_ABOUT_WINDOW, UIF_CLOSE, UIFhideWindow);
}

}  // namespace uif

using namespace uif;

int UIFdisplayCopyright(bool show) {
  return onWindow("UIFdisplayCopyright", {{"show", show}}, UIF_ABOUT_WINDOW, [&](UIFwindow_t& window) {
    if (window.opened) return show ? UIFshowWindow(window.id) : UIFhideWindow(window.id);
    if (!show) return UIF_OK;
    window.drawing.background = wgtColours().dialogueBackground;
    UIFrect_t view = window.view;
    return UIFopenWindow(window.id, {}, view);
  });
}

}  // namespace kavit
