// Dialogues as applications see them: made from resources, displayed, filled and read item by item; their
// lists; the ready-made alert and prompt. An item is named by its dialogue's id and its own. Every entry
// answers UIF_OK or an error code.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uif/errors.h"
#include "uif/types.h"

namespace kavit {

enum UIFitemType_t : int {
  UIF_ITEM_DIALOGUE = 1,
  UIF_ITEM_PUSH_BUTTON,
  UIF_ITEM_ICON,
  UIF_ITEM_CHECK_BOX,
  UIF_ITEM_RADIO_GROUP,
  UIF_ITEM_RADIO_BUTTON,
  UIF_ITEM_TEXT,
  UIF_ITEM_LIST,
  UIF_ITEM_LIST_COLUMN,
  UIF_ITEM_LIST_ENTRY,
  UIF_ITEM_LINE,
  UIF_ITEM_RECTANGLE,
  UIF_ITEM_SCROLL_BAR,
};

// The attribute flags of items.
inline constexpr uint32_t UIF_FLAG_MODAL = 0x1;  // dialogue: set by each display
inline constexpr uint32_t UIF_FLAG_ENABLED = 0x2;
inline constexpr uint32_t UIF_FLAG_DEFAULT = 0x4;  // push button: Return presses it
inline constexpr uint32_t UIF_FLAG_FRAMED = 0x4;   // dialogue
inline constexpr uint32_t UIF_FLAG_VISIBLE = 0x8;  // dialogue: it is displayed
inline constexpr uint32_t UIF_FLAG_SELECTED = 0x20;
inline constexpr uint32_t UIF_FLAG_EDITABLE = 0x40;            // text; list or column: its cells
inline constexpr uint32_t UIF_FLAG_SELECT_BY_ROW = 0x80;       // list
inline constexpr uint32_t UIF_FLAG_MULTIPLE_SELECT = 0x100;    // list or column: the middle button adds
inline constexpr uint32_t UIF_FLAG_SORTABLE = 0x200;           // list or column: entries can be dragged
inline constexpr uint32_t UIF_FLAG_FILLED = 0x800;             // rectangle
inline constexpr uint32_t UIF_FLAG_OPTION_LIST = 0x1000;       // list: a button that pops up its first column
inline constexpr uint32_t UIF_FLAG_BASELINE = 0x2000;          // text: not centred in its height
inline constexpr uint32_t UIF_FLAG_TOGGLE_ICON = 0x4000;       // icon: a button, and it can be selected
inline constexpr uint32_t UIF_FLAG_HIDDEN_INPUT = 0x8000;      // text: shown as dots
inline constexpr uint32_t UIF_FLAG_SAVE_BACKGROUND = 0x10000;  // dialogue, when docked
inline constexpr uint32_t UIF_FLAG_SINGLE_SELECT = 0x20000;    // list or column
inline constexpr uint32_t UIF_FLAG_WIDE_FRAME = 0x40000;       // dialogue: set by each display
inline constexpr uint32_t UIF_FLAG_NARROW_FRAME = 0x80000;     // dialogue: set by each display

// What the action of an item is told, as (dialogue, item, one of these); also UIF_ABORT, with the dialogue's
// resource id as the item. The same codes trigger its rules.
inline constexpr int UIF_ITEM_OPENED = 1;     // a double click
inline constexpr int UIF_ITEM_SELECTED = 32;  // also: a button was pressed, a field was entered
inline constexpr int UIF_ITEM_DESELECTED = 64;
inline constexpr int UIF_LIST_SCROLLED = 128;
inline constexpr int UIF_ENTRY_MOVED = 256;
inline constexpr int UIF_TEXT_CHANGED = 32768;

// Further triggers and effects of rules.
inline constexpr int UIF_ITEM_ENABLED = 2;
inline constexpr int UIF_ITEM_DISABLED = 4;
inline constexpr int UIF_ITEM_SHOWN = 8;
inline constexpr int UIF_ITEM_HIDDEN = 16;
inline constexpr int UIF_TEXT_EMPTIED = 1024;  // these two are only triggers
inline constexpr int UIF_TEXT_FILLED = 2048;

// When `trigger` happens to the item that has the rule, the `effects` are done to the target.
struct UIFdlgRule_t {
  int trigger = 0;
  UIFresourceId_t target = UIF_NONE;
  int effects = 0;
  friend bool operator==(const UIFdlgRule_t&, const UIFdlgRule_t&) = default;
};

// The description of a dialogue or of an item in it, as a resource file holds it. A program may write one
// too.
struct UIFdlgRes_t {
  UIFresourceId_t id = UIF_NONE;
  UIFitemType_t type = UIF_ITEM_DIALOGUE;
  // A dialogue: on the screen, y down. An item: pixels from the dialogue's lower left corner, y up. A plain
  // text stands with its baseline at the bottom left. A list takes 17 pixels of its width for its scroll bar.
  UIFrect_t rect{};
  std::string label{};
  int colour = 7;  // of a list entry: that of a mark before it; -1 for none
  int width = 0;   // of lines and rectangles
  uint32_t flags = 0;
  int reference = UIF_NONE;  // the icon resource of an icon, the list of a scroll bar
  std::vector<UIFdlgRule_t> rules{};
  std::vector<UIFdlgRes_t> children{};
};

// ---- Resources. One is read from the current file when its first instance is made, and stays loaded.

int UIFsetDialogueResourceFile(std::string_view filename);
int UIFfreeDialogueResource(UIFresourceId_t dialogueResId);
// For instances that are made afterwards.
int UIFsetDlgResAttr(UIFresourceId_t dlgResId, UIFresourceId_t itemResId, uint32_t flags);
int UIFunsetDlgResAttr(UIFresourceId_t dlgResId, UIFresourceId_t itemResId, uint32_t flags);

// ---- Instances. Their items keep their state from one display to the next. The item whose id is that of the
// resource is the dialogue itself.

int UIFcreateDialogueInst(UIFdialogueId_t dialogueId, UIFresourceId_t resId);
// From a description of the program's own; no file is touched.
int UIFcreateDialogueInst(UIFdialogueId_t dialogueId, const UIFdlgRes_t& resource);
// Closes it first.
int UIFfreeDialogue(UIFdialogueId_t dialogueId);
int UIFsetDialogueDefaults(UIFdialogueId_t dialogueId);  // not provided
int UIFgetDialogueRes(UIFdialogueId_t dialogueId, UIFresourceId_t& resId);
int UIFsetDialogueIcon(UIFdialogueId_t dialogueId, std::string_view iconpath);

// Only UIF_CLOSE counts: the user closes the dialogue's window. Such actions are told (dialogue), the newest
// first; unless one of them closes the dialogue, it stays.
int UIFsetDialogueAction(UIFdialogueId_t dialogueId, int actionTypes, UIFaction_t actionFtn);
int UIFdeleteDialogueAction(UIFdialogueId_t dialogueId, int actionTypes);
// The last of all close actions.
int UIFsetDefaultDlgCloseFtn(UIFaction_t ftn);
// An item without an action uses that of its nearest parent, up to the dialogue.
int UIFsetDialogueItemAction(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFaction_t dialActionFtn);

// ---- Display.

// `actionFtn` hears of push buttons, icons and abort, after the item's own action. A modal display returns
// when the dialogue has been closed, and every dialogue that was displayed meanwhile.
int UIFdisplayDialogue(UIFdialogueId_t dialogueId, bool modal, UIFaction_t actionFtn);
// Draws it into a window of the application.
int UIFshowDialogue(UIFdialogueId_t dialogueId, UIFwindowId_t windowId, bool modal, UIFaction_t actionFtn);
int UIFcloseDialogue(UIFdialogueId_t dialogueId);
int UIFgetDialogueDimensions(UIFdialogueId_t dialogueId, UIFrect_t& dimensions);
int UIFsetDialogueDimensions(UIFdialogueId_t dialogueId, UIFrect_t dimensions);
// A rectangle of this size in the middle of the screen, a little above its centre.
UIFrect_t UIFcentredDialogueRect(int width, int height);

// Which dialogues get a wide frame instead of a title bar.
inline constexpr int UIF_DLG_STYLE_WIDE = 0;
inline constexpr int UIF_DLG_STYLE_WIDE_IF_MODAL = 1;
inline constexpr int UIF_DLG_STYLE_TITLED = 2;  // at the start
int UIFsetDlgStyle(int style);
// Without effect: which dialogues dock in the window under the pointer is said by the variable
// vmr_uifdlgpanes.
int UIFsetDlgPanes(int state);
// The window that it is docked in, or would be; UIF_NONE for a window of its own.
int UIFisDlgInPane(UIFdialogueId_t dialogueId, UIFwindowId_t& windowId);

// ---- Items. List entries are items too. Changes of state fire the item's rules, but call no action.

int UIFsetItemSelected(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool selected);
int UIFgetItemSelected(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool& selected);
int UIFsetItemEnabled(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool enabled);
int UIFsetItemVisible(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool visible);
int UIFgetItemVisible(UIFdialogueId_t dialogueId, UIFresourceId_t resId, bool& visible);
// Its text or title; of a field, what has been typed so far.
int UIFgetItemValue(UIFdialogueId_t dialogueId, UIFresourceId_t resId, std::string& value);
int UIFsetItemValue(UIFdialogueId_t dialogueId, UIFresourceId_t resId, std::string_view value);
// These three redraw nothing.
int UIFsetItemColour(UIFdialogueId_t dialogueId, UIFresourceId_t resId, int colour);
int UIFsetDlgAttr(UIFdialogueId_t dlgId, UIFresourceId_t itemResId, uint32_t flags);
int UIFunsetDlgAttr(UIFdialogueId_t dlgId, UIFresourceId_t itemResId, uint32_t flags);
int UIFgetItemColour(UIFdialogueId_t dialogueId, UIFresourceId_t resId, int& colour);
int UIFgetItemDimensions(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFrect_t& dimensions);
int UIFgetDlgParent(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFresourceId_t& parentResId);
int UIFgetDlgType(UIFdialogueId_t dialogueId, UIFresourceId_t resId, UIFitemType_t& type);

// The children of an item, or the entries of a column, one by one. UIF_NONE stands before the first and
// behind the last.
int UIFgetNextSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId, UIFresourceId_t lastSubItemResId,
                      UIFresourceId_t& nextSubItemResId);
int UIFgetNextSelectedSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId,
                              UIFresourceId_t lastSubItemResId, UIFresourceId_t& nextSubItemResId);
int UIFgetNextDisplayedSubItem(UIFdialogueId_t dialogueId, UIFresourceId_t listColumnResId,
                               UIFresourceId_t lastSubItemResId, UIFresourceId_t& nextSubItemResId);

// ---- Lists. Rows and columns count from 0. Adding, deleting and clearing show after UIFrefreshList. The ids
// of entries should be unique in their dialogue.

int UIFaddItemToList(UIFdialogueId_t dialogueId, UIFresourceId_t listColumnResId,
                     UIFresourceId_t newItemResId, std::string_view itemtext);
int UIFdeleteItemFromList(UIFdialogueId_t dialogueId, UIFresourceId_t listColumnResId,
                          UIFresourceId_t itemResId);
int UIFclearList(UIFdialogueId_t dialogueId, UIFresourceId_t listResId);
// A list, or the row of an entry.
int UIFrefreshList(UIFdialogueId_t dialogueId, UIFresourceId_t listResId);
// Brings the row of an entry to the top, as far as the list scrolls.
int UIFsetListScrollPos(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId);
int UIFgetListItemPos(UIFdialogueId_t dialogueId, UIFresourceId_t itemResId, int& row, int& column);
int UIFgetListItemResId(UIFdialogueId_t dialogueId, UIFresourceId_t listResId, int row, int column,
                        UIFresourceId_t& itemResId);
