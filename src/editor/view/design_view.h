// The picture of the design in the graphics window, as the rest of the editor sees it. It is made before the
// windows exist, and lives on from design to design.
#pragma once

#include "geometry/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class design_view_t {
 public:
  explicit design_view_t(editor_t& editor) : editor_(editor) {}

  // Draws what the design has told of since the last call. Called after every callback, and during long
  // operations; it costs next to nothing when there is no news.
  void drawChanges() {}
  // Set by all drawing; the event glue flushes the display after an event that drew.
  bool drawnSinceEvent = false;

  // These nest. The last resume asks for a repaint if told to.
  void suspendRedraw() {}
  void resumeRedraw(bool /*repaint*/) {}
  bool redrawPending() const { return false; }

  // Makes the box the world area and the view that resetting the magnification returns to. Then shows what
  // the settings ask for, or else all of it.
  void showFirstView(const box_t& /*designWindowBox*/) {}
  // A peer's word on what that box is.
  void setWorldViewBox(const box_t& /*designWindowBox*/) {}
  void fitViewToSelection() {}
  // By how much everything is drawn larger than it is.
  coord_t drawOversizeValue() const { return 0; }

 private:
  [[maybe_unused]] editor_t& editor_;
};

}  // namespace kavit::editor
