// Icons and palettes. An instance of a single icon's resource is a picture for a prompt or a fill pattern; an
// instance of an icon group is a palette, a strip of buttons along a side of a window. Every entry answers
// UIF_OK or an error code.
#pragma once

#include <string_view>

#include "uif/errors.h"
#include "uif/types.h"

namespace kavit {

using UIFiconId_t = int32_t;
using UIFpaletteId_t = UIFiconId_t;

int UIFsetIconResourceFile(std::string_view filename);
int UIFcreateIconInst(UIFiconId_t iconId, UIFresourceId_t resId);
int UIFfreeIcon(UIFiconId_t iconId);             // UIF_NONE: all
int UIFfreeIconResource(UIFresourceId_t resId);  // UIF_NONE: all

// The sides of a window.
inline constexpr int UIF_PALETTE_TOP = 1;
inline constexpr int UIF_PALETTE_LEFT = 2;
inline constexpr int UIF_PALETTE_RIGHT = 3;
inline constexpr int UIF_PALETTE_BOTTOM = 4;
int UIFshowPalette(UIFwindowId_t windowId, UIFpaletteId_t paletteId, int position);
int UIFhidePalette(UIFwindowId_t windowId, UIFpaletteId_t paletteId);
int UIFrefreshIconPalette(UIFpaletteId_t id);
// Whether the window is long enough to show the icon, were the palette on that side.
int UIFisIconVisibleInPalette(UIFwindowId_t windowId, UIFpaletteId_t paletteId, UIFresourceId_t resId,
                              int position, bool& visible);

int UIFsetIconEnabled(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool enabled);
int UIFgetIconEnabled(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool& enabled);
// Unless its group allows several, selecting an icon deselects the others.
int UIFsetIconSelected(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool selected);
int UIFgetIconSelected(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool& selected);

// Actions are told (window, palette, icon, one of these).
inline constexpr int UIF_ICON_DOUBLE_CLICKED = 1;
inline constexpr int UIF_ICON_SELECTED = 32;
inline constexpr int UIF_ICON_DESELECTED = 64;
// `resId` names an icon, a group or the palette's resource. An icon without actions has those of its group,
// else of the palette.
int UIFsetPaletteAction(UIFpaletteId_t paletteId, UIFresourceId_t resId, UIFaction_t actionFtn);
int UIFdeletePaletteAction(UIFpaletteId_t paletteId, UIFresourceId_t resId);  // the newest

}  // namespace kavit
