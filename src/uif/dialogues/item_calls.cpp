// The entries that read and change single items.
#include <algorithm>

#include "uif/core/call_frame.h"
#include "uif/dialogues/item_states.h"

namespace kavit {

using namespace uif;

namespace {

// What an id names in a dialogue: an item, a list entry, or nothing.
struct named_t {
  named_t(UIFdialogueId_t dialogueId, UIFresourceId_t resId) : dialogue(UIFfindDialogue(dialogueId)) {
    if (dialogue) item = dialogue->item(resId);
    if (dialogue && !item) place = uifFindListEntry(*dialogue, resId);
  }
  explicit operator bool() const { return item || place; }

  dialogue_ptr_t dialogue;
  UIFdlgItem_t* item = nullptr;
  std::optional<list_place_t> place;
};

// Null for an item that has none.
int* colourOf(const named_t& named) {
  if (named.place) return &named.place->entry().colour;
  const UIFitemType_t type = named.item->type;
  const bool coloured =
      type == UIF_ITEM_ICON || type == UIF_ITEM_TEXT || type == UIF_ITEM_LINE || type == UIF_ITEM_RECTANGLE;
  return coloured ? &named.item->colour : nullptr;
}

// How the trace shows a query: the comment with the address of its result, and its call.
struct query_trace_t {
  const char* result;
  bool hexadecimal;
  const char* call;
};

template <class Work>
int query(call_name_t call, query_trace_t form, UIFdialogueId_t dialogueId, UIFresourceId_t resId,
          const void* result, Work work) {
  const auto print = [&] {
    trace("\ndialogueId = %d;\nresId = %d;\n", dialogueId, resId);
    trace(form.hexadecimal ? "/* %s = 0x%x */\n%s;\n" : "/* %s = %u */\n%s;\n", form.result,
          tracedAddress(result), form.call);
  };
  return tracedAs(call, print, [&] { return work(named_t(dialogueId, resId)); });
}

int changeState(call_name_t call, UIFdialogueId_t dialogueId, UIFresourceId_t resId, std::string_view name,
                bool on, int (*change)(dialogue_t&, UIFresourceId_t, bool)) {
  return traced(call, {{"dialogueId", dialogueId}, {"resId", resId}, {name, on}}, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    return dialogue ? change(*dialogue, resId, on) : UIF_DIALOGUE_NOT_FOUND;
  });
}

int changeFlags(call_name_t call, UIFdialogueId_t dlgId, UIFresourceId_t itemResId, uint32_t flags, bool on) {
  return traced(call, {{"dlgId", dlgId}, {"itemResId", itemResId}, {"flags", flags}}, [&] {
    const named_t named(dlgId, itemResId);
    if (!named) return UIF_NOT_FOUND;
    if (named.item) {
      named.item->set(flags, on);
      return UIF_OK;
    }
    UIFlistEntry_t& entry = named.place->entry();
    if (flags & UIF_FLAG_SELECTED) entry.selected = on;
    if (flags & UIF_FLAG_ENABLED) entry.enabled = on;
    if (flags & UIF_FLAG_VISIBLE) entry.visible = on;
    return UIF_OK;
  });
}

UIFresourceId_t firstEntryFrom(const UIFdlgItem_t& list, UIFlistCell_t cell, bool onlySelected) {
  for (; const UIFlistEntry_t* entry = uifListCellAt(list, cell); ++cell.row)
    if (entry->selected || !onlySelected) return entry->resId;
  return UIF_NONE;
}

// Behind `last`, or without one from the start.
UIFresourceId_t firstChildAfter(const UIFdlgItem_t& parent, const UIFdlgItem_t* last, bool onlySelected) {
  for (const auto& child : parent.children) {
    if (!last && (child->has(UIF_FLAG_SELECTED) || !onlySelected)) return child->resId;
    if (child.get() == last) last = nullptr;
  }
  return UIF_NONE;
}

int nextSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId, UIFresourceId_t lastId,
                bool onlySelected, UIFresourceId_t& next) {
  const int notFound = onlySelected ? UIF_DIALOGUE_NOT_FOUND : UIF_NOT_FOUND;
  next = UIF_NONE;
  const auto item = UIFfindItem(dialogueId, itemResId);
  if (item && item->type == UIF_ITEM_LIST_COLUMN) {
    // Its own list is asked first, in case another uses the same ids.
    const auto cell = lastId == UIF_NONE ? UIFlistCell_t{-1, 0} : item->parent->list->entryOps->find(lastId);
    if (!cell) return UIF_NOT_FOUND;
    next = firstEntryFrom(*item->parent, {cell->row + 1, columnIndex(*item)}, onlySelected);
    return UIF_OK;
  }
  if (lastId == UIF_NONE) {
    if (!item) return notFound;
    next = firstChildAfter(*item, nullptr, onlySelected);
    return UIF_OK;
  }
  const named_t last(dialogueId, lastId);
  if (!last) return UIF_NOT_FOUND;
  if (last.item && (!item || last.item->parent != item.get())) return notFound;
  next = last.item ? firstChildAfter(*item, last.item, onlySelected)
                   : firstEntryFrom(*last.place->list, {last.place->cell.row + 1, last.place->cell.column},
                                    onlySelected);
  return UIF_OK;
}

