/*
 * Turns a delta file into records that fit the given design, or into nothing. readDeltaRecords
 * only parses and puts the records newest first; readDeltaFile then compares them with the design
 * and at last has resolveDesignNames turn the names into pointers. The checks return the reason
 * for a misfit as text, and an empty text means that the delta fits. They stop at the first
 * misfit, so the user is told one reason even if there are more.
 */
#include "design/file/read_delta.h"

#include <algorithm>
#include <array>
#include <unordered_set>

#include "design/design.h"
#include "design/file/fields.h"
#include "design/file/read_design.h"
#include "design/file/sections.h"
#include "design/records/component_pads.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

constexpr int CANNOT_LOAD = 9250036, INCOMPATIBLE = 9250037;

// These five sections are all that a delta may hold. Any other keyword, such as .pad, makes
// readDeltaRecords fail.
bool isDeltaSection(const section_t& section) {
  constexpr std::array KEYWORDS = {".net", ".via", ".bpd", ".rou", ".com"};
  return std::find(KEYWORDS.begin(), KEYWORDS.end(), section.keyword) != KEYWORDS.end();
}

std::string lacks(const char* what, const std::string& name) {
  return std::string("This design has no ") + what + ' ' + name + '.';
}

// A net's routing is replaced as a whole: with only some records of it the rest would be lost.
std::string misfitOfNames(const design_t& design, const rif_design_t& delta) {
  // The nets that the delta itself describes. The views point into the names of delta.nets, which
  // must not change while the set is in use.
  std::unordered_set<std::string_view> nets;
  for (const rif_net_rec_t& net : delta.nets) {
    // A net record with an empty name is not looked up, but it still enters the set, so items of
    // the unnamed net can refer to it.
    if (!net.name.empty() && !design.names.nets.contains(net.name)) return lacks("net", net.name);
    nets.insert(net.name);
  }
  const auto partial = [](const std::string& net) { return "It holds only a part of net " + net + '.'; };
  for (const auto* vias : {&delta.vias, &delta.bondPads})
    for (const rif_via_rec_t& via : *vias) {
      if (!nets.contains(via.net.name)) return partial(via.net.name);
      if (!design.names.padDefinitions.contains(via.definition.name))
        return lacks("via", via.definition.name);
    }
  for (const rif_route_rec_t& route : delta.routes)
    if (!nets.contains(route.net.name)) return partial(route.net.name);
  for (const rif_component_rec_t& record : delta.components) {
    const component_t* component = findComponent(design, record.name);
    if (!component) return lacks("component", record.name);
    // An empty alternate name asks for no particular one and passes.
    if (!record.alternate.empty() && !findPackageAlternate(*component, record.alternate))
      return "Component " + record.name + " has no alternate " + record.alternate + '.';
  }
  return {};
}

// Design files may have copper on layers that they lack, or vias that reach beyond them.
bool holdsLayer(const design_t& design, int layer) {
  // Only copper that begins or ends on the layer counts. A via from layer 1 to 6 holds layers 1
  // and 6, but not layer 3, which it merely passes through.
  return design.tree.visit(WHOLE_RANGE, spanOf(layer, layer), [&](const item_part_t& part) {
    const bool isLaid = isRouting(part.kind) || part.kind == item_kind_t::bond_pad;
    return isLaid && (part.layers.low == layer || part.layers.high == layer);
  });
}

// For vias and bond pads only the two end layers are checked, for tracks their single layer. A
// layer that the design lacks is accepted if copper already lies there.
std::string misfitOfLayers(const design_t& design, const rif_design_t& delta) {
  for (const auto* vias : {&delta.vias, &delta.bondPads})
    for (const rif_via_rec_t& via : *vias)
      for (const int layer : {via.layers.low, via.layers.high})
        if (!design.layers.range().contains(layer) && !holdsLayer(design, layer))
          return lacks("layer", std::to_string(layer));
  for (const rif_route_rec_t& route : delta.routes)
    for (const rif_route_seg_t& track : route.segments)
      if (!design.layers[track.layer].present && !holdsLayer(design, track.layer))
        return lacks("layer", std::to_string(track.layer));
  return {};
}

void tellIncompatible(const std::string& why) {
  userInterface().showMessage(message_kind_t::warning, INCOMPATIBLE,
                              MIOgetMessage(INCOMPATIBLE, "Incompatible delta file.") + '\n' + why);
}

}  // namespace

// The sections stand in any order. Undo steps grow at their end and so have no `.eof`.
rif_design_t readDeltaRecords(token_file_t& file) {
  requireKeyword(file, ".rif");
  rif_design_t delta;
  while (!file.atEnd() && !takeKeyword(file, ".eof")) {
    // The search moves the file on: takeKeyword consumes the keyword that matches, so the
    // section's reader starts right behind it. Sections that are no part of a delta are skipped
    // before their keyword is tried.
    const auto section = std::ranges::find_if(designSections(), [&](const section_t& s) {
      return isDeltaSection(s) && takeKeyword(file, s.keyword);
    });
    if (section == designSections().end()) file.fail(ERROR_READING_TOKEN);
    section->read(file, delta);
  }
  // Reversed once after everything is read, because sections of one kind may be scattered over the
  // file.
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
    // The file adds its base to the error codes, so the base is added here as well. Only a file
    // that cannot be opened gets its own message; other failures count as damage.
    if (failure.code() == DESIGN_FILE_ERRORS + ERROR_OPENING_FILE)
      showMessage(CANNOT_LOAD, "Failed to load file.");
    else
      tellIncompatible("It is damaged, or not a delta.");
    return {};
  }
  std::string misfit = misfitOfNames(design, delta);
  if (misfit.empty() && source == delta_source_t::user) misfit = misfitOfLayers(design, delta);
  if (!misfit.empty()) {
    tellIncompatible(misfit);
    return {};
  }
  // Comes after the checks because resolving returns no result and could not report a name that
  // the design lacks.
  resolveDesignNames(design, delta);
  return delta;
}

}  // namespace kavit
