// The layers of a design: which there are, what each is for, which are active, and which one is current.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "design/items/layer_span.h"

namespace kavit {

struct design_t;

// Letters of a layer's use: X and Y directions, U any angle, A anti-track, N not routed, P plane, B wire
// bond.
struct layer_info_t {
  bool present = false;
  char letter = 'N';     // its bias, as in the file
  char direction = 'N';  // what the router reads: letter while active, N for inactive and wire-bond layers
  bool active = false;
  bool displayed = false;
  int bondValue = 0;
  std::string name;

  // What the file says the layer is for, whether it is active or not.
  bool hasUse() const { return present && letter != 'N'; }
  bool isBond() const { return present && letter == 'B'; }
  bool isPlane() const { return direction == 'P'; }

  // What the router may do there now. An inactive layer has no tracks for it, but a plane always counts.
  bool isRouted() const { return carriesNets() && !isPlane(); }
  bool carriesNets() const { return direction != 'N'; }  // routed, or a plane
  bool runsAlongX() const { return direction == 'X'; }
  bool runsAlongY() const { return direction == 'Y'; }
  bool isAntiTrack() const { return direction == 'A'; }
};

struct layer_table_t {
  layer_t first = 0, last = 0;
  std::array<layer_info_t, 256> info;  // an absent layer reads "not present, N"
  std::vector<layer_t> order;          // present layers; the current one moves to the end
  layer_t currentLayer = 0;            // 0 on a board without a layer to route on
  int routingLayers = 0;               // those that carry nets
  int directionMask = 0;
  layer_span_t upperBond{0, 0}, lowerBond{0, 0};

  const layer_info_t& operator[](int layer) const { return info[static_cast<layer_t>(layer)]; }
  layer_info_t& operator[](int layer) { return info[static_cast<layer_t>(layer)]; }
  layer_span_t range() const { return {first, last}; }
  layer_t current() const { return currentLayer; }
};

// From the design's description: the table with its codes, order and wire-bond spans.
void buildLayerTables(design_t& design);
void computeLayerCodes(design_t& design);
void buildLayerOrderTable(design_t& design);
void moveLayerToTop(design_t& design, int layer);
void findBondLayerSpans(design_t& design);
int spanDirectionMask(const layer_table_t& layers, layer_span_t span);

int layerIndex(const layer_table_t& layers, int n);  // the n-th present layer, from 1; 0 when there are fewer
int indexLayer(const layer_table_t& layers, int layer);  // the inverse; 0 when not present
int countRoutingLayers(const layer_table_t& layers);
int presentLayersInSpan(const layer_table_t& layers, layer_span_t span);
// The wire-bond layer that lies as far from the other side of the board; 0 when there is none.
layer_t bondLayerOpposite(const layer_table_t& layers, int layer);

// The next active layer after the current one, and the one before it; the current one when there is none.
int nextActiveLayer(const layer_table_t& layers);
int previousActiveLayer(const layer_table_t& layers);

void setLayerBias(design_t& design, int layer, std::string_view biasName);
void setLayerActive(design_t& design, int layer, bool active);
void setLayerDisplay(design_t& design, int layer, bool displayed);
void setCurLayer(design_t& design, int layer);
std::string_view biasName(char letter);
char parseBias(std::string_view name);  // 0 for a text that is no bias name
std::string_view nextBiasName(std::string_view name);
std::string layerString(const layer_table_t& layers, int layer);

}  // namespace kavit
