// Turns the user's actions on windows, menus, icons and dialogues into the interpreter's events. While the
// interpreter is busy with one, pointer events wait their turn and menus and icons are dead.
#pragma once

#include <deque>
#include <string_view>
#include <vector>

#include "uic/application.h"
#include "uic/events/event_table.h"
#include "uif/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class hooks_t {
 public:
  explicit hooks_t(editor_t& editor) : editor_(editor) {}

  // An event of the user; none is offered while a macro executes.
  void hooksEvent(int code, uic::event_values_t values = {});
  // At once, also during a macro.
  void hooksEventNow(int code, uic::event_values_t values = {});
  void UICsendMsgEvent(std::string_view text);
  void UICsendDbgEvent(std::string_view text);
  // Whether anybody took it.
  bool UICsendInterruptEvent();
  void replayPendingEvents();

  // For the state machines of long operations.
  void hooksDisableUifEvents();
  void hooksEnableUifEvents();
  void hooksEnableUifEventsTemp() { letInputThrough(temporaryCount_); }
  void hooksDisableUifEventsTemp() { takeInputBack(temporaryCount_); }

  void hooksAddWindowActions(UIFwindowId_t window);
  UIFaction_t menuAction();
  void iconHook(int palette, UIFresourceId_t icon);
  // Closing the text window raises close_text.
  void catch_text_event(UIFwindowId_t window);
  // Pops up the menu below that entry of the top bar, and returns when it has closed.
  void display_menu(UIFresourceId_t item);

  // Makes an instance whose items raise events. The result is the framework's.
  int hooksCreateDialogue(UIFdialogueId_t dialogue, UIFresourceId_t resource);
  // The item, and all below it, raises the events of its kind instead.
  enum class item_events_t { generic, edit, list, radio };
  void catchItemEvents(UIFdialogueId_t dialogue, UIFresourceId_t item, item_events_t kind);
  // The modal form returns when the dialogue has closed.
  void display_dialogue(UIFdialogueId_t dialogue) { display(dialogue, true); }
  void display_dialogue_nonmod(UIFdialogueId_t dialogue) { display(dialogue, false); }
  void closeDialog(UIFdialogueId_t dialogue);
  void closeAllDialogues();  // without events
  bool waitsInDialogue() const;

  // What the dialogue for yes and no asks when a machine shows it next.
  static void askNext(const std::string& question);

  // A box; for a macro, a line on the error stream.
  void hooksAlert(std::string_view text, uic::alert_t kind);
  // Over a dialogue the error is that of the field with the cursor in it, which is named.
  void hooksErrorShow(std::string_view text);
  void hooksWarningShow(std::string_view text) { hooksAlert(text, uic::alert_t::warning); }
  void hooksInformationShow(std::string_view text) { hooksAlert(text, uic::alert_t::information); }

 private:
  struct pointer_event_t {
    int code;
    point_t point;
  };
  struct shown_dialogue_t {
    UIFdialogueId_t id;
    bool modal;
  };

  template <class... Values>
  void raise(int code, const Values&... values);
  void requireMachines(int result, int line) const;
  void letInputThrough(int& count);
  void takeInputBack(int& count);
  void pointerAction(int code, point_t point);
  void updateAction(UIFregion_t region, bool resized);
  void itemAction(item_events_t kind, UIFdialogueId_t dialogue, UIFresourceId_t item, int action);
  void display(UIFdialogueId_t dialogue, bool modal);
  void putCursorBack();

  editor_t& editor_;
  std::deque<pointer_event_t> pending_;
  std::vector<shown_dialogue_t> shown_;
  point_t savedCursor_;
  int busyCount_ = 0;
  int temporaryCount_ = 0, menuCount_ = 0;  // reasons to let input through all the same
  bool accepting_ = true;
  bool closing_ = false, updating_ = false, interrupting_ = false;
};

}  // namespace kavit::editor
