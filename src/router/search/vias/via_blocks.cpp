/*
 * Tries via centres block by block over a region and has search nodes pushed for the free places
 * at once. A block first has to pass a price bound, then goes through the via spans open to the
 * region's layer. For each span collectViaSurroundings gathers the obstacles and via_sites_t
 * offers the places and counts them. A count of zero can lead to a second pass with relaxed
 * obstacles and dearer vias. The spans of one pass share covered_, so their order decides which
 * via reaches a layer.
 */
#include "router/search/vias/via_blocks.h"

#include "design/design.h"
#include "design/records/via_spans.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/search.h"
#include "router/search/vias/via_sites.h"
#include "router/search/vias/via_types.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

// The length of blocks that part a stretch evenly.
coord_t blockLength(coord_t stretch, coord_t wanted) {
  // Rounds to the nearest number of blocks, then rounds their length up. A stretch of 250 with 100
  // wanted gives (250 + 50) / 100 = 3 blocks of 84, the last cut to 82 by the caller. The wanted
  // length must be above zero.
  const int64_t count = (int64_t{stretch} + wanted / 2) / wanted;
  return count > 1 ? static_cast<coord_t>((stretch + count - 1) / count) : wanted;
}

// While no site is free, only what cannot be moved is in the way, at the price of an error.
class error_scope_t {
 public:
  // The raised prices stand in search.costs itself, where via_sites_t reads them, so this object
  // has to live until the second pass is over.
  explicit error_scope_t(search_t& search)
      : relaxed_(search.relaxedObstacles, true),
        viaCost_(search.costs.viaCost, addCost(search.costs.viaCost, search.costs.errorCost)),
        planeViaCost_(search.costs.planeViaCost, addCost(search.costs.planeViaCost, search.costs.errorCost)) {
  }

 private:
  scoped_value_t<bool> relaxed_;
  scoped_value_t<int32_t> viaCost_, planeViaCost_;
};

class block_search_t {
 public:
  block_search_t(search_t& search, search_marker_t& region)
      : search_(search), region_(region), layer_(region.layers.low) {}

  void lookInto(const box_t& block) {
    // When even the cheapest way through the block is beyond the bound, the costly collecting of
    // obstacles is spared.
    if (boundReached(search_, leastCostThrough(block), 0)) return;
    const search_node_t& first = *region_.nodes.front();
    // Places count as found even if their nodes are turned down later for their price. So a block
    // where vias fit but cost too much does not get a second pass.
    if (offerSites(block) > 0 || !search_.design.options.errors || !isSeed(first.kind) ||
        !search_.design.layers[layer_].isAntiTrack())
      return;
    region_.touchesOtherNets = true;
    const error_scope_t errors(search_);
    offerSites(block);
  }

 private:
  // A lower bound over all nodes of the region. Nodes without a way to the block are passed over.
  int32_t leastCostThrough(const box_t& block) const {
    int32_t least = INFINITE_COST;
    for (const search_node_t* node : region_.nodes)
      if (const auto way = windowDistanceCost(search_, node->entry, block, layer_))
        least = std::min(least, addCost(*way, node->cost));
    return addCost(least, viaCostFromLayer(search_, layer_));
  }

  // Nearer layers by their own vias; each layer is reached by the first span that covers it.
  int offerSites(const box_t& block) {
    const design_t& design = search_.design;
    const layer_span_t board = design.layers.range();
    // The second pass must start afresh, or it would skip the layers that the first one tried in
    // vain.
    covered_ = {};
    int found = 0;
    const auto offer = [&](layer_span_t span) {
      // Offered before it is added, because via_sites_t skips the layers in covered_. From layer
      // 3, once 2 to 3 is done, the span 1 to 3 offers only layer 1.
      found += offerSpan(block, span);
      covered_.extend(span);
    };
    if (design.rules.blindVias && design.rules.viaSpanMode == 'A') {
      for (const layer_span_t span : design.rules.viaSpans[static_cast<size_t>(layer_)]) {
        // The span of the whole board is left to the through vias below, and spans listed behind
        // it are not tried.
        if (span == board) break;
        offer(span);
      }
    } else if (design.rules.blindVias) {
      // From layer 3 of a board of 1 to 6, with nets on all layers, this offers 2 to 3, 1 to 3, 3
      // to 4, 3 to 5 and 3 to 6. From layer 1 it stops before 1 to 6.
      const auto growTowards = [&](int step) {
        for (int end = layer_ + step; board.contains(end) && spanOf(layer_, end) != board; end += step)
          if (design.layers[end].carriesNets()) offer(spanOf(layer_, end));
      };
      growTowards(-1);
      growTowards(1);
    }
    if (design.rules.throughVias) found += offerSpan(block, board);
    return found;
  }

  int offerSpan(const box_t& block, layer_span_t span) {
    const pad_definition_t* definition = viaPadstackForSpan(search_.design, *search_.current.net, span);
    if (!definition) return 0;
    const via_type_t& type = typeFor(*definition, span);
    via_extents_t extents;
    extents.layers = span;
    // The largest copper and clearance of any layer let one window serve the whole span.
    for (size_t layer = span.low; layer <= span.high; ++layer) {
      extendBoxByBox(type.padBox[layer], extents.largest);
      extents.clearance = std::max(
          extents.clearance,
          itemLayerClearance(search_.design, item_kind_t::via, search_.current.net, static_cast<int>(layer)));
    }
    const box_t centres = snapRectToInside(block, search_.design.rules.viaGrid);
    if (isEmptyBox(centres)) return 0;
    via_surroundings_t& around = search_.expansion.vias.around;
    // The centres may not shrink here: each block is looked into once, and nothing would offer the
    // rest again.
    collectViaSurroundings(search_, region_, extents, centres, around, false);
    return via_sites_t(search_, region_, type, around, covered_).offerAll();
  }

  // Search nodes refer to via types for as long as the net is routed.
  const via_type_t& typeFor(const pad_definition_t& definition, layer_span_t span) {
    // The list holds pointers, so a type keeps its address when the list grows.
    auto& types = search_.current.spanVias;
    for (const auto& type : types)
      if (type->definition == &definition && type->layers == span) return *type;
    return *types.emplace_back(std::make_unique<via_type_t>(viaTypeFor(search_, definition, span)));
  }

  search_t& search_;
  search_marker_t& region_;
  const int layer_;
  layer_span_t covered_;
};

}  // namespace

void offerViasByBlocks(search_t& search, search_marker_t& region) {
  const box_t& box = region.box;
  const coord_t stepX = blockLength(box.ur.x - box.ll.x, search.current.viaBlockSize.x);
  const coord_t stepY = blockLength(box.ur.y - box.ll.y, search.current.viaBlockSize.y);
  // Blocks read the front node of the region, so there has to be one.
  if (region.nodes.empty()) return;
  block_search_t blocks(search, region);
  for (coord_t x = box.ll.x; x < box.ur.x; x += stepX)
    for (coord_t y = box.ll.y; y < box.ur.y; y += stepY) {
      if (checkInterrupt()) return;
      blocks.lookInto({{x, y}, {std::min(x + stepX, box.ur.x), std::min(y + stepY, box.ur.y)}});
    }
}

}  // namespace kavit