int UIFsetListAttr(UIFdialogueId_t dialogueId, UIFresourceId_t listResId, bool selectByRow,
                   bool multipleSelect, bool sortable);

struct UIFlistEntry_t {
  UIFresourceId_t resId = UIF_NONE;
  std::string text{};
  int colour = -1;
  bool selected = false, enabled = true, visible = true;
};

struct UIFlistCell_t {
  int row = 0, column = 0;
  friend bool operator==(const UIFlistCell_t&, const UIFlistCell_t&) = default;
};

// Where a list keeps its entries. A column may be shorter than the others. An application that has the data
// already may supply them itself.
class UIFlistCallbacks_t {
 public:
  virtual ~UIFlistCallbacks_t() = default;

  // Of the longest column.
  virtual int noRows() const = 0;
  // Null outside the list. The entry may be changed, except for its id, until entries are added or deleted.
  virtual UIFlistEntry_t* getElement(UIFlistCell_t cell) = 0;
  virtual std::optional<UIFlistCell_t> find(UIFresourceId_t resId) = 0;
  // In front of the cell, or with the row -1 at the end of its column. False when it is refused.
  virtual bool add(UIFlistCell_t cell, UIFlistEntry_t entry) = 0;
  virtual void remove(UIFlistCell_t cell) = 0;
  virtual void clear() = 0;
};

// Null gives the list an empty store of the framework's own again.
int UIFsetListCallbacks(UIFdialogueId_t dialogueId, UIFresourceId_t listResId,
                        std::shared_ptr<UIFlistCallbacks_t> callbacks);

// ---- The built-in dialogues. They are modal; a message is wrapped, and the two characters \n break a line
// too.

inline constexpr UIFdialogueId_t UIF_ABOUT_DIALOGUE = -32766;
inline constexpr UIFdialogueId_t UIF_ALERT_DIALOGUE = -32762;
inline constexpr UIFdialogueId_t UIF_PROMPT_DIALOGUE = -32761;

inline constexpr int UIF_ERROR_ALERT = 1;
inline constexpr int UIF_WARNING_ALERT = 2;
inline constexpr int UIF_INFORMATION_ALERT = 3;
int UIFalert(int alertType, std::string_view alertString);

// The icon instances of the three alerts, which a prompt may show too.
inline constexpr int UIF_ERROR_ICON = -32766;
inline constexpr int UIF_WARNING_ICON = -32765;
inline constexpr int UIF_INFORMATION_ICON = -32764;

inline constexpr UIFresourceId_t UIF_PROMPT_BUTTON_1 = -32762;
inline constexpr UIFresourceId_t UIF_PROMPT_BUTTON_2 = -32763;
inline constexpr UIFresourceId_t UIF_PROMPT_BUTTON_3 = -32764;
using UIFbuttonText_t = std::optional<std::string_view>;  // none: there is no such button
// The default and the picked button are UIF_PROMPT_BUTTON_s; UIF_NONE is picked when it was closed otherwise.
int UIFprompt(int iconId, std::string_view string, UIFbuttonText_t button1, UIFbuttonText_t button2,
              UIFbuttonText_t button3, UIFresourceId_t defaultButton, UIFresourceId_t& pickedButton);

// Breaks lines at the last blank that keeps them within `width`, and longer words anywhere. The result is the
// number of lines.
int UIFwrapText(std::string& text, int width);

}  // namespace kavit
