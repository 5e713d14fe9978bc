#include "design/file/write_design.h"

#include <algorithm>

#include "design/design.h"
#include "design/file/item_records.h"
#include "design/file/section_records.h"
#include "design/file/sections.h"
#include "runtime/files/replaced_file.h"

namespace kavit {

namespace {

// --- Sections that change while a design is open ---

rif_board_rec_t currentBoard(const design_t& design) {
  rif_board_rec_t board = design.description.board;
  if (design.rules.trackGrid > 0) board.trackGrid = design.rules.trackGrid;
  // The via grid in force is 0 on a board without vias.
  if (board.viaGrid && design.rules.viaGrid > 0) board.viaGrid = design.rules.viaGrid;
  return board;
}

rif_units_rec_t currentUnits(const design_t& design) {
  const display_units_t& units = design.rules.units;
  return {units.metric, units.factor, units.name, units.decimals};
}

// Brings a section that was read from the loaded file up to date. False when it is written from the board.
bool takeCurrentValues(const design_t& design, std::string_view section, rif_design_t& copy) {
  if (section == ".btp") copy.board = currentBoard(design);
  if (section == ".rol") copy.layers = currentLayers(design);
  // A record that makes no unit never came into force.
  if (section == ".uni" && copy.units->factor > 0) copy.units = currentUnits(design);
  for (rif_routing_area_rec_t& area : copy.routingAreas)
    area.isDefault = design.routingArea && design.routingArea->name == area.name;
  return section != ".com" && section != ".via" && section != ".bpd" && section != ".rou";
}

// --- The file, section by section ---

void writeComponents(const design_t& design, token_file_t& file) {
  for (const auto& component : design.components) writeComponentRecord(file, *component->record);
}

void copyLoadedFile(const design_t& design, token_file_t& file) {
  token_file_t loaded(design.path, token_file_t::kept_text_t{design.description.text}, DESIGN_FILE_ERRORS);
  const int version = readDesignVersion(loaded);
  tfWriteToken(file, ".rif");
  tfWriteLong(file, version);
  tfWriteNewlines(file);

  rif_design_t copy;                    // holds one section at a time
  copy.version = std::max(version, 3);  // version 2 would add an order flag to nets with a class
  bool componentsWritten = false;
  walkSections(loaded, [&](const section_t& section) {
    section.read(loaded, copy);
    if (section.keyword == ".con" && !componentsWritten) {
      writeComponents(design, file);
      componentsWritten = true;
    }
    if (takeCurrentValues(design, section.keyword, copy)) section.write(file, copy);
    section.clear(copy);
  });
  if (!componentsWritten) writeComponents(design, file);
}

using net_writer_t = void (*)(const net_t&, token_file_t&, fix_letters_t);

void writeRouting(const design_t& design, token_file_t& file, const saved_as_fixed_t& savedAsFixed,
                  net_writer_t write) {
  for (const auto& net : design.nets) {
    const bool fixed = savedAsFixed && savedAsFixed(*net);
    write(*net, file, fixed ? fix_letters_t::allFixed : fix_letters_t::design);
  }
  if (design.unassignedNet) write(*design.unassignedNet, file, fix_letters_t::design);
}

// What nobody could open again must not take a design's place.
void requireReadable(const replaced_file_t& target) {
  if (!target.isBesideTarget()) return;
  token_file_t file(target, "r");
  rif_design_t design{.version = readDesignVersion(file)};
  walkSections(file, [&](const section_t& section) {
    section.read(file, design);
    section.clear(design);
  });
}

}  // namespace

std::vector<rif_layer_rec_t> currentLayers(const design_t& design) {
  std::vector<rif_layer_rec_t> layers = design.description.layers;
  for (rif_layer_rec_t& layer : layers)
    if (design.layers[layer.number].present) layer.letter = design.layers[layer.number].letter;
  return layers;
}

bool writeRifFile(const design_t& design, const std::string& path, const saved_as_fixed_t& savedAsFixed,
                  const std::function<bool()>& mayReplace) {
  replaced_file_t target(path, DESIGN_FILE_ERRORS, design.rightsModel());
  token_file_t file(target);
  copyLoadedFile(design, file);

  // Without a definition a via or bond pad is not on the board, only in the description.
  writeRouting(design, file, savedAsFixed, writeNetVias);
  for (const rif_via_rec_t& via : design.description.vias)
    if (!via.definition.target) writeViaRecord(file, via);
  writeRouting(design, file, savedAsFixed, writeNetBondPads);
  for (const rif_via_rec_t& bondPad : design.description.bondPads)
    if (!bondPad.definition.target) writeBondPadRecord(file, bondPad);
  writeRouting(design, file, savedAsFixed, writeNetRoute);

  tfWriteToken(file, "\n.eof\n");
  file.close();
  requireReadable(target);
  if (mayReplace && target.isBesideTarget() && !mayReplace()) return false;
  target.commit();
  return true;
}

}  // namespace kavit
