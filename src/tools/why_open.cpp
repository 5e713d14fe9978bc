#include "tools/why_open.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "router/search/crossing_prices.h"
#include "runtime/text/formatted.h"

namespace kavit {

bool hasPadsShutBy(const design_t& design, int angle) {
  return std::ranges::any_of(design.nets, [angle](const auto& net) {
    return std::ranges::any_of(itemsOf(*net),
                               [angle](const item_t* item) { return angleShutsPad(*item, angle); });
  });
}

std::string whyOpen(const design_t& design) {
  const auto endsAtShutPad = [&](const item_t& connection) {
    return std::ranges::any_of(
        std::array{connection.start.first(), connection.end.first()},
        [&](const item_t* end) { return end && angleShutsPad(*end, design.options.angle); });
  };
  int inFixedNets = 0, atShutPads = 0;
  for (const net_t* net : selectedNets(design))
    for (const item_t* connection : net->connections) {
      if (!connection->selected) continue;
      if (net->fixState == net_fix_t::fixed)
        ++inFixedNets;
      else
        atShutPads += endsAtShutPad(*connection);
    }

  std::string reasons;
  if (inFixedNets > 0) reasons = formatted("%d in fixed nets", inFixedNets);
  if (atShutPads > 0)
    reasons += (reasons.empty() ? "" : ", ") + formatted("%d need Angles set to Any", atShutPads);
  return reasons.empty() ? "" : "Open: " + reasons;
}

}  // namespace kavit
