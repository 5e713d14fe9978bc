// Turns the user's actions on windows, menus, icons and dialogues into the interpreter's events.
#pragma once

#include <string_view>

#include "uif/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class hooks_t {
 public:
  explicit hooks_t(editor_t& editor) : editor_(editor) {}

  // Makes an instance whose items raise events. The result is the framework's.
  int hooksCreateDialogue(UIFdialogueId_t dialogue, UIFresourceId_t resource);
  // The modal form returns when the dialogue has closed.
  void display_dialogue(UIFdialogueId_t dialogue);
  void display_dialogue_nonmod(UIFdialogueId_t dialogue);
  void closeDialog(UIFdialogueId_t dialogue);
  // Closing the text window raises close_text.
  void catch_text_event(UIFwindowId_t window);

  // A box; for a macro, a line on the error stream.
  void hooksErrorShow(std::string_view text);
  void hooksWarningShow(std::string_view text);
  void hooksInformationShow(std::string_view text);

 private:
  editor_t& editor_;
};

}  // namespace kavit::editor
