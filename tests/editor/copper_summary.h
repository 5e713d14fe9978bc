// What a design's nets consist of, in a form that does not depend on how tracks are cut or ordered.
#pragma once

#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <string>

#include "design/connectivity/net_walk.h"
#include "design/design.h"

namespace kavit::editor {

// The sums for one net. Cutting a straight track in two leaves them equal, since the lengths of
// the pieces add up to that of the whole.
struct net_summary_t {
  double length = 0;  // of the chords
  int vias = 0, open = 0;
};
using copper_summary_t = std::map<std::string, net_summary_t>;

inline copper_summary_t summaryOf(const design_t& design) {
  copper_summary_t summary;
  for (const auto& net : design.nets) {
    // The subscript makes an entry of zeros before the items are seen, so a net without copper is
    // in the map too and can be looked up with at().
    net_summary_t& sums = summary[net->name()];
    for (const item_t* item : itemsOf(*net)) {
      sums.vias += item->kind == item_kind_t::via;
      sums.open += item->kind == item_kind_t::connection;
      if (!isTrack(item->kind)) continue;
      const edge_t& edge = asTrack(*item).edge;
      sums.length += std::hypot(edge.end.x - edge.start.x, edge.end.y - edge.start.y);
    }
  }
  return summary;
}

inline net_summary_t totalOf(const design_t& design) {
  net_summary_t total;
  for (const auto& [name, sums] : summaryOf(design))
    total = {total.length + sums.length, total.vias + sums.vias, total.open + sums.open};
  return total;
}

inline testing::AssertionResult hasSameCopper(const copper_summary_t& before, const design_t& design) {
  // With 100000 units to the millimetre this is a thousandth of one: a length that moved by 100
  // units still passes, one by 101 fails. Vias and open connections must agree exactly.
  constexpr double ROUNDING = 100;
  // A net that `before` does not know makes at() throw instead of giving a failed result.
  for (const auto& [name, now] : summaryOf(design))
    if (const net_summary_t& was = before.at(name);
        std::abs(now.length - was.length) > ROUNDING || now.vias != was.vias || now.open != was.open)
      return testing::AssertionFailure()
             << name << " differs: length " << was.length << " -> " << now.length << ", vias " << was.vias
             << " -> " << now.vias << ", open " << was.open << " -> " << now.open;
  return testing::AssertionSuccess();
}

}  // namespace kavit::editor
