// Everything that a state machine can call. Each subject has a slice of rows (uic/callbacks/callback.h) in a
// file of its own; the table gathers them. It needs no editor, so machines can be checked against it
// anywhere.
//
// The leading reference parameters of a callback say what it works on. design_t, workspace_t and the
// workspace's tools are there only while a design is open: without one such a callback is not called, and its
// results are zero. editor_t, its parts and job_t are always there.
#pragma once

#include "uic/callbacks/registry.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

uic::registry_t callbackTable();
// Says where the leading parameters are found.
void provideParts(uic::context_t& context, editor_t& editor);

}  // namespace kavit::editor