int nextDisplayedEntry(UIFdialogueId_t dialogueId, UIFresourceId_t columnId, UIFresourceId_t lastId,
                       UIFresourceId_t& next) {
  next = UIF_NONE;
  const auto column = UIFfindItem(dialogueId, columnId);
  if (!column) return UIF_NOT_FOUND;
  if (column->type != UIF_ITEM_LIST_COLUMN) return UIF_BAD_OP;
  const list_record_t& record = *column->parent->list;
  const auto last = lastId == UIF_NONE ? UIFlistCell_t{record.topRow - 1, 0} : record.entryOps->find(lastId);
  if (last && last->row + 1 >= record.topRow && last->row + 1 < record.topRow + record.visibleRows)
    next = firstEntryFrom(*column->parent, {last->row + 1, columnIndex(*column)}, false);
  return UIF_OK;
}

template <class Work>
int iterate(call_name_t call, UIFdialogueId_t dialogueId, const char* parentName, UIFresourceId_t parentId,
            UIFresourceId_t lastId, const UIFresourceId_t& next, Work work) {
  const auto print = [&] {
    trace("\ndialogueId = %d;\n%s = %d;\nlastSubItemResId = %d;\n/* nextSubItemResId = %u */\n", dialogueId,
          parentName, parentId, lastId, tracedAddress(&next));
    trace("%s(dialogueId, %s, lastSubItemResId, &nextSubItemResId);\n", std::string(call.name).c_str(),
          parentName);
  };
  return tracedAs(call, print, work);
}

}  // namespace

int UIFsetItemSelected(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool selected) {
  return changeState("UIFsetItemSelected", dialogueId, resId, "selected", selected, setItemSelected);
}

int UIFsetItemEnabled(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool enabled) {
  return changeState("UIFsetItemEnabled", dialogueId, resId, "enabled", enabled, setItemEnabled);
}

int UIFsetItemVisible(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool visible) {
  return changeState("UIFsetItemVisible", dialogueId, resId, "visible", visible, setItemVisible);
}

int UIFsetDlgAttr(UIFdialogueId_t dlgId, UIFresourceId_t itemResId, uint32_t flags) {
  return changeFlags("UIFsetDlgAttr", dlgId, itemResId, flags, true);
}

int UIFunsetDlgAttr(UIFdialogueId_t dlgId, UIFresourceId_t itemResId, uint32_t flags) {
  return changeFlags("UIFunsetDlgAttr", dlgId, itemResId, flags, false);
}

int UIFsetItemValue(UIFdialogueId_t dialogueId, UIFresourceId_t resId, std::string_view value) {
  return traced("UIFsetItemValue", {{"dialogueId", dialogueId}, {"resId", resId}, {"value", value}}, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    return dialogue ? UIFsetItemText(*dialogue, resId, value, true) : UIF_DIALOGUE_NOT_FOUND;
  });
}

int UIFsetItemColour(UIFdialogueId_t dialogueId, UIFresourceId_t resId, int colour) {
  return traced("UIFsetItemColour", {{"dialogueId", dialogueId}, {"resId", resId}, {"colour", colour}}, [&] {
    const named_t named(dialogueId, resId);
    if (!named) return UIF_DIALOGUE_NOT_FOUND;
    if (int* own = colourOf(named)) *own = colour;
    return UIF_OK;
  });
}

int UIFgetItemSelected(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool& selected) {
  constexpr query_trace_t TRACE{"selected", false, "UIFgetItemSelected(dialogueId, resId, &selected)"};
  return query("UIFgetItemSelected", TRACE, dialogueId, resId, &selected, [&](const named_t& named) {
    if (!named) return UIF_DIALOGUE_NOT_FOUND;
    constexpr UIFitemType_t SELECTABLE[] = {UIF_ITEM_ICON, UIF_ITEM_CHECK_BOX, UIF_ITEM_RADIO_BUTTON,
                                            UIF_ITEM_TEXT};
    if (named.item && !std::ranges::count(SELECTABLE, named.item->type)) return UIF_BAD_OP;
    selected = named.item ? named.item->has(UIF_FLAG_SELECTED) : named.place->entry().selected;
    return UIF_OK;
  });
}

