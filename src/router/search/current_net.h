// What the router looks up for every node while it routes one net: widths by layer, via types, the rules of
// its delays.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "design/design.h"

namespace kavit {

struct search_t;

// One via that the net may use from a layer. Boxes are relative to the via's centre.
struct via_type_t {
  layer_span_t layers;
  layer_span_t excluded;      // covered by nearer vias; empty for none
  bool layerByLayer = false;  // one of the scanned blind and buried spans
  const pad_definition_t* definition = nullptr;
  double costRatio = 1;
  coord_t clearance = 0;
  std::array<box_t, 256> padBox, keepAwayBox;
  std::array<coord_t, 256> keepOutRadius{};  // circleSizeA of the definition; 0: not round
};

// All vias of the net from one layer.
struct via_extents_t {
  box_t largest, smallest;  // union of all pads over their spans; what all pads share on this layer
  layer_span_t layers;
  double lowestRatio = 1, highestRatio = 1;
  coord_t clearance = 0;
  std::vector<via_type_t> types;
};

using layer_widths_t = std::array<coord_t, 256>;

struct current_net_t {
  net_t* net = nullptr;
  layer_widths_t width{}, halfWidth{}, fullWidth{};  // by layer; (width + 1) / 2 and twice that
  coord_t maxWidth = 0;
  bool ownViaSet = false;                                // the net may change layers
  std::array<std::unique_ptr<via_extents_t>, 256> vias;  // null: no via from this layer
  std::array<int32_t, 256> trackArea{};                  // by layer, in square thou
  point_t viaBlockSize;                                  // of the block-by-block via search
  std::vector<std::unique_ptr<via_type_t>> spanVias;     // that it met
};

// Sets everything up for the net, whether or not it is the current one already. Where it may have tracks,
// they are at least that wide.
void setUpCurrentNet(search_t& search, net_t* net, const layer_widths_t& leastWidths = {});
// The same when it is another net than before; in any case no group of the net waits for the router.
void makeCurrentRouteNet(search_t& search, net_t& net);
// Of a track that is laid for the net now.
coord_t newTrackWidth(const search_t& search, const net_t& net, int layer);
// No net is current. The next one is set up afresh.
void leaveCurrentNet(search_t& search);
bool netHasOwnViaSet(const search_t& search, const net_t& net);

// An area in whole square thou.
constexpr int64_t rectAreaCells(const box_t& box) {
  constexpr int64_t CELL = 2540;
  return (int64_t{box.ur.x} - box.ll.x) / CELL * ((int64_t{box.ur.y} - box.ll.y) / CELL);
}

}  // namespace kavit
