// The sections of a design file, listed once in the only order in which they may stand, and the one walk over
// a file that the reader and the writer share.
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "design/file/description.h"
#include "runtime/files/token_file.h"

namespace kavit {

enum class occurrence_t {
  once,      // required
  optional,  // at most once
  repeated,  // any number, with one record each
  mixed,     // repeated; neighbours in the table that are mixed too may stand between them
};

struct section_t {
  std::string_view keyword;
  occurrence_t occurrence;
  // Reads the section after its keyword and adds it to the description. The version is the description's.
  void (*read)(token_file_t& file, rif_design_t& design);
  // Writes what the description holds of this section.
  void (*write)(token_file_t& file, const rif_design_t& design);
  void (*reverse)(rif_design_t& design);  // the records of a repeated section
  void (*clear)(rif_design_t& design);
  bool (*isPresent)(const rif_design_t& design);  // a required section always is
};

std::span<const section_t> designSections();

// The header of a design file. Throws INCOMPATIBLE_PROGRAM for a version that cannot be read.
int readDesignVersion(token_file_t& file);
// From there to `.eof`: calls read after each section keyword. read takes the section from the file.
void walkSections(token_file_t& file, const std::function<void(const section_t&)>& read);

}  // namespace kavit
