/*
 * Shows a palette in a pane along one side of a window and turns presses there into selections and
 * action calls. startPalettes has to come first, as it defines the viewport class and the
 * interaction state that the panes depend on. Opening registers the pane under the palette's id,
 * and the handlers find the palette again through that id. A press changes the selection, redraws,
 * notes the icon in lastPress and delivers an event, from which callIconActions picks the actions.
 * Double clicks and releases then work from lastPress.
 */
#include "uif/palettes/palette_pane.h"

#include <algorithm>
#include <string>
#include <utility>

#include "device/viewports/view_control.h"
#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/core/viewport_records.h"
#include "uif/dialogues/item_looks.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/pointer.h"
#include "uif/input/state_stack.h"
#include "uif/palettes/icon_resources.h"
#include "uif/windows/window_events.h"
#include "widgets/widgets.h"

namespace kavit::uif {

namespace {

constexpr int ICON_GAP = 4;  // pixels between two pictures, and round them

struct icon_press_t {
  UIFpaletteId_t paletteId = UIF_NONE;
  UIFresourceId_t resId = UIF_NONE;
  int code = 0;
};
// Holds ids, not pointers, because an action may free the palette between press and release; the
// look-up then finds nothing. A press that hits no icon empties it.
icon_press_t lastPress;

bool isColumn(int position) {
  return position == UIF_PALETTE_LEFT || position == UIF_PALETTE_RIGHT;
}

wgt_item_state_t stateOf(const palette_icon_t& icon) {
  return wgtItemState(icon.enabled, icon.selected);
}

// In pixels, with the origin in the upper left corner: icons stay in place when the pane is resized.
void setPaneWindow(view_id pane) {
  int width = 0, height = 0;
  vgetWindowSize(pane, width, height);
  // Downwards is negative: a pane of 200 by 50 pixels runs from (0,-49) to (199,0). Without the
  // maxima a size of 0 would turn the range round.
  dtlSetDialogWindow(pane, {{0, 1 - std::max(height, 1)}, {std::max(width, 1) - 1, 0}});
}

view_id openPane(UIFpaletteId_t paletteId, const palette_t& palette, view_id parent, int position) {
  using std::to_string;
  const bool column = isColumn(position);
  int thickness = 0;
  for (const palette_group_t& group : palette.groups)
    for (const palette_icon_t& icon : group.icons)
      thickness = std::max(thickness, column ? icon.width : icon.height);
  // The widest picture of a column, or the highest of a row, with a gap on either side.
  thickness += 2 * ICON_GAP;

  pixel_size_t least;
  UIFgetWindowSize(UIF_NONE, least.width, least.height);
  int& across = column ? least.width : least.height;
  // Has to be worked out before the next line, which overwrites the same field through the
  // reference. Pictures 32 wide give a thickness of 40; against a width of 800 that is 5 percent,
  // so a left pane ends at x = 5 and a right one begins at 95.
  const double percent = 100.0 * thickness / across;
  across = thickness;
  real_point_t ll{0, 0}, ur{100, 100};
  if (position == UIF_PALETTE_LEFT || position == UIF_PALETTE_BOTTOM)
    (column ? ur.x : ur.y) = percent;
  else
    (column ? ll.x : ll.y) = 100 - percent;

  std::string parentName;
  if (vgetName(parent, parentName) != VIEW_OK) return NO_VIEW;
  const auto corner = [](real_point_t p) { return "(" + to_string(p.x) + "," + to_string(p.y) + ")"; };
  const std::string name = "gra$pane$icn" + to_string(paletteId);
  dtlDefineViewport(name + "=pane:parent=" + parentName + ":minwidth=" + to_string(least.width) +
                    ":minheight=" + to_string(least.height) + ":ll=" + corner(ll) + ":ur=" + corner(ur) +
                    ":border=-1:colours=256:highlight:track:backgnd=0");
  return dtlAddDialog(name, ll, ur);
}

void addIcons(const palette_t& palette, bool column) {
  // For pictures 32 high in a column the anchors are (4,-4) and (4,-40); in a row x grows instead.
  // Groups follow each other without an extra gap.
  point_t corner{ICON_GAP, -ICON_GAP};
  for (const palette_group_t& group : palette.groups)
    for (const palette_icon_t& icon : group.icons) {
      wgtCreatePaletteIcon({.view = palette.pane,
                            .item = icon.resId,
                            .anchor = corner,
                            .bitmap = icon.bitmap,
                            .state = stateOf(icon),
                            .pickable = icon.enabled});
      if (column)
        corner.y -= icon.height + ICON_GAP;
      else
        corner.x += icon.width + ICON_GAP;
    }
}

palette_place_t placeOf(UIFpaletteId_t paletteId, UIFresourceId_t resId) {
  palette_t* palette = findPalette(paletteId);
  return palette ? uifFindPaletteIcon(*palette, resId) : palette_place_t{};
}

// The widgets ask it for the icons of dialogues too.
wgt_icon_look_t iconLook(view_id view, int resId) {
  const wgt_colours_t& colours = wgtColours();
  const UIFvpRecord_t* record = UIFfindVpRecord(view);
  // The record's value is the palette's id. A selected icon keeps its bitmap and changes only its
  // colour; one that is no longer found gets an empty look.
  if (record && record->recordClass == UIFrecordClass::palette) {
    const palette_icon_t* icon = placeOf(record->value, resId).icon;
    return icon ? wgt_icon_look_t{icon->bitmap, icon->selected ? colours.selectedText : colours.text}
                : wgt_icon_look_t{};
  }
  return uifIconColourQuery(view, resId);
}

// Takes the event by value, so the caller's stays unchanged. The icon comes from lastPress, which
// must be set before.
void deliverPress(UIFevent_t event, int code) {
  event.action = code;
  event.resId = lastPress.resId;
  UIFdeliverEvent(event);
}

// May run more than once for a press: an icon that is up already gives an empty list of changes,
// and nothing is redrawn. A place with an icon also proves that the palette still exists, so
// findPalette can be dereferenced.
void uifReleaseMomentary() {
  const palette_place_t place = placeOf(lastPress.paletteId, lastPress.resId);
  if (place.icon && place.group->momentary)
    showIconStates(*findPalette(lastPress.paletteId), selectIcon(place, false, true));
}

void onPress(const UIFevent_t& event) {
  UIFcacheSelVp(event.stream, true);
  const std::optional<dtl_pick_t> pick = dtlPickResource(event.stream, {event.x, event.y});
  const palette_place_t place = pick ? placeOf(event.menuId, pick->item) : palette_place_t{};
  // Emptied before the early return, so that a double click beside the icons does not repeat the
  // previous one.
  lastPress = {};
  if (!place.icon) return;
  // Only the middle button in a multiple-choice group toggles. Any other press selects the icon
  // and clears the rest of its group, even where several may be selected.
  const bool toggle = (event.modifiers & UIF_MIDDLE_BUTTON) && place.group->multiSelect;
  const bool selected = !toggle || !place.icon->selected;
  showIconStates(*findPalette(event.menuId), selectIcon(place, selected, toggle));
  // Must precede the delivery, which reads lastPress. The action may free the palette, so place is
  // not used after it.
  lastPress = {event.menuId, pick->item, selected ? UIF_ICON_SELECTED : UIF_ICON_DESELECTED};
  deliverPress(event, lastPress.code);
  if (!isButtonDown()) uifReleaseMomentary();  // a dialogue of its action has taken the release
}

void onDoubleClick(const UIFevent_t& event) {
  // A press that toggled the icon off, or one in another palette, is not followed by a double
  // click event.
  if (lastPress.code == UIF_ICON_SELECTED && lastPress.paletteId == event.menuId)
    deliverPress(event, UIF_ICON_DOUBLE_CLICKED);
}

bool isOfPalette(const UIFevent_t& event) {
  return event.recordClass == UIFrecordClass::palette;
}

void defineItsState() {
  // The result tells whether the event belonged to a palette, even while palette events are
  // disabled and the work is skipped.
  const auto whileEnabled = [](void (*work)(const UIFevent_t&)) {
    return [work](const UIFevent_t& event) {
      if (isOfPalette(event) && eventsEnabled(UIF_PALETTE_EVENTS)) work(event);
      return isOfPalette(event);
    };
  };
  state_handlers_t handlers;
  handlers.mouseDown = whileEnabled(onPress);
  handlers.doubleClick = whileEnabled(onDoubleClick);
  // Wherever the button comes up, or the icon would stay down.
  handlers.click = handlers.endDrag = [](const UIFevent_t& event) {
    // Does not depend on eventsEnabled, so an icon pressed before events were disabled still comes
    // up.
    uifReleaseMomentary();
    return isOfPalette(event);
  };
  handlers.update = [](const UIFevent_t& event) {
    if (!isOfPalette(event)) return false;
    UIFcacheSelVp(event.stream, true);
    dtlRedrawDialog(event.stream);
    return true;
  };
  defineState(state_t::palette, std::move(handlers));
}

// The first stack that is not empty is used alone, from icon to group to palette. The result is 0
// when the icon is gone by the time of delivery.
int callIconActions(const UIFevent_t& event) {
  const auto [group, icon] = placeOf(event.menuId, event.resId);
  if (!icon) return 0;
  const action_stack_t& actions = !icon->actions.empty()    ? icon->actions
                                  : !group->actions.empty() ? group->actions
                                                            : findPalette(event.menuId)->actions;
  return actions.call(event.id, event.menuId, event.resId, event.action);
}

void defineItsClass() {
  viewport_class_t handlers;
  handlers.fillEvent = [](UIFevent_t& event, int paletteId) {
    const UIFvpRecord_t* parent = parentRecord(event.stream);
    // Actions receive the parent's value as their id, and the palette comes separately in menuId.
    event.id = parent ? parent->value : UIF_NONE;
    event.menuId = paletteId;
  };
  handlers.entered = [](const UIFvpRecord_t& record) { return findPalette(record.value) != nullptr; };
  handlers.resized = [](const UIFvpRecord_t& record) {
    setPaneWindow(record.stream);
    return true;
  };
  handlers.deliver = callIconActions;
  defineViewportClass(UIFrecordClass::palette, std::move(handlers));
}

// A palette has no single bitmap, hence UIF_BAD_OP; the output is written only on success.
int bitmapOfInstance(int iconId, int& bitmap) {
  const icon_inst_t* instance = uifFindIconInst(iconId);
  const palette_icon_t* icon = std::get_if<palette_icon_t>(instance);
  if (!icon) return instance ? UIF_BAD_OP : UIF_NOT_FOUND;
  bitmap = icon->bitmap;
  return UIF_OK;
}

}  // namespace

void startPalettes() {
  lastPress = {};
  wgtSetIconBitmapCallback(iconLook);
  iconHooks().bitmapOf = bitmapOfInstance;
  defineItsClass();
  defineItsState();
  // The callbacks of closing windows still look palettes up, so the instances go after the
  // windows. Bitmaps go last, because the instances hold their numbers.
  atQuit(quit_step_t::afterWindows, [] {
    iconInstances().clear();
    freeIconResource(UIF_NONE);
    freeIconBitmaps();
  });
}

bool openPalettePane(UIFpaletteId_t paletteId, UIFwindow_t& window, int position) {
  // The palette must exist and be hidden; UIFshowPalette checks both before it calls.
  palette_t& palette = *findPalette(paletteId);
  const view_id pane = palette.pane = openPane(paletteId, palette, window.viewport, position);
  if (!pane) return false;
  // Comes before the icons are added and drawn, since iconLook recognises a palette's view by this
  // record.
  UIFregisterVp(pane, UIFrecordClass::palette, paletteId, palette.resId);
  UIFcacheSelVp(pane, true);
  setPaneWindow(pane);
  addIcons(palette, isColumn(position));
  dtlRedrawDialog(pane);
  // Keeps ids because the palette may be freed before the window closes. Comparing the pane spares
  // a palette that has since been hidden and shown again elsewhere.
  window.beforeClosing.push_back([paletteId, pane] {
    if (palette_t* shown = findPalette(paletteId); shown && shown->pane == pane) closePalettePane(*shown);
  });
  return true;
}

void closePalettePane(palette_t& palette) {
  // The pane is cleared first, so a further call during the closing finds nothing left to do.
  const view_id pane = std::exchange(palette.pane, 0);
  if (!pane) return;
  detachViewport(pane);
  dtlCloseDialog(pane, true);
  UIFinvalidateVpCache();
}

void showIconStates(const palette_t& palette, const std::vector<const palette_icon_t*>& icons) {
  if (!palette.pane || icons.empty()) return;
  // An open menu would later put back the pixels it covered, and with them the old look of the
  // icons.
  liftMenus(palette.pane);
  UIFcacheSelVp(palette.pane, true);
  for (const palette_icon_t* icon : icons) {
    wgtMarkPaletteIconState(palette.pane, icon->resId, stateOf(*icon));
    wgtSetIconPickable(palette.pane, icon->resId, icon->enabled);
  }
  // Neighbouring buttons share their edges, so they must be drawn in their order.
  dtlRedrawDialog(palette.pane);
}

bool iconFits(const palette_t& palette, UIFresourceId_t resId, int position, pixel_size_t window) {
  const bool column = isColumn(position);
  // Matches the layout of addIcons with half a gap left behind the icon. For two icons 32 high,
  // end is 38 and then 74, while the second picture stops at 72; it fits from a height of 74 on.
  int end = ICON_GAP / 2;
  for (const palette_group_t& group : palette.groups)
    for (const palette_icon_t& icon : group.icons) {
      end += (column ? icon.height : icon.width) + ICON_GAP;
      if (icon.resId == resId) return end <= (column ? window.height : window.width);
    }
  return false;
}

}  // namespace kavit::uif
