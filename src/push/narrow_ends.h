// Wide tracks whose round end is too close to something in the open. It counts only as far as what covers it
// reaches: a narrow track that goes on from there, a small pad or via, or at a boundary a pad of any size.
// Whoever takes that away sees here that the wide track keeps its distance.
#pragma once

#include <vector>

#include "design/items/item_store.h"
#include "design/items/wire_bonds.h"

namespace kavit {

struct design_t;
struct net_t;

// Whether a wide track that is fixed or held would come too close to something without this track or via.
bool coversFixedEnd(design_t& design, item_t& cover);
// The piece of such a track that is enough, cut off from the rest; null when it has none.
item_t* splitCoverOfFixedEnd(design_t& design, item_t& cover);

class narrow_ends_t {
 public:
  explicit narrow_ends_t(design_t& design) : design_(design) {}

  // Before a track or via goes. False when a fixed track needs it.
  bool watch(item_t& cover);
  // Before anything of the net may go or change its place. What fixed tracks need is held meanwhile.
  void watchAll(const net_t& net);
  // Before pads of the net, or what else its wide tracks end on, may leave their place.
  void watchEnds(const net_t& net);
  // While pads are on their way: whether the fixed tracks that they left keep the distance that they need.
  // They do where a pad comes back to the end of its track.
  bool fixedTracksAreClear(const std::vector<item_t*>& moved) const;
  // After the change: wide tracks that have come too close get narrow tips, or go where a pad at a boundary
  // has left them.
  void keepClear();

 private:
  // Where a wide track ends on something that covers it.
  struct neck_t {
    item_handle_t wide;
    point_t at;
    coord_t width;                          // that the end may have in the open; 0 for none
    std::vector<const net_t*> metAnyway{};  // to which the track is too close as it is
  };

  void narrowTip(item_t& wide, const neck_t& neck);

  design_t& design_;
  std::vector<neck_t> necks_;
  held_items_t held_;
};

// All of that for one net, while it lasts.
class kept_clear_t {
 public:
  kept_clear_t(design_t& design, const net_t& net) : ends_(design) { ends_.watchAll(net); }
  ~kept_clear_t() { ends_.keepClear(); }

 private:
  narrow_ends_t ends_;
};

}  // namespace kavit
