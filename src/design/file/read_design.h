// Reads design files into a description.
#pragma once

#include <string>

#include "design/file/description.h"
#include "runtime/files/token_file.h"

namespace kavit {

struct design_t;

rif_design_t readRifFile(const std::string& path, int errorBase = DESIGN_FILE_ERRORS);
// Names become pointers; the design's name tables must stand. Works on the design's own description and on
// that of a delta file.
void resolveDesignNames(design_t& design, rif_design_t& description);

}  // namespace kavit
