// The end of a route by hand that still follows the cursor: a plain chain of tracks and vias that hangs from
// the start object, with the open connection at its far end. Nothing of it is merged with older copper before
// it is settled, so discarding it restores the net exactly.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "design/items/item_store.h"

namespace kavit {

struct design_t;

class route_tail_t {
 public:
  explicit route_tail_t(design_t& design) : design_(design) {}

  item_t* start() const;       // null when the route is complete, or there is none
  item_t* end() const;         // the start object while the tail is empty
  item_t* connection() const;  // what remains to be routed; null when the route did not start from one
  std::vector<item_t*> joints() const;  // the junctions at the ends of its tracks
  bool contains(const item_t& item) const;
  box_t box() const;  // empty when it is

  // An empty tail at the item. The connection, if any, is attached to it.
  void startAt(item_t* item);
  void setConnection(item_t* connection);
  void resumeAt(item_t& item);  // elsewhere in the group that the connection leads from

  // Puts new items on the board, each attached to the one before it. A last track gets a junction at `to`.
  void extend(const std::vector<item_t*>& items, point_t to);
  void discard();
  // The tail becomes routing like any other, and its end the start object.
  void settle();
  // Makes one group of the start object and an item that it touches. The route is complete then.
  void join(item_t& reached);

 private:
  void moveConnection(item_t& from, item_t& to);
  bool liesBeyondConnection(const item_t& item) const;

  design_t& design_;
  item_handle_t start_, connection_;
  std::vector<item_handle_t> items_;  // from the start on
};

}  // namespace kavit
