// A route drawn with the mouse. Real tracks follow the cursor from the start object; fixing them makes their
// end the next start, until that touches copper of the net. The editor calls it with plain points.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "tools/route/leg_aim.h"
#include "tools/route/route_session.h"

namespace kavit {

class manual_route_t final : public route_session_t {
 public:
  manual_route_t(router_t& router, undo_brackets_t& undo) : route_session_t(router, undo, "Manual route") {}
  ~manual_route_t() override { end(); }

  // On the connection or copper at the point. Why it cannot start there is told to the user.
  bool startManRtp(point_t point, bool keepSelection);
  // Replaces the legs that are not fixed yet. end() takes them away.
  void doManRtp(point_t cursor);
  // True when the route is complete, or there is none.
  bool commitManualRoute();

  // Why no route begins, or its legs are not as wide or long as asked for, in words for the user. Else empty.
  std::string_view obstacle() const;

  std::vector<layer_t> swapLayerList();  // empty without a route in progress
  // Fixes the legs and goes on through a via. The current layer stays when there is no room for that.
  void attemptLayerSwap(layer_t layer);

  overlay_t overlay() const override;

 private:
  enum class hint_t {  // as the texts in obstacle()
    none,
    noNet,
    otherLayer,
    noRoomAtStart,
    noRoom,
    clickTriesTheRest,
    narrower,
    onPlane,
  };

  void tidyUp() override;
  item_t* pickStart(point_t point, bool keepSelection);
  bool startOn(item_t& picked, point_t point);
  void fitCornerToRoom(leg_aim_t& aim);
  void takeUpLegs();
  bool layLegs(const leg_aim_t& aim);
  bool layLeg(point_t to);
  void noteClearances(item_t& leg);
  void findGuide();
  bool commit();
  bool settleAndJoin();
  layer_t changeLayer(layer_t layer);

  std::optional<line_t> anchor_;
  int lastLegAngle_ = 0;
  point_t cursor_{};
  std::optional<point_t> missed_;  // what the last fixed leg was aimed at, when its angle led it past that
  hint_t hint_ = hint_t::none;
  std::optional<guide_mark_t> guide_;
  std::vector<item_with_clearance_t> clearances_;
};

}  // namespace kavit
