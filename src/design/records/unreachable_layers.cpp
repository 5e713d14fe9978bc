/*
 * Warns of nets whose pins lie on layers that no chain of vias can join. Each group of a net is
 * reduced to the set of its layers that a via may use. From the first group with a pad or copper
 * area, the reached set grows through shared groups and single vias until it stands still. Nets
 * with such a group still untouched are gathered into one message.
 */
#include "design/records/unreachable_layers.h"

#include <algorithm>
#include <bitset>
#include <string>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/records/via_spans.h"
#include "runtime/program/listed_message.h"

namespace kavit {

namespace {

using layer_set_t = std::bitset<256>;

// Where a via may lead on to the next one: they stand beside each other, joined by a track or by a plane of
// the net. The plane of another net is passed by a single via only.
layer_set_t layersForVias(const design_t& design, const net_t& net) {
  layer_set_t layers;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    layers[static_cast<size_t>(layer)] =
        design.layers[layer].isRouted() || netHasPlaneOnLayer(design, layer, net);
  return layers;
}

layer_set_t layersOf(const group_t& group) {
  layer_set_t layers;
  for (const item_t* item : itemsOf(group))
    for (size_t layer = item->layers.low; layer <= item->layers.high && item->kind != item_kind_t::connection;
         ++layer)
      layers.set(layer);
  return layers;
}

void addLayersBehindVias(const design_t& design, const layer_set_t& forVias, layer_set_t& reached) {
  // The set grows while it is scanned: a higher layer found here is followed in the same pass, a
  // lower one in the next round of viasReachAllOf.
  for (size_t from = 0; from < reached.size(); ++from)
    for (size_t to = 0; reached[from] && to < reached.size(); ++to)
      if (forVias[to] && !reached[to])
        reached[to] = !singleViaSpan(design, static_cast<int>(from), static_cast<int>(to)).empty();
}

// Loose tracks may help the others, but need not be reached.
bool isLoose(const group_t& group) {
  return std::ranges::none_of(itemsOf(group), [](const item_t* item) {
    return item->kind == item_kind_t::pad || isCopperArea(item->kind);
  });
}

bool viasReachAllOf(const design_t& design, const net_t& net) {
  if (!net.groups || !net.groups->next) return true;
  const layer_set_t forVias = layersForVias(design, net);
  std::vector<layer_set_t> groups, wanted;
  // A group with no layer open to vias is left out, so it neither helps the others nor counts as
  // wanted.
  for (const group_t* group = net.groups; group; group = group->next)
    if (const layer_set_t layers = layersOf(*group) & forVias; layers.any()) {
      groups.push_back(layers);
      if (!isLoose(*group)) wanted.push_back(layers);
    }
  if (wanted.empty()) return true;
  layer_set_t reached = wanted.front();
  // Bits are only ever added, so this ends. Both steps must repeat, as a via may reach a loose
  // track whose other layers open further vias.
  for (layer_set_t before; before != reached;) {
    before = reached;
    for (const layer_set_t& group : groups)
      if ((group & reached).any()) reached |= group;
    addLayersBehindVias(design, forVias, reached);
  }
  return std::ranges::all_of(wanted, [&](const layer_set_t& group) { return (group & reached).any(); });
}

}  // namespace

void tellOfUnreachableLayers(const design_t& design) {
  // Under these rules chooseViaSpan gives a span for every pair of layers, so no net could be
  // listed.
  if (design.rules.throughVias || (design.rules.blindVias && design.rules.viaSpanMode != 'A')) return;
  listed_message_t message(9250110, "No vias lead from some pins of these nets to the others:");
  for (const auto& net : design.nets)
    if (!viasReachAllOf(design, *net)) message.add(net->name());
  message.show();
}

}  // namespace kavit
