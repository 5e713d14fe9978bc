/*
 * Builds the working records of a loaded design from its description, and lists the attributes
 * that occur in it. Pad definitions, components and nets are made first and point back to their
 * source records, so those must keep their addresses. Then names are resolved, and what hangs on
 * them follows: stub lengths from classes, pins from packages, nets onto pins. The design owns the
 * new records through unique pointers; the links between them are plain pointers.
 */
#include "design/records/net_records.h"

#include <algorithm>
#include <ranges>

#include "design/connectivity/groups.h"
#include "design/design.h"
#include "design/file/read_design.h"
#include "design/settings/units.h"
#include "geometry/edge.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

// --- Pad definitions ---

std::vector<coord_t> padLayerCircleSizes(const std::vector<rif_pad_layers_t>& stack, layer_t lastLayer) {
  // The index is the layer number from 0 to lastLayer. With lastLayer 5, radius 300 on layers 1 to
  // 9 and radius 500 on layer 3 give 0, 300, 300, 500, 300, 300.
  std::vector<coord_t> sizes;
  for (const rif_pad_layers_t& entry : stack) {
    if (entry.shape.size() != 1 || !entry.shape[0].isCircle()) continue;
    const coord_t radius = edgeRadius(entry.shape[0]);
    if (radius <= 0 || entry.layers.low > lastLayer) continue;
    // Waits until an entry qualifies, so a stack with no circle in range returns an empty vector.
    sizes.resize(size_t{lastLayer} + 1);
    for (int layer = entry.layers.low; layer <= std::min(entry.layers.high, lastLayer); ++layer) {
      coord_t& size = sizes[static_cast<size_t>(layer)];
      size = std::max(size, radius);
    }
  }
  return sizes;
}

std::unique_ptr<pad_definition_t> makePadDefinition(rif_pad_rec_t& record, layer_t lastLayer) {
  auto definition = std::make_unique<pad_definition_t>();
  definition->record = &record;
  definition->circleSizeA = padLayerCircleSizes(record.uShapes, lastLayer);
  definition->circleSizeB = padLayerCircleSizes(record.sShapes, lastLayer);
  return definition;
}

// --- Nets ---

std::unique_ptr<net_t> makeUnassignedNet() {
  // Gets no record and stays out of design.nets, so loops over that list can read net->record
  // unchecked.
  auto net = std::make_unique<net_t>();
  net->fixState = net_fix_t::shielded;
  net->handled = true;
  net->undoRecorded = true;
  newGroup(*net);
  return net;
}

std::unique_ptr<net_t> makeNet(rif_net_rec_t& record) {
  auto net = std::make_unique<net_t>();
  net->record = &record;
  net->guard = record.guard;
  net->fixState = record.fixed == 'F' ? net_fix_t::fixed : net_fix_t::free;
  net->driverTerm = record.driverTerm;
  net->receiverTerm = record.receiverTerm;
  net->ordered = record.ordered;
  net->maxStub = record.maxStub;
  newGroup(*net);
  return net;
}

// Ordered nets without a stub length of their own take that of their class.
void takeStubLengths(design_t& design) {
  // Reads class targets, so it has to run after resolveDesignNames. A stub length of -1 means that
  // none was given.
  for (const auto& net : design.nets)
    if (const rif_class_rec_t* netClass = net->record->netClass.target;
        netClass && net->ordered && net->maxStub == -1)
      net->maxStub = netClass->maxStub;
}

// --- Components and their pins ---

std::unique_ptr<component_t> makeComponent(rif_component_rec_t& record) {
  auto component = std::make_unique<component_t>();
  component->record = &record;
  return component;
}

void makePins(const design_t& design, component_t& component) {
  const rif_component_rec_t& record = *component.record;
  component.bondPads.resize(record.bondPads.size());
  const rif_part_rec_t* part = record.part.target;
  if (!part) return;
  component.unconnectedPads = part->unconnectedPads;
  const rif_package_rec_t* package = part->package.target;
  if (!package || package->alternates.empty()) return;  // then there is no pad for any pin
  component.pins.resize(static_cast<size_t>(package->pinCount));
  // A pin that no connection mentions thus still has a net to read.
  for (component_pin_t& pin : component.pins) pin.net = design.unassignedNet.get();
  // Pin numbers count from 1, so pin 1 is pins[0]; numbers outside the package are passed over.
  for (const rif_com_pin_t& pin : record.pins)
    if (pin.pin >= 1 && pin.pin <= package->pinCount)
      component.pins[static_cast<size_t>(pin.pin) - 1].attributes = &pin.attributes;
}

// The first request for a name makes the pair and stores it through the reference into the table;
// later requests share it, whatever net their pin is in.
diff_pair_t* internDiffPair(design_t& design, name_table_t<diff_pair_t>& pairs, const std::string& name) {
  diff_pair_t*& pair = pairs[name];
  if (!pair) {
    pair = design.diffPairs.emplace_back(std::make_unique<diff_pair_t>()).get();
    pair->name = name;
  }
  return pair;
}

