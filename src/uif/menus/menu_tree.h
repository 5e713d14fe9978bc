// The trees of the menu instances, and the lines that a menu or a top bar shows of them. Nothing here draws.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "uif/core/action_stack.h"
#include "uif/menus.h"
#include "widgets/menus/menu_entry.h"

namespace kavit::uif {

// What a resource and the items made from it have in common.
struct menu_attributes_t {
  UIFresourceId_t resId = UIF_NONE;
  std::string text{};
  bool enabled = true, checked = false, deferable = false;
  char key = 0;
};

// An item, or the instance itself. Hold it by its two ids across anything that may call the application.
struct UIFmenuItem_t : menu_attributes_t {
  UIFmenuId_t menuId = UIF_NONE;
  UIFmenuItem_t* parent = nullptr;
  std::vector<std::unique_ptr<UIFmenuItem_t>> children;
  action_stack_t actions;

  bool isSeparator() const { return text == "---"; }
  // Null outside the list.
  UIFmenuItem_t* child(int index) const {
    return index >= 0 && index < std::ssize(children) ? children[index].get() : nullptr;
  }
  // Among its parent's children; 0 for an instance.
  int position() const;
  // Whether it is the other item or lies below it.
  bool isWithin(const UIFmenuItem_t& other) const;
  // It is enabled, and so is everything above it.
  bool isReachable() const { return enabled && (!parent || parent->isReachable()); }
};

// Null when the menu id is in use.
UIFmenuItem_t* UIFaddMenuInst(UIFmenuId_t menuId, const menu_attributes_t& attributes);
UIFmenuItem_t& UIFmakeMenuItem(UIFmenuItem_t& parent, const menu_attributes_t& attributes,
                               UIFresourceId_t addAfter = UIF_ADD_LAST);
// An item or an instance, with all below it. None of it may be on the screen.
void UIFfreeMenuNode(UIFmenuItem_t& node);

// Newest first.
std::vector<UIFmenuItem_t*> menuInstances();
UIFmenuItem_t* UIFfindMenuInst(UIFmenuId_t menuId);
// The first of the id, depth first.
UIFmenuItem_t* UIFfindMenuNode(UIFmenuId_t menuId, UIFresourceId_t resId);
// That one; or with the menu id UIF_NONE those of every instance, of which none lies within another.
std::vector<UIFmenuItem_t*> menuNodesNamed(UIFmenuId_t menuId, UIFresourceId_t resId);
// The first item without a menu whose key, in upper case, is this one, of those that are enabled or not.
const UIFmenuItem_t* findAccelerator(const UIFmenuItem_t& menu, int key, bool enabled = true);

// With a column for check marks and one for keys when any item has such.
std::vector<wgt_menu_entry_t> menuLines(const UIFmenuItem_t& menu);
// A top bar leaves separators out.
std::vector<UIFmenuItem_t*> topBarItems(const UIFmenuItem_t& menu);

}  // namespace kavit::uif
