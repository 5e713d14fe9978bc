// Where vias of one type fit beside an explored region, and the search nodes that they lead to on the other
// layers.
#pragma once

#include <optional>
#include <vector>

#include "router/search/current_net.h"
#include "router/search/entry_costs.h"
#include "router/search/regions/grid_rect_set.h"
#include "router/search/search_node.h"
#include "router/search/vias/via_keep_outs.h"
#include "router/search/vias/via_obstacles.h"

namespace kavit {

// Kept from one search for sites to the next, so that it need not allocate anew.
struct via_scratch_t {
  // Places without room for a via's centre, strictly inside the boxes. The net's own copper is apart from
  // everything else: some vias may stand on it.
  struct keep_outs_t {
    std::vector<box_t> others, own;
    void clear() {
      others.clear();
      own.clear();
    }
  };

  via_surroundings_t around;
  keep_outs_t passing, leaving, arriving;  // on the whole way, on the region's layer, on the layer reached
  std::vector<box_t> crossed;
  grid_rect_set_t free, onWay, onLayer, landing;

  struct reached_site_t {
    box_t box;
    std::optional<entry_t> entry;
  };
  std::vector<reached_site_t> reached;
};

// What the search does with routing of other nets that a via would be too close to.
enum class via_crossing_t { never, priced };

class via_sites_t {
 public:
  // `around` must be complete for its centres. Layers in `skipped` are reached by other vias.
  via_sites_t(search_t& search, search_marker_t& region, const via_type_t& type,
              const via_surroundings_t& around, layer_span_t skipped,
              via_crossing_t crossing = via_crossing_t::never);

  // Offers a node for every site on every layer that the via reaches: on free space, planes and targets.
  // Returns how many sites there are.
  int offerAll();
  // Takes away the places without room on the way from the region to another layer.
  void keepRoom(grid_rect_set_t& places) const;
  // Offers nodes for places with room.
  int offerAt(const grid_rect_set_t& places);

 private:
  int offerLayerByLayer(const grid_rect_set_t& places, int step);
  int offerOn(int layer, const grid_rect_set_t& sites);
  int offerOnPlanes(int layer, const grid_rect_set_t& sites);
  int offerOnTargets(int layer);
  void offerSpace(int layer, const grid_rect_t& site, const std::optional<entry_t>& entry);
  void offerLanding(int layer, const grid_rect_t& site, item_part_t& target, int32_t surcharge);
  std::optional<search_node_t> nodeAt(const grid_rect_t& site, const std::optional<entry_t>& entry,
                                      node_kind_t kind, int layer, int32_t fullVia, int32_t surcharge) const;
  std::optional<entry_t> entryTo(const box_t& site) const;
  // The same for one of several sites, which are mostly the same on all layers.
  const std::optional<entry_t>& entryTo(size_t number, const box_t& site) const;

  bool reaches(int layer) const;
  bool needsRoomFor(via_use_t use, int layer) const;
  void addKeepOutsOn(layer_span_t layers, via_use_t use, via_scratch_t::keep_outs_t& keepOuts) const;
  void cut(grid_rect_set_t& sites, const via_scratch_t::keep_outs_t& keepOuts) const;
  void cutCorners(grid_rect_set_t& sites) const;
  bool trackReachesCorner(const grid_rect_set_t& sites, point_t corner, coord_t half) const;

  search_t& search_;
  via_scratch_t& scratch_;
  search_marker_t& region_;
  const via_type_t& type_;
  const via_surroundings_t& around_;
  const layer_span_t skipped_;
  const int layer_;  // the region's
  const via_crossing_t crossing_;
  box_t start_;  // where the search left own copper into the region: vias may stand there
  int32_t cheapestLanding_ = INFINITE_COST;
};

}  // namespace kavit
