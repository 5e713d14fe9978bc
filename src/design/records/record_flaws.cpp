/*
 * Looks through a design for records that contradict each other or name something that does not
 * exist, and shows each kind of finding as one listed message. The design itself is not changed.
 * Names must be resolved, and pins must have their nets and pads, or pins would be reported as
 * missing. Missing names are gathered in one object first, so that each appears once with the
 * number of its users.
 */
#include "design/records/record_flaws.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <string>
#include <vector>

#include "design/design.h"
#include "design/measuring/separation.h"
#include "design/records/statistics.h"
#include "runtime/program/listed_message.h"
#include "runtime/program/program_options.h"

namespace kavit {

namespace {

// The description holds its records newest first.
constexpr auto IN_FILE_ORDER = std::views::reverse;

// Component U7 and pin 12 give U7-12.
std::string pinName(const std::string& component, int pin) {
  return component + "-" + std::to_string(pin);
}

// --- Pins of nets ---

bool isOnBoard(const rif_con_node_t& node) {
  const component_t* component = node.component.target;
  // The range is tested before the index is used. A pin without a pad does not count as on the
  // board.
  return component && node.pin >= 1 && static_cast<size_t>(node.pin) <= component->pins.size() &&
         component->pins[static_cast<size_t>(node.pin) - 1].pad;
}

void tellOfPins(const design_t& design) {
  listed_message_t inTwoNets(9250109, "Pins are in two nets. They stay in the first:");
  listed_message_t missing(9250108, "The design does not have these pins:");
  for (const rif_con_rec_t& connection : design.description.connections)
    for (const rif_con_node_t& node : connection.nodes) {
      const std::string name = pinName(node.component.name, node.pin) + ": ";
      if (!isOnBoard(node)) {
        missing.add(name + connection.net.name);
        continue;
      }
      // The net that connectPins left on the pin.
      const net_t& net = *node.component.target->pins[static_cast<size_t>(node.pin) - 1].net;
      // Say the file lists U1-3 in net A and later in net B. The pin is in A, so the connection of
      // B adds U1-3: A, B and that of A adds nothing. Pins on the unassigned net are left to the
      // search for missing nets.
      if (&net != connection.net.target && !net.isUnassigned())
        inTwoNets.add(name + net.name() + ", " + connection.net.name);
    }
  inTwoNets.show();
  // Gathered in any case, but shown in batch runs only.
  if (programOptions().batch) missing.show();
}

// Whether a track that ends at the pin's position meets copper there: the pad's, or an area's of its
// component.
bool takesTracks(const design_t& design, const component_t& component, const component_pin_t& pin) {
  // A track end reaches half its width: at width 200, copper up to 100 away from the pin's
  // position is met.
  const coord_t trackEnd = netTrackWidth(design, *pin.net, pin.pad->layers.low, width_type_t::necked) / 2;
  const auto isMet = [&](const item_t* copper) {
    // Copper of another net does not count, however near it is.
    return copper->net() == pin.net && pointItemDistance(pin.pad->position, *copper) <= trackEnd;
  };
  return isMet(pin.pad) || std::ranges::any_of(component.areas, isMet);
}

void tellOfPadsBesideTheirPins(const design_t& design) {
  listed_message_t message(9250122, "Tracks end at a pin's position, where these pads have no copper:");
  for (const auto& component : design.components)
    for (size_t i = 0; i < component->pins.size(); ++i) {
      const component_pin_t& pin = component->pins[i];
      // The pad is tested first because takesTracks reads it.
      if (pin.pad && netConnectionCount(*pin.net) > 0 && !takesTracks(design, *component, pin))
        message.add(pinName(component->name(), static_cast<int>(i) + 1));
    }
  message.show();
}

// --- Records that others name ---

// Each of them with the first that names it, and how many more do.
class missing_records_t {
 public:
  template <class T>
  void look(const char* kind, const reference_t<T>& record, const std::string& user) {
    if (!record.target) add(kind, record.name, user);
  }
  // Nets need an overload of their own: one that was not found points at the unassigned net, not
  // at null, so the test above would miss it.
  void look(const char* kind, const reference_t<net_t>& net, const std::string& user) {
    if (net.target->isUnassigned()) add(kind, net.name, user);
  }
  void add(const char* kind, const std::string& name, const std::string& user) {
    // An empty name means that nothing was asked for.
    if (name.empty()) return;
    const std::string record = std::string(kind) + " " + name;
    // Stores the index that a new entry is about to get; an index, because the vector may move its
    // entries as it grows. The kind is part of the key, so a via and a net of the same name are
    // counted apart.
    const auto [place, isNew] = places_.try_emplace(record, missing_.size());
    if (isNew)
      missing_.push_back({record + ", for " + user});
    else
      ++missing_[place->second].others;
  }
  void show() const {
    listed_message_t message(9250115, "The design does not have:");
    // If nets A, B and C name a class HS that is not there, the line reads: class HS, for A and 2
    // more.
    for (const auto& [text, others] : missing_)
      message.add(others == 0 ? text : text + " and " + std::to_string(others) + " more");
    message.show();
  }

