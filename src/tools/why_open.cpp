#include "tools/why_open.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "router/search/crossing_prices.h"
#include "runtime/text/formatted.h"
#include "tools/hidden_items.h"

namespace kavit {

bool hasPadsShutBy(const design_t& design, int angle) {
  return std::ranges::any_of(design.nets, [angle](const auto& net) {
    return std::ranges::any_of(itemsOf(*net),
                               [angle](const item_t* item) { return angleShutsPad(*item, angle); });
  });
}

std::string whyOpen(const design_t& design) {
  const auto isShut = [&](const item_t* end) { return end && angleShutsPad(*end, design.options.angle); };
  int inFixedNets = 0, outside = 0, atShutPads = 0, others = 0;
  for (const net_t* net : selectedNets(design))
    for (const item_t* connection : net->connections) {
      if (!connection->selected) continue;
      if (net->fixState == net_fix_t::fixed)
        ++inFixedNets;
      else if (leadsOutside(design, *connection))
        ++outside;
      else if (isShut(connection->start.first()) || isShut(connection->end.first()))
        ++atShutPads;
      else
        ++others;
    }

  std::string reasons;
  for (const auto& [count, reason] : {std::pair{inFixedNets, "in fixed nets"},
                                      {outside, "lead outside"},
                                      {atShutPads, "need Angles set to Any"}})
    if (count > 0) reasons += (reasons.empty() ? "Open: " : ", ") + formatted("%d %s", count, reason);
  if (const std::string hidden = hiddenText(design, hidden_t::connections); !hidden.empty())
    reasons += (reasons.empty() ? "Open: " : ", ") + hidden;
  return reasons.empty() || others == 0 ? reasons : reasons + formatted(", %d more", others);
}

}  // namespace kavit
