/*
 * Reads delays from the rules of a net's class: time per length on a layer, time for a change of
 * layers, and whether a signal may come too early. Nothing is kept between calls, and a net
 * without a class gives 0 or false.
 */
#include "checks/delay_rules.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/file/description.h"
#include "design/records/component_pads.h"
#include "design/records/net.h"

namespace kavit {

double layerDelay(const net_t& net, int layer) {
  if (const rif_class_rec_t* rules = net.netClass())
    for (const rif_layer_delay_t& rule : rules->layerDelays)
      if (rule.layer == layer) return rule.delay;
  return 0;
}

double viaDelay(const net_t& net, int layerA, int layerB) {
  const rif_class_rec_t* rules = net.netClass();
  if (!rules || layerA == layerB) return 0;
  const layer_span_t change = spanOf(layerA, layerB);
  const rif_layer_change_delay_t* best = nullptr;
  const auto span = [](const rif_layer_change_delay_t& rule) { return spanOf(rule.from, rule.to); };
  for (const rif_layer_change_delay_t& rule : rules->layerChangeDelays) {
    const layer_span_t covered = span(rule);
    if (!covered.contains(change.low) || !covered.contains(change.high)) continue;
    if (best) {
      const layer_span_t other = span(*best);
      const int larger = (covered.high - covered.low) - (other.high - other.low);
      // The smaller span wins, among equal ones the one that starts lower, then the earlier rule.
      // For a change from 2 to 3, a rule for 2 to 4 replaces one for 1 to 4, and one for 1 to 3
      // then replaces that.
      if (larger > 0 || (larger == 0 && covered.low >= other.low)) continue;
    }
    best = &rule;
  }
  return best ? best->delay : 0;
}

bool hasLeastDelays(const net_t& net) {
  const rif_class_rec_t* rules = net.netClass();
  if (!rules || !net.ordered) return false;
  return !rules->delayWindows.empty() || std::ranges::any_of(itemsOf(net), [](const item_t* item) {
    const pin_info_t* pin = item->kind == item_kind_t::pad ? pinInfoOf(*item) : nullptr;
    return pin && pin->minDelay > 0;
  });
}

}  // namespace kavit
