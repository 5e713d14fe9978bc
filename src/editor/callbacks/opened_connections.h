// For commands that may open connections without being asked to: the message line then tells how many.
#pragma once

#include "design/design.h"
#include "editor/windows/message_line.h"
#include "runtime/text/formatted.h"

namespace kavit::editor {

// A part or a fan-out that turns may leave what it was connected to, a shield is still to be connected, and
// a delta may be that of another design.
class opened_connections_t {
 public:
  explicit opened_connections_t(const design_t& design) : design_(design), before_(count()) {}
  void tell(message_line_t& line) const {
    if (const size_t now = count(); now > before_)
      line.addNote(formatted("%zu connection(s) opened", now - before_));
  }

 private:
  size_t count() const {
    size_t open = 0;
    for (const auto& net : design_.nets) open += net->connections.size();
    return open;
  }

  const design_t& design_;
  const size_t before_;
};

}  // namespace kavit::editor
