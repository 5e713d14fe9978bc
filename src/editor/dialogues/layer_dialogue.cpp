/*
 * Corrects the selected rows of the layer dialogue after a click and keeps the layer's name in the
 * top bar current. The dialogue's half stores nothing: it reads the rows, changes them and
 * refreshes the list. The sign is driven by the design instead, as one of its listeners from
 * construction to destruction.
 */
#include "editor/dialogues/layer_dialogue.h"

#include <algorithm>
#include <string>

#include "design/design.h"
#include "editor/dialogues/rows.h"
#include "editor/windows/main_window.h"
#include "editor/windows/top_bar.h"
#include "uic/macros/macro_log.h"
#include "uif/names.h"

namespace kavit::editor {

namespace {

constexpr rows_t CURRENT{LAYER_DLG_ID, ROOT_LAYER_NUMBER};
constexpr rows_t ACTIVE{LAYER_DLG_ID, ROOT_LAYER_ACTIVE};
constexpr rows_t DISPLAYED{LAYER_DLG_ID, ROOT_LAYER_DISPLAY};
constexpr rows_t BIAS{LAYER_DLG_ID, ROOT_LAYER_BIAS};

void showNextBias(uic::macro_log_t& log, UIFresourceId_t item) {
  std::string bias;
  UIFgetItemValue(LAYER_DLG_ID, item, bias);
  bias = nextBiasName(bias);
  log.settle(bias);
  UIFsetItemValue(LAYER_DLG_ID, item, bias);
}

}  // namespace

void updateLayerDialog(uic::macro_log_t& log, const design_t& design, UIFresourceId_t item) {
  // The rows of one column must end before those of the next begin: were the roots 200 apart, a
  // row 200 would have the id of the first active row.
  const size_t layers = std::min<size_t>(design.layers.order.size(), ACTIVE.root - CURRENT.root);
  if (BIAS.rowOf(item, layers)) showNextBias(log, item);

  // Comes before the loop, which then finds the current layer both active and displayed and cannot
  // switch it off.
  if (const std::optional<size_t> row = CURRENT.firstSelected(layers)) {
    ACTIVE.select(*row, true);
    DISPLAYED.select(*row, true);
  }
  for (size_t row = 0; row < layers; ++row) {
    if (!ACTIVE.isSelected(row) || DISPLAYED.isSelected(row)) continue;
    // The column that the user has just changed has its way. ACTIVE.root stands for all of its rows, but
    // DISPLAYED.root is the id under which layer 200 is active.
    if (item > DISPLAYED.root)
      ACTIVE.select(row, false);
    else if (item >= ACTIVE.root)
      DISPLAYED.select(row, true);
  }
  UIFrefreshList(LAYER_DLG_ID, DLG_LAYER_LAYER_LIST);
  selectGraphicsView();
}

layer_sign_t::layer_sign_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

layer_sign_t::~layer_sign_t() {
  // The base is private, so the pointer is converted here, within the class. A sign left in the
  // list would be called after its end.
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

void layer_sign_t::showCurrentLayer() const {
  setMenuItemText(TOPBAR_LAYER_MENU, "Layer:" + layerString(design_.layers, design_.layers.current()));
  setMenuItemEnabled(TOPBAR_LAYER_MENU, true);
}

}  // namespace kavit::editor
