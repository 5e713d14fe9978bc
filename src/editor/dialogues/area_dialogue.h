// The dialogue in which the user chooses the routing area. The chosen area is highlighted on the board; as
// only the current one is there, the dialogue is a tool, which can show any other on top.
#pragma once

#include <optional>

#include "design/interaction/tool_session.h"
#include "uif/types.h"

namespace kavit {
struct area_item_t;
}

namespace kavit::editor {

class area_dialogue_t final : public tool_session_t {
 public:
  using tool_session_t::tool_session_t;
  ~area_dialogue_t() override { end(); }

  // The current area is the chosen one at first. The result is its row, 0 without one.
  UIFresourceId_t setUpRarDialog();
  // Deselecting a row leaves no area chosen.
  void highlightRar(UIFresourceId_t row, bool selected);
  // The chosen area becomes the current one, and its highlight goes.
  void setRar();

  overlay_t overlay() const override;

 private:
  void keep() override;
  void takeBack() override { keep(); }
  area_item_t* chosenArea() const;

  std::optional<size_t> chosen_;  // among the design's routing areas
};

}  // namespace kavit::editor
