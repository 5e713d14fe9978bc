#include "design/file/read_delta.h"

#include <algorithm>
#include <array>
#include <unordered_set>

#include "design/design.h"
#include "design/file/fields.h"
#include "design/file/read_design.h"
#include "design/file/sections.h"
#include "design/records/component_pads.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

constexpr int CANNOT_LOAD = 9250036, INCOMPATIBLE = 9250037;

bool isDeltaSection(const section_t& section) {
  constexpr std::array KEYWORDS = {".net", ".via", ".bpd", ".rou", ".com"};
  return std::find(KEYWORDS.begin(), KEYWORDS.end(), section.keyword) != KEYWORDS.end();
}

// A net's routing is replaced as a whole: with only some records of it the rest would be lost.
bool namesFit(const design_t& design, const rif_design_t& delta) {
  std::unordered_set<std::string_view> nets;
  for (const rif_net_rec_t& net : delta.nets) {
    if (!net.name.empty() && !design.names.nets.contains(net.name)) return false;
    nets.insert(net.name);
  }
  const auto viaFits = [&](const rif_via_rec_t& via) {
    return nets.contains(via.net.name) && design.names.padDefinitions.contains(via.definition.name);
  };
  const auto routeFits = [&](const rif_route_rec_t& route) { return nets.contains(route.net.name); };
  const auto componentFits = [&](const rif_component_rec_t& record) {
    const component_t* component = findComponent(design, record.name);
    return component && (record.alternate.empty() || findPackageAlternate(*component, record.alternate));
  };
  return std::ranges::all_of(delta.vias, viaFits) && std::ranges::all_of(delta.bondPads, viaFits) &&
         std::ranges::all_of(delta.routes, routeFits) && std::ranges::all_of(delta.components, componentFits);
}

bool layersFit(const layer_table_t& layers, const rif_design_t& delta) {
  const auto viaFits = [&](const rif_via_rec_t& via) {
    return layers.range().contains(via.layers.low) && layers.range().contains(via.layers.high);
  };
  const auto routeFits = [&](const rif_route_rec_t& route) {
    return std::ranges::all_of(route.segments,
                               [&](const rif_route_seg_t& track) { return layers[track.layer].present; });
  };
  return std::ranges::all_of(delta.vias, viaFits) && std::ranges::all_of(delta.bondPads, viaFits) &&
         std::ranges::all_of(delta.routes, routeFits);
}

}  // namespace

// The sections stand in any order. Undo steps grow at their end and so have no `.eof`.
rif_design_t readDeltaRecords(token_file_t& file) {
  requireKeyword(file, ".rif");
  rif_design_t delta;
  while (!file.atEnd() && !takeKeyword(file, ".eof")) {
    const auto section = std::ranges::find_if(designSections(), [&](const section_t& s) {
      return isDeltaSection(s) && takeKeyword(file, s.keyword);
    });
    if (section == designSections().end()) file.fail(ERROR_READING_TOKEN);
    section->read(file, delta);
  }
  for (const section_t& section : designSections())
    if (isDeltaSection(section)) section.reverse(delta);
  return delta;
}

std::optional<rif_design_t> readDeltaFile(design_t& design, const std::string& path, delta_source_t source) {
  rif_design_t delta;
  try {
    token_file_t file(path, "r", DESIGN_FILE_ERRORS);
    delta = readDeltaRecords(file);
  } catch (const failure_t& failure) {
    if (failure.code() == DESIGN_FILE_ERRORS + ERROR_OPENING_FILE)
      showMessage(CANNOT_LOAD, "Failed to load file.");
    else
      showMessage(INCOMPATIBLE, "Incompatible delta file.");
    return {};
  }
  if (!namesFit(design, delta) || (source == delta_source_t::user && !layersFit(design.layers, delta))) {
    showMessage(INCOMPATIBLE, "Incompatible delta file.");
    return {};
  }
  resolveDesignNames(design, delta);
  return delta;
}

}  // namespace kavit
