// Copper of a net that came to lie on other copper of the same net.
#pragma once

namespace kavit {

struct design_t;
struct item_t;
struct net_t;

// Copper of another group of the item's net that a pad, via or junction lies on; null when there is none.
item_t* copperUnder(design_t& design, item_t& item);

// Joins what touches, in place of its open connections, and gives pads and vias the copper that tracks on
// them need. A net that is read from a file needs none of this.
void joinTouchingCopper(design_t& design, net_t& net);

}  // namespace kavit
