/*
 * Shows a text file in a single window with a fixed id, and closes it again. Whether the window is
 * open is not stored but asked of the window itself, by fetching its text. This code owns that
 * text: it is destroyed here when replaced or when the viewer closes.
 */
#include "desktop/help_viewer.h"

#include "uif/uif.h"
#include "widgets/look/gui_style.h"

namespace kavit {

namespace {

constexpr UIFwindowId_t HELP_WINDOW = -32760;
constexpr int VIEWER_WIDTH = 900, VIEWER_HEIGHT = 600;  // for lines of 107 characters

bool openWindow(const std::string& title) {
  const auto [topL, botR] = UIFcentredDialogueRect(VIEWER_WIDTH, VIEWER_HEIGHT);
  const wgt_colours_t& colours = wgtColours();
  if (UIFTEXTcreateWindow(HELP_WINDOW, UIF_NONE, title, false, topL.x, topL.y, botR.x, botR.y) != 0)
    return false;
  if (UIFTEXTcreateView(HELP_WINDOW, 0, false, false, true, true, colours.text, colours.dialogueBackground,
                        UIF_MEDIUM_FONT) == 0) {
    UIFsetWindowAction(HELP_WINDOW, UIF_ABORT, [] {
      closeHelpViewer();
      return true;
    });
    // Who tries a key that the text tells of is not to hear that the text cannot be changed.
    UIFsetWindowAction(HELP_WINDOW, UIF_INPUT, [](int, int key) { return key >= ' ' && key <= '~'; });
    return true;
  }
  // A window without its view would be useless, so it is taken down again.
  UIFdestroyWindow(HELP_WINDOW);
  return false;
}

}  // namespace

bool showHelpFile(const std::string& path, const std::string& title) {
  const uiftext_t text = UIFTEXTcreateText();
  uiftext_t shownBefore{};
  const bool isOpen = UIFTEXTgetText(HELP_WINDOW, shownBefore) == 0;
  // The file is read before a window is opened, so a bad path neither opens one nor disturbs the
  // text already shown.
  if (UIFTEXTreadFile(text, path) != 0 || !(isOpen || openWindow(title))) {
    UIFTEXTdestroyText(text);
    UIFalert(UIF_ERROR_ALERT, "Cannot show the help file " + path);
    return false;
  }
  UIFTEXTattachText(HELP_WINDOW, text);
  UIFTEXTscrollTo(HELP_WINDOW, 1, 1);
  if (isOpen) {
    // Destroyed only now that the window has the new text.
    UIFTEXTdestroyText(shownBefore);
    UIFsetWindowTitle(HELP_WINDOW, title);
    UIFpopWindowToFront(HELP_WINDOW);
  }
  return true;
}

void closeHelpViewer() {
  // The handle must be fetched while the window exists, and outlives it just long enough to be
  // destroyed.
  uiftext_t text{};
  if (UIFTEXTgetText(HELP_WINDOW, text) != 0) return;
  UIFdestroyWindow(HELP_WINDOW);
  UIFTEXTdestroyText(text);
}

}  // namespace kavit
