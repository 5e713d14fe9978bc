// For commands that may open connections without being asked to: the message line then tells how many.
#pragma once

#include "design/design.h"
#include "design/records/statistics.h"
#include "editor/windows/message_line.h"
#include "runtime/text/formatted.h"

namespace kavit::editor {

// A part or a fan-out that moves may leave what it was connected to, a shield is still to be connected, and
// a delta may be that of another design.
class opened_connections_t {
 public:
  explicit opened_connections_t(const design_t& design)
      : opened_connections_t(design, openConnectionCount(design)) {}
  opened_connections_t(const design_t& design, int before) : design_(design), before_(before) {}
  void tell(message_line_t& line) const {
    if (const int now = openConnectionCount(design_); now > before_)
      line.addNote(formatted("%d connection(s) opened", now - before_));
  }

 private:
  const design_t& design_;
  const int before_;
};

}  // namespace kavit::editor
