// The names by which peers know what the editor draws, and the boxes that such figures cover: "ROUT:" and an
// item's handle, "COMP:" and a component's name, "DESN" for the whole design, "UPDT" for an area to update.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "geometry/types.h"

namespace kavit {
struct editor_t;
struct item_t;
}  // namespace kavit

namespace kavit::editor {

// Of a combined editor's pad, the name of its component.
std::string remoteFigureName(editor_t& editor, item_t& item);
// Null for a component, and for an item that is no longer there.
item_t* figureByName(editor_t& editor, std::string_view name);
std::optional<box_t> objectClipBox(editor_t& editor, std::string_view name);
// What the item covers on the screen. For a pad the design tool is asked, which draws its component.
box_t requestFigureClip(editor_t& editor, item_t& item);

}  // namespace kavit::editor
