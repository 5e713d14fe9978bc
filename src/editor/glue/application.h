// The editor as the interpreter sees it: its event loops, what happens around a transition, its boxes and
// its dialogue items.
#pragma once

#include "uic/application.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class application_t : public uic::application_t {
 public:
  explicit application_t(editor_t& editor) : editor_(editor) {}

  // Handle all input that waits, or what the framework's mask names (UIF_FLUSH_UPDATES repaints). Neither
  // does anything inside the other or while a macro executes.
  void appFlushEvents();
  void appFlushInput(int mask);

 private:
  editor_t& editor_;
};

}  // namespace kavit::editor
