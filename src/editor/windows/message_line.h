// The text behind the menus, which tells what the editor is doing: the top of a stack of names. Most code
// reaches it through runtime/program/user_interface.h.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class message_line_t {
 public:
  explicit message_line_t(editor_t& editor) : editor_(editor) {}

  void pushOperationName(std::string_view name);
  void popOperationName();
  // On an empty stack the name is only shown.
  void operationNameSetTop(std::string_view name);
  void operationNameFlash(std::string_view name, int seconds);
  // Leaves the stack alone.
  void showOperationText(std::string_view text);

  // In place of all names until the user's next click or key: how a command went. An empty one ends it.
  void note(std::string_view text);
  // Behind what has been noted since.
  void addNote(std::string_view text);
  // Before the user's next click or key. While a macro plays, the note stays until another takes its place,
  // so that its user learns the last. Where nobody looks, each is printed.
  void endNote();

  size_t room() const;  // about so many characters are seen

  const std::string& text() const { return note_.empty() ? shown_ : note_; }
  size_t depth() const { return names_.size(); }

 private:
  void show() const;

  editor_t& editor_;
  std::vector<std::string> names_;
  std::string shown_;
  std::string note_;
  bool isOld_ = false;  // the note is of a command before the present one
};

}  // namespace kavit::editor
