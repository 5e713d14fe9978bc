// What a design file says, record by record, before anything is built from it. Nets, components and pad
// definitions of the open design keep using their records; the writer takes placement and rules from them.
//
// Repeated records and repeated entries of a record are kept newest first (the last one read comes first),
// except where "file order" is said. A reference to another record is a name with a pointer that
// resolveDesignNames fills in; a name that nothing answers to survives a save.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "design/items/layer_span.h"
#include "geometry/shape.h"
#include "geometry/types.h"

namespace kavit {

struct component_t;
struct net_t;
struct pad_definition_t;

template <class T>
struct reference_t {
  std::string name;
  T* target = nullptr;
};

struct rif_attr_t {
  std::string name, value;
  friend bool operator==(const rif_attr_t&, const rif_attr_t&) = default;
};

struct rif_layer_value_t {
  layer_t layer = 0;
  int32_t value = 0;
};

enum class design_type_t { pcb = 0, hybrid = 1, mcm = 2, bramlin = 3, unknown = 4 };

struct rif_board_rec_t {  // .btp
  int32_t unconnectedPads = 0, unconnectedVias = 0;
  bool normalVias = false;
  bool buriedVias = false;
  char buriedMode = 'U';
  std::vector<layer_span_t> layerPairs;
  bool stacking = false;
  coord_t systemGrid = 0, trackGrid = 0;
  std::optional<coord_t> viaGrid;
  coord_t minWidthLength = 0;
  bool bondLengthsSet = false;
  coord_t minBondLength = 0, maxBondLength = 0;
  bool componentLayersSet = false;
  layer_t firstSideLayer = 0, secondSideLayer = 0;
  design_type_t designType = design_type_t::unknown;
};

struct rif_layer_rec_t {  // .rol
  std::optional<std::string> name;
  layer_t number = 0;
  char letter = 'N';
  int bondValue = 0;
};

struct rif_units_rec_t {  // .uni
  bool metric = false;
  float factor = 1000;
  std::string name = "thou";
  int32_t decimals = 1;
};

struct rif_mitre_rec_t {  // .mtr
  coord_t minimum = 0, maximum = 0;
};

struct rif_fatten_rec_t {  // .fat
  coord_t minNecked = 0, minUnnecked = 0;
};

struct rif_spacing_rec_t {  // .spc, .osp
  int code = 0;  // 1 T-P, 2 T-V, 3 T-T, 4 T-C, 5 T-R, 6 V-P, 7 V-V, 8 V-C, 9 V-R, 10 P-P, 11 P-C, 12 P-R
  coord_t value = 0;
  std::vector<rif_layer_value_t> overrides;
};

struct rif_delay_window_t {
  std::string fromOrder, toOrder;
  double minimum = 0, maximum = 0;
};
struct rif_layer_delay_t {
  layer_t layer = 0;
  double delay = 0;
};
struct rif_layer_change_delay_t {
  layer_t from = 0, to = 0;
  double delay = 0;
};
struct rif_class_rec_t {  // .cla
  std::string name;
  int32_t maxStub = -1;
  std::string sourcePinOrder;
  std::vector<rif_delay_window_t> delayWindows;
  std::vector<rif_layer_delay_t> layerDelays;
  double sourceDelay = 0, pinDelay = 0;
  std::vector<rif_layer_change_delay_t> layerChangeDelays;
  double vaValue = 0, rtValue = 0;
  std::vector<double> xtrValues;  // none or three
};

struct rif_class_pair_rec_t {  // .scl
  std::string first, second;
  layer_t layer = 0;
  coord_t spacing = 0;
};

struct rif_separation_t {
  int32_t separation = 0;
  double values[4] = {};
};
struct rif_inducer_width_t {
  int32_t width = 0;
  std::vector<rif_separation_t> separations;
};
struct rif_inducer_layer_t {
  int32_t layer = 0;
  std::vector<rif_inducer_width_t> widths;
};
struct rif_victim_width_t {
  int32_t width = 0;
  double values[4] = {};
  std::vector<rif_inducer_layer_t> inducers;
};
struct rif_victim_layer_t {  // .mlc
  int32_t layer = 0;
  std::vector<rif_victim_width_t> widths;
};

struct rif_via_exception_t {
  layer_span_t layers;
  reference_t<pad_definition_t> via;
};
struct rif_net_rec_t {  // .net
  std::string name;
  char fixed = 'U';
  char kind = 'S';
  coord_t width = 0;
  std::vector<rif_layer_value_t> layerWidths;
  bool unneckedGiven = false;  // the file had a U width
  coord_t unneckedWidth = 0;
  std::vector<rif_layer_value_t> unneckedLayerWidths;
  reference_t<pad_definition_t> via;
  std::vector<rif_via_exception_t> viaExceptions;
  coord_t guard = 0;
  int32_t mValue = 0;
  reference_t<rif_class_rec_t> netClass;
  std::string spacingClass;
  int32_t driverTerm = 0, receiverTerm = 0;
  bool ordered = false;  // the D flag
  double maxDelay = -1;
  int32_t maxStub = -1;
  double cost = -1, maxNoise = -1;
  std::vector<rif_attr_t> attributes;
};

struct rif_outline_rec_t {  // .boa
  shape_list_t outline, cutouts;
};
struct rif_routing_area_rec_t {  // .rar
  std::string name;
  bool isDefault = false;
  shape_list_t outline, cutouts;
};
struct rif_area_rec_t {  // .trn, .vin, .pro, and .txt with one layer
  layer_span_t layers;
  shape_list_t outline, cutouts;
};
struct rif_net_area_rec_t {  // .cop, .pop
  reference_t<net_t> net;
  layer_t layer = 0;
  shape_list_t outline, cutouts;
};

struct rif_pad_layers_t {
  layer_span_t layers;
  outline_t shape;
};
struct rif_pad_rec_t {  // .pad
  std::string name;
  int32_t drill = 0;
  std::vector<rif_pad_layers_t> uShapes, sShapes;  // of the first and of the second side
};

enum class symbol_item_kind_t { noTrack = 13, noVia = 14, text = 15, copper = 16, profile = 17 };
struct rif_symbol_item_t {
  symbol_item_kind_t kind = symbol_item_kind_t::noTrack;
  layer_span_t layers;
  shape_list_t outline, cutouts;
};
struct rif_symbol_alternate_t {
  std::string name;
  std::vector<point_t> pins;                      // by pin, from the component's origin
  std::vector<rif_symbol_item_t> uItems, sItems;  // file order; of the first and of the second side
};
struct rif_symbol_rec_t {  // .sym
  std::string name;
  int32_t pinCount = 0;
  std::vector<rif_symbol_alternate_t> alternates;
};

struct rif_package_pin_t {
  reference_t<pad_definition_t> pad;
  int16_t sideCode = 0;
  bool wireBond = false;
};
struct rif_package_alternate_t {
  std::string name;
  std::vector<rif_package_pin_t> pins;  // by pin
};
struct rif_package_rec_t {  // .pak
  std::string name;
  reference_t<rif_symbol_rec_t> symbol;
  int32_t pinCount = 0;
  bool sideFlip = true;  // false: pads on the second side are built as on the first
  std::vector<rif_package_alternate_t> alternates;
};

struct rif_side_pair_t {  // .sas, file order
  std::string first, second;
};

enum class keep_out_rule_t { all = 0, none = 1, componentLayer = 2 };
struct rif_part_rec_t {  // .par
  std::string name;
  reference_t<rif_package_rec_t> package;
  int32_t unconnectedPads = 0;
  bool mirror = true;  // on the second side
  keep_out_rule_t noTrack = keep_out_rule_t::all, noVia = keep_out_rule_t::all;
};

struct rif_com_bond_pad_t {
  int32_t pin = 0;
  coord_t dx = 0, dy = 0;
  float angle = 0;
  bool fixed = false;

