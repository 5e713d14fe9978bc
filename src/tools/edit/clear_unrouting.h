// Unrouting by hand. A wide track that goes on in a narrow one, or ends on a small pad, has less of a round
// end than one that ends in the open, so taking the narrow one away can bring the wide one too close to a
// neighbour.
#pragma once

#include <vector>

#include "design/items/item_store.h"

namespace kavit {

struct design_t;
struct net_t;

// As unrouteItems; a track that would come too close by that keeps a narrow tip. One that is fixed keeps all
// of the narrow track.
void unrouteKeepingClear(design_t& design, std::vector<item_t*> items);

// The same for other changes after which narrow tracks may be gone.
class narrow_ends_t {
 public:
  explicit narrow_ends_t(design_t& design) : design_(design) {}

  // Before the change. False when a fixed track needs the narrow one.
  bool watch(const item_t& narrow);
  // Before pads of the net, or what else its wide tracks end on, may leave their place.
  void watchEnds(const net_t& net);
  // While pads are on their way: whether the fixed tracks that they left keep the distance that they need.
  // They do where a pad comes back to the end of its track.
  bool fixedTracksAreClear(const std::vector<item_t*>& moved) const;
  // After it: gives narrow tips to the wide tracks that have come too close.
  void keepClear() const;

 private:
  // Where a wide track that is clear goes on in a narrow one, or ends on something as narrow.
  struct neck_t {
    item_handle_t wide;
    point_t at;
    coord_t width;  // of the narrow one
  };

  bool needsNarrowTrack(const track_item_t& wide, point_t at) const;
  void narrowTip(item_t& wide, const neck_t& neck) const;

  design_t& design_;
  std::vector<neck_t> necks_;
};

}  // namespace kavit
