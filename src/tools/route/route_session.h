// What manual and semi-automatic routing have in common: one net, a tail that follows the cursor, a name in
// the message line, and one step to undo from start to end.
#pragma once

#include <optional>
#include <string>

#include "design/interaction/tool_session.h"
#include "tools/pushed_nets.h"
#include "tools/route/route_tail.h"

namespace kavit {

struct router_t;
class undo_brackets_t;

class route_session_t : public tool_session_t {
 public:
  net_t* net() const { return net_; }  // null while the session is not active
  overlay_t overlay() const override;

 protected:
  // Router and brackets must outlive the session.
  route_session_t(router_t& router, undo_brackets_t& undo, std::string name);

  void begin(net_t& net);
  void finishMove();  // finishStep for a step that only followed the cursor
  // The tail goes, and what it has pushed aside comes back.
  void takeUpTail();
  // What was pushed aside for what is fixed now stays there.
  void keepPushed();
  // Fixes the tail, unless a track of it ends on a pad or via of the net that has no room for copper on that
  // layer: a file would not tell them from joined ones. Such a tail goes.
  void settleTail();
  // At something that the route can end on; on another layer only pads count, and the end of the connection.
  bool aimsAtGoal(bool onItsLayer);
  bool aimsAtOtherLayer() { return aimsAtGoal(false) && !aimsAtGoal(true); }
  // Completes the route at copper of the net that it touches. Returns whether there is any.
  bool joinReached();
  // A route that only came back to a track it was joined to already can go on from there.
  bool resumeAt(point_t at);
  // Takes away what the route shows besides the net.
  virtual void tidyUp() {}

  router_t& router_;
  route_tail_t tail_{design_};
  point_t aimedAt_{};      // the cursor, on the grid, the last leg or a goal
  bool hasFixed_ = false;  // anything; else what the session pushed aside goes back at its end

 private:
  void keep() override;
  void takeBack() override;
  void leave();

  undo_brackets_t& undo_;
  const std::string name_;
  net_t* net_ = nullptr;
  std::optional<pushed_nets_t> allPushed_, pushed_;  // since the start, and for the tail
  bool followsCursor_ = false;
  bool endsOnItself_ = false;  // the way that was joined last
};

}  // namespace kavit
