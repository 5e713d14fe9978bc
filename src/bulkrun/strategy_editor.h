// Editing a strategy: only lines that pass their command's check get in, in their normalised form.
#pragma once

#include <string>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

// What the editor's window works on. The last line is always empty, so that one can insert at the end.
class strategy_editor_t {
 public:
  strategy_editor_t(session_t& session, std::string file);

  // Before the selected line. False when it is refused.
  bool insert(const std::string& line);
  // Takes the selected line out and gives it back; nothing for the last one.
  std::optional<std::string> remove();
  void select(size_t line) { selected_ = line; }

  const std::string& file() const { return file_; }
  const lines_t& lines() const { return lines_; }
  size_t selected() const { return selected_; }
  bool changed() const { return changed_; }

 private:
  session_t& session_;
  std::string file_;
  lines_t lines_;
  size_t selected_ = 0;
  bool changed_ = false;
};

bool checkEdit(session_t& session, std::string& names);
void editStrategy(session_t& session, const std::string& names);

}  // namespace kavit::bulkrun
