/*
 * Builds picture items out of state parts and makes the icons that one kind of them shows. Toggles
 * and icon buttons are drawn while their parts are opened. Palette icons leave a draw function
 * behind that asks a callback shared by every view. Each create function works between
 * dtlBeginUpdate and dtlEndUpdate and ends with a background part that carries the pickable flag.
 * The state setters must name the same table of parts as the matching create function. An icon's
 * picture is drawn between opening its viewport and saving it.
 */
#include "widgets/items/icon_widgets.h"

#include "device/drawing/bitmaps.h"
#include "device/viewports/configuration.h"
#include "device/viewports/streams.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"
#include "widgets/parts/state_parts.h"

namespace kavit {

using namespace widgets;

namespace {

constexpr state_parts_t TOGGLE_PARTS{wgt_part::toggleOff, wgt_part::toggleOn, wgt_part::toggleOffDisabled,
                                     wgt_part::toggleOnDisabled};
constexpr state_parts_t PALETTE_PARTS{wgt_part::paletteIcon, wgt_part::paletteIconSelected,
                                      wgt_part::paletteIconDisabled, wgt_part::paletteIconSelectedDisabled};
// The disabled places stay empty, so this kind of item has a look for normal and pressed alone.
constexpr state_parts_t BUTTON_PARTS{wgt_part::iconButton, wgt_part::iconButtonPressed, NO_LOOK, NO_LOOK};

constexpr int PALETTE_MARGIN = 3;  // pixels between a palette icon's picture and its button's outline

// Empty until it is set; a palette icon then draws just its bare button.
std::function<wgt_icon_look_t(view_id, int)> askForIcon;

void drawToggle(const wgt_item_desc_t& desc, const box_t& box, wgt_item_state_t state) {
  // Windows shows a disabled toggle by grey ink, the other styles by the hatching at the end; the
  // two are not combined.
  const bool greyText = wgtIsDisabled(state) && isWindows();
  const colidx_t colour = greyText                          ? wgtColours().disabledText
                          : desc.colour == wgtDefaultColour ? wgtColours().text
                                                            : desc.colour;
  // Selecting swaps ink and paper. With colour 5 a normal toggle is 5 on GROUND, and a selected
  // one is GROUND on 5.
  const colidx_t ink = wgtIsSelected(state) ? GROUND : colour, paper = wgtIsSelected(state) ? colour : GROUND;
  fill(paper, box);
  drawBitmap(desc.bitmap, desc.anchor, ink, paper);
  // Hatching in the paper's colour breaks up the picture but leaves the area round it as it was.
  if (wgtIsDisabled(state) && !greyText) hatch(paper, box);
}

// Palette icons have the windows look in every style.
void drawPaletteIcon(const dtl_resource_t& part, wgt_item_state_t state) {
  const wgt_colours_t& colours = wgtColours();
  const pixel_grid_t grid(part.view);
  const wgt_icon_look_t look = askForIcon ? askForIcon(part.view, part.item) : wgt_icon_look_t{};
  const colidx_t colour = look.colour == wgtDefaultColour ? colours.buttonFace : look.colour;
  // The bool adds one pixel: the margin is 3 normally and 4 when selected, which moves the picture
  // right and down along with the pressed button.
  const int margin = PALETTE_MARGIN + wgtIsSelected(state);
  wgtDrawWindowsButton(wgtIsSelected(state), part.box, grid.width(1));
  // A negative bitmap means no picture. The button has been drawn by then, so the item does not
  // vanish.
  if (look.bitmap < 0) return;
  drawBitmap(look.bitmap, grid.offset(upperLeft(part.box), margin, -margin),
             wgtIsDisabled(state) ? colours.disabledText : colour, colours.buttonFace);
}

}  // namespace

void wgtCreateIconToggle(const wgt_item_desc_t& desc) {
  const box_t box = dspBxBitmap(desc.bitmap, desc.anchor);
  dtlBeginUpdate(desc.view);
  openStateParts(desc.item, TOGGLE_PARTS, desc.state, [&](wgt_item_state_t state, dtl_resource_t& part) {
    part.box = box;
    drawToggle(desc, box, state);
  });
  openGroundPart(desc.item, wgt_part::background, box, desc.pickable);
  dtlEndUpdate();
}

void wgtSetIconToggleState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, TOGGLE_PARTS, state);
}

