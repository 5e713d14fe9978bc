// Moves items with the mouse, from pressing it to letting it go: picks what to move, chooses the way to drag
// it, and makes one step to undo of it all. The editor calls it with plain points.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "design/interaction/tool_session.h"
#include "design/items/item_store.h"
#include "runtime/scoped_value.h"
#include "tools/drag/drag_90.h"
#include "tools/drag/drag_step.h"
#include "tools/edit/component_edit.h"
#include "tools/known_tracks.h"
#include "tools/pushed_nets.h"

namespace kavit {

class undo_brackets_t;
struct router_t;

// For who takes a component by a pad while the option for that is off.
constexpr const char* DRAGS_NO_COMPONENTS = "Off in Options: Drag components";

enum class move_start_t { nothingThere, refused, started };

class drag_session_t final : public tool_session_t {
 public:
  // Both must outlive the session.
  drag_session_t(router_t& router, undo_brackets_t& undo);
  ~drag_session_t() override { end(); }

  // Takes what lies no farther from the cursor than the tolerance, which is that of the view unless given.
  // Why an item may not be moved is told to the user.
  move_start_t startMoveSegment(point_t cursor, std::optional<coord_t> tolerance = {});
  void doMoveSegment(point_t cursor);

  item_t* item() const;  // null when nothing is left to drag
  // Why the last step moved nothing, in words for the user, where that is known. Else empty.
  std::string obstacle() const;
  // What the user may not expect of where the item is now. Empty when there is nothing.
  std::string remark() const;
  // Its name, if a component is dragged and elsewhere now.
  std::string movedComponent() const {
    return component_ && component_->isElsewhere() ? component_->name() : "";
  }
  // Why the drag that has ended has left all as it was, or has not got as far as the pointer. Else empty.
  const std::string& whyUnmoved() const { return whyUnmoved_; }
  int openAtStart() const { return openAtStart_; }  // connections of the board
  coord_t cursorGrid() const;
  overlay_t overlay() const override;

 private:
  void keep() override;
  void takeBack() override;

  void begin(item_t& picked);
  bool joinLooseCopper(const std::vector<net_t*>& nets);
  item_t* joinLooseCopper(item_t& picked, const std::vector<net_t*>& nets);
  drag_step_t checkedStep(item_t& item, point_t cursor);
  std::optional<drag_step_t> stepOutOfErrors(item_t& item, point_t cursor);
  drag_step_t step(item_t& item, point_t cursor);
  drag_step_t stepCurved(item_t& item, point_t cursor);
  drag_step_t stepPoint(item_t& item, point_t cursor);
  drag_step_t stepSliding(item_t& item, point_t cursor);
  bool isFree() const;
  bool isHome() const;
  void followToEnd();
  void settleComponent();
  void settleRouting(item_t& dragged);
  void cutLooseCopper(item_t& dragged);
  void joinToNet(net_t& net);
  bool stoppedShort() const;
  bool canGoOn();
  std::string findWhyUnmoved() const;
  void leave();
  void routeComponent(const std::vector<item_handle_t>& items);

  router_t& router_;
  undo_brackets_t& undo_;
  orthogonal_drag_t orthogonal_;
  std::optional<component_drag_t> component_;
  std::optional<pushed_nets_t> pushed_;
  std::optional<known_tracks_t> tracksAtStart_;  // of the dragged net
  item_handle_t item_;
  struct home_t {
    box_t box;
    edge_t edge;  // of a track
    fix_state_t fixState = fix_state_t::unfixed;
    point_t grip;
    bool isLooseEnd = false;
  };
  home_t home_;  // of the item, where the drag began
  point_t previous_, cursor_;
  coord_t tolerance_ = 0;
  int openAtStart_ = 0;
  bool hasJoined_ = false;      // copper that only touched before, or has changed to be dragged
  bool isAtOddAngles_ = false;  // as it was taken, and so it may go on
  bool leavesPad_ = false;      // routing was taken on the pad of a component, which may have been meant
  std::string whyUnmoved_;
  std::optional<scoped_value_t<int>>
      oneUndoStep_;  // a move can be cancelled even when the user keeps no steps
};

}  // namespace kavit
