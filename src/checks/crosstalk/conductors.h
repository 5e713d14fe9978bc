// The board as the crosstalk check sees it: which nets cause noise and which suffer from it, straight pieces
// of track, and the copper that may stand between two of them.
#pragma once

#include <optional>
#include <vector>

#include "checks/crosstalk/coupling_tables.h"
#include "design/items/item.h"

namespace kavit {

struct design_t;

// What the class of a net says about its signal. All 0 without a class.
struct signal_t {
  double amplitude = 0, riseTime = 0;  // volts, seconds
  // How much of the difference counts where tracks are not parallel; 0: such tracks do not couple.
  double lengthFactor = 0, separationFactor = 0;
};
signal_t signalOf(const net_t& net);

// The noise that a net may pick up, in volts. Without an allowance above 0 it is never a victim.
double xtalkNetLimit(const net_t& net);
// Whether the one net causes noise in the other one, if that has an allowance.
bool isXtalkPair(const net_t& inducer, const net_t& victim);

// The centre line of a straight track, without what lies within the pads and vias at its ends.
struct track_segment_t : conductor_t {
  const item_t* track = nullptr;
  line_t line;

  coord_t halfWidth() const { return (width + 1) / 2; }
};
std::optional<track_segment_t> segmentOf(const item_t& item);

// Power planes take no part.
bool carriesSignals(const design_t& design, int layer);
// The straight tracks, shapes of pads and vias, and copper areas whose boxes touch a box.
std::vector<const item_part_t*> collectXtalkCandidates(const design_t& design, const box_t& box, int layer);

struct copper_edge_t {
  edge_t edge;
  box_t box;
  const item_t* item = nullptr;
};
// The outlines of candidates, as far as they reach into a box.
std::vector<copper_edge_t> edgesWithin(const std::vector<const item_part_t*>& candidates, const box_t& box);

}  // namespace kavit