int UIFgetItemVisible(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool& visible) {
  const auto print = [&] {
    trace("\ndialogueId = %d;\nresId = %d;\nvisible = %u;\nUIFgetItemVisible(dialogueId, resId, visible);\n",
          dialogueId, resId, tracedAddress(&visible));
  };
  return tracedAs("UIFgetItemVisible", print, [&] {
    const named_t named(dialogueId, resId);
    if (!named) return UIF_DIALOGUE_NOT_FOUND;
    visible = named.item ? named.item->has(UIF_FLAG_VISIBLE) : named.place->entry().visible;
    return UIF_OK;
  });
}

int UIFgetItemValue(UIFdialogueId_t dialogueId, UIFresourceId_t resId, std::string& value) {
  constexpr query_trace_t TRACE{"value", false, "UIFgetItemValue(dialogueId, resId, &value)"};
  return query("UIFgetItemValue", TRACE, dialogueId, resId, &value, [&](const named_t& named) {
    if (!named) return UIF_DIALOGUE_NOT_FOUND;
    value = *UIFgetItemText(*named.dialogue, resId);
    return UIF_OK;
  });
}

int UIFgetItemColour(UIFdialogueId_t dialogueId, UIFresourceId_t resId, int& colour) {
  constexpr query_trace_t TRACE{"colour", true, "UIFgetItemColour(dialogueId, resId, &colour)"};
  return query("UIFgetItemColour", TRACE, dialogueId, resId, &colour, [&](const named_t& named) {
    if (!named) return UIF_DIALOGUE_NOT_FOUND;
    if (const int* own = colourOf(named)) colour = *own;
    return UIF_OK;
  });
}

int UIFgetItemDimensions(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFrect_t& dimensions) {
  constexpr query_trace_t TRACE{"dimensions", true, "UIFgetItemDimensions(dialogueId, &dimensions)"};
  return query("UIFgetItemDimensions", TRACE, dialogueId, resId, &dimensions, [&](const named_t& named) {
    if (!named) return UIF_NOT_FOUND;
    dimensions = named.item ? named.item->rect : UIFrect_t{};
    return UIF_OK;
  });
}

int UIFgetDlgParent(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFresourceId_t& parentResId) {
  constexpr query_trace_t TRACE{"parentResId", true, "UIFgetDlgParent(windowId, resId, &parentResId)"};
  return query("UIFgetDlgParent", TRACE, dialogueId, resId, &parentResId, [&](const named_t& named) {
    const UIFdlgItem_t* parent = named.place  ? &named.place->column()
                                 : named.item ? named.item->parent
                                              : nullptr;
    parentResId = parent ? parent->resId : UIF_NONE;
    return parent ? UIF_OK : UIF_NOT_FOUND;
  });
}

int UIFgetDlgType(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFitemType_t& type) {
  constexpr query_trace_t TRACE{"type", true, "UIFgetDlgType(windowId, resId, &type)"};
  return query("UIFgetDlgType", TRACE, dialogueId, resId, &type, [&](const named_t& named) {
    if (!named) return UIF_NOT_FOUND;
    type = named.item ? named.item->type : UIF_ITEM_LIST_ENTRY;
    return UIF_OK;
  });
}

int UIFgetNextSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId, UIFresourceId_t lastSubItemResId,
                      UIFresourceId_t& nextSubItemResId) {
  return iterate(
      "UIFgetNextSubItem", dialogueId, "itemResId", itemResId, lastSubItemResId, nextSubItemResId,
      [&] { return nextSubItem(dialogueId, itemResId, lastSubItemResId, false, nextSubItemResId); });
}

int UIFgetNextSelectedSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId,
                              UIFresourceId_t lastSubItemResId, UIFresourceId_t& nextSubItemResId) {
  return iterate(
      "UIFgetNextSelectedSubItem", dialogueId, "itemResId", itemResId, lastSubItemResId, nextSubItemResId,
      [&] { return nextSubItem(dialogueId, itemResId, lastSubItemResId, true, nextSubItemResId); });
}

int UIFgetNextDisplayedSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t listColumnResId,
                               UIFresourceId_t lastSubItemResId, UIFresourceId_t& nextSubItemResId) {
  return iterate("UIFgetNextDisplayedSubItem", dialogueId, "listColumnResId", listColumnResId,
                 lastSubItemResId, nextSubItemResId, [&] {
                   return nextDisplayedEntry(dialogueId, listColumnResId, lastSubItemResId, nextSubItemResId);
                 });
}

}  // namespace kavit
