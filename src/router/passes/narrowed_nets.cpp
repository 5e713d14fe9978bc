/*
 * Measures for each net the length of tracks wider than netTrackWidth gives for their layer, and
 * that of its other tracks. The constructor takes the first measure and nets() compares it with
 * the present one, so the object has to be made before the run.
 */
#include "router/passes/narrowed_nets.h"

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/records/spacing_rules.h"

namespace kavit {

namespace {

constexpr double JOINT = 10000;  // 0.1 mm: shorter pieces only join others

}  // namespace

narrowed_nets_t::narrowed_nets_t(const design_t& design, const std::vector<net_t*>& nets) : design_(design) {
  for (const net_t* net : nets) before_.emplace_back(net, lengthsOf(*net));
}

std::vector<const net_t*> narrowed_nets_t::nets() const {
  std::vector<const net_t*> narrowed;
  for (const auto& [net, before] : before_) {
    const lengths_t now = lengthsOf(*net);
    // Both must hold: 50000 of wide track that becomes 30000 wide and 20000 other is reported,
    // while wide track that only became shorter is not.
    if (now.wide + JOINT < before.wide && now.other > before.other + JOINT) narrowed.push_back(net);
  }
  return narrowed;
}

narrowed_nets_t::lengths_t narrowed_nets_t::lengthsOf(const net_t& net) const {
  lengths_t sum;
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind)) continue;
    const coord_t width = asTrack(*item).width;
    const bool isWide = width > netTrackWidth(design_, net, item->layers.low, design_.options.widthType);
    (isWide ? sum.wide : sum.other) += itemLength(*item);
  }
  return sum;
}

}  // namespace kavit
