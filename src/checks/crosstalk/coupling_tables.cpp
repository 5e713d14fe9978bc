/*
 * Sorts the crosstalk records of a design into nested maps and answers from them how strongly two
 * tracks couple. A lookup goes by victim layer, nearest victim width, inducer layer and nearest
 * inducer width, and then interpolates over the separation. A second map holds the reach of each
 * pair of layers, which tells the search how far to look before it asks for a coupling. Both maps
 * are filled by the constructor and only read afterwards.
 */
#include "checks/crosstalk/coupling_tables.h"

#include <algorithm>
#include <iterator>
#include <ranges>

#include "design/design.h"
#include "geometry/coordinate.h"

namespace kavit {

namespace {

// The lists are walked from the back. As try_emplace leaves an existing key alone, the entry
// nearest the back wins among duplicates; both are needed for that.
constexpr auto IN_FILE_ORDER = std::views::reverse;

// The entry for the nearest width, on a tie the larger one; null when there is none.
template <class Entry>
const std::pair<const coord_t, Entry>* nearestWidth(const std::map<coord_t, Entry>& table, coord_t width) {
  if (table.empty()) return nullptr;
  const auto larger = table.lower_bound(width);
  if (larger == table.begin()) return &*larger;
  const auto smaller = std::prev(larger);
  // With widths 100 and 200 in the table, 149 takes 100 (49 against 51) and 150 takes 200, since a
  // tie is not nearer.
  const bool smallerIsNearer =
      larger == table.end() || int64_t{width} - smaller->first < larger->first - width;
  return smallerIsNearer ? &*smaller : &*larger;
}

}  // namespace

xtalk_rule_table_t::xtalk_rule_table_t(const design_t& design) {
  for (const rif_victim_layer_t& layer : design.description.crosstalk | IN_FILE_ORDER)
    for (const rif_victim_width_t& victim : layer.widths | IN_FILE_ORDER) {
      // A layer gets its map only together with a width, so no map in victims_ is empty. The
      // lookup relies on that.
      victims_[layer.layer].try_emplace(victim.width, entryOf(victim));
      extendReach(layer.layer, victim);
    }
}

xtalk_rule_table_t::victim_entry_t xtalk_rule_table_t::entryOf(const rif_victim_width_t& victim) {
  victim_entry_t entry{victim.values[1] * PICOSECOND};
  for (const rif_inducer_layer_t& layer : victim.inducers | IN_FILE_ORDER) {
    by_inducer_width_t widths;
    for (const rif_inducer_width_t& inducer : layer.widths | IN_FILE_ORDER) {
      by_separation_t separations;
      for (const rif_separation_t& at : inducer.separations | IN_FILE_ORDER)
        separations.try_emplace(at.separation, coefficients_t{at.values[0], at.values[1] * PICOSECOND});
      widths.try_emplace(inducer.width, std::move(separations));
    }
    // The first record of an inducer layer holds as a whole: widths of a later one for the same
    // layer are not merged into it. It is stored even if it has no widths.
    entry.byInducerLayer.try_emplace(layer.layer, std::move(widths));
  }
  return entry;
}

void xtalk_rule_table_t::extendReach(int victimLayer, const rif_victim_width_t& victim) {
  constexpr int64_t FARTHEST = MAXCOORD / 4;  // so that a box grown by it stays within the coordinates
  for (const rif_inducer_layer_t& layer : victim.inducers)
    for (const rif_inducer_width_t& inducer : layer.widths) {
      // The access creates the reach as 0, so a pair whose separations leave no gap still has a
      // rule. That differs from no rule at all when other layers are searched.
      coord_t& reach = reaches_[{victimLayer, layer.layer}];
      for (const rif_separation_t& at : inducer.separations) {
        // From centre to centre becomes from edge to edge: separation 300 with widths 100 and 120
        // leaves 300 - 110 = 190.
        const int64_t gap = at.separation - (int64_t{victim.width} + inducer.width + 1) / 2;
        // The reach so far is the lower bound, so it only grows and ends as the largest gap,
        // capped at FARTHEST.
        reach = static_cast<coord_t>(std::clamp<int64_t>(gap, reach, FARTHEST));
      }
    }
}

std::optional<coord_t> xtalk_rule_table_t::xtalkPairRule(int victimLayer, int inducerLayer) const {
  const auto found = reaches_.find({victimLayer, inducerLayer});
  return found == reaches_.end() ? std::nullopt : std::optional(found->second);
}

int xtalk_rule_table_t::farthestLayer(int victimLayer, int step) const {
  int farthest = victimLayer;
  for (const auto& [layers, distance] : reaches_) {
    // Pairs with a reach of 0 do not count. Starting from the victim's own layer keeps layers on
    // the other side from winning.
    if (layers.first != victimLayer || distance <= 0) continue;
    farthest = step > 0 ? std::max(farthest, layers.second) : std::min(farthest, layers.second);
  }
  return farthest;
}

coupling_t xtalk_rule_table_t::coupling(conductor_t victim, conductor_t inducer, coord_t separation) const {
  coupling_t coupling;
  const auto onLayer = victims_.find(victim.layer);
  if (onLayer == victims_.end()) return coupling;
  const auto& [victimWidth, entry] = *nearestWidth(onLayer->second, victim.width);
  if (victimWidth != victim.width) coupling.status |= XTALK_OTHER_VICTIM_WIDTH;
  // The propagation depends on the victim alone and is given even if the inducer's layer has no
  // entry; the coefficients stay 0 then.
  coupling.propagation = entry.propagation;

  const auto inducers = entry.byInducerLayer.find(inducer.layer);
  if (inducers == entry.byInducerLayer.end() || inducers->second.empty()) return coupling;
  const auto& [inducerWidth, separations] = *nearestWidth(inducers->second, inducer.width);
  if (inducerWidth != inducer.width) coupling.status |= XTALK_OTHER_INDUCER_WIDTH;

  // The tracks of the table are put as far from edge to edge as the real ones are.
  const int64_t adjusted =
      separation + (int64_t{victimWidth} + inducerWidth) / 2 - (victim.width + inducer.width) / 2;
  // With 100 and 120 in the table, real widths 80 and 100 and separation 200, the lookup is at 200
  // + 110 - 90 = 220: the gap is 110 both times.
  interpolateXtalkCoefficients(separations, static_cast<coord_t>(std::clamp<int64_t>(adjusted, 0, MAXCOORD)),
                               coupling);
  return coupling;
}

// Beyond either end of the table the line through its last two entries goes on.
void xtalk_rule_table_t::interpolateXtalkCoefficients(const by_separation_t& table, coord_t separation,
                                                      coupling_t& coupling) {
  auto upper = table.lower_bound(separation);
  // A table with a single entry gives its values for any separation up to that entry. Beyond it
  // the size test below returns with no coupling.
  if (upper != table.end() && (upper->first == separation || table.size() == 1)) {
    coupling.backward = upper->second.backward;
    coupling.forward = upper->second.forward;
    return;
  }
  if (table.size() < 2) return;
  // These steps make sure that upper has a predecessor and is an entry itself. With 0.2 at 100 and
  // 0.1 at 200, a separation of 250 gives t = 1.5 and 0.05, and one of 50 gives t = -0.5 and 0.25.
  if (upper == table.begin()) ++upper;
  if (upper == table.end()) --upper;
  const auto& [from, low] = *std::prev(upper);
  const auto& [to, high] = *upper;
  const double t = (static_cast<double>(separation) - from) / (static_cast<double>(to) - from);
  coupling.backward = low.backward + t * (high.backward - low.backward);
  coupling.forward = low.forward + t * (high.forward - low.forward);
  coupling.status |= XTALK_INTERPOLATED;
}

}  // namespace kavit
