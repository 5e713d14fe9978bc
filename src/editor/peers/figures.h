// The names by which peers know what the editor draws, and the boxes that such figures cover: "ROUT:" and an
// item's handle, "COMP:" and a component's name, "DESN" for the whole design, "UPDT" for an area to update.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "design/items/design_events.h"
#include "geometry/types.h"

namespace kavit {
struct design_t;
struct editor_t;
struct item_t;
}  // namespace kavit

namespace kavit::editor {

// Remembers how far the design reached when it was loaded.
class figures_t : public design_events_t {
 public:
  explicit figures_t(design_t& design);
  figures_t(const figures_t&) = delete;
  figures_t& operator=(const figures_t&) = delete;
  ~figures_t() override;

  void designLoaded() override;
  const box_t& designExtent() const { return designExtent_; }

 private:
  design_t& design_;
  box_t designExtent_;
};

// Of a combined editor's pad, the name of its component.
std::string remoteFigureName(editor_t& editor, item_t& item);
// Null for a component, and for an item that is no longer there.
item_t* figureByName(editor_t& editor, std::string_view name);
std::optional<box_t> objectClipBox(editor_t& editor, std::string_view name);
// What the item covers on the screen. For a pad the design tool is asked, which draws its component.
box_t requestFigureClip(editor_t& editor, item_t& item);

}  // namespace kavit::editor
