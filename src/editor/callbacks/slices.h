// The slices of the callback table, one for each subject.
#pragma once

#include "uic/callbacks/callback.h"

namespace kavit::editor {

// Windows, events and jobs.

// The view.

// Options, selection and commands.

// Reports.

// Routing by hand.

// Peers.

}  // namespace kavit::editor