  bool operator==(const rif_com_bond_pad_t&) const = default;
};
struct rif_com_pin_t {
  int32_t pin = 0;
  std::optional<reference_t<pad_definition_t>> padOverride;
  std::vector<rif_attr_t> attributes;
};
struct rif_component_rec_t {  // .com
  std::string name;
  reference_t<rif_part_rec_t> part;
  std::string alternate;
  rif_package_alternate_t* packageAlternate = nullptr;
  rif_symbol_alternate_t* symbolAlternate = nullptr;
  coord_t x = 0, y = 0;
  float rotation = 0;
  int32_t side = 0;
  bool fixed = false;
  std::vector<rif_com_bond_pad_t> bondPads;  // file order
  std::vector<rif_com_pin_t> pins;
};

struct rif_con_node_t {
  reference_t<component_t> component;
  int32_t pin = 0;
  std::vector<rif_attr_t> attributes;
};
struct rif_con_rec_t {  // .con
  reference_t<net_t> net;
  std::vector<rif_con_node_t> nodes;
};

struct rif_via_rec_t {  // .via, and .bpd with an angle
  reference_t<net_t> net;
  reference_t<pad_definition_t> definition;
  point_t position;
  layer_span_t layers;
  float angle = 0;
  char fix = 'U';
  bool error = false;
};
struct rif_route_seg_t {
  layer_t layer = 0;
  coord_t width = 0;
  char fix = 'U';
  bool error = false;
  edge_t edge;
};
struct rif_route_rec_t {  // .rou
  reference_t<net_t> net;
  std::vector<rif_route_seg_t> segments;
};

// Vectors are filled once and then keep their place: run-time records point into them.
struct rif_design_t {
  std::string text;  // the design file as it was read: a save copies from it what the program never changes
  int version = 6;
  rif_board_rec_t board;
  std::vector<rif_layer_rec_t> layers;
  std::vector<rif_spacing_rec_t> spacings, optimumSpacings;
  std::vector<rif_victim_layer_t> crosstalk;
  std::optional<rif_outline_rec_t> boardOutline;
  std::vector<rif_routing_area_rec_t> routingAreas;
  std::optional<rif_mitre_rec_t> mitre;
  std::optional<rif_fatten_rec_t> fatten;
  std::optional<rif_units_rec_t> units;
  std::vector<rif_class_rec_t> classes;
  std::vector<rif_class_pair_rec_t> classPairs;
  std::vector<rif_net_rec_t> nets;
  std::vector<rif_area_rec_t> noTrackAreas, noViaAreas, texts, profiles;
  std::vector<rif_net_area_rec_t> copperAreas, powerPlanes;
  std::vector<rif_pad_rec_t> pads;
  std::vector<rif_symbol_rec_t> symbols;
  std::vector<rif_package_rec_t> packages;
  std::vector<rif_side_pair_t> sidePairs;
  std::vector<rif_part_rec_t> parts;
  std::vector<rif_component_rec_t> components;
  std::vector<rif_con_rec_t> connections;
  std::vector<rif_via_rec_t> vias, bondPads;
  std::vector<rif_route_rec_t> routes;
};

}  // namespace kavit
