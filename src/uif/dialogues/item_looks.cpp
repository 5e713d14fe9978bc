#include "uif/dialogues/item_looks.h"

#include "screen/font.h"
#include "uif/dialogues/list_table.h"
#include "uif/dialogues/text_editing.h"
#include "uif/dialogues/viewport.h"
#include "uif/menus/option_menus.h"
#include "widgets/look/box.h"
#include "widgets/look/pen.h"

namespace kavit::uif {

namespace {

constexpr int FRAME_ITEM = UIF_NONE;
constexpr coord_t MARK_SIZE = 15;  // of check boxes and radio buttons
constexpr coord_t FIELD_INSET = 2, FIELD_TEXT_INSET = 6;
constexpr size_t MAX_LABEL_LENGTH = 511;
// The two parts of a line or a rectangle.
constexpr wgt_part_kind_t GRAPHIC_PART = 1, ERASING_PART = 3;

void drawPath(colidx_t colour, length_t width, std::initializer_list<point_t> points) {
  const dsp_state_scope_t state;
  dspColor(colour);
  dspWidth(width);
  dspMove(*points.begin());
  for (const point_t* point = points.begin() + 1; point != points.end(); ++point) dspDraw(*point);
}

void uifDrawDialogueFrame(const dialogue_t& dialogue, view_id view) {
  constexpr length_t BEVEL_WIDTH = 3, INNER_FRAME_WIDTH = 5;
  constexpr coord_t INNER_FRAME_INSET = 10;
  using namespace widgets;
  const box_t area = dialogue.display->area;
  const wgt_colours_t& colours = wgtColours();
  dtlAddResource(view, FRAME_ITEM, 0, true, false);
  if (wgtGetGuiStyle() == wgt_gui_style_t::windows) {
    drawPath(colours.frameLine, 0, {upperLeft(area), area.ll, lowerRight(area), area.ur});
    // A window manager would frame it, but there may be none. A pane has its title bar there.
    if (dialogue.display->paneWindow == UIF_NONE) drawPath(colours.frameLine, 0, {upperLeft(area), area.ur});
  } else if (dialogue.root.has(UIF_FLAG_NARROW_FRAME)) {
    drawPath(colours.bevelLight, BEVEL_WIDTH, {area.ll, upperLeft(area), area.ur});
    drawPath(colours.bevelDark, BEVEL_WIDTH, {area.ur, lowerRight(area), area.ll});
  }
  if (dialogue.root.has(UIF_FLAG_FRAMED)) {
    const box_t box = shrunk(area, INNER_FRAME_INSET);
    drawPath(colours.selectedText, INNER_FRAME_WIDTH,
             {box.ll, upperLeft(box), box.ur, lowerRight(box), box.ll});
  }
  dtlEndResource();
}

wgt_item_state_t stateOf(const UIFdlgItem_t& item, bool on) {
  const bool enabled = item.has(UIF_FLAG_ENABLED);
  switch (item.type) {
    case UIF_ITEM_PUSH_BUTTON:
      return wgtItemState(enabled, enabled && on);
    case UIF_ITEM_TEXT:
    case UIF_ITEM_LIST:
      return wgtItemState(enabled, false);
    default:
      return wgtItemState(enabled, on);
  }
}

bool restsOn(const UIFdlgItem_t& item) {
  return item.type != UIF_ITEM_PUSH_BUTTON && item.has(UIF_FLAG_SELECTED);
}

wgt_item_desc_t describe(const UIFdlgItem_t& item, view_id view) {
  wgt_item_desc_t desc{.view = view,
                       .item = item.resId,
                       .anchor = {item.rect.topL.x + MARK_SIZE / 2, item.rect.topL.y - MARK_SIZE / 2},
                       .text = item.label,
                       .box = item.box(),
                       .isDefault = item.type == UIF_ITEM_PUSH_BUTTON && item.has(UIF_FLAG_DEFAULT),
                       .state = stateOf(item, restsOn(item)),
                       .pickable = item.isUsable()};
  if (item.type == UIF_ITEM_ICON) {
    desc.anchor = item.rect.topL;
    desc.colour = static_cast<colidx_t>(item.colour);
    desc.bitmap = item.bitmap;
  }
  return desc;
}

void buildOptionButton(UIFdlgItem_t& list, wgt_item_desc_t desc) {
  const UIFlistEntry_t* chosen = settleOption(list);
  desc.text = chosen ? chosen->text : "";
  desc.indicator = true;
  wgtCreatePushButton(desc);
}

void buildText(const UIFdlgItem_t& item, const wgt_item_desc_t& desc) {
  const box_t box = item.isField() ? widgets::shrunk(item.box(), FIELD_INSET)
                                   : dialogueTextBox(item.box().ll, item.label.substr(0, MAX_LABEL_LENGTH));
  wgtCreateLabelButton(desc.view, item.resId, box, desc.state, desc.pickable);
}

void drawGraphic(const UIFdlgItem_t& item, int colour) {
  const dsp_state_scope_t state;
  dspColor(static_cast<colidx_t>(colour));
  dspWidth(item.width);
  if (item.type == UIF_ITEM_LINE) {
    dspMove(item.rect.topL);
    dspDraw(item.rect.botR);
  } else if (item.has(UIF_FLAG_FILLED)) {
    dspRfill(item.box().ll, item.box().ur);
  } else {
    dspARect(item.box().ll, item.box().ur);
  }
}

void buildGraphic(const UIFdlgItem_t& item, view_id view) {
  dtlBeginUpdate(view);
  dtlOpenResource(item.resId, GRAPHIC_PART, item.has(UIF_FLAG_VISIBLE), false);
  drawGraphic(item, item.colour);
  dtlOpenResource(item.resId, ERASING_PART, false, false);
  drawGraphic(item, 0);
  dtlEndUpdate();
}

// Tables and scroll bars exist only while they are visible; the other widgets are hidden.
bool isBuiltOnDemand(const UIFdlgItem_t& item) {
  return item.isTable() || item.type == UIF_ITEM_SCROLL_BAR;
}

void buildItem(UIFdlgItem_t& item, view_id view) {
  const bool visible = item.has(UIF_FLAG_VISIBLE);
  if (!visible && isBuiltOnDemand(item)) return;
  const wgt_item_desc_t desc = describe(item, view);
  switch (item.type) {
    case UIF_ITEM_PUSH_BUTTON:
      wgtCreatePushButton(desc);
      break;
    case UIF_ITEM_CHECK_BOX:
      wgtCreateCheckBox(desc);
      break;
    case UIF_ITEM_RADIO_BUTTON:
      wgtCreateRadioButton(desc);
      break;
    case UIF_ITEM_TEXT:
      buildText(item, desc);
      break;
    case UIF_ITEM_SCROLL_BAR:
      uifBuildScrollBar(item, view);
      break;
    case UIF_ITEM_LIST:
      item.isTable() ? uifBuildTable(item, view) : buildOptionButton(item, desc);
      break;
    case UIF_ITEM_ICON:
      if (item.bitmap != NO_BITMAP)
        (item.has(UIF_FLAG_TOGGLE_ICON) ? wgtCreatePaletteIcon : wgtCreateIconToggle)(desc);
      break;
    case UIF_ITEM_RADIO_GROUP:
      for (const auto& button : item.children) buildItem(*button, view);
      return;
    case UIF_ITEM_LINE:
    case UIF_ITEM_RECTANGLE:
      buildGraphic(item, view);
      return;
    default:
      return;
  }
  // Not by hiding it, which would erase whatever stands in its place.
  for (dtl_resource_t* part : dtlItemParts(view, item.resId)) part->visible = visible;
}

void setState(const UIFdlgItem_t& item, view_id view, bool on) {
  const wgt_item_state_t state = stateOf(item, on);
  if (item.type == UIF_ITEM_PUSH_BUTTON || item.isOptionList())
    wgtSetPushButtonState(view, item.resId, state);
  if (item.type == UIF_ITEM_CHECK_BOX) wgtSetCheckBoxState(view, item.resId, state);
  if (item.type == UIF_ITEM_RADIO_BUTTON) wgtSetRadioButtonState(view, item.resId, state);
  if (item.type == UIF_ITEM_TEXT) wgtSetLabelButtonState(view, item.resId, state);
  if (item.type == UIF_ITEM_ICON)
    (item.has(UIF_FLAG_TOGGLE_ICON) ? wgtSetPaletteIconState : wgtSetIconToggleState)(view, item.resId,
                                                                                      state);
}

void setPickable(const UIFdlgItem_t& item, view_id view) {
  const bool on = item.isUsable();
  if (item.type == UIF_ITEM_PUSH_BUTTON || item.isOptionList())
    wgtSetPushButtonPickable(view, item.resId, on);
  if (item.type == UIF_ITEM_CHECK_BOX) wgtSetCheckBoxPickable(view, item.resId, on);
  if (item.type == UIF_ITEM_RADIO_BUTTON) wgtSetRadioButtonPickable(view, item.resId, on);
  if (item.type == UIF_ITEM_TEXT) wgtSetLabelButtonPickable(view, item.resId, on);
  if (item.type == UIF_ITEM_ICON) wgtSetIconPickable(view, item.resId, on);
}

void replaceWidget(UIFdlgItem_t& item, view_id view, bool erase) {
  if (erase)
    wgtDeleteItem(view, item.resId);
  else
    dtlDeleteItemParts(view, item.resId);
  if (item.list) item.list->visibleRows = 0;
  buildItem(item, view);
  dtlRedrawItem(view, item.resId);
}

}  // namespace

canvas_t::canvas_t(const dialogue_t& dialogue) : view(dialogue.viewport()) {
  if (!view) return;
  if (dialogue.display->parentWindow != UIF_NONE)
    inWindow_.emplace(dialogue.display->parentWindow);
  else
    UIFcacheSelVp(view);
}

void uifBuildDialogue(dialogue_t& dialogue) {
  const canvas_t canvas(dialogue);
  wgtSetCheckBoxSize(canvas.view, MARK_SIZE);
  wgtSetRadioButtonSize(canvas.view, MARK_SIZE);
  uifDrawDialogueFrame(dialogue, canvas.view);
  for (const auto& item : dialogue.root.children) buildItem(*item, canvas.view);
}

void uifRedrawDialogue(dialogue_t& dialogue) {
  if (const canvas_t canvas{dialogue}) {
    dtlRedrawDialog(canvas.view);
    UIFredrawEditText(dialogue);
  }
}

std::optional<dtl_pick_t> pickInDialogue(const dialogue_t& dialogue, const UIFevent_t& event) {
  const canvas_t canvas(dialogue);
  return canvas ? dtlPickResource(canvas.view, {event.x, event.y}) : std::nullopt;
}

void uifShowItemState(const UIFdlgItem_t& item, bool on) {
  UIFcloseDialogueOptionMenu(item.dialogue->id);
  if (const canvas_t canvas{*item.dialogue}) setState(item, canvas.view, on);
}

void uifShowItemSensitivity(UIFdlgItem_t& item) {
  if (item.isTable() || item.type == UIF_ITEM_LIST_COLUMN) return uifRebuildItem(item);
  liftOptionMenu(item.dialogue->id);
  if (const canvas_t canvas{*item.dialogue}) {
    setState(item, canvas.view, restsOn(item));
    setPickable(item, canvas.view);
  }
}

void uifShowItemVisibility(UIFdlgItem_t& item) {
  liftOptionMenu(item.dialogue->id);
  const canvas_t canvas(*item.dialogue);
  if (!canvas) return;
  const bool visible = item.has(UIF_FLAG_VISIBLE);
  if (isBuiltOnDemand(item)) {
    replaceWidget(item, canvas.view, !visible);
    if (item.list) uifDrawSliders(item);
  } else if (item.type == UIF_ITEM_LINE || item.type == UIF_ITEM_RECTANGLE) {
    wgtShowItemPart(canvas.view, item.resId, visible ? GRAPHIC_PART : ERASING_PART,
                    {visible ? ERASING_PART : GRAPHIC_PART});
    // It erases once; at later redraws it would wipe out what has taken its place.
    dtlFindPart(canvas.view, item.resId, ERASING_PART)->shown = false;
  } else {
    wgtSetItemVisible(canvas.view, item.resId, visible);
    setPickable(item, canvas.view);
  }
}

void uifRebuildItem(UIFdlgItem_t& item) {
  if (item.type == UIF_ITEM_LIST_COLUMN) return uifRebuildItem(*item.parent);
  if (item.isOptionList())
    liftOptionMenu(item.dialogue->id);
  else
    UIFcloseDialogueOptionMenu(item.dialogue->id);
  if (item.isTable()) return uifRedrawList(item);
  if (!item.dialogue->viewport()) return;
  if (item.type == UIF_ITEM_DIALOGUE) return showDialogueTitle(*item.dialogue);
  if (item.type == UIF_ITEM_RADIO_GROUP) return;
  const canvas_t canvas(*item.dialogue);
  if (item.isField())
    dtlRedrawItem(canvas.view, item.resId);
  else
    replaceWidget(item, canvas.view, item.has(UIF_FLAG_VISIBLE));
  if (item.dialogue->isEditing(item.resId)) UIFredrawEditText(*item.dialogue);
}

box_t dialogueTextBox(point_t origin, std::string_view text) {
  const dsp_state_scope_t state;
  widgets::useDeviceFont(DSP_LEFT);
  dspSetDefaultHWText();
  dspMove(origin);
  return dspBxText(text).box;
}

point_t uifTextItemPosition(const UIFdlgItem_t& field) {
  constexpr double SHARE_BELOW = 0.7;
  const box_t box = field.box(), text = dialogueTextBox({}, "Tg");
  const coord_t spare = (box.ur.y - box.ll.y) - (text.ur.y - text.ll.y);
  return {box.ll.x + FIELD_TEXT_INSET,
          box.ll.y + (field.has(UIF_FLAG_BASELINE) ? 0 : static_cast<coord_t>(SHARE_BELOW * spare))};
}

wgt_label_t uifTextFieldQuery(view_id view, int resId) {
  const dialogue_ptr_t dialogue = dialogueOfViewport(view);
  const UIFdlgItem_t* item = dialogue ? dialogue->item(resId) : nullptr;
  if (!item || item->type != UIF_ITEM_TEXT) return {};
  wgt_label_t label{item->box().ll, static_cast<colidx_t>(item->colour),
                    item->label.substr(0, MAX_LABEL_LENGTH)};
  if (!item->isField()) return label;

  label.threeD = true;
  label.point = uifTextItemPosition(*item);
  label.colour = wgtColours().text;
  if (dialogue->isEditing(resId)) {
    label.text = dialogue->edit()->visibleText();
    label.colour = wgtColours().selectedText;
    label.selected = dialogue->edit()->selected;
  }
  if (item->has(UIF_FLAG_HIDDEN_INPUT)) label.text.assign(screen::inFontCodes(label.text).size(), '.');
  return label;
}

wgt_icon_look_t uifIconColourQuery(view_id view, int resId) {
  const dialogue_ptr_t dialogue = dialogueOfViewport(view);
  const UIFdlgItem_t* item = dialogue ? dialogue->item(resId) : nullptr;
  if (!item || item->type != UIF_ITEM_ICON) return {};
  return {item->bitmap,
          item->colour == wgtDefaultColour ? wgtColours().text : static_cast<colidx_t>(item->colour)};
}

}  // namespace kavit::uif
