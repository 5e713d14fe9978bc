// Moves items with the mouse, from pressing it to letting it go: picks what to move, chooses the way to drag
// it, and makes one step to undo of it all. The editor calls it with plain points.
#pragma once

#include <optional>

#include "design/items/item_store.h"
#include "tools/component_edit.h"
#include "tools/drag_90.h"
#include "tools/drag_step.h"

namespace kavit {

struct router_t;

enum class move_start_t { nothingThere, refused, started };

class drag_session_t {
 public:
  // Both must outlive the session. A design is closed only when no move is active.
  drag_session_t(router_t& router, undo_store_t& undo);
  drag_session_t(const drag_session_t&) = delete;
  drag_session_t& operator=(const drag_session_t&) = delete;
  ~drag_session_t() { endMove(); }

  // Takes what lies no farther from the cursor than the tolerance. A running move ends first. Why an item may
  // not be moved is told to the user.
  move_start_t startMoveSegment(point_t cursor, coord_t tolerance);
  void doMoveSegment(point_t cursor);
  void endMove();
  // The board is as it was before the start, and nothing can be done again.
  void cancelMove();

  bool isMoveActive() const { return isActive_; }
  const item_t* item() const { return item_; }  // null when nothing is left to drag
  coord_t cursorGrid() const;

 private:
  item_t* chooseItem(point_t cursor, coord_t tolerance) const;
  void begin(item_t& item);
  drag_step_t step(item_t& item, point_t cursor);
  drag_step_t stepCurved(item_t& item, point_t cursor);
  void leave();
  void routeComponent(const std::vector<item_handle_t>& items);

  router_t& router_;
  design_t& design_;
  undo_store_t& undo_;
  orthogonal_drag_t orthogonal_;
  std::optional<component_drag_t> component_;
  bool isActive_ = false;
  item_t* item_ = nullptr;
  point_t previous_;
  int undoLimit_ = 0;  // the user's, while a move is active
};

}  // namespace kavit
