// The board itself: layers, vias, grids, areas and pads.

#include <algorithm>
#include <unordered_map>

#include "design/connectivity/net_walk.h"
#include "design/file/write_design.h"
#include "geometry/coordinate.h"
#include "reports/assignments/sections.h"
#include "runtime/text/formatted.h"
#include "runtime/text/quoted_text.h"

namespace kavit::assignments {

namespace {

// --- Technology ---

const char* biasText(char letter) {
  static const std::map<char, const char*> TEXTS{{'A', "anti-track biased"}, {'N', "non-routing"},
                                                 {'P', "power-plane"},       {'U', "unbiased"},
                                                 {'X', "x-direction"},       {'Y', "y-direction"}};
  // An unknown letter gives an empty text, so its table row ends after the comma.
  return TEXTS.contains(letter) ? TEXTS.at(letter) : "";
}

std::string layers(const design_t& design) {
  const rif_design_t& file = design.description;
  const std::vector<rif_layer_rec_t> layers = currentLayers(design);
  std::string text = formatted("\nTotal number of layers : %zu\n\nBias table\n----------\n", layers.size());
  for (const rif_layer_rec_t& layer : layers | IN_FILE_ORDER)
    text += formatted("Layer  %3d, %s\n", layer.number, biasText(layer.letter));
  if (file.powerPlanes.empty()) return text + "\nThere are no full/split power planes\n";
  text += "\nPower plane layer     Signal name\n-----------------     -----------\n";
  // A plane whose net has no target is still listed, with an empty name.
  for (const rif_net_area_rec_t& plane : file.powerPlanes | IN_FILE_ORDER)
    text += formatted("%10d             ", plane.layer) +
            tfQuote(plane.net.target ? plane.net.target->name() : "") + '\n';
  return text;
}

std::string vias(const rif_board_rec_t& board) {
  std::string text = formatted("\nVia information%s", board.normalVias ? "\n\tNormal vias allowed" : "");
  // Stacking is mentioned only along with buried vias. This early return leaves the line open, and
  // the grid section that follows starts with the line break.
  if (!board.buriedVias) return text;
  text += "\n\tBuried vias allowed";
  if (board.buriedMode == 'A') {
    text += "\n\tLayer pairs : ";
    // Each pair ends with a line break and the indent for the next one, so the pairs stand below
    // each other.
    for (const layer_span_t pair : board.layerPairs | IN_FILE_ORDER)
      text += formatted("%d-%d\n\t              ", pair.low, pair.high);
  } else {
    text += "\n\tUnrestricted layers";
  }
  return text + (board.stacking ? "\n\tStacking allowed\n" : "\n\tStacking not allowed\n");
}

std::string grids(const design_t& design) {
  std::string text =
      "\nGrid information\n\tSystem grid : " + writeLengthField(design, design.rules.systemGrid) +
      "\n\tTrack grid  : " + writeLengthField(design, design.rules.trackGrid);
  // The record only decides whether the line appears; the value comes from the design rules.
  if (design.description.board.viaGrid)
    text += "\n\tVia grid    : " + writeLengthField(design, design.rules.viaGrid);
  return text + "\n\n";
}

// The count is given in any case, the names only for up to three parts: two parts show both names,
// four show just the number 4.
std::string partsRow(char displayed, const std::vector<std::string>& parts) {
  constexpr size_t MOST_NAMES = 3;
  std::string text = formatted("          %c                  %5zu       ", displayed, parts.size());
  if (parts.size() <= MOST_NAMES)
    for (const std::string& name : parts) text += tfQuote(name) + ' ';
  return text + '\n';
}

std::string unconnectedPads(const rif_design_t& file) {
  constexpr int NONE_SUPPRESSED = 0, ALL_SUPPRESSED = 1;  // else each part says it for itself
  if (file.board.unconnectedPads == NONE_SUPPRESSED)
    return "No unconnected pads will be suppressed on inner layers\n";
  std::vector<std::string> displayed, suppressed;
  // A set flag on the part means that its pads are suppressed.
  for (const rif_part_rec_t& part : file.parts | IN_FILE_ORDER)
    (part.unconnectedPads ? suppressed : displayed).push_back(part.name);
  // Has to come before the test for an empty suppressed list: a file without parts leaves both
  // lists empty and is reported as suppressed.
  if (file.board.unconnectedPads == ALL_SUPPRESSED || displayed.empty())
    return "All unconnected pads will be suppressed on inner layers\n";
  if (suppressed.empty()) return "All unconnected pads will be displayed on inner layers\n";
  return "Display unconnected pads    No. parts    Part Numbers\n"
         "------------------------    ---------    ------------\n" +
         partsRow('Y', displayed) + partsRow('N', suppressed);
}

std::string mitringAndFattening(const design_t& design) {
  const rif_mitre_rec_t mitre = design.description.mitre.value_or(rif_mitre_rec_t{});
  const rif_fatten_rec_t fatten = design.description.fatten.value_or(rif_fatten_rec_t{});
  // Zero or less stands for no limit. The necked and unnecked lengths below are not read that way,
  // so a zero there is printed as a length.
  const auto limit = [&](coord_t length) {
    return length > 0 ? writeLengthField(design, length) : "unrestricted";
  };
  return "\nMitring Parameters\n------------------\n\nMinimum mitre length : " + limit(mitre.minimum) +
         "\nMaximum mitre length : " + limit(mitre.maximum) +
         "\n\nFattening Parameters\n--------------------\n\nMinimum necked length   : " +
         writeLengthField(design, fatten.minNecked) +
         "\nMinimum unnecked length : " + writeLengthField(design, fatten.minUnnecked) + '\n';
}

// --- Restriction areas ---

std::string areaCounts(const design_t& design, const std::vector<item_t*>& items, item_kind_t kind) {
  // The indent is the width of what precedes the layer counts: 15 for the type name and 11 for the
  // total with its blanks. Continued lines thus start below the first count.
  constexpr size_t INDENT = 26, LINE_WIDTH = 80;
  constexpr int ALL_LAYERS = 0;
  int total = 0;
  std::map<int, int> byLayer;
  for (const item_t* item : items) {
    if (item->kind != kind) continue;
    ++total;
    // An area on the full layer range is counted once under key 0, which the ordered map puts
    // before the real layers. Another one counts on each present layer it covers: an area on
    // layers 2 to 3 adds one to the total but one to both layers, so the layer counts may add up
    // to more than the total.
    if (item->layers == design.layers.range())
      ++byLayer[ALL_LAYERS];
    else
      for (int layer = item->layers.low; layer <= item->layers.high; ++layer)
        if (design.layers[layer].present) ++byLayer[layer];
  }

  std::string text = formatted(" %5d     ", total);
  size_t column = INDENT;
  for (const auto& [layer, count] : byLayer) {
    const std::string piece =
        layer == ALL_LAYERS ? formatted("  (ALL) %d", count) : formatted("  (%d) %d", layer, count);
    // Breaks before a piece that would pass the line width. A piece of 8 characters still fits at
    // column 72, where it ends at 80, but not at 73.
    if (column + piece.size() > LINE_WIDTH) {
      text += '\n';
      text.append(INDENT, ' ');
      column = INDENT;
    }
    text += piece;
    column += piece.size();
  }
  return text;
}

// --- Pads ---

using pad_uses_t = std::unordered_map<const pad_definition_t*, int>;

// Returns what is wrong with the components.
std::string countComponentPads(const design_t& design, pad_uses_t& uses) {
  // Adds to the use counts as it goes. At a component without its package alternate it stops, so
  // the counts then cover just the components before it, while the caller still prints its table.
  std::string warnings;
  for (const auto& component : design.components) {
    const rif_component_rec_t& record = *component->record;
    if (!findPackageAlternate(record, record.alternate))
      return warnings + "\n** FATAL ERROR : job is corrupt **\n";
    // A copy, because the null entries are erased below and the component has to keep its own
    // list.
    std::vector<pad_item_t*> slots = component->bondPads;
    for (const component_pin_t& pin : component->pins) slots.push_back(pin.pad);
    // The nulls must be gone before the counting loop reads the definitions. However many pins
    // lack a pad, the component gets one warning.
    if (std::erase(slots, nullptr) > 0)
      warnings += "\n* WARNING : component " + tfQuote(record.name) + " package " +
                  tfQuote(record.part.target->package.name) + " has unused pins *";
    for (const pad_item_t* pad : slots) ++uses[pad->definition];
  }
  return warnings;
}

std::string shapeText(const design_t& design, const outline_t& outline) {
  const box_t box = edgesBox(outline);
  // Width and size are functions so that lengths are formatted only for the shapes that print
  // them.
  const auto width = [&] { return writeLengthField(design, box.ur.x - box.ll.x); };
  const auto size = [&] { return width() + " x " + writeLengthField(design, box.ur.y - box.ll.y); };
  switch (classifyPadOutline(outline)) {
    case outline_class_t::CIRCLE:
      // The diameter is the distance between the two ends of the first edge, not a side of the
      // box.
      return "round  : " +
             writeLengthField(design, 2 * halfChordLength(outline.front().start, outline.front().end));
    case outline_class_t::SQUARE:
      // One side is enough here, since both are equal.
      return "square : " + width();
    case outline_class_t::RECTANGLE:
      return "oblong : " + size();
    case outline_class_t::ONE_ROUND_END:
      return "bullet : " + size();
    case outline_class_t::TWO_ROUND_ENDS:
      return "finger : " + size();
    default:
      // An outline of no known class gets no size.
      return "other  : ";
  }
}

std::string shapeLines(const design_t& design, const rif_pad_rec_t& pad) {
  // Matches the columns before the shape: 15 for the name, 5 for the count, 4 blanks and 10 for
  // the drill field.
  constexpr size_t INDENT = 34;
  std::string text;
  // The U shapes come first, then the S shapes. The first line of all continues the pad's own row
  // and so has no indent; a pad without shapes gives an empty text.
  for (const auto& [side, shapes] : {std::pair{'U', &pad.uShapes}, {'S', &pad.sShapes}})
    for (const rif_pad_layers_t& entry : *shapes | IN_FILE_ORDER)
      text += std::string(text.empty() ? 0 : INDENT, ' ') +
              formatted("%c : %2d-%-2d : ", side, entry.layers.low, entry.layers.high) +
              shapeText(design, entry.shape) + '\n';
  return text;
}

}  // namespace

std::string technology(const design_t& design) {
  const rif_design_t& file = design.description;
  std::string text = "\nDesign technology parameters and rules\n======================================\n";
  // The order matters for the layout too, as a part may rely on the next one for its line break.
  text += layers(design) + vias(file.board) + grids(design) + unconnectedPads(file);
  text += formatted("%s unconnected vias will be suppressed on inner layers\n",
                    file.board.unconnectedVias ? "All" : "No");
  return text + mitringAndFattening(design);
}

std::string routingAreas(const design_t& design) {
  std::string text = "\nRouting Area Name\n-----------------";
  // Each name brings the line break before it, so the heading needs none and the return adds the
  // last one.
  for (const rif_routing_area_rec_t& area : design.description.routingAreas | IN_FILE_ORDER)
    text += '\n' + area.name + (area.isDefault ? "   - default" : "");
  return text + '\n';
}

std::string restrictionAreas(const design_t& design) {
  constexpr std::pair<const char*, item_kind_t> TYPES[] = {{"Text", item_kind_t::text},
                                                           {"Conductor Area", item_kind_t::copper},
                                                           {"Profile", item_kind_t::profile},
                                                           {"No vias", item_kind_t::no_via_area},
                                                           {"No tracks", item_kind_t::no_track_area}};
  std::string text =
      "\n\nRestriction areas\n-----------------\n\n"
      "Restriction    Total no.    Restriction Layers\n"
      "  Type         of areas        (layer) count\n"
      "-----------    --------     ------------------\n";
  // Fetched once for all rows. Only items of the unassigned net are counted, so an area that
  // belongs to another net does not appear.
  const std::vector<item_t*> items = itemsOf(*design.unassignedNet);
  for (const auto& [name, kind] : TYPES)
    text += formatted("%-15s", name) + areaCounts(design, items, kind) + '\n';
  return text;
}

std::string pads(const design_t& design) {
  pad_uses_t uses;
  // Fills the use counts and puts the warnings above the table. It covers the pads of components
  // only.
  std::string text = countComponentPads(design, uses);
  // Vias belong to no component, so they are counted through the nets, under the same definitions.
  for (const auto& net : design.nets)
    for (const item_t* item : itemsOf(*net))
      if (item->kind == item_kind_t::via) ++uses[asPad(*item).definition];

  text +=
      "\n\nPad assignments table\n---------------------\n"
      " Pad type      Count     Drill          Size/Shape\n"
      " --------      -----     -----          ----------";
  // Lists the definitions from last to first. One that nothing uses gets its entry on lookup and
  // appears with a count of 0.
  for (const auto& definition : design.padDefinitions | std::views::reverse) {
    const rif_pad_rec_t& pad = *definition->record;
    text += formatted("\n%-15s%5d    ", tfQuote(pad.name).c_str(), uses[definition.get()]) +
            writeLengthField(design, pad.drill) + shapeLines(design, pad);
  }
  return text;
}

}  // namespace kavit::assignments
