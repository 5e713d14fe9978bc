/*
 * Turns component records into board items and carries later changes of bond pads back into the
 * records. At load, each component's pads are made first and stored in its pins. Its symbol's
 * areas follow, then copper takes over the group of a pad it touches, and last of all the items
 * join the design. Differential pairs are sorted out once all components are done, since their pad
 * lists fill up through setPinPad. Both alternates must have been resolved before, because pads
 * and areas are read from them.
 */
#include "design/records/component_pads.h"

#include <algorithm>
#include <cmath>

#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/pad_shapes.h"
#include "geometry/edge.h"
#include "geometry/placement_rotation.h"
#include "geometry/separate_shapes.h"
#include "runtime/program/listed_message.h"

namespace kavit {

// A package without sideFlip gives 0 even for a component on the second side. If part or package
// is not resolved, the record's side decides alone.
int componentSide(const component_t& component) {
  const rif_component_rec_t& record = *component.record;
  const rif_package_rec_t* package = record.part.target ? record.part.target->package.target : nullptr;
  return record.side != 0 && !(package && !package->sideFlip);
}

// Builds on componentSide, so a component whose package keeps its first-side pads is not mirrored
// either, whatever its part says.
bool componentMirrored(const component_t& component) {
  const rif_part_rec_t* part = component.record->part.target;
  return componentSide(component) != 0 && part && part->mirror;
}

namespace {

// --- Pads ---

point_t placedPoint(const component_t& component, point_t offset) {
  const point_t origin{component.record->x, component.record->y};
  // The offset is added before turning, so the rotation about the origin acts on the offset alone
  // and {0, 0} stays on the component's position.
  return rotatePlacementPoint({origin.x + offset.x, origin.y + offset.y}, origin, component.record->rotation,
                              componentMirrored(component));
}

point_t pinOffset(const component_t& component, int pin) {
  const rif_symbol_alternate_t* symbol = component.record->symbolAlternate;
  // Pins count from 1. Pin 0 wraps round to the largest size_t, fails the bound check below and
  // yields {0, 0}, like a pin beyond the symbol.
  const auto index = static_cast<size_t>(pin) - 1;
  return symbol && index < symbol->pins.size() ? symbol->pins[index] : point_t{};
}

// The pad definition of each pin that has a place in the symbol; null where there is none.
std::vector<const pad_definition_t*> pinDefinitions(const component_t& component) {
  const rif_component_rec_t& record = *component.record;
  // One entry per component pin, also on the early return, so that callers can index the result by
  // pin.
  std::vector<const pad_definition_t*> definitions(component.pins.size());
  if (!record.packageAlternate || !record.symbolAlternate) return definitions;
  const std::vector<rif_package_pin_t>& pins = record.packageAlternate->pins;
  // With 8 component pins, 6 package pins and 8 symbol pins, count is 6 and the last two
  // definitions stay null. A definition that is not null therefore proves that the index is valid
  // in both alternates, which createPinPad and createBondPad rely on.
  const size_t count = std::min({definitions.size(), pins.size(), record.symbolAlternate->pins.size()});
  for (size_t i = 0; i < count; ++i) definitions[i] = pins[i].pad.target;
  // Overrides replace the package's pad. They are held to count as well, or one could give a pad
  // to a pin without a place in the symbol.
  for (const rif_com_pin_t& pin : record.pins)
    if (pin.padOverride && pin.padOverride->target && pin.pin >= 1 && static_cast<size_t>(pin.pin) <= count)
      definitions[static_cast<size_t>(pin.pin) - 1] = pin.padOverride->target;
  return definitions;
}

// Without the pads that no contact needs on inner layers.
bool suppressesUnconnected(const design_t& design, const component_t& component) {
  // Rule 1 holds for every component, rule 2 leaves it to the component's own setting, and other
  // values suppress nothing.
  const int rule = design.rules.unconnectedPads;
  return rule == 1 || (rule == 2 && component.unconnectedPads == 1);
}

// Call it only for a pin that had an entry in pinDefinitions, as both alternates are indexed
// unchecked. Returns null when the padstack has no shapes for this side.
pad_item_t* createPinPad(design_t& design, component_t& component, size_t pin,
                         const pad_definition_t& definition) {
  const rif_component_rec_t& record = *component.record;
  const int side = componentSide(component);
  const bool mirrored = componentMirrored(component), layersApart = suppressesUnconnected(design, component);
  const pad_shape_set_t& shapes =
      padstackShapesAt(design, definition, side, record.rotation, mirrored, layersApart);
  if (shapes.shapes.empty()) return nullptr;
  // The pad's span runs from the lowest to the highest layer of its shapes, including layers
  // between them that have no shape.
  layer_span_t layers;
  for (const pad_shape_t& shape : shapes.shapes) layers.extend(shape.layers);

  const point_t position = placedPoint(component, record.symbolAlternate->pins[pin]);
  pad_item_t* pad = newPadItem(design, item_kind_t::pad, component.pins[pin].net->groups, &definition,
                               position, layers, fix_state_t::fixed);
  pad->component = &component;
  // Counts from 0, unlike the pin numbers in records; pinInfoOf uses it directly as an index.
  pad->pin = static_cast<int>(pin);
  pad->angle = record.rotation;
  pad->mirrored = mirrored;
  pad->side = static_cast<uint8_t>(side);
  pad->perLayerParts = layersApart;
  // The side code is given for the unturned package, so it has to follow the component's rotation
  // and mirroring.
  const auto sideCode = static_cast<unsigned>(record.packageAlternate->pins[pin].sideCode);
  pad->sides = static_cast<uint8_t>(rotateSideCode(sideCode, record.rotation, mirrored));
  addPadStackShapes(design, *pad, shapes);
  return pad;
}

// The pad is placed at its pin's offset plus its own dx and dy, both turned and mirrored together
// with the component. Null when the pin number is out of range or the pin has no definition.
pad_item_t* createBondPad(design_t& design, component_t& component, size_t index,
                          const std::vector<const pad_definition_t*>& definitions) {
  const rif_component_rec_t& record = *component.record;
  const rif_com_bond_pad_t& bondPad = record.bondPads[index];
  const size_t pin = static_cast<size_t>(bondPad.pin) - 1;
  // Pin 0 is caught by the first test, before the wrapped index matters. The last test also
  // guarantees the symbol alternate that is read next.
  if (bondPad.pin < 1 || pin >= definitions.size() || !definitions[pin]) return nullptr;
  const point_t offset = record.symbolAlternate->pins[pin];
  // The item gets the index of its bond pad record where pin pads hold their pin;
  // nearestBondPadPlace reads it back that way. The angles add up within a turn: 270 and 180 make
  // 450, which becomes 90.
  return createPadItem(design, component.pins[pin].net->groups, definitions[pin],
                       placedPoint(component, {offset.x + bondPad.dx, offset.y + bondPad.dy}), &component,
                       static_cast<int>(index), std::fmod(record.rotation + bondPad.angle, 360.0f),
                       design.layers.range(), bondPad.fixed ? fix_state_t::fixed : fix_state_t::unfixed);
}

}  // namespace

// Keeps an entry for every pin and every bond pad record, null or not, so that positions in the
// result match those in the component.
component_pads_t buildComponentPads(design_t& design, component_t& component) {
  const std::vector<const pad_definition_t*> definitions = pinDefinitions(component);
  component_pads_t created;
  for (size_t pin = 0; pin < definitions.size(); ++pin) {
    // A local copy of the pointer: swapping in the bond terminal below must not alter the list,
    // from which createBondPad takes the real definition.
    const pad_definition_t* definition = definitions[pin];
    // A pin that only wire bonds reach has the terminal; the definition is that of its bond pads.
    if (definition && component.record->packageAlternate->pins[pin].wireBond)
      definition = design.bondTerminal.get();
    created.pads.push_back(definition ? createPinPad(design, component, pin, *definition) : nullptr);
  }
  for (size_t i = 0; i < component.record->bondPads.size(); ++i)
    created.bondPads.push_back(createBondPad(design, component, i, definitions));
  return created;
}

const pin_info_t* pinInfoOf(const item_t& item) {
  if (item.kind != item_kind_t::pad || !asPad(item).component) return nullptr;
  // The item's pin is an index here only because the kind is pad.
  return asPad(item).component->pins[static_cast<size_t>(asPad(item).pin)].info;
}

// The view refers to the text in the pin's data and is good only as long as that is.
std::string_view pinOrderOf(const item_t& item) {
  const pin_info_t* pin = pinInfoOf(item);
  return pin ? pin->order : std::string_view();
}

// The pair's list is updated before pin.pad, because the old pad is needed to find its place
// there.
void setPinPad(component_pin_t& pin, pad_item_t* pad) {
  if (pin.info && pin.info->diffPair) {
    std::vector<pad_item_t*>& pads = pin.info->diffPair->pads;
    // Without an old pad the search is skipped and the new pad is appended. Replacing in place
    // keeps the order by net that orderByNet has set up.
    const auto place = pin.pad ? std::ranges::find(pads, pin.pad) : pads.end();
    if (place == pads.end()) {
      if (pad) pads.push_back(pad);
    } else if (pad) {
      *place = pad;
    } else {
      // A pair that loses a pad no longer has two pads on each net, so it stops being valid.
      pads.erase(place);
      pin.info->diffPair->valid = false;
    }
  }
  pin.pad = pad;
}

// --- Areas ---

namespace {

// Profiles leave the switch by break and share the final return with values outside the enum.
item_kind_t areaKind(symbol_item_kind_t kind) {
  switch (kind) {
    case symbol_item_kind_t::noTrack:
      return item_kind_t::no_track_area;
    case symbol_item_kind_t::noVia:
      return item_kind_t::no_via_area;
    case symbol_item_kind_t::text:
      return item_kind_t::text;
    case symbol_item_kind_t::copper:
      return item_kind_t::copper;
    case symbol_item_kind_t::profile:
      break;
  }
  return item_kind_t::profile;
}

// What the part makes of its symbol's keep-outs.
keep_out_rule_t keepOutRule(const component_t& component, symbol_item_kind_t kind) {
  // The part must be resolved; createComponentAreas checks that before it calls.
  const rif_part_rec_t& part = *component.record->part.target;
  // Only keep-outs ask the part. Text, copper and profiles get the rule that leaves them on their
  // own layers.
  if (kind == symbol_item_kind_t::noTrack) return part.noTrack;
  return kind == symbol_item_kind_t::noVia ? part.noVia : keep_out_rule_t::all;
}

// Takes the shapes by value, since the symbol's originals may serve other components too.
shape_list_t placedShapes(const component_t& component, shape_list_t shapes) {
  const rif_component_rec_t& record = *component.record;
  const bool mirrored = componentMirrored(component);
  for (outline_t& shape : shapes) {
    // Mirroring first and turning by the negated angle equals turning first and mirroring
    // afterwards. A mirrored component at 90 degrees is thus mirrored and then turned by -90,
    // which agrees with its pads.
    if (mirrored) mirrorEdges(shape);
    rotateSegments(shape, {0, 0}, mirrored ? -record.rotation : record.rotation);
    // The shift comes after turning about {0, 0}. Moving the ends is enough, as a shift does not
    // change how an edge curves.
    for (edge_t& edge : shape)
      for (point_t* p : {&edge.start, &edge.end}) *p = {p->x + record.x, p->y + record.y};
  }
  return shapes;
}

}  // namespace

// The areas are returned without being put on the board. Without symbol or part there are none.
std::vector<item_t*> createComponentAreas(design_t& design, const component_t& component) {
  const rif_component_rec_t& record = *component.record;
  std::vector<item_t*> areas;
  if (!record.symbolAlternate || !record.part.target) return areas;
  // Taken from the record and not from componentSide: the symbol's items change sides even if the
  // package keeps its pads.
  const bool secondSide = record.side != 0;
  for (const rif_symbol_item_t& item :
       secondSide ? record.symbolAlternate->sItems : record.symbolAlternate->uItems) {
    const keep_out_rule_t rule = keepOutRule(component, item.kind);
    if (rule == keep_out_rule_t::none) continue;
    const layer_t layer = design.rules.componentLayers[secondSide];
    // The componentLayer rule narrows the keep-out to the one layer on which the component sits.
    const layer_span_t layers = rule == keep_out_rule_t::componentLayer ? spanOf(layer, layer) : item.layers;
    const auto add = [&](const shape_list_t& outline, const shape_list_t& holes) {
      if (area_item_t* area = createShapeOnLayers(design, areaKind(item.kind), design.unassignedNet->groups,
                                                  layers, outline, holes))
        areas.push_back(area);
    };
    // Outline and cutouts go through the same placement first, so they still fit each other when
    // they are separated.
    const separate_shapes_t shapes =
        separateShapes(placedShapes(component, item.outline), placedShapes(component, item.cutouts));
    add(shapes.outlines, shapes.holes);
    // Each island becomes an area of its own, so joinCopperToPads can give it another group than
    // the rest.
    for (const outline_t& island : shapes.islands) add({island}, {});  // may carry a pin of another net
  }
  return areas;
}

// --- After loading ---

namespace {

// Bond pads come first, so they win in padUnderCopper when copper touches pads of both sorts.
std::vector<const pad_item_t*> padsOfNets(const component_t& component) {
  std::vector<const pad_item_t*> pads(component.bondPads.begin(), component.bondPads.end());
  for (const component_pin_t& pin : component.pins) pads.push_back(pin.pad);
  // Null entries must be tested first, as pins without a pad are in the list.
  std::erase_if(pads, [](const pad_item_t* pad) { return !pad || pad->net()->isUnassigned(); });
  return pads;
}

const pad_item_t* padUnderCopper(const std::vector<const pad_item_t*>& pads, const item_t& area) {
  if (area.kind != item_kind_t::copper) return nullptr;
  // The first pad in list order decides, also when the copper touches several nets. The box test
  // spares the costlier exact one for pads that are far away.
  const auto touched = std::ranges::find_if(pads, [&](const pad_item_t* pad) {
    return boxesOverlap(pad->box, area.box) && copperTouches(*pad, area);
  });
  return touched != pads.end() ? *touched : nullptr;
}

// Copper of a component that reaches one of its pads belongs to the pad's net.
void joinCopperToPads(component_t& component) {
  const std::vector<const pad_item_t*> pads = padsOfNets(component);
  for (item_t* area : component.areas)
    if (const pad_item_t* pad = padUnderCopper(pads, *area)) area->group = pad->group;
}

void buildItems(design_t& design, component_t& component) {
  const component_pads_t created = buildComponentPads(design, component);
  // setPinPad also enters the pads in their differential pairs, which buildComponentItems reads
  // after all components.
  for (size_t i = 0; i < created.pads.size(); ++i) setPinPad(component.pins[i], created.pads[i]);
  component.bondPads = created.bondPads;
  component.areas = createComponentAreas(design, component);
  // Needs the pads and areas stored in the component above, and has to settle the groups before
  // the items join the design.
  joinCopperToPads(component);

  for (item_t* area : component.areas) addItemToDesign(design, *area);
  for (const auto* pads : {&created.pads, &created.bondPads})
    for (pad_item_t* pad : *pads)
      if (pad) addItemToDesign(design, *pad);
}

// Puts the pads of one net before those of the other. False unless there are two of each.
bool orderByNet(std::vector<pad_item_t*>& pads) {
  if (pads.size() != 4) return false;
  // The last pad's net goes to the back. Pads on nets A, B, B, A become B, B, A, A; three pads on
  // A and one on B put the border at 3 and fail, and A, B, C, C fails because the first two
  // differ.
  const net_t* last = pads.back()->net();
  const auto second = std::stable_partition(pads.begin(), pads.end(),
                                            [&](const pad_item_t* pad) { return pad->net() != last; });
  return second == pads.begin() + 2 && pads[0]->net() == pads[1]->net();
}

}  // namespace

// The same test that joinCopperToPads uses, without changing a group. It reads the pads and areas
// stored in the component.
bool copperReachesNets(const component_t& component) {
  const std::vector<const pad_item_t*> pads = padsOfNets(component);
  return std::ranges::any_of(component.areas,
                             [&](const item_t* area) { return padUnderCopper(pads, *area) != nullptr; });
}

void buildComponentItems(design_t& design) {
  for (const auto& component : design.components) buildItems(design, *component);
  listed_message_t incorrect(9250038, "Incorrect differential pair data.");
  for (const auto& pair : design.diffPairs) {
    // Sorting leaves the two nets at the front and the back of the list, where they are picked up
    // below.
    pair->valid = orderByNet(pair->pads);
    if (!pair->valid) {
      incorrect.add(pair->name);
      continue;
    }
    net_t &first = *pair->pads.front()->net(), &second = *pair->pads.back()->net();
    // A net keeps its first partner; later pairs on it change nothing, so partners point at each
    // other.
    if (first.partner || second.partner) continue;
    first.partner = &second;
    second.partner = &first;
  }
  incorrect.show(message_kind_t::warning);
}

// --- Changes of the record ---

void resolveComponentPackage(component_t& component) {
  rif_component_rec_t& record = *component.record;
  // Without a part the alternates are left as they were.
  if (!record.part.target) return;
  record.packageAlternate = findPackageAlternate(component, record.alternate);
  record.symbolAlternate = findSymbolAlternate(component, record.alternate);
}

void adjustBondPadAngle(component_t& component, int index, float angle) {
  // The angles of bond pads, in records and on the board, are those before the component is mirrored.
  float& recorded = component.record->bondPads[static_cast<size_t>(index)].angle;
  // The angle is a change, not a new value: 350 and 20 give 10. The remainder keeps its sign, so
  // 10 and -30 give -20.
  recorded = std::fmod(recorded + angle, 360.0f);
}

bond_pad_place_t nearestBondPadPlace(const pad_item_t& bondPad, point_t point) {
  const component_t& component = *bondPad.component;
  const rif_component_rec_t& record = *component.record;
  // The way back takes whole degrees while placedPoint uses the exact rotation, which is another
  // reason to refine the estimate.
  const int angle = static_cast<int>(std::lround(record.rotation));
  const bool mirrored = componentMirrored(component);
  const auto unplaced = [&](point_t by) { return unplaceOffset({}, angle, 1, 1, mirrored, by); };

  point_t offset = unplaced(pointDelta({record.x, record.y}, point));
  // Each round places the estimate, measures what is still missing to the point, and adds that
  // after taking it back to the unturned component.
  for (int i = 0; i < 3; ++i) {  // the way back is rounded more the longer it is
    const point_t rest = unplaced(pointDelta(placedPoint(component, offset), point));
    offset = {offset.x + rest.x, offset.y + rest.y};
  }
  bond_pad_place_t nearest{placedPoint(component, offset), offset};
  // Tries the 25 whole-unit offsets around the estimate. The strict comparison keeps the earlier
  // candidate on a tie.
  for (const coord_t dx : {-2, -1, 0, 1, 2})
    for (const coord_t dy : {-2, -1, 0, 1, 2}) {
      const point_t other{offset.x + dx, offset.y + dy}, at = placedPoint(component, other);
      if (squaredDistance(at, point) < squaredDistance(nearest.at, point)) nearest = {at, other};
    }
  // So far the offset counts from the component, but records count from the pin: with the pin at
  // {100, 0}, an offset of {130, 5} is stored as {30, 5}.
  nearest.offset =
      pointDelta(pinOffset(component, record.bondPads[static_cast<size_t>(bondPad.pin)].pin), nearest.offset);
  return nearest;
}

}  // namespace kavit
