/*
 * Dialogue records are parsed here from the resource file into trees and kept in one map by
 * dialogue id. A load reads the dialogue's own fields, then its rules, then its items, each of
 * which repeats that pattern one level deeper. The tree grows in a local record and enters the map
 * only once it has been read to the end. Lookups return pointers into the map, so changes of flags
 * alter the stored record itself, and a pointer dies when its dialogue is freed or forgotten.
 */
#include "uif/dialogues/resources.h"

#include <algorithm>
#include <map>

#include "uif/core/call_frame.h"
#include "uif/resources/resource_file.h"

namespace kavit::uif {

namespace {

// Loading one dialogue does not move the others, so pointers to them stay valid. Loading the same
// id again replaces its children, and pointers to those die.
std::map<UIFresourceId_t, UIFdlgRes_t> loadedResources;

// The child comes as a plain number because it is tested before it is turned into an item type.
// Types without a case of their own may stand only directly in a dialogue, and a dialogue fits in
// nothing.
bool mayHold(UIFitemType_t parent, int child) {
  switch (child) {
    case UIF_ITEM_RADIO_BUTTON:
      return parent == UIF_ITEM_RADIO_GROUP;
    case UIF_ITEM_LIST_COLUMN:
      return parent == UIF_ITEM_LIST;
    case UIF_ITEM_LIST_ENTRY:
      return parent == UIF_ITEM_LIST_COLUMN;
    default:
      return parent == UIF_ITEM_DIALOGUE && child > UIF_ITEM_DIALOGUE && child <= UIF_ITEM_SCROLL_BAR;
  }
}

template <class... Numbers>
bool readNumbers(resource_file_t& file, Numbers&... numbers) {
  // A number that cannot be read becomes 0, so the variable is never left unset.
  const auto read = [&](auto& number) {
    const std::optional<int> value = file.integer();
    number = value.value_or(0);
    return value.has_value();
  };
  // The fold reads in the order of the arguments and stops at the first failure. That order is
  // therefore the order of the numbers in the file.
  return (read(numbers) && ...);
}

// What a dialogue and an item have behind their id.
bool readFields(resource_file_t& file, int& type, UIFdlgRes_t& record) {
  UIFrect_t& rect = record.rect;
  if (!readNumbers(file, type, rect.topL.x, rect.topL.y, rect.botR.x, rect.botR.y)) return false;
  // The limit keeps later sums and differences of edges small, whatever numbers the file holds.
  constexpr coord_t BEYOND_ANY_SCREEN = 1'000'000;
  for (const coord_t pixel : {rect.topL.x, rect.topL.y, rect.botR.x, rect.botR.y})
    if (pixel < -BEYOND_ANY_SCREEN || pixel > BEYOND_ANY_SCREEN) return false;
  const std::optional<std::string> label = file.token();
  record.label = label.value_or("");
  return label && readNumbers(file, record.colour, record.width, record.flags, record.reference);
}

// Rules with the same trigger and target are merged: effects 4 and 8 for one pair become a single
// rule with effects 12.
bool readRules(resource_file_t& file, std::vector<UIFdlgRule_t>& rules) {
  if (file.character() != '[') return false;
  std::optional<char> next;
  while ((next = file.character()) == '[') {
    UIFdlgRule_t rule;
    if (!readNumbers(file, rule.trigger, rule.target, rule.effects) || file.character() != ']') return false;
    const auto same = std::ranges::find_if(rules, [&](const UIFdlgRule_t& other) {
      return other.trigger == rule.trigger && other.target == rule.target;
    });
    // A new rule goes to the front, so the rules end up in the reverse of their order in the file.
    if (same == rules.end())
      rules.insert(rules.begin(), rule);
    else
      same->effects |= rule.effects;
  }
  return next == ']';
}

// The rules and the items of a record, with its closing bracket.
int readBody(resource_file_t& file, UIFdlgRes_t& record) {
  if (!readRules(file, record.rules)) return UIF_BAD_RESOURCE_FILE;
  while (file.character() == '[') {
    // The reference stays good through the recursion, which adds only to the item's own children.
    UIFdlgRes_t& item = record.children.emplace_back();
    int type = 0;
    if (!readNumbers(file, item.id) || !readFields(file, type, item)) return UIF_BAD_RESOURCE_FILE;
    if (!mayHold(record.type, type)) return UIF_INCORRECT_ITEM_TYPE;
    item.type = static_cast<UIFitemType_t>(type);
    if (const int error = readBody(file, item)) return error;
  }
  // Whatever width the file gave, a column ends up with the number of its entries, which is known
  // only after the loop.
  if (record.type == UIF_ITEM_LIST_COLUMN) record.width = static_cast<int>(record.children.size());
  return UIF_OK;
}

// Depth first, with the record itself before its children, so the first match in file order wins
// if an id occurs twice.
UIFdlgRes_t* findIn(UIFdlgRes_t& record, UIFresourceId_t resId) {
  if (record.id == resId) return &record;
  for (UIFdlgRes_t& child : record.children)
    if (UIFdlgRes_t* found = findIn(child, resId)) return found;
  return nullptr;
}

int changeResourceFlags(call_name_t call, UIFresourceId_t dlgResId, UIFresourceId_t itemResId, uint32_t flags,
                        bool on) {
  return traced(call, {{"dlgResId", dlgResId}, {"itemResId", itemResId}, {"flags", flags}}, [&] {
    UIFdlgRes_t* record = UIFfindItemRes(dlgResId, itemResId);
    if (!record) return UIF_NOT_FOUND;
    // Only the given bits change: taking 2 from flags 6 leaves 4.
    record->flags = on ? record->flags | flags : record->flags & ~flags;
    return UIF_OK;
  });
}

}  // namespace

UIFdlgRes_t* UIFfindDialogueRes(UIFresourceId_t resId) {
  const auto found = loadedResources.find(resId);
  return found == loadedResources.end() ? nullptr : &found->second;
}

int UIFloadDialogueRes(UIFresourceId_t resId) {
  resource_file_t* file = resourceFile(resource_kind_t::dialogues);
  if (!file) return UIF_FILE_NOT_FOUND;
  UIFdlgRes_t record{.id = resId};
  int ignoredType = 0;
  if (file->findSection(resId) != UIF_OK || !readFields(*file, ignoredType, record))
    return UIF_BAD_RESOURCE_FILE;
  // The reference read for the dialogue itself is dropped; those of its items are kept.
  record.reference = UIF_NONE;
  if (const int error = readBody(*file, record)) return error;
  // Reached only without an error, so a failed load also keeps an earlier record of this id.
  loadedResources[resId] = std::move(record);
  return UIF_OK;
}

UIFdlgRes_t* UIFfindItemRes(UIFresourceId_t dlgResId, UIFresourceId_t itemResId) {
  UIFdlgRes_t* dialogue = UIFfindDialogueRes(dlgResId);
  return dialogue ? findIn(*dialogue, itemResId) : nullptr;
}

// Tests what stands below the record, not the type of the record itself; one without children
// passes.
bool hasValidItemTypes(const UIFdlgRes_t& resource) {
  return std::ranges::all_of(resource.children, [&](const UIFdlgRes_t& child) {
    return mayHold(resource.type, child.type) && hasValidItemTypes(child);
  });
}

void forgetDialogueResources() {
  loadedResources.clear();
}

}  // namespace kavit::uif

namespace kavit {

using namespace uif;

int UIFsetDialogueResourceFile(std::string_view filename) {
  return traced("UIFsetDialogueResourceFile", {{"filename", filename}},
                [&] { return uifOpenResourceFile(filename, resource_kind_t::dialogues); });
}

int UIFfreeDialogueResource(UIFresourceId_t dialogueResId) {
  return traced("UIFfreeDialogueResource", {{"dialogueResId", dialogueResId}},
                [&] { return loadedResources.erase(dialogueResId) ? UIF_OK : UIF_DIALOGUE_NOT_FOUND; });
}

int UIFsetDlgResAttr(UIFresourceId_t dlgResId, UIFresourceId_t itemResId, uint32_t flags) {
  return changeResourceFlags("UIFsetDlgResAttr", dlgResId, itemResId, flags, true);
}

int UIFunsetDlgResAttr(UIFresourceId_t dlgResId, UIFresourceId_t itemResId, uint32_t flags) {
  return changeResourceFlags("UIFunsetDlgResAttr", dlgResId, itemResId, flags, false);
}

}  // namespace kavit
