// Making, finding and freeing dialogue instances, and the actions that are set on them.
#include <algorithm>
#include <map>
#include <utility>

#include "uif/core/call_frame.h"
#include "uif/core/id_pools.h"
#include "uif/dialogues/display.h"
#include "uif/dialogues/item.h"
#include "uif/dialogues/list_store.h"
#include "uif/dialogues/lists.h"
#include "uif/dialogues/resources.h"
#include "uif/palettes/icon_resources.h"

namespace kavit::uif {

namespace {

std::map<UIFdialogueId_t, dialogue_ptr_t> instances;

void takeFields(UIFdlgItem_t& item, const UIFdlgRes_t& resource) {
  item.resId = resource.id;
  item.type = resource.type;
  item.rect = resource.rect;
  item.flags = resource.flags;
  item.label = resource.label;
  item.colour = resource.colour;
  item.width = resource.width;
  item.rules = resource.rules;
  if (item.type == UIF_ITEM_SCROLL_BAR) item.targetId = resource.reference;
  if (item.type == UIF_ITEM_ICON && resource.reference != UIF_NONE)
    item.bitmap = uifIconBitmap(resource.reference).value_or(NO_BITMAP);
  item.dialogue->itemIndex.emplace(item.resId, &item);
}

UIFdlgItem_t& addItem(UIFdlgItem_t& parent, const UIFdlgRes_t& resource) {
  UIFdlgItem_t& item = *parent.children.emplace_back(std::make_unique<UIFdlgItem_t>());
  item.dialogue = parent.dialogue;
  item.parent = &parent;
  takeFields(item, resource);
  return item;
}

void addEntries(UIFdlgItem_t& list, int column, const UIFdlgRes_t& resource) {
  bool maySelect = true;
  for (const UIFdlgRes_t& entry : resource.children) {
    const bool selected = maySelect && (entry.flags & UIF_FLAG_SELECTED);
    if (selected && list.isOptionList()) maySelect = false;
    list.list->entryOps->add(
        {-1, column}, {entry.id, entry.label, entry.colour, selected, (entry.flags & UIF_FLAG_ENABLED) != 0,
                       (entry.flags & UIF_FLAG_VISIBLE) != 0});
    if (!entry.rules.empty()) list.list->entryRules[entry.id] = entry.rules;
  }
}

// The bar is the list's next sibling, and takes its room from the list.
void addScrollBar(UIFdlgItem_t& list) {
  const UIFrect_t whole = list.rect;
  list.rect.botR.x -= LIST_SCROLL_BAR_WIDTH;
  list.list->scrollBarId = uifTakeId(id_pool_t::items);
  addItem(*list.parent, {.id = list.list->scrollBarId,
                         .type = UIF_ITEM_SCROLL_BAR,
                         .rect = {{list.rect.botR.x, whole.topL.y}, whole.botR},
                         .flags = UIF_FLAG_ENABLED | (list.flags & UIF_FLAG_VISIBLE),
                         .reference = list.resId});
}

void makeList(UIFdlgItem_t& list, const UIFdlgRes_t& resource) {
  list.list.emplace();
  list.list->entryOps = std::make_shared<list_store_t>(resource.children.size());
  list.list->columns.resize(resource.children.size());
  for (int column = 0; const UIFdlgRes_t& columnResource : resource.children) {
    addItem(list, columnResource);
    addEntries(list, column++, columnResource);
  }
  if (list.isTable()) addScrollBar(list);
}

void makeRadioButtons(UIFdlgItem_t& group, const UIFdlgRes_t& resource) {
  bool oneSelected = false;
  for (const UIFdlgRes_t& buttonResource : resource.children) {
    UIFdlgItem_t& button = addItem(group, buttonResource);
    if (oneSelected) button.set(UIF_FLAG_SELECTED, false);
    oneSelected |= button.has(UIF_FLAG_SELECTED);
  }
}

void makeInstance(UIFdialogueId_t dialogueId, const UIFdlgRes_t& resource) {
  dialogue_t& dialogue = *(instances[dialogueId] = std::make_shared<dialogue_t>());
  dialogue.id = dialogueId;
  dialogue.root.dialogue = &dialogue;
  takeFields(dialogue.root, resource);
  dialogue.root.set(UIF_FLAG_VISIBLE, false);
  for (const UIFdlgRes_t& child : resource.children) {
    UIFdlgItem_t& item = addItem(dialogue.root, child);
    if (item.type == UIF_ITEM_LIST) makeList(item, child);
    if (item.type == UIF_ITEM_RADIO_GROUP) makeRadioButtons(item, child);
  }
  std::ranges::stable_partition(dialogue.root.children, [](const auto& item) {
    return item->type != UIF_ITEM_LINE && item->type != UIF_ITEM_RECTANGLE;
  });
  dialogue.closeActions.push(UIFdefaultDlgClose);
}

}  // namespace

dialogue_ptr_t UIFfindDialogue(UIFdialogueId_t dialogueId) {
  const auto found = instances.find(dialogueId);
  return found == instances.end() ? nullptr : found->second;
}

std::shared_ptr<UIFdlgItem_t> UIFfindItem(UIFdialogueId_t dialogueId, UIFresourceId_t resId) {
  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
  UIFdlgItem_t* item = dialogue ? dialogue->item(resId) : nullptr;
  return item ? std::shared_ptr<UIFdlgItem_t>(dialogue, item) : nullptr;
}

dialogue_ptr_t dialogueOfViewport(view_id viewport) {
  for (const auto& [id, dialogue] : instances)
    if (viewport && dialogue->viewport() == viewport) return dialogue;
  return nullptr;
}

std::vector<dialogue_ptr_t> allDialogues() {
  std::vector<dialogue_ptr_t> all;
  for (const auto& [id, dialogue] : instances) all.push_back(dialogue);
  return all;
}

void forgetDialogues() {
  instances.clear();
}

}  // namespace kavit::uif

