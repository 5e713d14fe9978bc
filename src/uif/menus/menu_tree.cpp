/*
 * Keeps the menu instances as trees in which a parent owns its children and each node carries the
 * menu id of its instance. Both kinds of adding go through one insertion, and searches run depth
 * first, so that of equal ids the first wins. A node stays at its address until it or something
 * above it is freed. The rest turns a menu's children into aligned lines for a pane or into the
 * items of a top bar.
 */
#include "uif/menus/menu_tree.h"

#include <algorithm>
#include <cctype>

namespace kavit::uif {

namespace {

using nodes_t = std::vector<std::unique_ptr<UIFmenuItem_t>>;

nodes_t menuTrees;  // newest first

UIFmenuItem_t& insertNode(nodes_t& nodes, nodes_t::iterator place, UIFmenuId_t menuId,
                          const menu_attributes_t& attributes) {
  // The vector holds pointers, so the reference stays good when later insertions move its
  // elements.
  UIFmenuItem_t& node = **nodes.insert(place, std::make_unique<UIFmenuItem_t>());
  static_cast<menu_attributes_t&>(node) = attributes;
  node.menuId = menuId;
  return node;
}

void collectNamed(UIFmenuItem_t& node, UIFresourceId_t resId, std::vector<UIFmenuItem_t*>& found) {
  // Nothing below a match is searched. The nodes found are therefore never inside one another, and
  // one of them can be freed without taking another with it.
  if (node.resId == resId) return found.push_back(&node);
  for (const auto& child : node.children) collectNamed(*child, resId, found);
}

bool showsKey(const UIFmenuItem_t& item) {
  return item.children.empty() && item.key > ' ';
}

}  // namespace

int UIFmenuItem_t::position() const {
  if (!parent) return 0;
  const auto place = std::ranges::find(parent->children, this, &std::unique_ptr<UIFmenuItem_t>::get);
  return static_cast<int>(place - parent->children.begin());
}

bool UIFmenuItem_t::isWithin(const UIFmenuItem_t& other) const {
  return this == &other || (parent && parent->isWithin(other));
}

UIFmenuItem_t* UIFaddMenuInst(UIFmenuId_t menuId, const menu_attributes_t& attributes) {
  return UIFfindMenuInst(menuId) ? nullptr : &insertNode(menuTrees, menuTrees.begin(), menuId, attributes);
}

UIFmenuItem_t& UIFmakeMenuItem(UIFmenuItem_t& parent, const menu_attributes_t& attributes,
                               UIFresourceId_t addAfter) {
  nodes_t& children = parent.children;
  auto place = addAfter == UIF_ADD_FIRST ? children.begin() : children.end();
  if (addAfter != UIF_ADD_FIRST && addAfter != UIF_ADD_LAST) {
    // When no child has the id, the place stays at the end, as with UIF_ADD_LAST. Of several, the
    // first counts.
    place = std::ranges::find(children, addAfter, &UIFmenuItem_t::resId);
    if (place != children.end()) ++place;
  }
  UIFmenuItem_t& item = insertNode(children, place, parent.menuId, attributes);
  item.parent = &parent;
  return item;
}

void UIFfreeMenuNode(UIFmenuItem_t& node) {
  nodes_t& siblings = node.parent ? node.parent->children : menuTrees;
  // Erasing the owning pointer destroys the node and its children, so the reference is dead
  // afterwards.
  siblings.erase(std::ranges::find(siblings, &node, &std::unique_ptr<UIFmenuItem_t>::get));
}

std::vector<UIFmenuItem_t*> menuInstances() {
  std::vector<UIFmenuItem_t*> all;
  for (const auto& instance : menuTrees) all.push_back(instance.get());
  return all;
}

UIFmenuItem_t* UIFfindMenuInst(UIFmenuId_t menuId) {
  const auto found = std::ranges::find(menuTrees, menuId, &UIFmenuItem_t::menuId);
  return found == menuTrees.end() ? nullptr : found->get();
}

UIFmenuItem_t* UIFfindMenuNode(UIFmenuId_t menuId, UIFresourceId_t resId) {
  std::vector<UIFmenuItem_t*> found;
  if (UIFmenuItem_t* instance = UIFfindMenuInst(menuId)) collectNamed(*instance, resId, found);
  return found.empty() ? nullptr : found.front();
}

std::vector<UIFmenuItem_t*> menuNodesNamed(UIFmenuId_t menuId, UIFresourceId_t resId) {
  std::vector<UIFmenuItem_t*> found;
  if (menuId == UIF_NONE)
    for (const auto& instance : menuTrees) collectNamed(*instance, resId, found);
  else if (UIFmenuItem_t* node = UIFfindMenuNode(menuId, resId))
    found.push_back(node);
  return found;
}

const UIFmenuItem_t* findAccelerator(const UIFmenuItem_t& menu, int key, bool enabled) {
  for (const auto& item : menu.children) {
    // The given key must already be upper case: an item's key o matches O only. The cast is needed
    // because toupper is undefined for negative values.
    const bool hasKey = item->key != 0 && std::toupper(static_cast<unsigned char>(item->key)) == key;
    if (item->children.empty() && item->enabled == enabled && hasKey) return item.get();
    if (const UIFmenuItem_t* below = findAccelerator(*item, key, enabled)) return below;
  }
  return nullptr;
}

std::vector<wgt_menu_entry_t> menuLines(const UIFmenuItem_t& menu) {
  constexpr std::string_view KEY_PREFIX = " Ctrl+";
  constexpr size_t LEAST_SEPARATOR = 5;  // fewer dashes would be drawn as text
  bool anyChecked = false, anyKey = false;
  size_t textWidth = 0;
  for (const auto& item : menu.children) {
    anyChecked |= item->checked;
    anyKey |= showsKey(*item);
    textWidth = std::max(textWidth, item->text.size());
  }
  // Room for the mark and the blank after it, which are put before every text once any item is
  // checked.
  if (anyChecked) textWidth += 2;
  // The prefix and the key take 7 columns. With Open on key O and Save as without one, the text
  // width is 7 and the whole width 14.
  const size_t width = textWidth + (anyKey ? KEY_PREFIX.size() + 1 : 0);

  std::vector<wgt_menu_entry_t> lines;
  for (const auto& item : menu.children) {
    std::string text =
        anyChecked ? std::string{item->checked ? wgtCheckMark : ' ', ' '} + item->text : item->text;
    // The text is padded to the common width so that the keys line up: Open gets 3 blanks before
    // the prefix. It is never longer than that width, as the mark has been counted in.
    if (showsKey(*item)) text.append(textWidth - text.size(), ' ').append(KEY_PREFIX).push_back(item->key);
    // Replaces whatever was put together above, a mark included, by dashes across the full width,
    // 14 in that example.
    if (item->isSeparator()) text.assign(std::max(width, LEAST_SEPARATOR), '-');
    const bool enabled = item->isReachable() && !item->isSeparator();
    lines.push_back({text.empty() ? " " : text, enabled, !enabled});
  }
  return lines;
}

std::vector<UIFmenuItem_t*> topBarItems(const UIFmenuItem_t& menu) {
  std::vector<UIFmenuItem_t*> items;
  for (const auto& item : menu.children)
    if (!item->isSeparator()) items.push_back(item.get());
  return items;
}

}  // namespace kavit::uif
