/*
 * Fills the list of routing areas, highlights the one chosen in it and makes it the design's
 * current area on request. The choice is kept as an index into the design's areas, and the
 * highlight lives in a tool session. Ending the session removes the highlight through that index,
 * so a session must end before the choice changes.
 */
#include "editor/dialogues/area_dialogue.h"

#include "design/design.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "editor/dialogues/rows.h"
#include "editor/windows/main_window.h"
#include "uif/names.h"

namespace kavit::editor {

namespace {

constexpr rows_t AREAS{RAR_DLG_ID, ROOT_RAR};

}  // namespace

UIFresourceId_t area_dialogue_t::setUpRarDialog() {
  // First, while the old choice still leads to the area whose highlight has to go.
  end();
  chosen_.reset();
  UIFclearList(RAR_DLG_ID, DLG_RAR_RARS);
  for (size_t row = 0; row < design_.routingAreas.size(); ++row) {
    AREAS.add(DLG_RAR_RARS_COL, row, design_.routingAreas[row]->name);
    if (design_.routingAreas[row] == design_.routingArea) chosen_ = row;
  }
  if (chosen_) AREAS.select(*chosen_, true);
  UIFrefreshList(RAR_DLG_ID, DLG_RAR_RARS);
  selectGraphicsView();
  return chosen_ ? AREAS.id(*chosen_) : 0;
}

void area_dialogue_t::highlightRar(UIFresourceId_t row, bool selected) {
  const std::optional<size_t> area = AREAS.rowOf(row, design_.routingAreas.size());
  if (!area) return;
  AREAS.select(*area, selected);
  UIFrefreshList(RAR_DLG_ID, DLG_RAR_RARS);
  selectGraphicsView();

  // Also before the new choice is stored, for the same reason.
  endActiveTool(design_);
  chosen_ = selected ? area : std::nullopt;
  if (!chosen_) return;
  activate();
  setObjectHighlight(design_, *chosenArea(), true);
  finishStep();
}

void area_dialogue_t::setRar() {
  endActiveTool(design_);
  setRoutingArea(design_, chosenArea());
  tellStepEnded(design_);  // of the marks at its border
}

overlay_t area_dialogue_t::overlay() const {
  overlay_t overlay;
  // The current area is left out, being on the board already.
  if (const area_item_t* area = chosenArea(); area && area != design_.routingArea)
    overlay.floating.push_back(design_.store.handle(area));
  return overlay;
}

void area_dialogue_t::keep() {
  setObjectHighlight(design_, *chosenArea(), false);
}

area_item_t* area_dialogue_t::chosenArea() const {
  // A list that has become shorter gives null instead of a stale entry.
  return chosen_ && *chosen_ < design_.routingAreas.size() ? design_.routingAreas[*chosen_] : nullptr;
}

}  // namespace kavit::editor
