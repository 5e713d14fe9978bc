/*
 * Running operations keep their names on a stack, while the line itself shows either a note or the
 * text last asked for, the note taking precedence. Each change of the text goes through show(),
 * which draws only while this editor is in control and then hands drawing back to the graphics
 * window. Pushes and pops have to pair up, or a finished operation's name stays on the line.
 */
#include "editor/windows/message_line.h"

#include <algorithm>

#include "editor/editor.h"
#include "editor/peers/peers.h"
#include "editor/windows/main_window.h"
#include "runtime/program/log.h"
#include "runtime/system/system_services.h"
#include "uic/interpreter.h"
#include "uif/windows.h"

namespace kavit::editor {

void message_line_t::pushOperationName(std::string_view name) {
  showOperationText(names_.emplace_back(name));
}

void message_line_t::popOperationName() {
  if (!names_.empty()) names_.pop_back();
  showOperationText(names_.empty() ? "" : names_.back());
}

void message_line_t::operationNameSetTop(std::string_view name) {
  if (!names_.empty()) names_.back() = name;
  showOperationText(name);
}

void message_line_t::operationNameFlash(std::string_view name, int seconds) {
  pushOperationName(name);
  // Without the flush the name could be gone again before it reached the screen. The call blocks
  // while it sleeps.
  dspFlushAndSync();
  sleepSeconds(seconds);
  popOperationName();
}

void message_line_t::showOperationText(std::string_view text) {
  shown_ = text;
  show();
}

void message_line_t::note(std::string_view text) {
  // Cleared before the comparison, so that a repeated text counts as a note of the present command
  // though nothing is redrawn.
  isOld_ = false;
  if (note_ == text) return;
  note_ = text;
  show();
}

void message_line_t::addNote(std::string_view text) {
  // An old note is replaced, a present one extended: "A" and then "B" give "A. B".
  if (!text.empty()) note(note_.empty() || isOld_ ? std::string(text) : note_ + ". " + std::string(text));
}

void message_line_t::endNote() {
  if (!editor_.interpreter->UICinEventMacro() && !editor_.options.endAfterMacro) return note({});
  // A note already marked old has had its turn, so it is not printed again at the next click or
  // key.
  if (editor_.options.endAfterMacro && !isOld_ && !note_.empty()) errorLine("kavit: " + note_);
  isOld_ = true;
}

// The menus stand closer together where they would leave less than USUAL.
size_t message_line_t::room() const {
  constexpr int USUAL = 34, CHARACTER = 8, MENUS = 600, CLOSE_MENUS = 490;  // pixels but for the first
  int width = 0, height = 0;
  UIFgetWindowSize(MAIN_WINDOW, width, height);
  // At 800 pixels the usual menus leave 25 characters and the close ones 38, capped to 34, so 34
  // is the result. At 1000 the usual ones leave 50.
  const int beside = std::min((width - CLOSE_MENUS) / CHARACTER, USUAL);
  return static_cast<size_t>(std::max({(width - MENUS) / CHARACTER, beside, 0}));
}

void message_line_t::show() const {
  if (!CEDisInControl(editor_)) return;
  UIFmessage(MAIN_WINDOW, text());
  selectGraphicsView();
}

}  // namespace kavit::editor
