// A small board made by hand: layers, rules, nets and copper where a test wants it. For the tests of every
// room that works on a design; it needs no file and nothing to be linked.
//
//   board_fixture_t board("XYX");                      // one letter a layer
//   net_t& net = board.net("A");
//   pad_item_t& left = board.pad(net, {0, 0});
//   pad_item_t& right = board.pad(net, {5000, 0});
//   board.track(net, {0, 0}, {5000, 0});
//   board.connect();                                   // finds out what touches: groups and contacts
#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "design/connectivity/build_connectivity.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "geometry/edge.h"
#include "runtime/failures/failure.h"

namespace kavit {

class board_fixture_t {
 public:
  static constexpr coord_t GRID = 100, WIDTH = 100, SPACING = 100, RADIUS = 100;

  design_t design;

  explicit board_fixture_t(std::string_view layerLetters = "XY") {
    rif_design_t& description = design.description;
    // Run-time records point into these.
    description.nets.reserve(MOST_RECORDS);
    description.pads.reserve(MOST_RECORDS);
    for (const char letter : layerLetters) {
      const auto number = static_cast<layer_t>(description.layers.size() + 1);
      description.layers.push_back({.number = number, .letter = letter});
    }
    for (int rule = TRACK_PAD; rule <= PAD_PROFILE; ++rule)
      description.spacings.push_back({.code = rule, .value = SPACING});
    buildLayerTables(design);
    buildSpacingTables(design);

    design.path = "board.rif";
    design.rules.throughVias = true;
    design.rules.systemGrid = design.rules.trackGrid = design.rules.viaGrid = GRID;
    design.rules.componentLayers = {design.layers.first, design.layers.last};
    design.rules.minimumTrackPitch = WIDTH + 2 * SPACING;

    design.unassignedNet = std::make_unique<net_t>();
    design.unassignedNet->fixState = net_fix_t::shielded;
    design.unassignedNet->handled = design.unassignedNet->undoRecorded = true;
    newGroup(*design.unassignedNet);
  }

  // The net of this name, made when it is not there yet.
  net_t& net(std::string_view name) {
    if (const auto found = design.names.nets.find(name); found != design.names.nets.end())
      return *found->second;
    require(design.description.nets.size() < MOST_RECORDS);
    design.description.nets.push_back({.name = std::string(name), .width = WIDTH, .unneckedWidth = WIDTH});
    net_t& net = *design.nets.emplace_back(std::make_unique<net_t>());
    net.record = &design.description.nets.back();
    newGroup(net);
    design.names.nets.emplace(name, &net);
    return net;
  }

  // Round copper. Without a span it lies on all layers.
  pad_item_t& pad(net_t& net, point_t at, layer_span_t layers = {}, coord_t radius = RADIUS) {
    return pad(net, at, layers, roundPad(radius));
  }
  pad_item_t& pad(net_t& net, point_t at, layer_span_t layers, const pad_definition_t& definition,
                  float angle = 0) {
    if (layers.empty()) layers = design.layers.range();
    pad_item_t& pad =
        *newPadItem(design, item_kind_t::pad, net.groups, &definition, at, layers, fix_state_t::fixed);
    pad.angle = angle;
    addPadStackShapes(design, pad, padstackShapesAt(design, definition, 0, angle, false, false));
    return add(pad);
  }
  pad_item_t& via(net_t& net, point_t at, layer_span_t layers = {}, coord_t radius = RADIUS) {
    if (layers.empty()) layers = design.layers.range();
    return add(*createViaItem(design, net.groups, &roundPad(radius), at, layers, fix_state_t::unfixed));
  }
  track_item_t& track(net_t& net, point_t from, point_t to, int layer = 1, coord_t width = WIDTH,
                      int16_t bulge = 0) {
    return add(*createTrack(design, net.groups, {from, to, bulge}, width, layer, fix_state_t::unfixed));
  }
  item_t& junction(net_t& net, point_t at, int layer = 1) {
    return add(*createJunction(design, net.groups, at, layer));
  }
  // A rectangle of copper, or of any other kind of area, with rectangular cut-outs.
  area_item_t& area(item_kind_t kind, net_t& net, const box_t& box, layer_span_t layers,
                    std::initializer_list<box_t> cutOuts = {}) {
    shape_list_t holes;
    for (const box_t& hole : cutOuts) holes.push_back(rectangle(hole));
    if (kind == item_kind_t::power_plane) {
      rif_net_area_rec_t& record = design.description.powerPlanes.emplace_back();
      record.net.target = &net;
      record.layer = layers.low;
    }
    return add(*createShapeOnLayers(design, kind, net.groups, layers, {rectangle(box)}, holes));
  }
  area_item_t& copper(net_t& net, const box_t& box, int layer = 1,
                      std::initializer_list<box_t> cutOuts = {}) {
    return area(item_kind_t::copper, net, box, spanOf(layer, layer), cutOuts);
  }

  // Builds groups and contacts of all nets from what touches.
  void connect() { buildAllNetGroups(design); }

  // Attaches each item to the one before it, without asking whether they touch. The first item that is ever
  // linked becomes the root of its net.
  void link(std::initializer_list<item_t*> chain) {
    item_t& first = **chain.begin();
    net_t& net = *first.net();
    if (!net.groupsBuilt) {
      net.groupsBuilt = true;
      net.flatItems.clear();
      net.root = first.group->root = &first;
    }
    item_t* parent = nullptr;
    for (item_t* item : chain) {
      if (parent) linkItems(*parent, *item);
      parent = item;
    }
  }

  const pad_definition_t& roundPad(coord_t radius) {
    return padDefinition("ROUND-" + std::to_string(radius), {circleEdge({0, 0}, radius)});
  }
  // A pad with this outline on all layers; the same one for the same name.
  const pad_definition_t& padDefinition(const std::string& name, const outline_t& shape) {
    if (const auto found = design.names.padDefinitions.find(name); found != design.names.padDefinitions.end())
      return *found->second;
    require(design.description.pads.size() < MOST_RECORDS);
    const layer_span_t layers = design.layers.range();
    design.description.pads.push_back(
        {.name = name, .uShapes = {{layers, shape}}, .sShapes = {{layers, shape}}});
    pad_definition_t& definition = *design.padDefinitions.emplace_back(std::make_unique<pad_definition_t>());
    definition.record = &design.description.pads.back();
    design.names.padDefinitions.emplace(name, &definition);
    return definition;
  }

  static outline_t rectangle(const box_t& box) {
    const std::array<edge_t, 4> edges = boxOutlineEdges(box, 0);
    return {edges.begin(), edges.end()};
  }

 private:
  static constexpr size_t MOST_RECORDS = 1000;

  template <class Item>
  Item& add(Item& item) {
    addItemToDesign(design, item);
    return item;
  }
};

}  // namespace kavit