void wgtCreatePaletteIcon(const wgt_item_desc_t& desc) {
  const pixel_grid_t grid(desc.view);
  const box_t picture = dspBxBitmap(desc.bitmap, desc.anchor);
  // The box is fixed here from the bitmap in desc. A bitmap that the callback names later does not
  // change it.
  const box_t box{grid.offset(picture.ll, -PALETTE_MARGIN, -PALETTE_MARGIN),
                  grid.offset(picture.ur, PALETTE_MARGIN, PALETTE_MARGIN)};
  dtlBeginUpdate(desc.view);
  openStateParts(desc.item, PALETTE_PARTS, desc.state, [&](wgt_item_state_t state, dtl_resource_t& part) {
    part.box = box;
    // The state is captured by value because the function runs long after this call has returned.
    part.draw = [state](const dtl_resource_t& self) { drawPaletteIcon(self, state); };
  });
  openGroundPart(desc.item, wgt_part::background, box, desc.pickable);
  dtlEndUpdate();
}

void wgtSetPaletteIconState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, PALETTE_PARTS, state);
}

void wgtMarkPaletteIconState(view_id view, int item, wgt_item_state_t state) {
  markState(view, item, PALETTE_PARTS, state);
}

void wgtCreateIconButton(const wgt_item_desc_t& desc, int icon) {
  const point_t size = dspBxIcon(icon).ur;
  // The anchor is the upper left corner. An icon of 32 by 32 at (100, 200) gets the box from (100,
  // 168) to (132, 200).
  const box_t box = movedBy({{0, -size.y}, {size.x, 0}}, desc.anchor);
  dtlBeginUpdate(desc.view);
  openStateParts(desc.item, BUTTON_PARTS, desc.state, [&](wgt_item_state_t, dtl_resource_t& part) {
    part.box = box;
    dspInsertIcon(icon, desc.anchor);
  });
  openGroundPart(desc.item, wgt_part::background, box, desc.pickable);
  dtlEndUpdate();
}

void wgtSetIconButtonState(view_id view, int item, wgt_item_state_t state) {
  showState(view, item, BUTTON_PARTS, state);
}

view_id wgtCreateIconViewport(const std::string& name, int icon, int size) {
  const std::string side = std::to_string(size);
  if (!vcfDefineViewport(name + "=icon:minwidth=" + side + ":minheight=" + side +
                         ":ll=(0.0,0.0):ur=(0.1,0.1):colours=128:auxmap"))
    return NO_VIEW;
  const view_id view = vopenGraphics(name);
  if (view == NO_VIEW) return NO_VIEW;
  vddSetWindowData(icon);
  // One unit becomes one pixel: a size of 32 gives coordinates from 0 to 31.
  dspSW({0, 0}, {size - 1, size - 1});
  return view;
}

void wgtSaveIconViewport(int icon) {
  // Drawing that is still buffered has to reach the window before its picture is taken.
  dspFlush();
  std::string name;
  const view_id view = vddSaveIcon(icon, name);
  if (view == NO_VIEW) return;
  vclose(view);
  // The name was filled in by vddSaveIcon. The definition made for this viewport goes after the
  // viewport itself is closed.
  vcfDeleteViewport(name);
}

void wgtDestroyIconViewport(int icon) {
  vddDestroyIcon(icon);
}

void wgtSetIconPickable(view_id view, int item, bool on) {
  // The three kinds share the background part, so one function serves them.
  wgtSetPartPickable(view, item, on, wgt_part::background);
}

void wgtSetIconBitmapCallback(std::function<wgt_icon_look_t(view_id, int)> callback) {
  // Replaces the callback for every view at once and redraws nothing. An empty function brings
  // back the bare buttons.
  askForIcon = std::move(callback);
}

}  // namespace kavit
