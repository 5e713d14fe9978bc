/*
 * Loads menus from the resource file into a list in memory, and finds or frees them there. Loading
 * reads the file word by word until an opening bracket is followed by the wanted id, then parses
 * that menu and, by recursion, its items into a tree of values. The tree joins the list only when
 * it has been read completely, so a failed load leaves the list as it was.
 */
#include "uif/menus/menu_resources.h"

#include <optional>

#include "uif/resources/resource_file.h"

namespace kavit::uif {

namespace {

constexpr int DEEPEST_MENU = 100;  // keeps a damaged file from exhausting the stack

std::vector<UIFmenuRes_t> resources;  // newest first

// The pointer leads into the vectors themselves, so it must not be kept across a later load or
// free.
const UIFmenuRes_t* findAmong(const std::vector<UIFmenuRes_t>& menus, UIFresourceId_t resId) {
  for (const UIFmenuRes_t& menu : menus)
    if (const UIFmenuRes_t* found = menu.resId == resId ? &menu : findAmong(menu.items, resId)) return found;
  return nullptr;
}

// What follows the id:  text enabled checked deferable key  [ id ... ] ...  ]
std::optional<UIFmenuRes_t> readBody(resource_file_t& file, UIFresourceId_t resId, int depth) {
  const std::optional<std::string> text = file.token();
  const std::optional<int> enabled = file.integer(), checked = file.integer(), deferable = file.integer(),
                           key = file.integer();
  if (!text || !enabled || !checked || !deferable || !key || depth > DEEPEST_MENU) return std::nullopt;

  UIFmenuRes_t menu{{resId, *text, *enabled != 0, *checked != 0, *deferable != 0, static_cast<char>(*key)},
                    {}};
  // At the end of the file the word is empty, which differs from the closing bracket too; with no
  // item id the loop then ends in failure instead of running on.
  for (std::optional<std::string> word = file.token(); word != "]"; word = file.token()) {
    const std::optional<int> itemId = word == "[" ? file.integer() : std::nullopt;
    std::optional<UIFmenuRes_t> item = itemId ? readBody(file, *itemId, depth + 1) : std::nullopt;
    if (!item) return std::nullopt;
    menu.items.push_back(std::move(*item));
  }
  return menu;
}

}  // namespace

const UIFmenuRes_t* findMenuResource(UIFresourceId_t resId) {
  return findAmong(resources, resId);
}

int UIFloadMenuRes(UIFresourceId_t resId) {
  resource_file_t* file = resourceFile(resource_kind_t::menus);
  if (!file) return UIF_FILE_NOT_FOUND;
  if (const int error = file->checkHeader(resource_kind_t::menus)) return error;
  while (const std::optional<std::string> word = file->token()) {
    if (word != "[") continue;
    const std::optional<int> id = file->integer();
    if (!id) return UIF_BAD_RESOURCE_FILE;
    if (id != resId) continue;
    std::optional<UIFmenuRes_t> menu = readBody(*file, resId, 0);
    if (!menu) return UIF_BAD_RESOURCE_FILE;
    // In front, so that a menu loaded again is found before its older copy.
    resources.insert(resources.begin(), std::move(*menu));
    return UIF_OK;
  }
  return UIF_UNKNOWN_RESOURCE_ID;
}

bool freeMenuResource(UIFresourceId_t resId) {
  // Only the ids of whole trees are compared; the id of a mere item frees nothing.
  return std::erase_if(resources,
                       [&](const UIFmenuRes_t& menu) { return resId == UIF_NONE || menu.resId == resId; });
}

}  // namespace kavit::uif
