// The records of dialogue instances and their items.
//
// An action of the application may close or free the dialogue that called it. Whoever goes on after such a
// call has found the dialogue here and so keeps its records alive; whether it is still displayed must be
// asked again.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "uif/core/action_stack.h"
#include "uif/dialogues.h"
#include "uif/dialogues/edit_record.h"
#include "uif/windows/window.h"

namespace kavit::uif {

inline constexpr int NO_BITMAP = -1;
inline constexpr int LIST_SCROLL_BAR_WIDTH = 17;

struct dialogue_t;

// What a list has beyond other items. Its children are its columns; its entries are no item records.
struct list_record_t {
  std::shared_ptr<UIFlistCallbacks_t> entryOps;
  std::unordered_map<UIFresourceId_t, std::vector<UIFdlgRule_t>> entryRules;
  std::unordered_map<UIFresourceId_t, UIFaction_t> entryActions;
  UIFresourceId_t scrollBarId = UIF_NONE;
  int rows = 0;         // as of the last refresh
  int visibleRows = 0;  // 0 while no table shows it
  int topRow = 0;
  struct column_t {
    int width = 1, offset = 0;  // in characters: the room, and how far its texts are scrolled
  };
  std::vector<column_t> columns;
};

struct UIFdlgItem_t {
  dialogue_t* dialogue = nullptr;
  UIFdlgItem_t* parent = nullptr;                       // null for the dialogue itself
  std::vector<std::unique_ptr<UIFdlgItem_t>> children;  // in drawing order: lines and rectangles last

  UIFresourceId_t resId = UIF_NONE;
  UIFitemType_t type = UIF_ITEM_DIALOGUE;
  UIFrect_t rect;
  uint32_t flags = 0;
  std::string label;
  int colour = 0, width = 0;
  int bitmap = NO_BITMAP;               // of an icon
  UIFresourceId_t targetId = UIF_NONE;  // of a scroll bar: its list
  std::optional<list_record_t> list;
  UIFaction_t action;
  std::vector<UIFdlgRule_t> rules;

  bool has(uint32_t wanted) const { return (flags & wanted) == wanted; }
  void set(uint32_t bits, bool on) { flags = on ? flags | bits : flags & ~bits; }
  bool isUsable() const { return has(UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE); }
  bool isField() const { return type == UIF_ITEM_TEXT && has(UIF_FLAG_EDITABLE); }
  bool isOptionList() const { return list && has(UIF_FLAG_OPTION_LIST); }
  bool isTable() const { return list && !has(UIF_FLAG_OPTION_LIST); }
  box_t box() const { return {{rect.topL.x, rect.botR.y}, {rect.botR.x, rect.topL.y}}; }
};

// What a dialogue has from the moment that it is opened until it is closed.
struct UIFdlgDisplay_t {
  UIFaction_t completion;
  view_id viewport = 0;  // 0 while a docked one is lifted off its window
  bool titled = false;   // it has a title instead of a wide frame
  title_bar_t titleBar;
  UIFwindowId_t paneWindow = UIF_NONE;    // it is docked in this window
  UIFwindowId_t parentWindow = UIF_NONE;  // it is drawn into this window
  UIFrect_t outer;                        // on the screen, with frame and title bar
  box_t area;                             // the world of its viewport
  point_t offset;                         // from where it was asked to be to where the window system put it
  std::optional<UIFeditRecord_t> edit;
  bool redrawPending = false;
  bool toldOfLetters = false;  // that its fields take ASCII only
};

struct dialogue_t {
  UIFdialogueId_t id = UIF_NONE;
  UIFdlgItem_t root;
  std::unordered_map<UIFresourceId_t, UIFdlgItem_t*> itemIndex;
  std::string iconPath;
  action_stack_t closeActions;
  std::optional<UIFdlgDisplay_t> display;

  UIFdlgItem_t* item(UIFresourceId_t resId) const {
    const auto found = itemIndex.find(resId);
    return found == itemIndex.end() ? nullptr : found->second;
  }
  // 0 when it is not on the screen.
  view_id viewport() const { return display ? display->viewport : 0; }
  UIFeditRecord_t* edit() { return display && display->edit ? &*display->edit : nullptr; }
  bool isEditing(UIFresourceId_t resId) const {
    return display && display->edit && display->edit->itemId == resId;
  }
};

using dialogue_ptr_t = std::shared_ptr<dialogue_t>;

dialogue_ptr_t UIFfindDialogue(UIFdialogueId_t dialogueId);
// List entries are found by uifFindListEntry.
std::shared_ptr<UIFdlgItem_t> UIFfindItem(UIFdialogueId_t dialogueId, UIFresourceId_t resId);
// The dialogue that a viewport shows, be it its own or a window's.
dialogue_ptr_t dialogueOfViewport(view_id viewport);
std::vector<dialogue_ptr_t> allDialogues();
void forgetDialogues();

}  // namespace kavit::uif