namespace kavit {

using namespace uif;

int UIFcreateDialogueInst(UIFdialogueId_t dialogueId, UIFresourceId_t resId) {
  return traced("UIFcreateDialogueInst", {{"dialogueId", dialogueId}, {"resId", resId}}, [&] {
    if (instances.contains(dialogueId)) return UIF_DIALOGUE_EXISTS;
    if (!UIFfindDialogueRes(resId))
      if (const int error = UIFloadDialogueRes(resId)) return error;
    makeInstance(dialogueId, *UIFfindDialogueRes(resId));
    return UIF_OK;
  });
}

int UIFcreateDialogueInst(UIFdialogueId_t dialogueId, const UIFdlgRes_t& resource) {
  return traced("UIFcreateDialogueInst", {{"dialogueId", dialogueId}, {"resId", resource.id}}, [&] {
    if (instances.contains(dialogueId)) return UIF_DIALOGUE_EXISTS;
    if (resource.type != UIF_ITEM_DIALOGUE || !hasValidItemTypes(resource)) return UIF_INCORRECT_ITEM_TYPE;
    makeInstance(dialogueId, resource);
    return UIF_OK;
  });
}

int UIFfreeDialogue(UIFdialogueId_t dialogueId) {
  return traced("UIFfreeDialogue", {{"dialogueId", dialogueId}}, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
    UIFcloseDialogueNow(*dialogue);
    for (const auto& item : dialogue->root.children)
      if (item->list) uifReleaseId(id_pool_t::items, std::exchange(item->list->scrollBarId, UIF_NONE));
    instances.erase(dialogueId);
    return UIF_OK;
  });
}

int UIFsetDialogueDefaults(UIFdialogueId_t dialogueId) {
  return traced("UIFsetDialogueDefaults", {{"dialogueId", dialogueId}}, [] { return UIF_NOT_IMPLEMENTED; });
}

int UIFgetDialogueRes(UIFdialogueId_t dialogueId, UIFresourceId_t& resId) {
  const auto print = [&] {
    trace("\ndialogueId = %d;\n/* resId = %u */\nUIFgetDialogueRes(dialogueId, &resId);\n", dialogueId,
          tracedAddress(&resId));
  };
  return tracedAs("UIFgetDialogueRes", print, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
    resId = dialogue->root.resId;
    return UIF_OK;
  });
}

int UIFsetDialogueIcon(UIFdialogueId_t dialogueId, std::string_view iconpath) {
  const auto print = [&] {
    trace("%sUIFsetDialogueIcon(windowId, iconpath);\n",
          argumentLines({{"dialogueId", dialogueId}, {"iconpath", iconpath}}).c_str());
  };
  return tracedAs("UIFsetDialogueIcon", print, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_NOT_FOUND;
    dialogue->iconPath = iconpath;
    return UIF_OK;
  });
}

int UIFsetDialogueAction(UIFdialogueId_t dialogueId, int actionTypes, UIFaction_t actionFtn) {
  return traced("UIFsetDialogueAction",
                {{"dialogueId", dialogueId}, {"actionTypes", actionTypes}, callback("actionFtn", actionFtn)},
                [&] {
                  if (!(actionTypes & UIF_CLOSE)) return UIF_OK;
                  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
                  if (!dialogue) return UIF_NOT_FOUND;
                  dialogue->closeActions.push(std::move(actionFtn));
                  return UIF_OK;
                });
}

int UIFdeleteDialogueAction(UIFdialogueId_t dialogueId, int actionTypes) {
  return traced("UIFdeleteDialogueAction", {{"dialogueId", dialogueId}, {"actionTypes", actionTypes}}, [&] {
    if (!(actionTypes & UIF_CLOSE)) return UIF_OK;
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_NOT_FOUND;
    dialogue->closeActions.pop();
    return UIF_OK;
  });
}

int UIFsetDialogueItemAction(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFaction_t dialActionFtn) {
  return traced("UIFsetDialogueItemAction",
                {{"dialogueId", dialogueId}, {"resId", resId}, callback("dialActionFtn", dialActionFtn)},
                [&] {
                  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
                  if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
                  UIFaction_t* action = nullptr;
                  if (UIFdlgItem_t* item = dialogue->item(resId))
                    action = &item->action;
                  else if (const auto place = uifFindListEntry(*dialogue, resId))
                    action = &place->list->list->entryActions[resId];
                  if (!action) return UIF_DIALOGUE_NOT_FOUND;
                  if (dialActionFtn) *action = std::move(dialActionFtn);
                  return UIF_OK;
                });
}

}  // namespace kavit
