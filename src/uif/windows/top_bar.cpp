/*
 * Opens and closes the strip at the top of a window and keeps the text of its last entry. The
 * message is stored with the top-level window, the pad string once for all windows, and
 * messageEntry joins the two. The menu hooks are told after a bar is registered, before it is
 * closed and when its message changes.
 */
#include "uif/windows/top_bar.h"

#include <utility>

#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/input/focus.h"
#include "uif/windows/entry.h"
#include "widgets/widgets.h"

namespace kavit {
namespace uif {
namespace {

constexpr size_t MESSAGE_LENGTH = 129;
constexpr size_t LONGEST_PAD = 64;
constexpr std::string_view USUAL_PAD = "        ";

std::string messagePad(USUAL_PAD);

// Always as long, so that a short message wipes out a long one.
std::string padded(std::string_view message) {
  std::string text(message);
  // Cuts as well as pads: a message of more than 129 characters loses its end.
  text.resize(MESSAGE_LENGTH, ' ');
  return text;
}

}  // namespace

std::string messageEntry(const UIFwindow_t& window) {
  // A window without an extension gives the pad and 129 blanks.
  return messagePad + padded(window.extension ? window.extension->message : "");
}

bool topBarResized(view_id topBar) {
  UIFcacheSelVp(topBar);
  wgtResizeTopBar(topBar);
  return true;
}

void resetMessagePad() {
  messagePad = USUAL_PAD;
}

}  // namespace uif

using namespace uif;

void UIFcreateTopBar(UIFwindow_t& window) {
  UIFwindowExt_t& extension = *window.extension;
  extension.topBar = wgtCreateTopBar(window.outerViewport());
  if (!extension.topBar) return;
  UIFregisterVp(extension.topBar, UIFrecordClass::topBar, extension.topBarMenuId, extension.topBarResId);
  menuHooks().topBarOpened(window);
  UIFcacheSelVp(extension.topBar);
  wgtBuildTopBar(extension.topBar);
  UIFrequestRedraw(extension.topBar);
}

void UIFcloseTopBar(UIFwindow_t& window) {
  if (!window.extension->topBar) return;
  menuHooks().topBarClosing(window);
  // The field is zeroed before the bar is taken down, so that code run by the calls below finds no
  // bar; the hook above still sees it.
  const view_id topBar = std::exchange(window.extension->topBar, 0);
  detachViewport(topBar);
  wgtCloseTopBar(topBar);
}

int UIFmessage(UIFwindowId_t windowId, std::string_view message) {
  const auto show = [&](UIFwindow_t& window) {
    UIFwindow_t& top = topWindowOf(window);
    // The id of a pane will do, as the message goes to its top-level window. It is stored even
    // when there is no bar yet.
    top.extension->message = padded(message);
    if (top.extension->topBar) menuHooks().messageChanged(top);
  };
  return onWindow("UIFmessage", {{"windowId", windowId}, {"message", message}}, windowId, show,
                  UIF_NOT_FOUND);
}

int UIFsetMessagePadString(std::string_view padString) {
  const auto print = [&] {
    trace("%sUIFsetMessagePadString(padString);\n", argumentLines({{"message", padString}}).c_str());
  };
  return tracedAs("UIFsetMessagePadString", print, [&] {
    // Cut to 64 characters. No bar is told, so the new pad shows when messageEntry is next called.
    messagePad = padString.substr(0, LONGEST_PAD);
    return UIF_OK;
  });
}

}  // namespace kavit
