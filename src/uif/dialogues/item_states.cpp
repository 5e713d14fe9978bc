/*
 * Changes the selected, enabled, visible and text state of dialogue items and list entries, and
 * runs the rules that such changes trigger. The calls that take an id look for an item first and
 * for a list entry second, make the change, and for most changes then pass the id and a trigger to
 * uifFireItemRules. That applies the effects of the matching rules to their targets, and showing
 * or hiding a target fires the target's own rules in turn. ruleDepth is the state these nested
 * calls share, and it bounds them. User actions come in through reportUserAction, which fires the
 * rules before the application gets its event.
 */
#include "uif/dialogues/item_states.h"

#include <utility>

#include "runtime/scoped_value.h"
#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/list_table.h"
#include "uif/dialogues/text_editing.h"
#include "uif/input/event_routing.h"

namespace kavit::uif {

namespace {

// Rules that show and hide each other's items would never end.
constexpr int MAX_RULE_DEPTH = 16;
// Nesting level of uifFireItemRules, one count for all dialogues. When A's rule shows B and B's
// rule shows A, 16 nested passes run and the next call returns at once.
int ruleDepth = 0;

// For the other types UIFgetItemText gives an empty string and UIFsetItemText reports success
// without storing anything.
bool hasText(const UIFdlgItem_t& item) {
  return item.type == UIF_ITEM_DIALOGUE || item.type == UIF_ITEM_PUSH_BUTTON ||
         item.type == UIF_ITEM_CHECK_BOX || item.type == UIF_ITEM_RADIO_BUTTON || item.type == UIF_ITEM_TEXT;
}

// Changes flag and look of this one item. Clearing the rest of a radio group is left to
// UIFsetItemSelectedState, and rules to the callers above that.
void markSelected(UIFdlgItem_t& item, bool selected) {
  item.set(UIF_FLAG_SELECTED, selected);
  uifShowItemState(item, selected);
}

// All entries can be deselected at once, but selected only where several may be.
void selectEntries(UIFdlgItem_t& list, const UIFdlgItem_t* column, bool selected) {
  const select_mode_t mode = UIFlistSelectMode(list, column);
  if (selected && !allowsSeveral(mode)) return;
  // In the list-wide modes a selection spans the columns, so all of them change even when the
  // caller named a single one.
  const bool listWide = mode == select_mode_t::severalInList || mode == select_mode_t::oneInList;
  for (int index = 0; index < columnCount(list); ++index)
    if (listWide || list.children[index].get() == column) UIFsetColumnSelected(list, index, selected);
  if (list.isTable()) uifRedrawList(list);
}

// Selecting in a single-selection list also clears the entry chosen before, perhaps in another
// row, so the whole list is redrawn. In the other cases no other row changes and one row is
// enough.
void selectEntry(const list_place_t& place, bool selected) {
  const bool keepOthers = !selected || allowsSeveral(UIFlistSelectMode(*place.list, &place.column()));
  uifSetCellSelected(place, selected, keepOthers);
  if (keepOthers)
    uifRedrawRow(place);
  else
    uifRedrawList(*place.list);
}

void enableEntry(const list_place_t& place, bool enabled) {
  // Where columns act together, the neighbours in the row are switched along with the named cell.
  // Places without an entry are skipped.
  const auto [first, last] = columnsActingWith(*place.list, place.cell.column);
  for (int column = first; column <= last; ++column)
    if (UIFlistEntry_t* entry = uifListCellAt(*place.list, {place.cell.row, column}))
      entry->enabled = enabled;
}

// The effects are bits and are applied in this order, so with both ENABLED and DISABLED set the
// item ends up disabled. Enabling and selecting use the calls that fire no rules, so they do not
// chain. Showing and hiding go through setItemVisible and do: hiding B fires B's own rules for
// UIF_ITEM_HIDDEN.
void applyEffects(UIFdlgItem_t& target, int effects) {
  if (effects & UIF_ITEM_ENABLED) UIFsetItemEnabledState(target, true);
  if (effects & UIF_ITEM_DISABLED) UIFsetItemEnabledState(target, false);
  if (effects & UIF_ITEM_SHOWN) setItemVisible(*target.dialogue, target.resId, true);
  if (effects & UIF_ITEM_HIDDEN) setItemVisible(*target.dialogue, target.resId, false);
  if (effects & UIF_ITEM_SELECTED) UIFsetItemSelectedState(target, true);
  if (effects & UIF_ITEM_DESELECTED) UIFsetItemSelectedState(target, false);
}

// A rule selects an entry as a press with the middle button would, whichever of the two effects it names.
void applyEffects(const list_place_t& target, int effects) {
  UIFlistEntry_t& entry = target.entry();
  if (effects & (UIF_ITEM_ENABLED | UIF_ITEM_DISABLED)) entry.enabled = !(effects & UIF_ITEM_DISABLED);
  // An unselected entry becomes selected. One that is selected already is toggled off where
  // several may be selected, and stays selected where only one may.
  if (effects & (UIF_ITEM_SELECTED | UIF_ITEM_DESELECTED))
    selectEntry(target, !entry.selected || !allowsSeveral(UIFlistSelectMode(*target.list, &target.column())));
  uifRedrawRow(target);
  if (effects & (UIF_ITEM_SHOWN | UIF_ITEM_HIDDEN))
    setItemVisible(*target.list->dialogue, entry.resId, !(effects & UIF_ITEM_HIDDEN));
}

// Entry rules are kept by id in the record of their list, not in the entry. The result is a copy,
// so the loop in uifFireItemRules is not disturbed if an effect changes the item or its list. An
// unknown id gives no rules.
std::vector<UIFdlgRule_t> rulesOf(const dialogue_t& dialogue, UIFresourceId_t resId) {
  if (const UIFdlgItem_t* item = dialogue.item(resId)) return item->rules;
  for (const auto& item : dialogue.root.children)
    if (item->list && item->list->entryRules.contains(resId)) return item->list->entryRules.at(resId);
  return {};
}

}  // namespace

void UIFsetItemSelectedState(UIFdlgItem_t& item, bool selected) {
  switch (item.type) {
    case UIF_ITEM_RADIO_BUTTON:
      // Selecting first clears the other selected children of the same parent. Deselecting leaves
      // them alone, so a group can end up with nothing selected.
      for (const auto& other : item.parent->children)
        if (selected && other.get() != &item && other->has(UIF_FLAG_SELECTED)) markSelected(*other, false);
      [[fallthrough]];
    case UIF_ITEM_ICON:
    case UIF_ITEM_CHECK_BOX:
      markSelected(item, selected);
      break;
    case UIF_ITEM_TEXT:
      item.set(UIF_FLAG_SELECTED, selected);
      // Selecting a usable field moves the edit focus into it. Deselecting changes just the flag
      // and takes no focus away here.
      if (selected && item.isField() && item.isUsable()) uifFocusField(*item.dialogue, item.resId, true);
      break;
    case UIF_ITEM_LIST:
      selectEntries(item, nullptr, selected);
      break;
    case UIF_ITEM_LIST_COLUMN:
      selectEntries(*item.parent, &item, selected);
      break;
    default:
      break;
  }
}

void UIFsetItemEnabledState(UIFdlgItem_t& item, bool enabled) {
  // An unchanged state returns early, which spares the redraw and leaves the focus alone. The flag
  // must be set before the two calls below, since they get the item and not the new value.
  if (item.has(UIF_FLAG_ENABLED) == enabled) return;
  item.set(UIF_FLAG_ENABLED, enabled);
  uifShowItemSensitivity(item);
  uifFocusOnSensitivity(item);
}

void UIFsetItemVisibleState(UIFdlgItem_t& item, bool visible) {
  if (item.has(UIF_FLAG_VISIBLE) == visible) return;
  item.set(UIF_FLAG_VISIBLE, visible);
  uifShowItemVisibility(item);
  uifFocusOnSensitivity(item);
}

void setColumnSelectedWithRules(UIFdlgItem_t& list, int column, bool selected) {
  // The rows are walked until a cell is missing. An entry fires only if its state flips: with rows
  // selected, unselected, selected, a call with true fires for the middle one alone.
  for (int row = 0; UIFlistEntry_t* entry = uifListCellAt(list, {row, column}); ++row)
    if (std::exchange(entry->selected, selected) != selected)
      uifFireItemRules(*list.dialogue, entry->resId, selected ? UIF_ITEM_SELECTED : UIF_ITEM_DESELECTED);
}

int setItemSelected(dialogue_t& dialogue, UIFresourceId_t resId, bool selected) {
  if (UIFdlgItem_t* item = dialogue.item(resId)) {
    switch (item->type) {
      case UIF_ITEM_ICON:
        // An icon without the toggle flag keeps its state, but the call still goes on to fire its
        // rules and returns UIF_OK.
        if (!item->has(UIF_FLAG_TOGGLE_ICON)) break;
        [[fallthrough]];
      case UIF_ITEM_CHECK_BOX:
      case UIF_ITEM_RADIO_BUTTON:
      case UIF_ITEM_TEXT:
      case UIF_ITEM_LIST:
      case UIF_ITEM_LIST_COLUMN:
        UIFsetItemSelectedState(*item, selected);
        break;
      default:
        return UIF_BAD_OP;
    }
  } else if (const auto place = uifFindListEntry(dialogue, resId)) {
    // Deselecting the entry would leave the option list without a choice, so it is refused before
    // anything changes or fires.
    if (place->list->isOptionList() && !selected) return UIF_BAD_OP;
    selectEntry(*place, selected);
  } else {
    return UIF_DIALOGUE_NOT_FOUND;
  }
  // Rules run after the change, so they see the new state. They also run when the item already had
  // that state.
  uifFireItemRules(dialogue, resId, selected ? UIF_ITEM_SELECTED : UIF_ITEM_DESELECTED);
  return UIF_OK;
}

int setItemEnabled(dialogue_t& dialogue, UIFresourceId_t resId, bool enabled) {
  if (UIFdlgItem_t* item = dialogue.item(resId)) {
    UIFsetItemEnabledState(*item, enabled);
    uifFireItemRules(dialogue, resId, enabled ? UIF_ITEM_ENABLED : UIF_ITEM_DISABLED);
    return UIF_OK;
  }
  const auto place = uifFindListEntry(dialogue, resId);
  if (!place) return UIF_DIALOGUE_NOT_FOUND;
  enableEntry(*place, enabled);
  return UIF_OK;
}

int setItemVisible(dialogue_t& dialogue, UIFresourceId_t resId, bool visible) {
  if (UIFdlgItem_t* item = dialogue.item(resId)) {
    // The dialogue itself, which has no parent, and list columns keep their visible flag, though
    // their rules still fire below.
    if (item->parent && item->type != UIF_ITEM_LIST_COLUMN) UIFsetItemVisibleState(*item, visible);
    // A table takes its scroll bar along. Without this the bar would stay behind when the table is
    // hidden.
    if (UIFdlgItem_t* bar = item->isTable() ? dialogue.item(item->list->scrollBarId) : nullptr)
      UIFsetItemVisibleState(*bar, visible);
  } else if (const auto place = uifFindListEntry(dialogue, resId)) {
    place->entry().visible = visible;
  } else {
    return UIF_DIALOGUE_NOT_FOUND;
  }
  uifFireItemRules(dialogue, resId, visible ? UIF_ITEM_SHOWN : UIF_ITEM_HIDDEN);
  return UIF_OK;
}

std::optional<std::string> UIFgetItemText(dialogue_t& dialogue, UIFresourceId_t resId) {
  // The running edit comes first because the stored label or entry text may still be the one from
  // before the typing.
  if (dialogue.isEditing(resId)) return dialogue.edit()->text();
  if (const UIFdlgItem_t* item = dialogue.item(resId)) return hasText(*item) ? item->label : "";
  if (const auto place = uifFindListEntry(dialogue, resId)) return place->entry().text;
  return std::nullopt;
}

int UIFsetItemText(dialogue_t& dialogue, UIFresourceId_t resId, std::string_view text, bool redraw) {
  UIFdlgItem_t* item = dialogue.item(resId);
  const auto place = item ? std::nullopt : uifFindListEntry(dialogue, resId);
  if (!item && !place) return UIF_DIALOGUE_NOT_FOUND;
  if (item && !hasText(*item)) return UIF_OK;
  (item ? item->label : place->entry().text) = text;
  // UIFgetItemText prefers the running edit, so without this load it would go on returning the
  // typed text instead of the new one.
  if (dialogue.isEditing(resId)) dialogue.edit()->load(text, true);
  if (!redraw) return UIF_OK;
  if (item)
    uifRebuildItem(*item);
  else
    uifRedrawRow(*place);
  return UIF_OK;
}

void uifFireItemRules(dialogue_t& dialogue, UIFresourceId_t resId, int trigger) {
  if (ruleDepth == MAX_RULE_DEPTH) return;
  const scoped_value_t deeper(ruleDepth, ruleDepth + 1);
  for (const UIFdlgRule_t& rule : rulesOf(dialogue, resId)) {
    // The trigger must match exactly, whereas the effects of a rule are a set of bits.
    if (rule.trigger != trigger) continue;
    if (UIFdlgItem_t* target = dialogue.item(rule.target))
      applyEffects(*target, rule.effects);
    else if (const auto place = uifFindListEntry(dialogue, rule.target))
      applyEffects(*place, rule.effects);
  }
}

void deliverItemEvent(const dialogue_t& dialogue, UIFresourceId_t resId, int action) {
  UIFevent_t event = UIFfillEvent(UIFrecordClass::dialogue, dialogue.id, dialogue.viewport());
  event.action = action;
  event.resId = resId;
  UIFdeliverEvent(event);
}

void reportUserAction(dialogue_t& dialogue, UIFresourceId_t resId, int action) {
  uifFireItemRules(dialogue, resId, action);
  // Rules fire for a dialogue that is not displayed as well, but the application gets an event
  // only for a displayed one.
  if (dialogue.display) deliverItemEvent(dialogue, resId, action);
}

void uifChooseOption(UIFdialogueId_t dialogueId, UIFresourceId_t listId, int row) {
  const auto list = UIFfindItem(dialogueId, listId);
  // The menu hands over ids and a row, so everything is looked up again. A dialogue, list or row
  // that is gone by now ends the call quietly.
  UIFlistEntry_t* entry = list && list->list ? uifListCellAt(*list, {row, 0}) : nullptr;
  if (!entry || !entry->enabled) return;
  // Picking the current choice again changes nothing but is still reported. Otherwise the column
  // is cleared before the new entry is marked, as the reverse order would wipe the new mark too.
  if (!entry->selected) {
    UIFsetColumnSelected(*list, 0, false);
    entry->selected = true;
    uifRebuildItem(*list);
  }
  reportUserAction(*list->dialogue, entry->resId, UIF_ITEM_SELECTED);
}

}  // namespace kavit::uif
