// Loads a design from text, for tests of what comes onto the board.
#pragma once

#include <memory>
#include <string>

#include "design/design.h"
#include "design/records/load_design.h"
#include "support/scratch_directory.h"

namespace kavit {

// Board and rules of a small design: 50 x 50 mm, rules of 100 units, a round via and a round pad. What
// follows goes into the sections from .net on; pads and the rest of the library stand between them.
inline std::string boardText(const std::string& layers = "1 X 2 Y",
                             const std::string& options = "0 0 0 0 P 1 100") {
  return ".rif 6 .btp " + options + " .rol " + layers +
         " .spc T-P 100 T-V 100 T-T 100 T-C 100 T-R 100 V-P 100 V-V 100 V-C 100 V-R 100 P-P 100 P-C 100 P-R "
         "100\n"
         ".boa 4 0 0 5000000 0 0 5000000 0 5000000 5000000 0 5000000 5000000 0 5000000 0 0 5000000 0 0 0\n";
}

inline std::unique_ptr<design_t> loadText(const std::string& text,
                                          loose_letter_t looseLetter = loose_letter_t::preroute) {
  const scratch_directory_t directory;
  directory.write("board.rif", text + " .eof\n");
  auto design = std::make_unique<design_t>();
  design->looseLetter = looseLetter;
  setUpRouter(*design, directory.file("board.rif"));
  design->tree.check();
  return design;
}

}  // namespace kavit
