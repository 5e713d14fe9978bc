// The built-in alert and prompt.
#include <algorithm>
#include <array>

#include "runtime/program/log.h"
#include "screen/messages.h"
#include "uif/core/call_frame.h"
#include "uif/core/layers.h"
#include "uif/dialogues/item_states.h"
#include "uif/dialogues/resources.h"

namespace kavit {

using namespace uif;

namespace {

constexpr size_t MAX_MESSAGE_LENGTH = 511;
// The resources have room for so many lines; for more the dialogue grows.
constexpr int LINES_LAID_OUT = 2;
constexpr coord_t LINE_HEIGHT = 18;
// Nobody reacts sooner to what appears: the key or click was meant for what was there before, and so is a
// key for as long as it is held.
constexpr int64_t TIME_TO_SEE = 250;  // milliseconds

// The text goes into `severalLines` or `oneLine`, the other being emptied, and is wrapped at
// `columns` characters.
struct message_box_t {
  UIFdialogueId_t dialogueId;
  UIFresourceId_t icon, severalLines, oneLine;
  int columns;
};
constexpr message_box_t ALERT{UIF_ALERT_DIALOGUE, -32749, -32748, -32747, 60};
constexpr message_box_t PROMPT{UIF_PROMPT_DIALOGUE, -32765, -32761, -32760, 50};
constexpr UIFresourceId_t ALERT_TITLE = -32750;  // the dialogue itself

struct alert_kind_t {
  int icon;
  std::string_view title;
};
// Indexed by alertType - UIF_ERROR_ALERT, so the order has to follow the codes: UIF_WARNING_ALERT,
// 2, picks entry 1.
constexpr std::array<alert_kind_t, 3> ALERT_KINDS{{{UIF_ERROR_ICON, "Error Dialog"},
                                                   {UIF_WARNING_ICON, "Warning Dialog"},
                                                   {UIF_INFORMATION_ICON, "Information Dialog"}}};

// The buttons stay at the foot, and all else moves up with the top.
void makeRoom(dialogue_t& dialogue, int lines) {
  const UIFdlgRes_t* resource = UIFfindDialogueRes(dialogue.root.resId);
  if (!resource) return;
  // Two lines or fewer need nothing extra; five lines give (5 - 2) * 18 = 54 pixels.
  const coord_t extra = std::max(lines - LINES_LAID_OUT, 0) * LINE_HEIGHT;
  for (const UIFdlgRes_t& child : resource->children) {
    UIFdlgItem_t* item = dialogue.item(child.id);
    if (!item || item->type == UIF_ITEM_PUSH_BUTTON) continue;
    // Counted from the resource, not from where the item is now, because the instance keeps its
    // state: a second long message would otherwise push the items up again. Item y runs upward, so
    // adding raises them.
    item->rect.topL.y = child.rect.topL.y + extra;
    item->rect.botR.y = child.rect.botR.y + extra;
  }
  // Corners are inclusive, hence the + 1: from 100 to 199 is a height of 100, and 154 with 54
  // extra.
  const auto [topL, botR] = resource->rect;
  UIFsetDialogueDimensions(dialogue.id,
                           UIFcentredDialogueRect(botR.x - topL.x + 1, botR.y - topL.y + 1 + extra));
}

// Only a button closes the prompt. Escape presses the one that says No or Cancel, which is the last.
UIFresourceId_t buttonOfEscape() {
  // Buttons without text are not visible and are passed over, so a prompt with only the first two
  // gives UIF_PROMPT_BUTTON_2.
  for (const UIFresourceId_t button : {UIF_PROMPT_BUTTON_3, UIF_PROMPT_BUTTON_2})
    if (const auto item = UIFfindItem(UIF_PROMPT_DIALOGUE, button); item && item->has(UIF_FLAG_VISIBLE))
      return button;
  return UIF_PROMPT_BUTTON_1;
}

// Waits until it has been closed.
int show(const message_box_t& box, int bitmap, std::string_view text, UIFresourceId_t& picked) {
  std::string message(text.substr(0, MAX_MESSAGE_LENGTH));
  const int lines = UIFwrapText(message, box.columns);
  if (const dialogue_ptr_t dialogue = UIFfindDialogue(box.dialogueId)) {
    if (UIFdlgItem_t* icon = dialogue->item(box.icon)) icon->bitmap = bitmap;
    // The unused item is emptied, as it may still hold the text of an earlier display.
    UIFsetItemText(*dialogue, box.severalLines, lines > 1 ? message : "", false);
    UIFsetItemText(*dialogue, box.oneLine, lines > 1 ? "" : message, false);
    makeRoom(*dialogue, lines);
  }
  // Shared, since the action outlives a display that could not wait.
  const auto answer = std::make_shared<UIFresourceId_t>(UIF_NONE);
  const int64_t seenFrom = screen::screenTime() + TIME_TO_SEE;
  const int result =
      UIFdisplayDialogue(box.dialogueId, true, [answer, seenFrom](int dialogueId, int resId, int action) {
        // With `seenFrom` at 10250, a key held since 10200 does nothing and the box stays open;
        // one held since 10250 counts.
        if (screen::keyHeldSince() < seenFrom) return 0;
        if (action == UIF_ITEM_SELECTED || action == UIF_ABORT) {
          // UIF_ABORT brings the dialogue's resource id, not a button, so the prompt puts a real
          // button in its place. The alert's caller ignores the value.
          const bool escapes = action == UIF_ABORT && dialogueId == UIF_PROMPT_DIALOGUE;
          *answer = escapes ? buttonOfEscape() : resId;
          UIFcloseDialogue(dialogueId);
        }
        return 0;
      });
  // On failure `picked` is left untouched and the message goes to stderr, so that its text is not
  // lost.
  if (result == UIF_OK)
    picked = *answer;
  else
    logFprintf(stderr, "%s\n", message.c_str());
  return result;
}

void setPromptButton(UIFresourceId_t buttonId, UIFbuttonText_t text, UIFresourceId_t defaultButton) {
  const auto button = UIFfindItem(UIF_PROMPT_DIALOGUE, buttonId);
  if (!button) return;
  // All three buttons are set for every prompt, since flags persist in the instance: one left out
  // now may have been visible last time.
  button->set(UIF_FLAG_VISIBLE | UIF_FLAG_ENABLED, text.has_value());
  button->set(UIF_FLAG_DEFAULT, buttonId == defaultButton);
  if (text) button->label = *text;
}

}  // namespace

int UIFalert(int alertType, std::string_view alertString) {
  return traced("UIFalert", {{"alertType", alertType}, {"alertString", alertString}}, [&] {
    if (alertType < UIF_ERROR_ALERT || alertType > UIF_INFORMATION_ALERT) return UIF_NOT_FOUND;
    const alert_kind_t& kind = ALERT_KINDS[alertType - UIF_ERROR_ALERT];
    int bitmap = NO_BITMAP;
    if (iconHooks().bitmapOf(kind.icon, bitmap) != UIF_OK) {
      // A string_view need not end in a zero, which %s requires, hence the copy.
      logFprintf(stderr, "%s\n", std::string(alertString).c_str());
      return UIF_NOT_FOUND;
    }
    if (const dialogue_ptr_t alert = UIFfindDialogue(UIF_ALERT_DIALOGUE))
      UIFsetItemText(*alert, ALERT_TITLE, kind.title, false);
    UIFresourceId_t ignored = UIF_NONE;
    return show(ALERT, bitmap, alertString, ignored);
  });
}

int UIFprompt(int iconId, std::string_view string, UIFbuttonText_t button1, UIFbuttonText_t button2,
              UIFbuttonText_t button3, UIFresourceId_t defaultButton, UIFresourceId_t& pickedButton) {
  const auto print = [&] {
    const arguments_t arguments = {{"iconId", iconId},
                                   {"string", string},
                                   {"button1", button1.value_or("NULL")},
                                   {"button2", button2.value_or("NULL")},
                                   {"button3", button3.value_or("NULL")},
                                   {"defaultButton", defaultButton}};
    trace("%s/* pickedButton = %x */\nUIFprompt(iconId, string, button1, button2, button3, defaultButton);\n",
          argumentLines(arguments).c_str(), tracedAddress(&pickedButton));
  };
  return tracedAs("UIFprompt", print, [&] {
    int bitmap = NO_BITMAP;
    // Looked up first, so that an icon error leaves the buttons and `pickedButton` as they were.
    if (const int error = iconHooks().bitmapOf(iconId, bitmap)) return error;
    setPromptButton(UIF_PROMPT_BUTTON_1, button1, defaultButton);
    setPromptButton(UIF_PROMPT_BUTTON_2, button2, defaultButton);
    setPromptButton(UIF_PROMPT_BUTTON_3, button3, defaultButton);
    return show(PROMPT, bitmap, string, pickedButton);
  });
}

int UIFwrapText(std::string& text, int width) {
  // A backslash and an n become a blank and a real line break, so the length stays the same.
  for (size_t at = 0; (at = text.find("\\n", at)) != std::string::npos;) text.replace(at, 2, " \n");
  const size_t room = std::max(width, 1);
  for (size_t start = 0; start < text.size();) {
    size_t end = std::min(text.find('\n', start), text.size());
    const bool endsInBlank = end > start && text[end - 1] == ' ';  // nobody sees whether it has room
    if (end - start - endsInBlank > room) {
      // The blank may lie just past the room, since it turns into the break. At width 5, "hello
      // world" breaks at index 5 into two lines of five.
      end = text.rfind(' ', start + room);
      // With no blank to use in this line, one is inserted: "abcdefgh" at width 5 becomes "abcde"
      // and "fgh".
      if (end == std::string::npos || end < start) text.insert(end = start + room, 1, ' ');
      text[end] = '\n';
    }
    start = end + 1;
  }
  // Empty text counts as one line.
  return 1 + static_cast<int>(std::ranges::count(text, '\n'));
}

}  // namespace kavit
