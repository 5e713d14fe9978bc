// Puts saved changes onto the open design: a user's delta file, or a step that is undone or redone.
#pragma once

#include <string>

#include "design/file/description.h"
#include "design/file/read_delta.h"

namespace kavit {

struct design_t;

// From readDeltaFile. Components go where the delta has them and its nets get the routing that it holds. All
// of them count as modified. From steps of undo the routing comes back exactly as it was.
void applyDelta(design_t& design, const rif_design_t& delta, delta_source_t source);

// False, and nothing has changed, when the file cannot be used; the user has been told then.
bool loadDeltaFile(design_t& design, const std::string& path);

bool anyNetOrComponentModified(const design_t& design);
void clearModified(design_t& design);

}  // namespace kavit
