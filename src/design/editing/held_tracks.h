// Tracks of some nets that a command leaves alone, also the pieces into which a new route cuts them.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct net_t;

// Held for as long as it lasts: tidying takes away what doubles back, unless it is held. Deleting must be
// deferred meanwhile.
class held_tracks_t {
 public:
  held_tracks_t(design_t& design, const std::vector<net_t*>& nets,
                const std::function<bool(const item_t&)>& counts);
  held_tracks_t(const held_tracks_t&) = delete;
  held_tracks_t& operator=(const held_tracks_t&) = delete;
  ~held_tracks_t();

 private:
  design_t& design_;
  const std::vector<net_t*>& nets_;
  std::unordered_map<const item_t*, fix_state_t> before_;
};

}  // namespace kavit
