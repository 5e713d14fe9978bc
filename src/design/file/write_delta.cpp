/*
 * Writes delta files: short records of components and nets between a .rif line and .eof.
 * writeDeltaFile picks the items by their modified flag and writeNetsDeltaFile by the names in
 * another delta; both pass their lists to writeDelta, which writes to a replaced_file_t and
 * commits it at the end.
 */
#include <fstream>

#include "design/design.h"
#include "design/file/item_records.h"
#include "design/file/read_delta.h"
#include "design/file/section_records.h"
#include "design/file/write_design.h"
#include "runtime/files/replaced_file.h"

namespace kavit {

namespace {

void writeDelta(const design_t& design, const std::string& path,
                const std::vector<const component_t*>& components, const std::vector<const net_t*>& nets,
                bool isChecked, bool keepOld = false) {
  replaced_file_t target(path, DESIGN_FILE_ERRORS, design.rightsModel());
  token_file_t file(target);
  // No version follows, and isDesignFile tells a delta from a whole design by that.
  tfWriteToken(file, ".rif\n");
  for (const component_t* component : components) writeComponentDelta(*component, file);
  for (const net_t* net : nets) writeNetDelta(*net, file);
  tfWriteToken(file, "\n.eof\n");
  file.close();
  // What nobody could load again must not take a file's place.
  if (isChecked && target.isBesideTarget()) {
    token_file_t written(target, "r");
    readDeltaRecords(written);
  }
  // isDesignFile looks at the path before the commit, while a design that is about to be replaced
  // can still be recognised.
  target.commit(keepOld || isDesignFile(path) ? path + ".old" : "");
}

}  // namespace

// A version follows the first keyword.
bool isDesignFile(const std::string& path) {
  // With ".rif 4" both reads succeed. In a delta the next word is a keyword such as .net, which is
  // no number, so the result is false, as it is for a file that cannot be opened.
  std::ifstream file(path);
  std::string keyword;
  int version = 0;
  return file >> keyword >> version && keyword == ".rif";
}

void writeComponentDelta(const component_t& component, token_file_t& file) {
  const rif_component_rec_t& full = *component.record;
  // Starts empty and takes over only the placement, so a field added to the record stays out of
  // deltas until it is copied here.
  rif_component_rec_t record;
  record.name = full.name;
  record.x = full.x;
  record.y = full.y;
  record.rotation = full.rotation;
  record.side = full.side;
  record.fixed = full.fixed;
  record.bondPads = full.bondPads;
  writeComponentRecord(file, record);
}

void writeNetDelta(const net_t& net, token_file_t& file) {
  rif_net_rec_t record;  // the unassigned net has none of its own
  // Works the other way round from components: the whole record is copied and the unwanted parts
  // are emptied, so a field added to the record goes into deltas unless it is cleared below.
  if (net.record) record = *net.record;
  record.via = {};
  record.viaExceptions.clear();
  record.netClass = {};
  record.spacingClass.clear();
  record.attributes.clear();
  writeNetRecord(file, record);
  // Vias, bond pads and routes follow in the order that design files use too.
  writeNetVias(net, file, fix_letters_t::delta);
  writeNetBondPads(net, file, fix_letters_t::delta);
  writeNetRoute(net, file, fix_letters_t::delta);
}

void writeDeltaFile(const design_t& design, const std::string& path) {
  std::vector<const component_t*> components;
  std::vector<const net_t*> nets;
  for (const auto& component : design.components)
    if (component->modified) components.push_back(component.get());
  for (const auto& net : design.nets)
    if (net->modified) nets.push_back(net.get());
  if (design.unassignedNet && design.unassignedNet->modified) nets.push_back(design.unassignedNet.get());
  writeDelta(design, path, components, nets, true);
}

void writeNetsDeltaFile(const design_t& design, const std::string& path, const rif_design_t& delta,
                        bool keepOld) {
  // The modified flags play no part here. A component that the design does not have is skipped.
  std::vector<const component_t*> components;
  std::vector<const net_t*> nets;
  for (const rif_component_rec_t& record : delta.components)
    if (const component_t* component = findComponent(design, record.name)) components.push_back(component);
  for (const rif_net_rec_t& record : delta.nets) nets.push_back(findNet(design, record.name));
  writeDelta(design, path, components, nets, false, keepOld);
}

}  // namespace kavit
