// Clicks on rows of lists that a macro repeats on another board.
#pragma once

#include "uic/callbacks/callback.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

// A row of a list that was clicked. Nets and the like may stand in other rows when a macro is played, so it
// holds the row's text. Where there is none with that text, what follows is not to meet something else.
void settleRow(editor_t& editor, uic::dialogue_id_t dialogue, uic::resource_id_t& row);
// Layers go by their place, from 1. Tells when there is none.
void needLayer(editor_t& editor, int place);

}  // namespace kavit::editor