 private:
  struct missing_t {
    std::string text;
    int others = 0;
  };
  std::vector<missing_t> missing_;
  std::map<std::string, size_t> places_;
};

void lookAtPads(const component_t& component, missing_records_t& missing) {
  const rif_component_rec_t& record = *component.record;
  // Must not be null here; lookAtLibrary tests it before the call.
  const std::vector<rif_package_pin_t>& pins = record.packageAlternate->pins;
  // The two lists may differ in length, so the loop stops at the shorter.
  for (size_t i = 0; i < std::min(pins.size(), component.pins.size()); ++i)
    if (!component.pins[i].pad)
      missing.look("pad stack", pins[i].pad, pinName(record.name, static_cast<int>(i) + 1));
  for (const rif_com_pin_t& pin : record.pins)
    if (pin.padOverride) missing.look("pad stack", *pin.padOverride, pinName(record.name, pin.pin));
}

// Follows the chain from part to package to symbol and stops at the first gap, as the next link is
// reached only through the one before. A missing part therefore draws no further lines.
void lookAtLibrary(const component_t& component, missing_records_t& missing) {
  const rif_component_rec_t& record = *component.record;
  missing.look("part", record.part, record.name);
  if (!record.part.target) return;
  const reference_t<rif_package_rec_t>& package = record.part.target->package;
  missing.look("package", package, record.name);
  if (!package.target) return;
  missing.look("symbol", package.target->symbol, record.name);
  if (!package.target->symbol.target) return;
  // Pads can be compared only when both alternates were found. Otherwise the alternate itself is
  // reported, unless its name is empty.
  if (record.packageAlternate && record.symbolAlternate)
    lookAtPads(component, missing);
  else
    missing.add("alternate", record.alternate, record.name);
}

void tellOfMissingRecords(const design_t& design) {
  const rif_design_t& description = design.description;
  // When no kind of via is allowed, or there is just one routing layer, the vias that nets name
  // are not checked. Vias already placed are checked further down regardless.
  const bool hasVias =
      (design.rules.throughVias || design.rules.blindVias) && design.layers.routingLayers > 1;
  missing_records_t missing;
  // File order decides which user is named; later ones only raise the count.
  for (const rif_net_rec_t& net : description.nets | IN_FILE_ORDER) {
    missing.look("class", net.netClass, net.name);
    if (!hasVias) continue;
    missing.look("via", net.via, net.name);
    for (const rif_via_exception_t& exception : net.viaExceptions)
      missing.look("via", exception.via, net.name);
  }
  for (const auto& component : design.components) lookAtLibrary(*component, missing);
  for (const rif_con_rec_t& connection : description.connections | IN_FILE_ORDER)
    for (const rif_con_node_t& node : connection.nodes | IN_FILE_ORDER)
      missing.look("net", connection.net, pinName(node.component.name, node.pin));
  for (const auto* areas : {&description.copperAreas, &description.powerPlanes})
    for (const rif_net_area_rec_t& area : *areas | IN_FILE_ORDER)
      missing.look("net", area.net, "copper on layer " + std::to_string(area.layer));
  for (const rif_via_rec_t& bondPad : description.bondPads | IN_FILE_ORDER)
    missing.look("net", bondPad.net, "a free bond pad");
  // Bond pads come up a second time, now for their definition; the loop before looked for their
  // nets.
  for (const auto* vias : {&description.vias, &description.bondPads})
    for (const rif_via_rec_t& via : *vias | IN_FILE_ORDER)
      missing.look("via", via.definition, "routing of " + via.net.name);
  missing.show();
}

// --- Records of one name ---

void tellOfRepeatedRecords(const design_t& design) {
  listed_message_t message(9250116, "The design has these more than once. The last one counts:");
  const auto look = [&message](const char* kind, const auto& records, const char* remark = "") {
    std::map<std::string, int> counts;
    // Testing for exactly 2 reports a name once: a net that occurs four times adds one line.
    for (const auto& record : records | IN_FILE_ORDER)
      if (!record.name.empty() && ++counts[record.name] == 2) message.add(kind + record.name + remark);
  };
  const rif_design_t& description = design.description;
  look("class ", description.classes);
  look("net ", description.nets, " (one net, with the pins of all)");
  look("pad stack ", description.pads);
  look("symbol ", description.symbols);
  look("package ", description.packages);
  look("part ", description.parts);
  look("component ", description.components);
  message.show();
}

// --- Routing ---

// Their copper stays on the board, joined to whatever it touches, as when a net got another name. After a
// save it has none: Check still finds it, but a batch run has to be told.
void tellOfLostNets(const design_t& design) {
  // A set, so a net with many routes is listed once, in order of name.
  std::set<std::string> names;
  // Routing that names a lacking net is noted in any run. Without a name it is noted only in a
  // batch run, and only if counts is true.
  const auto note = [&names](const reference_t<net_t>& net, bool counts) {
    if (net.target->isUnassigned() && (!net.name.empty() || (counts && programOptions().batch)))
      names.insert(net.name.empty() ? "(no name)" : net.name);
  };
  // For nameless routes, segments on bond layers or on layers without a use do not matter; a
  // single segment elsewhere makes the route count.
  const auto joinsNets = [&design](const rif_route_seg_t& segment) {
    const layer_info_t& layer = design.layers[segment.layer];
    return layer.hasUse() && !layer.isBond();
  };
  for (const rif_via_rec_t& via : design.description.vias) note(via.net, true);
  for (const rif_route_rec_t& route : design.description.routes)
    note(route.net, std::ranges::any_of(route.segments, joinsNets));
  listed_message_t message(9250111,
                           "The design has routing of nets that it lacks. Only the editor can remove it:");
  for (const std::string& name : names) message.add(name);
  message.show();
}

// Nothing meets it any more, but it is saved, and would be copper again on a layer that came back.
void tellOfLostLayers(const design_t& design) {
  // Holds layer numbers, not tracks: ten tracks on an absent layer give one line.
  std::set<int> lost;
  for (const rif_route_rec_t& route : design.description.routes)
    for (const rif_route_seg_t& segment : route.segments)
      if (!design.layers[segment.layer].present) lost.insert(segment.layer);
  listed_message_t message(9250113, "The design has tracks on layers that it lacks. Unrouting removes them:");
  for (const int layer : lost) message.add(std::to_string(layer));
  message.show();
}

// One layer with a width above 0 is enough, so a net is reported only if no layer from first to
// last gives it one.
bool hasTrackWidth(const design_t& design, const net_t& net) {
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    if (netTrackWidth(design, net, layer, width_type_t::necked) > 0) return true;
  return false;
}

void tellOfMissingWidths(const design_t& design) {
  listed_message_t message(9250117, "These nets have no track width (see Options > Routing):");
  // A net without connections has nothing to route, so its width is not asked for.
  for (const auto& net : design.nets)
    if (netConnectionCount(*net) > 0 && !hasTrackWidth(design, *net)) message.add(net->name());
  message.show();
}

}  // namespace

void tellOfRecordFlaws(const design_t& design) {
  // The calls set the order of the messages. Repeated and missing records come first; they can be
  // the cause of what the later checks find.
  tellOfRepeatedRecords(design);
  tellOfMissingRecords(design);
  tellOfPins(design);
  tellOfPadsBesideTheirPins(design);
  tellOfLostNets(design);
  tellOfLostLayers(design);
  tellOfMissingWidths(design);
}

}  // namespace kavit