// What the attributes of a pin say. Of several with the same name the last one counts.
struct pin_attributes_t {
  pin_info_t info;
  // Points into the list it was read from, which must outlive this object.
  const std::string* diffPair = nullptr;

  explicit pin_attributes_t(const std::vector<rif_attr_t>& attributes) {
    for (const auto& [name, value] : attributes) {
      if (name == "pin_order") info.order = value;
      if (name == "pin_branch") info.branch = value;
      if (name == "pin_min_delay") info.minDelay = leadingNumber(value);
      if (name == "pin_max_delay") info.maxDelay = leadingNumber(value);
      if (name == "pin_delay") info.delay = leadingNumber(value);
      if (name == "pin_delay_grp") info.delayGroup = value;
      if (name == "pin_diff_pair") diffPair = &value;
      if (name == "pin_routing") info.routing = true;
    }
  }
};

// Records come newest first, so that the first net of a pin stays.
void connectPins(design_t& design) {
  name_table_t<diff_pair_t> pairs;
  for (const rif_con_rec_t& connection : design.description.connections)
    for (const rif_con_node_t& node : connection.nodes) {
      component_t* component = node.component.target;
      if (!component || node.pin < 1 || static_cast<size_t>(node.pin) > component->pins.size()) continue;
      component_pin_t& pin = component->pins[static_cast<size_t>(node.pin) - 1];
      // A later visit overwrites the net. If the file lists a pin in net A and then in net B, B is
      // visited first and A replaces it.
      pin.net = connection.net.target;
      // Clears what an earlier visit left, or the pin would keep the order and delays of a net
      // that it is no longer in.
      pin.info = nullptr;
      // Attributes on the node replace those of the component record; the two are not merged.
      if (!node.attributes.empty()) pin.attributes = &node.attributes;

      static const std::vector<rif_attr_t> NONE;
      pin_attributes_t attributes(pin.attributes ? *pin.attributes : NONE);
      // On an unordered net, a delay or a pin order alone gives no info: the pointer stays null
      // unless pin_diff_pair or pin_routing is there.
      if (!pin.net->ordered && !attributes.diffPair && !attributes.info.routing) continue;
      if (attributes.diffPair) attributes.info.diffPair = internDiffPair(design, pairs, *attributes.diffPair);
      pin.info = design.pinInfos.emplace_back(std::make_unique<pin_info_t>(attributes.info)).get();
    }
}

std::vector<rif_attr_t> distinctInOrder(std::vector<rif_attr_t> attributes) {
  std::ranges::sort(attributes, [](const rif_attr_t& a, const rif_attr_t& b) {
    const int byName = naturalCompare(a.name, b.name);
    return byName != 0 ? byName < 0 : naturalCompare(a.value, b.value) < 0;
  });
  // Only equal neighbours are dropped, hence the sort: b x, a y, b x becomes a y, b x.
  const auto repeated = std::ranges::unique(attributes);
  attributes.erase(repeated.begin(), repeated.end());
  return attributes;
}

}  // namespace

void buildDesignRecords(design_t& design) {
  // The description holds its records newest first.
  rif_design_t& description = design.description;
  for (rif_pad_rec_t& record : description.pads | std::views::reverse)
    design.padDefinitions.push_back(makePadDefinition(record, design.layers.last));
  for (rif_component_rec_t& record : description.components | std::views::reverse)
    design.components.push_back(makeComponent(record));
  design.unassignedNet = makeUnassignedNet();
  for (rif_net_rec_t& record : description.nets | std::views::reverse) {
    design.nets.push_back(makeNet(record));
    design.maxGuard = std::max(design.maxGuard, record.guard);
  }

  buildNameTables(design);
  // Where components share a name, only the one that the name table returns is marked.
  for (const auto& component : design.components)
    component->isFound = findComponent(design, component->name()) == component.get();
  resolveDesignNames(design, description);

  takeStubLengths(design);
  // Needs the resolved parts, and must come before connectPins, which skips nodes whose component
  // has no pins yet.
  for (const auto& component : design.components) makePins(design, *component);
  connectPins(design);

  for (const auto& net : design.nets) design.netsByNaturalName.push_back(net.get());
  // Stable, so nets whose names compare equal stay in file order.
  std::ranges::stable_sort(design.netsByNaturalName, [](const net_t* a, const net_t* b) {
    return naturalCompare(a->name(), b->name()) < 0;
  });
}

std::vector<rif_attr_t> netAttributePairs(const design_t& design) {
  std::vector<rif_attr_t> attributes;
  for (const rif_net_rec_t& net : design.description.nets)
    attributes.insert(attributes.end(), net.attributes.begin(), net.attributes.end());
  return distinctInOrder(std::move(attributes));
}

std::vector<rif_attr_t> pinAttributePairs(const design_t& design) {
  std::vector<rif_attr_t> attributes;
  // Reads the list that each pin ended up with, not the ones that were replaced on the way.
  for (const auto& component : design.components)
    for (const component_pin_t& pin : component->pins)
      if (pin.attributes) attributes.insert(attributes.end(), pin.attributes->begin(), pin.attributes->end());
  return distinctInOrder(std::move(attributes));
}

}  // namespace kavit
