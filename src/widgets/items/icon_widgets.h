// Items that show a picture: the icon toggle, which is inverted when selected, the palette icon, which sits
// on a button, and the icon button, which shows what was drawn into an icon viewport.
#pragma once

#include <functional>
#include <string>

#include "widgets/parts/item_parts.h"

namespace kavit {

// From anchor, bitmap, colour, state and pickable.
void wgtCreateIconToggle(const wgt_item_desc_t& desc);
void wgtSetIconToggleState(view_id view, int item, wgt_item_state_t state);

// From anchor, bitmap, state and pickable. Picture and colour are asked for at every redraw.
void wgtCreatePaletteIcon(const wgt_item_desc_t& desc);
void wgtSetPaletteIconState(view_id view, int item, wgt_item_state_t state);
// It shows at the next redraw.
void wgtMarkPaletteIconState(view_id view, int item, wgt_item_state_t state);

// From anchor, state and pickable; it is normal or selected.
void wgtCreateIconButton(const wgt_item_desc_t& desc, int icon);
void wgtSetIconButtonState(view_id view, int item, wgt_item_state_t state);
// Opens and selects a square viewport whose picture becomes the icon of this id.
view_id wgtCreateIconViewport(const std::string& name, int icon, int size);
// Closes that viewport; the picture stays until it is destroyed.
void wgtSaveIconViewport(int icon);
void wgtDestroyIconViewport(int icon);

// For every kind of icon.
void wgtSetIconPickable(view_id view, int item, bool on);

struct wgt_icon_look_t {
  int bitmap = -1;
  colidx_t colour = wgtDefaultColour;
};
void wgtSetIconBitmapCallback(std::function<wgt_icon_look_t(view_id view, int item)> callback);

}  // namespace kavit
