/*
 * Lets the user change a strategy as a list of lines and then offers to save it. editStrategy
 * takes the names as checkEdit has rewritten them, ends the strategy that is shown, and hands a
 * strategy_editor_t to the front's window. No file is written until that window has returned and
 * the user has agreed.
 */
#include "bulkrun/strategy_editor.h"

#include <cerrno>
#include <cstring>

#include "bulkrun/commands.h"
#include "bulkrun/file_names.h"
#include "bulkrun/help.h"
#include "bulkrun/strategy.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/scoped_value.h"

namespace kavit::bulkrun {

namespace {

// The blank last line is left out: "a", "b", "" gives "a\nb\n".
std::string textOf(const strategy_editor_t& editor) {
  std::string text;
  for (size_t i = 0; i + 1 < editor.lines().size(); ++i) text += editor.lines()[i] + "\n";
  return text;
}

// False when the user does not want it. What was typed is not lost, whatever becomes of the file.
bool offerToSave(session_t& session, const strategy_editor_t& editor, const std::string& file) {
  if (!session.front.askYesNo("Save into " + file + " ?")) return false;
  const std::string text = textOf(editor);
  if (replaceFile(file, text, withoutExtension(file) + ".bak")) return true;
  // Taken at once, before a later call can change errno.
  const int reason = errno;
  const bool isForbidden = reason == EACCES || reason == EPERM || reason == EROFS;
  std::string complaint = isForbidden ? "No permission to change file\r\n'" + file + "'."
                                      : "Could not save into '" + file + "'.\r\n" + std::strerror(reason);
  temporary_file_t kept(temporaryPlace());
  if (kept.write(text)) {
    kept.keep();
    complaint += "\r\nYour text is in " + kept.name() + ".";
  }
  session.showError(complaint);
  return true;
}

}  // namespace

// A missing file starts as one blank line. lines_ is read by way of file_, so file_ must stay
// declared before it.
strategy_editor_t::strategy_editor_t(session_t& session, std::string file)
    : session_(session), file_(std::move(file)), lines_(readLines(file_).value_or(lines_t())) {
  if (lines_.empty() || !lines_.back().empty()) lines_.emplace_back();
}

bool strategy_editor_t::insert(const std::string& line) {
  const std::optional<parsed_command_t> command = parseCommand(session_, line);
  if (!command) return false;
  // A line that asks for help shows the topic at once and does not go into the strategy.
  if (command->entry && command->entry->run == showHelpTopic) {
    showHelpTopic(session_, command->parameter);
  } else {
    // The index moves along with the selected line: an insertion at 1 into "x", "" leaves the
    // blank line selected, now at 2.
    lines_.insert(lines_.begin() + selected_++, command->echo);
    changed_ = true;
  }
  return true;
}

std::optional<std::string> strategy_editor_t::remove() {
  // This keeps the blank last line in place, so there is a line to select after each removal.
  if (selected_ + 1 >= lines_.size()) return std::nullopt;
  const std::string line = lines_[selected_];
  lines_.erase(lines_.begin() + selected_);
  changed_ = true;
  return line;
}

bool checkEdit(session_t& session, std::string& names) {
  if (!requireInteractive(session)) return false;
  std::vector<std::string> words = wordsOf(backslashToSlash(names));
  if (words.empty()) return session.requireJob();
  if (!session.resolveFileName(words[0], STRATEGY_FILES)) return false;
  if (words.size() > 3 || (words.size() == 3 && !keywordMatch(words[1], "to")))
    return session.showError("Syntax for edit command is:\r\nedit [<source> [to <destination>]]");
  // "a b" becomes "a to b"; editStrategy reads only the first and the last word.
  names = words.size() == 1 ? words[0] : words[0] + " to " + words.back();
  return true;
}

void editStrategy(session_t& session, const std::string& names) {
  // This must come before the state is set, because ending a strategy would turn checking back
  // into interactive.
  endStrategy(session);
  const scoped_value_t checking(session.state, interaction_t::checking);
  const std::vector<std::string> words = wordsOf(names);
  const std::string name = words.empty() ? session.parameters.job : words[0];
  const std::string found = findStrategyFile(session, name);
  strategy_editor_t editor(session, found.empty() ? withDefaultExtension(name, ".rtr") : found);
  session.front.runEditor(editor);

  // If the user declines the destination, changes are still offered to the source. A save that
  // failed counts as answered and ends here.
  if (words.size() > 1 && offerToSave(session, editor, withDefaultExtension(words.back(), ".rtr"))) return;
  if (editor.changed()) offerToSave(session, editor, editor.file());
}

}  // namespace kavit::bulkrun
