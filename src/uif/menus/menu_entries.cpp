// The entries of uif/menus.h.
#include <utility>

#include "runtime/text/text.h"
#include "uif/core/call_frame.h"
#include "uif/core/id_pools.h"
#include "uif/core/viewport_records.h"
#include "uif/input/event_loop.h"
#include "uif/input/event_routing.h"
#include "uif/menus.h"
#include "uif/menus/cascade.h"
#include "uif/menus/menu_resources.h"
#include "uif/menus/menu_tracking.h"
#include "uif/resources/resource_file.h"

namespace kavit {

using namespace uif;

namespace {

// Copies the tree depth first. UIFmakeMenuItem answers with the new item, which is the parent at
// the next depth; a resource without items ends the recursion.
void UIFcopyMenuItems(const UIFmenuRes_t& resource, UIFmenuItem_t& menu) {
  for (const UIFmenuRes_t& item : resource.items) UIFcopyMenuItems(item, UIFmakeMenuItem(menu, item));
}

// Changes the item, or with UIF_NONE those of every instance.
template <class Change>
int changeItems(UIFmenuId_t menuId, UIFresourceId_t resId, Change change) {
  // The matches are gathered before the first change. Finding none under a given menuId is an
  // error, while under UIF_NONE it counts as success.
  const std::vector<UIFmenuItem_t*> items = menuNodesNamed(menuId, resId);
  for (UIFmenuItem_t* item : items) change(*item);
  return items.empty() && menuId != UIF_NONE ? UIF_MENU_NOT_FOUND : UIF_OK;
}

// For what may change the width of the menu that holds the item.
template <class T>
int setAndRebuild(UIFmenuId_t menuId, UIFresourceId_t resId, T menu_attributes_t::*attribute, T value) {
  return changeItems(menuId, resId, [&](UIFmenuItem_t& item) {
    // The exchange stores the new value and compares the old one, so setting what already holds
    // redraws nothing. An instance has no parent and thus no line that could change.
    if (std::exchange(item.*attribute, value) != value && item.parent) UIFrebuildMenuViews(*item.parent);
  });
}

int getFlag(UIFmenuId_t menuId, UIFresourceId_t resId, bool menu_attributes_t::*flag, bool& value) {
  const UIFmenuItem_t* item = UIFfindMenuNode(menuId, resId);
  // The caller's value stays as it was when nothing is found.
  if (!item) return UIF_MENU_NOT_FOUND;
  value = item->*flag;
  return UIF_OK;
}

void UIFdeleteMenuNode(UIFmenuItem_t& node) {
  // Read before the node is freed. The views close first, as open levels point at the node, and
  // the parent is redrawn last, when this item is no longer in it.
  const UIFmenuItem_t* parent = node.parent;
  UIFcloseMenuViews(node);
  UIFfreeMenuNode(node);
  if (parent) UIFrebuildMenuViews(*parent);
}

// Whether the event is a press or the start of a drag in this very window, so that a button is
// held while the menu opens.
bool isPressIn(const UIFevent_t& event, UIFwindowId_t windowId) {
  return (event.action == UIF_MOUSE_DOWN || event.action == UIF_START_DRAG) &&
         event.recordClass == UIFrecordClass::window && event.id == windowId;
}

const UIFwindow_t* openedWindow(UIFwindowId_t windowId) {
  const UIFwindow_t* window = UIFfindWindow(windowId);
  return window && UIFisRegisteredVp(window->viewport) ? window : nullptr;
}

int popUp(UIFmenuId_t menuId, UIFresourceId_t resId, UIFresourceId_t itemResId, bool modal, popup_t popup) {
  const UIFwindowId_t windowId = popup.window;
  // Taken first, because a cancel function that runs below may lead to further events.
  const bool buttonIsDown = isPressIn(lastEvent(), windowId);
  // Open menus are closed only for a call whose menu and window are found, so a wrong id leaves
  // them alone. A refusal by the cancel function gives UIF_BAD_OP.
  if (UIFfindMenuNode(menuId, resId) && openedWindow(windowId) && !UIFcloseMenus(0, false)) return UIF_BAD_OP;
  // Looked up afterwards, since a cancel function may have done anything.
  UIFmenuItem_t* menu = UIFfindMenuNode(menuId, resId);
  const UIFwindow_t* window = openedWindow(windowId);
  if (!menu) return UIF_MENU_NOT_FOUND;
  if (!window) return UIF_WINDOW_NOT_FOUND;

  const UIFmenuItem_t* item = UIFfindMenuNode(menuId, itemResId);
  // The id goes into the popup before that is moved away, and a copy stays here. forgetCascade
  // ends the loop by this id when the last level closes.
  const int loopId = popup.loopId = modal ? uifTakeId(id_pool_t::loops) : UIF_NONE;
  const bool opened = popUpMenu(*menu, item ? item->position() : 0, *window, std::move(popup));
  if (opened && buttonIsDown) trackOpeningPress();
  // Returns once the menu has closed. Menu and window may be gone by then, so nothing after this
  // uses them.
  if (opened && modal) UIFrunLoop(loopId);
  uifReleaseId(id_pool_t::loops, loopId);
  return UIF_OK;
}

int setTopBar(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId) {
  UIFwindow_t* window = UIFfindWindow(windowId);
  if (!window) return UIF_WINDOW_NOT_FOUND;
  if (window->isPane() || !window->hasTopBar) return UIF_BAD_OP;
  // UIF_NONE for both ids passes without a lookup, as it empties the bar.
  if ((menuId != UIF_NONE || resId != UIF_NONE) && !UIFfindMenuNode(menuId, resId)) return UIF_MENU_NOT_FOUND;
  UIFwindowExt_t& extension = *window->extension;
  // A menu that the bar already has needs no redraw, and its open pull-downs stay.
  if (extension.topBarMenuId == menuId && extension.topBarResId == resId) return UIF_OK;

  // A pull-down of this bar belongs to the old menu and is closed while the window still names
  // that one. A pop-up does not hang from the bar and stays.
  if (!openCascade().popup && windowAround(openCascade().topLevel) == windowId) UIFcloseMenus(0, true);
  extension.topBarMenuId = menuId;
  extension.topBarResId = resId;
  // Events of the bar take their resId from this record, so it has to follow the ids in the
  // window.
  if (extension.topBar) UIFsetVpRecord(extension.topBar, UIFrecordClass::topBar, menuId, resId);
  refreshTopBar(*window);
  return UIF_OK;
}

}  // namespace

int UIFsetMenuResourceFile(std::string_view filename) {
  return traced("UIFsetMenuResourceFile", {{"filename", filename}},
                [&] { return uifOpenResourceFile(filename, resource_kind_t::menus); });
}

int UIFfreeMenuResource(UIFresourceId_t resId) {
  return traced("UIFfreeMenuResource", {{"resId", resId}},
                [&] { return freeMenuResource(resId) ? UIF_OK : UIF_UNKNOWN_RESOURCE_ID; });
}

int UIFgetMenuItemValue(UIFresourceId_t resId, std::string& value) {
  return traced("UIFgetMenuItemValue", {{"resId", resId}, outInDecimal("&value", value)}, [&] {
    // No file is read here, unlike in UIFcreateMenuInst. On failure value is not touched.
    const UIFmenuRes_t* resource = findMenuResource(resId);
    if (!resource) return UIF_UNKNOWN_RESOURCE_ID;
    value = resource->text;
    return UIF_OK;
  });
}

int UIFcreateMenu(UIFmenuId_t menuId, UIFresourceId_t resId) {
  return traced("UIFcreateMenu", {{"menuId", menuId}, {"resId", resId}},
                [&] { return UIFaddMenuInst(menuId, {.resId = resId}) ? UIF_OK : UIF_MENU_EXISTS; });
}

int UIFcreateMenuInst(UIFmenuId_t menuId, UIFresourceId_t resId) {
  return traced("UIFcreateMenuInst", {{"menuId", menuId}, {"resId", resId}}, [&] {
    // Tested before the resource is loaded, so a duplicate id reads no file. It is also why the
    // result of UIFaddMenuInst is dereferenced below without a test.
    if (UIFfindMenuInst(menuId)) return UIF_MENU_EXISTS;
    // The condition relies on UIF_OK being 0: a resource that was read before or has just been
    // loaded passes, and an error code is returned as it is.
    if (const int error = findMenuResource(resId) ? UIF_OK : UIFloadMenuRes(resId)) return error;
    const UIFmenuRes_t& resource = *findMenuResource(resId);
    UIFcopyMenuItems(resource, *UIFaddMenuInst(menuId, resource));
    return UIF_OK;
  });
}

int UIFfreeMenu(UIFmenuId_t menuId) {
  return traced("UIFfreeMenu", {{"menuId", menuId}}, [&] {
    // Stays so when no instance matches, also for UIF_NONE, where changeItems would answer UIF_OK.
    int result = UIF_MENU_NOT_FOUND;
    for (UIFmenuItem_t* instance : menuInstances()) {
      if (menuId != UIF_NONE && instance->menuId != menuId) continue;
      UIFdeleteMenuNode(*instance);
      result = UIF_OK;
    }
    return result;
  });
}

int UIFsetTopBar(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId) {
  return traced("UIFsetTopBar", {{"menuId", menuId}, {"resId", resId}, {"windowId", windowId}},
                [&] { return setTopBar(menuId, resId, windowId); });
}

int UIFpopUpMenu(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId, UIFpoint_t pos,
                 UIFresourceId_t itemResId) {
  return traced(
      "UIFpopUpMenu",
      {{"menuId", menuId}, {"resId", resId}, {"windowId", windowId}, {"pos", pos}, {"itemResId", itemResId}},
      [&] {
        // Without a cancel function the menu closes unasked, and with modal false no loop is run
        // to wait for it.
        return popUp(menuId, resId, itemResId, false, {windowId, pos, nullptr});
      });
}

int UIFpopUpModalMenu(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId, UIFpoint_t pos,
                      UIFresourceId_t itemResId, bool modal, UIFaction_t cancelFtn) {
  return traced("UIFpopUpModalMenu",
                {{"menuId", menuId},
                 {"resId", resId},
                 {"windowId", windowId},
                 {"pos", pos},
                 {"itemResId", itemResId},
                 {"modal", modal},
                 outInDecimal("cancelFtn", cancelFtn)},
                [&] {
                  return popUp(menuId, resId, itemResId, modal, {windowId, pos, cancelFtn});
                });
}

int UIFaddMenuItem(UIFmenuId_t menuId, UIFresourceId_t resId, UIFresourceId_t newItemResId,
                   std::string_view itemText, char accelCh, UIFresourceId_t addAfterResId) {
  // The key is printed as a number, so that 0 and control characters can be read in the trace.
  const auto print = [&] {
    trace("\nmenuId = %d;\nresId = %d;\nnewItemResId = %d;\n", menuId, resId, newItemResId);
    trace("itemText = \"%s\";\naccelCh = (char)%d;\naddAfterResId = %d;\n", std::string(itemText).c_str(),
          accelCh, addAfterResId);
    trace("UIFaddMenuItem(menuId, resId, newItemResId, itemText, accelCh, addAfterResId);\n");
  };
  return tracedAs("UIFaddMenuItem", print, [&] {
    // changeItems takes an empty match under UIF_NONE for a success, but here it means that the
    // item could be added nowhere, so it is answered with an error.
    if (menuId == UIF_NONE && menuNodesNamed(menuId, resId).empty()) return UIF_OUT_OF_MEMORY;
    return changeItems(menuId, resId, [&](UIFmenuItem_t& menu) {
      UIFmakeMenuItem(menu, {.resId = newItemResId, .text = std::string(itemText), .key = accelCh},
                      addAfterResId);
      UIFrebuildMenuViews(menu);
    });
  });
}

int UIFdeleteMenuItem(UIFmenuId_t menuId, UIFresourceId_t resId) {
  return traced("UIFdeleteMenuItem", {{"menuId", menuId}, {"resId", resId}}, [&] {
    return changeItems(menuId, resId, [](UIFmenuItem_t& item) {
      // An instance has no parent and is left alone, though the answer is still UIF_OK;
      // UIFfreeMenu removes instances.
      if (item.parent) UIFdeleteMenuNode(item);
    });
  });
}

int UIFsetMenuItem(UIFmenuId_t menuId, UIFresourceId_t resId, std::string_view text) {
  return traced("UIFsetMenuItem", {{"menuId", menuId}, {"resId", resId}, {"text", text}}, [&] {
    return changeItems(menuId, resId, [&](UIFmenuItem_t& item) {
      // A blank entry of the top bar takes none.
      const bool sameRoom =
          item.text.size() == text.size() && trimString(item.text).empty() == trimString(text).empty();
      // Overwritten only after sameRoom has been worked out from the old text. "Cut" to "Put"
      // keeps the room, so one line is refreshed. "Cut" to "Copy" goes from 3 to 4 characters, and
      // three blanks to "Cut" from blank to filled, so both rebuild the parent.
      item.text = text;
      if (sameRoom)
        UIFrefreshMenuEntry(item);
      else if (item.parent)
        UIFrebuildMenuViews(*item.parent);
    });
  });
}

int UIFsetMenuKey(UIFmenuId_t menuId, UIFresourceId_t resId, char key) {
  const auto print = [&] {
    trace("\nmenuId = %d;\nresId = %d;\nkey = '%c';\nUIFsetMenuKey(menuId, resId, key);\n", menuId, resId,
          key);
  };
  return tracedAs("UIFsetMenuKey", print,
                  [&] { return setAndRebuild(menuId, resId, &menu_attributes_t::key, key); });
}

int UIFsetMenuItemChecked(UIFmenuId_t menuId, UIFresourceId_t resId, bool checked) {
  return traced("UIFsetMenuItemChecked", {{"menuId", menuId}, {"resId", resId}, {"checked", checked}},
                [&] { return setAndRebuild(menuId, resId, &menu_attributes_t::checked, checked); });
}

int UIFgetMenuItemChecked(UIFmenuId_t menuId, UIFresourceId_t resId, bool& checked) {
  return traced("UIFgetMenuItemChecked",
                {{"menuId", menuId}, {"resId", resId}, outInDecimal("checked", checked)},
                [&] { return getFlag(menuId, resId, &menu_attributes_t::checked, checked); });
}

int UIFsetMenuItemEnabled(UIFmenuId_t menuId, UIFresourceId_t resId, bool enabled) {
  return traced("UIFsetMenuItemEnabled", {{"menuId", menuId}, {"resId", resId}, {"enabled", enabled}}, [&] {
    return changeItems(menuId, resId, [&](UIFmenuItem_t& item) {
      if (std::exchange(item.enabled, enabled) == enabled) return;
      // The length of the text is unchanged, so the item's own line can be refreshed in place.
      UIFrefreshMenuEntry(item);
      // Whether the items below can be reached may depend on this one, so views of the whole
      // subtree are rebuilt.
      UIFrebuildMenuViews(item, true);
    });
  });
}

int UIFgetMenuItemEnabled(UIFmenuId_t menuId, UIFresourceId_t resId, bool& enabled) {
  return traced("UIFgetMenuItemEnabled",
                {{"menuId", menuId}, {"resId", resId}, outInDecimal("&enabled", enabled)},
                [&] { return getFlag(menuId, resId, &menu_attributes_t::enabled, enabled); });
}

int UIFsetMenuItemDeferable(UIFmenuId_t menuId, UIFresourceId_t resId, bool deferable) {
  return traced(
      "UIFsetMenuItemDeferable", {{"menuId", menuId}, {"resId", resId}, {"deferable", deferable}},
      [&] { return changeItems(menuId, resId, [&](UIFmenuItem_t& item) { item.deferable = deferable; }); });
}

// Pushes onto the item's own stack of actions, from which UIFdeleteMenuAction pops; earlier ones
// stay below.
int UIFsetMenuAction(UIFmenuId_t menuId, UIFresourceId_t resId, UIFaction_t actionFtn) {
  return traced(
      "UIFsetMenuAction", {{"menuId", menuId}, {"resId", resId}, callback("actionFtn", actionFtn)},
      [&] { return changeItems(menuId, resId, [&](UIFmenuItem_t& item) { item.actions.push(actionFtn); }); });
}

int UIFdeleteMenuAction(UIFmenuId_t menuId, UIFresourceId_t resId) {
  return traced("UIFdeleteMenuAction", {{"menuId", menuId}, {"resId", resId}},
                [&] { return changeItems(menuId, resId, [](UIFmenuItem_t& item) { item.actions.pop(); }); });
}

// Not traced, unlike the other entries. forgetMenus puts an empty function in its place at
// quitting.
void UIFsetDisabledKeyAction(std::function<void(UIFresourceId_t)> action) {
  setDisabledKeyAction(std::move(action));
}

int UIFmenuHierarchyEvents(bool on) {
  return traced("UIFmenuHierarchyEvents", {{"on", on}}, [&] {
    setMenuHierarchyEvents(on);
    return UIF_OK;
  });
}

}  // namespace kavit
