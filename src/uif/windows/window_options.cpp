// The entries that read or switch one thing about a window.
#include "uif/core/selection.h"
#include "uif/input/focus.h"
#include "uif/windows/cursor.h"
#include "uif/windows/entry.h"

namespace kavit {

using namespace uif;

int UIFsetWindowIcon(UIFwindowId_t windowId, std::string_view iconpath) {
  // The window system chooses the picture.
  const auto check = [](UIFwindow_t& window) {
    // A pane is turned down first, so it gets UIF_BAD_OP whether or not it has a viewport; a
    // window that is no pane and has no viewport gets UIF_NOT_OPENED.
    return window.isPane() ? UIF_BAD_OP : window.viewport ? UIF_OK : UIF_NOT_OPENED;
  };
  return onWindow("UIFsetWindowIcon", {{"windowId", windowId}, {"iconpath", iconpath}}, windowId, check,
                  UIF_NOT_FOUND);
}

int UIFpopWindowToFront(UIFwindowId_t windowId) {
  return onWindow("UIFpopWindowToFront", {{"windowId", windowId}}, windowId, [](UIFwindow_t& window) {
    // Raising works on the viewport, so a window that isShown rejects ends here with
    // UIF_NOT_OPENED and the order on the screen stays.
    if (!window.isShown()) return UIF_NOT_OPENED;
    UIFraiseViewport(window.viewport);
    return UIF_OK;
  });
}

int UIFsetCursor(UIFwindowId_t windowId, int cursorType) {
  return onWindow("UIFsetCursor", {{"windowId", windowId}, {"cursorType", cursorType}}, windowId,
                  [&](UIFwindow_t& window) {
                    // The type is stored in each piece of the split ring, so that a split window
                    // has one cursor type in all its parts.
                    for (UIFwindow_t* piece : splitRingOf(window)) piece->cursorType = cursorType;
                    // This call is given no type, so the pieces must hold the new one before it
                    // runs.
                    showCursorForFocus();
                  });
}

int UIFsetCheckRects(UIFwindowId_t windowId, bool check) {
  return onWindow("UIFsetCheckRects", {{"windowId", windowId}, {"check", check}}, windowId,
                  [&](UIFwindow_t& window) {
                    // A split window gets this setting in all its pieces, unlike clearOnUpdate,
                    // autoScroll and jumpCursor, which are set in the one record that the id
                    // names.
                    for (UIFwindow_t* piece : splitRingOf(window)) piece->checkRects = check;
                  });
}

int UIFsetDamageControl(UIFwindowId_t windowId, bool on) {
  return onWindow("UIFsetDamageControl", {{"windowId", windowId}, {"on", on}}, windowId,
                  [&](UIFwindow_t& window) {
                    for (UIFwindow_t* piece : splitRingOf(window)) piece->damageControl = on;
                  });
}

int UIFclearOnUpdate(UIFwindowId_t windowId, bool clear) {
  return onWindow("UIFclearOnUpdate", {{"windowId", windowId}, {"clear", clear}}, windowId,
                  [&](UIFwindow_t& window) { window.clearOnUpdate = clear; });
}

int UIFsetAutoScroll(UIFwindowId_t windowId, bool on) {
  return onWindow("UIFsetAutoScroll", {{"windowId", windowId}, {"on", on}}, windowId,
                  [&](UIFwindow_t& window) { window.autoScroll = on; });
}

int UIFsetJumpCursor(UIFwindowId_t windowId, bool on) {
  return onWindow("UIFsetJumpCursor", {{"windowId", windowId}, {"on", on}}, windowId,
                  [&](UIFwindow_t& window) { window.jumpCursor = on; });
}

int UIFenableSoftClip(UIFwindowId_t windowId, bool on) {
  return onWindow("UIFenableSoftClip", {{"windowId", windowId}, {"on", on}}, windowId,
                  [&](UIFwindow_t& window) {
                    // The call that sets soft clipping names no window, so the window has to be
                    // selected first; if that fails, the setting is left alone.
                    if (UIFselRecordVp(window)) setSoftClipping(on);
                  });
}

// Every window keeps its whole picture anyway.
int UIFenableBackingStore(bool on) {
  return traced("UIFenableBackingStore", {{"on", on}}, [] { return UIF_OK; });
}

int UIFgetWindowAttr(UIFwindowId_t windowId, int attribute, int& attrVal) {
  const arguments_t arguments = {{"windowId", windowId}, {"attribute", attribute}, out("&attrVal", attrVal)};
  return onWindow("UIFgetWindowAttr", arguments, windowId, [&](UIFwindow_t& window) {
    // The check keeps the index below inside the array; for a number outside the range attrVal is
    // left as it was.
    if (attribute < UIF_ATTR_COLOUR || attribute > UIF_ATTR_END_STYLE) return UIF_NOT_IMPLEMENTED;
    constexpr int NATIVE_KIND = 0;
    const drawing_state_t& now = window.drawing;
    // The order follows the attribute numbers: UIF_ATTR_COLOUR gives index 0 and so the colour. A
    // new attribute needs its entry at the matching place and a wider range check.
    const int values[] = {now.colour, now.background, now.font, NATIVE_KIND, now.lineWidth, now.endStyle};
    attrVal = values[attribute - UIF_ATTR_COLOUR];
    return UIF_OK;
  });
}

}  // namespace kavit
