#include "design/file/read_delta.h"

#include <algorithm>
#include <array>

#include "design/design.h"
#include "design/file/fields.h"
#include "design/file/read_design.h"
#include "design/file/sections.h"
#include "runtime/failure.h"
#include "runtime/user_interface.h"

namespace kavit {

namespace {

constexpr int CANNOT_LOAD = 9250036, INCOMPATIBLE = 9250037;

bool isDeltaSection(const section_t& section) {
  constexpr std::array KEYWORDS = {".net", ".via", ".bpd", ".rou", ".com"};
  return std::find(KEYWORDS.begin(), KEYWORDS.end(), section.keyword) != KEYWORDS.end();
}

// The sections stand in any order. Undo steps grow at their end and so have no `.eof`.
rif_design_t readSections(const std::string& path) {
  token_file_t file(path, "r", DESIGN_FILE_ERRORS);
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

bool fits(const design_t& design, const rif_design_t& delta) {
  return std::ranges::all_of(delta.nets,
                             [&](const rif_net_rec_t& net) {
                               return net.name.empty() || design.names.nets.contains(net.name);
                             }) &&
         std::ranges::all_of(delta.components, [&](const rif_component_rec_t& component) {
           return findComponent(design, component.name) != nullptr;
         });
}

}  // namespace

std::optional<rif_design_t> readDeltaFile(design_t& design, const std::string& path) {
  rif_design_t delta;
  try {
    delta = readSections(path);
  } catch (const failure_t& failure) {
    if (failure.code() == DESIGN_FILE_ERRORS + ERROR_OPENING_FILE)
      showMessage(CANNOT_LOAD, "Failed to load file.");
    else
      showMessage(INCOMPATIBLE, "Incompatible delta file.");
    return {};
  }
  if (!fits(design, delta)) {
    showMessage(INCOMPATIBLE, "Incompatible delta file.");
    return {};
  }
  resolveDesignNames(design, delta);
  return delta;
}

}  // namespace kavit
