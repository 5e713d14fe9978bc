// Reads delta files: saved changes, undo steps and checkpoints of the router. Applying one is another step.
#pragma once

#include <optional>
#include <string>

#include "design/file/description.h"
#include "runtime/files/token_file.h"

namespace kavit {

struct design_t;

// Steps of undo hold the board as it was, even tracks that its design file has on layers that it lacks.
enum class delta_source_t { user, undo };

// The records of a delta, newest first, with nothing known of the design. Throws when they cannot be read.
rif_design_t readDeltaRecords(token_file_t& file);

// The delta with its names resolved against the design, records newest first. Nothing when the file cannot
// be used as a whole; the user has been told then.
std::optional<rif_design_t> readDeltaFile(design_t& design, const std::string& path,
                                          delta_source_t source = delta_source_t::user);

}  // namespace kavit
