// The router follows the mouse: one end of a connection is routed to the cursor anew at every step, and the
// rest of the connection runs on from there. The editor calls it with plain points.
#pragma once

#include <string>
#include <vector>

#include "tools/route/route_session.h"

namespace kavit {

class semi_auto_route_t final : public route_session_t {
 public:
  semi_auto_route_t(router_t& router, undo_brackets_t& undo) : route_session_t(router, undo, "Semi-auto") {}
  ~semi_auto_route_t() override { end(); }

  // From the nearer end of the connection at the point.
  bool startRtp(point_t point, bool keepSelection);
  void doRtp(point_t cursor);
  // Why no way was found to where the cursor was last, or a click there does not end the route. Else empty.
  std::string obstacle();
  // Keeps what is routed. True when that has reached the far end, and is joined to it.
  bool fixRtp();
  // Takes away what was routed since the last fix.
  void endRtp();
  // A step is running. Events that arrive meanwhile find the calls above without effect.
  bool doingRtp() const { return busy_; }

 private:
  bool settleAndJoin();
  item_t& farItem() const;
  bool isOnOtherNet(point_t cursor) const;
  bool isAtFarEnd(point_t point) const;
  bool farEndIsOnLayer() const;
  bool routeTo(point_t target);

  bool busy_ = false, foundNoWay_ = false;
};

}  // namespace kavit
