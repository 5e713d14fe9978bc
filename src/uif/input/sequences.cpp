/*
 * Gives device input its meaning. carryOutInput sends a character to UIFkeyEvent and anything else
 * to UIFdecodeEscape, which picks the receiver by the sequence's letter: pointer, keys, notices,
 * queued events or a hook. Behind the letter f, functionWord reads a further word for mouse
 * buttons and keys. startSequences must run before hooks are set, because it clears them as well
 * as telling the device which button words to send.
 */
#include "uif/input/sequences.h"

#include <sstream>
#include <string_view>
#include <utility>

#include "device/device.h"
#include "runtime/program/log.h"
#include "uif/core/call_frame.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/internal_events.h"
#include "uif/input/keys.h"
#include "uif/input/notices.h"
#include "uif/input/pointer.h"

namespace kavit {
namespace uif {
namespace {

struct sequence_hooks_t {
  UIFaction_t quit;
  UIFaction_t iconise;
} sequenceHooks;

// topL is split, its x coming first and its y last: "10 20 110 90" gives topL (10, 90) and botR
// (110, 20). Fewer than four numbers give none, which noticeExposed takes for all of the viewport.
std::optional<UIFrect_t> rectangleIn(const std::string& text) {
  UIFrect_t rect;
  const bool complete =
      !!(std::istringstream(text) >> rect.topL.x >> rect.botR.y >> rect.botR.x >> rect.topL.y);
  return complete ? std::optional(rect) : std::nullopt;
}

// Complains when the line goes on behind so many characters.
void expectLineEnd(const std::string& text, size_t length) {
  // Only logs; the caller carries on with the word. "ld" passes at length 2, "ldx" reports the x.
  if (text.size() <= length) return;
  logPrintf("input stream NOT newline - %d [%c]\n", text[length], text[length]);
  logPrintf("gin view is %ld\n", static_cast<long>(ginGetViewStream()));
}

void buttonChanged(char button, button_change_t change) {
  if (button == 'r') {
    if (change != button_change_t::released) rightButtonPressed();
    return;
  }
  // The middle button works as the left one with a modifier, set before uifLeftButton runs and
  // taken away after the release, so that handlers of both find it held.
  if (button == 'm') setModifier(UIF_MIDDLE_BUTTON, true);
  uifLeftButton(change);
  // A double click that counts as a press has a release of its own to come.
  if (change == button_change_t::released) setModifier(UIF_MIDDLE_BUTTON, false);
}

// Buttons, named keys and the keypad.
void functionWord(const std::string& word) {
  const char first = word.empty() ? '\0' : word[0];
  if (const size_t button = std::string_view("lmr").find(first); button != std::string_view::npos) {
    expectLineEnd(word, 2);
    return buttonChanged(first, word[1] == 'u' ? button_change_t::released : button_change_t::pressed);
  }
  // Capitals are double clicks: M stands at 1, and "lmr"[1] turns it back to m.
  if (const size_t button = std::string_view("LMR").find(first); button != std::string_view::npos)
    return buttonChanged("lmr"[button], button_change_t::doubleClicked);
  if (const std::optional<int> key = namedKey(first)) {
    expectLineEnd(word, 1);
    return UIFkeyEvent(*key);
  }
  if (first == 'U') return uifHoldFired();
  if (first == 'i') {
    // The hook runs as a copy, so it may be replaced while it runs; a result of zero leaves the
    // iconising to UIFiconise.
    if (!UIFaction_t(sequenceHooks.iconise)(0)) UIFiconise("", "");
  } else if (const std::optional<int> number = numberIn(word)) {
    keypadKey(*number);
  }
}

void UIFdecodeEscape(const input_t& input) {
  const std::string& text = input.text;
  // The mark stands behind the number: "65u" is key 65 released, and numberIn stops at the u.
  const bool released = text.ends_with('u');
  switch (input.letter) {
    case '\0':
      return;
    case 'D':
      return expectLineEnd(text, 0);
    case MOVE_LETTER:
      ginSetRawCursorPos(input.position);
      return uifPointerMoved(input.position);
    case EVENT_LETTER:
      return handleQueuedEvent(input.eventType, input.eventArgument);
    case ENTRY_LETTER:
      return pointerEntered(numberIn(text).value_or(0));
    case 'f':
      return functionWord(text);
    case CONTROL_LETTER:
      if (const auto key = numberIn(text)) modifierKey(*key, released);
      return;
    case 'k':
      if (const auto key = numberIn(text)) functionKey(*key, released);
      return;
    case 'v':
      return setNoticeTarget(numberIn(text).value_or(0));
    case 'w':
      return noticeResized();
    case 'r':
    case 'R':
      return noticeExposed(rectangleIn(text));
    case 'c':
      uifRequestClose(numberIn(text).value_or(0));
      return;
    case 'M':
      return dpxNotifyEvent(UIF_PEER_MESSAGE_EVENT, numberIn(text).value_or(0));
    case 'z':
      UIFaction_t(sequenceHooks.quit)(UIF_NONE, 0);
      return;
    default:
      logPrintf("ERROR : unrecognised <esc> %d\n", static_cast<unsigned char>(input.letter));
  }
}

}  // namespace

std::optional<int> numberIn(const std::string& text) {
  int number = 0;
  // An empty text, one that does not start with a number, or a number too large for an int gives
  // none.
  return std::istringstream(text) >> number ? std::optional(number) : std::nullopt;
}

void carryOutInput(const input_t& input) {
  if (input.character)
    UIFkeyEvent(*input.character);
  else
    UIFdecodeEscape(input);
}

void startSequences() {
  sequenceHooks = {};
  vddSetAppHooks([] { return "fld"; }, [] { return "flu"; });
  // The f is the sequence's letter, and the rest is what functionWord reads: l, m or r, then d or
  // u.
  vddSetMouseLeftDownMacro("fld");
  vddSetMouseLeftUpMacro("flu");
  vddSetMouseMiddleDownMacro("fmd");
  vddSetMouseMiddleUpMacro("fmu");
  vddSetMouseRightDownMacro("frd");
  vddSetMouseRightUpMacro("fru");
}

}  // namespace uif

using namespace uif;

int UIFsetWaitLoopHook(UIFaction_t hook) {
  sequenceHooks.quit = std::move(hook);
  return UIF_OK;
}

int UIFsetIconiseAction(UIFaction_t ftn) {
  const auto print = [&] { trace("\n/* ftn = 0x%x;\nUIFsetIconiseAction(ftn); */\n", tracedAddress(&ftn)); };
  return tracedAs("UIFsetIconiseAction", print, [&] {
    sequenceHooks.iconise = std::move(ftn);
    return UIF_OK;
  });
}

// The window system chooses the picture and the name of an iconised window, so these two only trace theirs.
int UIFsetDefaultIconise(std::string_view iconPath, std::string_view iconName) {
  return traced("UIFsetDefaultIconise", {{"iconPath", iconPath}, {"iconName", iconName}},
                [] { return UIF_OK; });
}

int UIFiconise(std::string_view iconPath, std::string_view iconName) {
  return traced("UIFiconise", {{"iconPath", iconPath}, {"iconName", iconName}}, [] {
    viconiseAll();
    return UIF_OK;
  });
}

int UIFdeiconise() {
  return traced("UIFdeiconise", {}, [] {
    vdeiconiseAll();
    return UIF_OK;
  });
}

}  // namespace kavit
