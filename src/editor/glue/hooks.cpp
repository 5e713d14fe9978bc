/*
 * Registers callbacks with the user-interface framework and hands what they report to the
 * interpreter as event codes with values. Pointer actions pass through the queue pending_ even
 * when nothing runs, which keeps their order; menus, icons and dialogue items raise at once.
 * hooksEvent counts busy events in busyCount_, and switching input on again plays the queue, which
 * can enter hooksEvent once more. temporaryCount_ and menuCount_ let input through in spite of
 * that count. shown_ lists the open dialogues: while it has entries, no event makes the editor
 * busy. closing_ mutes callbacks that closing a dialogue sets off.
 */
#include "editor/glue/hooks.h"

#include <algorithm>
#include <array>
#include <utility>

#include "design/file/fields.h"
#include "editor/dialogues/field_name.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/user.h"
#include "editor/peers/peers.h"
#include "editor/peers/repair.h"
#include "editor/windows/main_window.h"
#include "editor/windows/top_bar.h"
#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_request.h"
#include "runtime/scoped_value.h"
#include "uic/interpreter.h"
#include "uif/names.h"
#include "uif/uif.h"
#include "workspace/workspace.h"

namespace kavit::editor {

using namespace uic;

namespace {

constexpr size_t MOST_PENDING = 99;
constexpr int CONTROLS = UIF_MENU_EVENTS | UIF_PALETTE_EVENTS;

struct pointer_action_t {
  int action;
  event_code_t plain, withMiddleButton;
};
constexpr pointer_action_t POINTER_ACTIONS[] = {
    {UIF_CLICK, EVENT_CLICK, EVENT_SHIFT_CLICK},
    {UIF_DOUBLE_CLICK, EVENT_DOUBLE_CLICK, EVENT_SHIFT_DOUBLE_CLICK},
    {UIF_START_DRAG, EVENT_START_DRAG, EVENT_SHIFT_START_DRAG},
    {UIF_END_DRAG, EVENT_END_DRAG, EVENT_SHIFT_END_DRAG},
    {UIF_MOVE, EVENT_MOVE, EVENT_SHIFT_MOVE},
};

struct item_codes_t {
  event_code_t open, select, deselect;
};

// The edit kind has no codes of its own and shares the generic ones; it differs only in
// itemAction, which ignores an abort from it.
item_codes_t codesOf(hooks_t::item_events_t kind) {
  if (kind == hooks_t::item_events_t::list)
    return {EVENT_DLG_LIST_OPEN, EVENT_DLG_LIST_SELECT, EVENT_DLG_LIST_DESELECT};
  if (kind == hooks_t::item_events_t::radio)
    return {EVENT_DLG_RADIO_OPEN, EVENT_DLG_RADIO_SELECT, EVENT_DLG_RADIO_DESELECT};
  return {EVENT_DLG_OPEN, EVENT_DLG_SELECT, EVENT_DLG_DESELECT};
}

// The range test depends on the order of the enumerators: a code placed between EVENT_END_DRAG and
// EVENT_ICON makes the editor busy too. The two shifted codes are tested by themselves.
bool isBusyEvent(int code) {
  return (code >= EVENT_END_DRAG && code <= EVENT_ICON) || code == EVENT_SHIFT_END_DRAG ||
         code == EVENT_SHIFT_MOVE;
}

// The column whose selection a click on this list cell replaces; none for another item, or a click that adds.
std::optional<UIFresourceId_t> columnToClear(UIFdialogueId_t dialogue, UIFresourceId_t item) {
  int modifiers = 0;
  UIFgetModifierKeys(modifiers);
  UIFitemType_t type{};
  if (modifiers & UIF_MIDDLE_BUTTON || UIFgetDlgType(dialogue, item, type) != UIF_OK ||
      type != UIF_ITEM_LIST_ENTRY)
    return std::nullopt;
  // Each pass replaces item by its parent, so the column is found however deep the cell lies. The
  // walk ends without one when the framework has no further parent or type to give.
  while (UIFgetDlgParent(dialogue, item, item) == UIF_OK && UIFgetDlgType(dialogue, item, type) == UIF_OK)
    if (type == UIF_ITEM_LIST_COLUMN) return item;
  return std::nullopt;
}

}  // namespace

// --- Raising events ---

template <class... Values>
void hooks_t::raise(int code, const Values&... values) {
  hooksEvent(code, std::array<value_t, sizeof...(Values)>{toValue(values)...});
}

// While a busy event runs, further pointer events collect in pending_. Busy events can nest: with
// one running and a menu let through, an icon takes busyCount_ from 1 to 2 and shuts input off;
// afterwards the count is back at 1, but menuCount_ is 1, so input comes on again for the menu.
void hooks_t::hooksEvent(int code, event_values_t values) {
  // An operation that waits for a peer is half done.
  if (editor_.peers->isWaiting() && shown_.empty()) return;
  const user_request_t request;
  // Decided once and kept, because the event itself may open or close a dialogue. Asking again
  // afterwards could leave busyCount_ raised for good or lower it once too often.
  const bool makesBusy = isBusyEvent(code) && shown_.empty();
  if (makesBusy) {
    ++busyCount_;
    hooksDisableUifEvents();
  }
  requireMachines(editor_.interpreter->UICsendUserEvent(code, values), 213);
  if (makesBusy && (--busyCount_ == 0 || temporaryCount_ > 0 || menuCount_ > 0)) hooksEnableUifEvents();
}

// Goes round the busy count and the test for a waiting peer, so a closing window or dialogue is
// heard in the middle of another operation.
void hooks_t::hooksEventNow(int code, event_values_t values) {
  requireMachines(editor_.interpreter->UICevent(code, values), 256);
}

// Having no machine left is normal once the main loop has ended, and a failure at any earlier
// time.
void hooks_t::requireMachines(int result, int line) const {
  if (result & NO_MORE_ATNS && !editor_.application->hasEnded()) failAt("hooks", line);
}

void hooks_t::UICsendMsgEvent(std::string_view text) {
  editor_.interpreter->UICsendEvent(EVENT_MSG, text);
}

void hooks_t::UICsendDbgEvent(std::string_view text) {
  editor_.interpreter->UICsendEvent(EVENT_DBG, text);
}

bool hooks_t::UICsendInterruptEvent() {
  // Flushing the updates below can lead back here; a second interrupt inside the first reports
  // that nobody took it.
  if (interrupting_) return false;
  const scoped_value_t interrupting(interrupting_, true);
  editor_.application->appFlushInput(UIF_FLUSH_UPDATES);
  selectGraphicsView();
  return editor_.interpreter->UICevent(EVENT_INTERRUPT) & HANDLED;
}

// --- Being busy ---

void hooks_t::hooksDisableUifEvents() {
  accepting_ = false;
  UIFdisableEvents(CONTROLS);
}

void hooks_t::hooksEnableUifEvents() {
  UIFenableEvents(CONTROLS);
  accepting_ = true;
  replayPendingEvents();
}

void hooks_t::replayPendingEvents() {
  // All three conditions are read afresh after each event, since the one just raised may have shut
  // input off or begun to wait for a peer. In that wait hooksEvent would drop the event if no
  // dialogue is shown, so it stays queued.
  while (accepting_ && !pending_.empty() && !editor_.peers->isWaiting()) {
    const pointer_event_t event = pending_.front();
    // Removed before it is raised: raising can come back to this loop through
    // hooksEnableUifEvents, which would otherwise play the same event twice.
    pending_.pop_front();
    raise(event.code, event.point);
  }
}

void hooks_t::letInputThrough(int& count) {
  // When nothing is busy input is on already, and the count stays at 0. takeInputBack then finds 0
  // and returns, so callers can pair the two without asking.
  if (busyCount_ == 0) return;
  ++count;
  hooksEnableUifEvents();
}

void hooks_t::takeInputBack(int& count) {
  if (count == 0) return;
  --count;
  // count refers to one of the two members, so this leaves the other one. If a menu is open
  // (menuCount_ 1) while temporaryCount_ falls from 1 to 0, the result is 0 + 1 - 0 = 1, and input
  // stays on.
  const int otherCount = temporaryCount_ + menuCount_ - count;
  busyCount_ > 0 && otherCount == 0 ? hooksDisableUifEvents() : hooksEnableUifEvents();
}

// --- Windows, menus and icons ---

void hooks_t::hooksAddWindowActions(UIFwindowId_t window) {
  // The callbacks added through this act on the graphics window alone; what comes from another
  // window is swallowed, since they return true either way. The abort action below is set without
  // it and cancels from any window.
  const auto add = [window](int action, auto function) {
    UIFsetWindowAction(window, action, [function](int from, int first, int second, int third) {
      if (from == GRAPHICS_WINDOW) function(first, second, third);
      return true;
    });
  };
  for (const pointer_action_t& row : POINTER_ACTIONS)
    add(row.action, [this, row](int x, int y, int modifiers) {
      pointerAction(modifiers & UIF_MIDDLE_BUTTON ? row.withMiddleButton : row.plain, {x, y});
    });
  add(UIF_INPUT, [this](int key, int, int) {
    selectGraphicsView();
    raise(EVENT_SHOW_TYPING, std::string(1, static_cast<char>(key)));
  });
  add(UIF_UPDATE, [this](int region, int resized, int) { updateAction(region, resized); });
  UIFsetWindowAction(window, UIF_ABORT, [this] {
    raise(EVENT_CANCEL);
    return true;
  });
}

// Far outside a window that is nearly closed the pointer is at a place that no design file can hold.
void hooks_t::pointerAction(int code, point_t point) {
  point = {std::clamp(point.x, -MAX_POSITION, MAX_POSITION),
           std::clamp(point.y, -MAX_POSITION, MAX_POSITION)};
  // At the limit the oldest event gives way: with 99 waiting, the next one pushes out the first
  // and the queue stays at 99.
  if (pending_.size() == MOST_PENDING) pending_.pop_front();
  pending_.push_back({code, point});
  replayPendingEvents();
}

void hooks_t::updateAction(UIFregion_t region, bool resized) {
  // A repair that causes another update does not start a second repair inside itself.
  if (updating_ || !CEDisInControl(editor_)) return;
  const scoped_value_t updating(updating_, true);
  repairDamage(editor_, region, resized);
}

UIFaction_t hooks_t::menuAction() {
  return [this](int window, int /*menu*/, int item) {
    if (window == MAIN_WINDOW || window == GRAPHICS_WINDOW) raise(EVENT_MENU, item);
    return true;
  };
}

// A double click zooms twice. On any other icon it is meant as one click, and the first one does the work.
void hooks_t::iconHook(int palette, UIFresourceId_t icon) {
  UIFsetPaletteAction(palette, icon, [this](int window, int /*palette*/, int pressed, int action) {
    const bool zooms = pressed == ICON_ZOOMIN || pressed == ICON_ZOOMOUT;
    if (window == GRAPHICS_WINDOW && (zooms || action != UIF_ICON_DOUBLE_CLICKED)) raise(EVENT_ICON, pressed);
    return true;
  });
  selectGraphicsView();
}

void hooks_t::catch_text_event(UIFwindowId_t window) {
  UIFsetWindowAction(window, UIF_CLOSE | UIF_ABORT, [this] {
    hooksEventNow(EVENT_CLOSE_TEXT);
    return true;
  });
  selectGraphicsView();
}

void hooks_t::display_menu(UIFresourceId_t item) {
  // A macro brings the choice itself, and nobody would close the menu.
  if (editor_.interpreter->UICinEventMacro() || editor_.options.endAfterMacro) return;
  // The menu pops up here, and putCursorBack uses the same member, so a dialogue opened from the
  // menu takes a new position in display.
  savedCursor_ = graphicsCursor();
  bool wasEnabled = false;
  if (UIFgetMenuItemEnabled(MENU_INSTANCE, item, wasEnabled) != UIF_OK) return;
  // The entry is enabled only while it pops up and then gets its former state back. As a busy
  // editor has menu events switched off, letInputThrough must come before the call and
  // takeInputBack after it.
  UIFsetMenuItemEnabled(MENU_INSTANCE, item, true);
  letInputThrough(menuCount_);
  UIFpopUpModalMenu(MENU_INSTANCE, item, GRAPHICS_WINDOW, savedCursor_, UIF_NONE, true, nullptr);
  takeInputBack(menuCount_);
  UIFsetMenuItemEnabled(MENU_INSTANCE, item, wasEnabled);
  selectGraphicsView();
}

// --- Dialogues ---

int hooks_t::hooksCreateDialogue(UIFdialogueId_t dialogue, UIFresourceId_t resource) {
  const int result = UIFcreateDialogueInst(dialogue, resource);
  // The resource itself is passed as the item, so everything in the new dialogue starts as
  // generic. Later calls for single items give them another kind.
  if (result == UIF_OK) catchItemEvents(dialogue, resource, item_events_t::generic);
  return result;
}

void hooks_t::catchItemEvents(UIFdialogueId_t dialogue, UIFresourceId_t item, item_events_t kind) {
  UIFsetDialogueItemAction(dialogue, item, [this, kind](int from, int touched, int action) {
    itemAction(kind, from, touched, action);
    return true;
  });
  selectGraphicsView();
}

void hooks_t::itemAction(item_events_t kind, UIFdialogueId_t dialogue, UIFresourceId_t item, int action) {
  const item_codes_t codes = codesOf(kind);
  if (action == UIF_ITEM_OPENED) {
    raise(codes.open, dialogue, item);
  } else if (action == UIF_ITEM_SELECTED) {
    // The clear event goes first, so that the old selection of the column is gone before the new
    // cell is selected.
    if (const auto column = kind == item_events_t::list ? columnToClear(dialogue, item) : std::nullopt)
      raise(EVENT_DLG_LIST_CLEAR, dialogue, *column);
    raise(codes.select, dialogue, item);
  } else if (action == UIF_ITEM_DESELECTED) {
    raise(codes.deselect, dialogue, item);
  } else if (action == UIF_TEXT_CHANGED && (kind == item_events_t::generic || kind == item_events_t::edit)) {
    if (closing_) return;  // it would stand behind the event that closed the dialogue, and play to nobody
    std::string text;
    UIFgetItemValue(dialogue, item, text);
    // Two events tell of one change: the first carries the text, the second only the place.
    raise(EVENT_DLG_EDITTEXT, dialogue, item, text);
    raise(EVENT_DLG_EDT, dialogue, item);
  } else if (action == UIF_ABORT && kind == item_events_t::generic) {
    raise(EVENT_CANCEL);
  }
}

void hooks_t::display(UIFdialogueId_t dialogue, bool modal) {
  const auto isThis = [dialogue](const shown_dialogue_t& shown) { return shown.id == dialogue; };
  if (editor_.application->hasEnded()) return;
  // Entered before it is displayed, because a modal dialogue returns only when closed and its
  // events need the entry to get past a waiting peer. A dialogue shown again is not entered twice.
  // If displaying fails the entry is taken out, or waitsInDialogue would go on reporting it.
  if (std::ranges::none_of(shown_, isThis)) shown_.push_back({dialogue, modal});
  if (modal) editor_.application->UICloopNotify();
  selectGraphicsView();
  savedCursor_ = graphicsCursor();
  UIFdeleteDialogueAction(dialogue, UIF_CLOSE);
  UIFsetDialogueAction(dialogue, UIF_CLOSE, [this] {
    if (!closing_) hooksEventNow(EVENT_CANCEL);
    return true;
  });
  if (UIFdisplayDialogue(dialogue, modal, nullptr) != UIF_OK) std::erase_if(shown_, isThis);
  selectGraphicsView();
}

void hooks_t::closeDialog(UIFdialogueId_t dialogue) {
  selectGraphicsView();
  // First, so that the board hears of no move to where the button was.
  if (std::erase_if(shown_, [&](const auto& shown) { return shown.id == dialogue; }) > 0) putCursorBack();
  {
    // Keeps the framework's close callback from raising a cancel and its text changes from being
    // sent. The scope ends before the close event, so that machines reacting to it find callbacks
    // working again.
    const scoped_value_t closing(closing_, true);
    UIFcloseDialogue(dialogue);
  }
  hooksEventNow(EVENT_DLG_CLOSE, std::array{toValue(dialogue)});
  selectGraphicsView();
  flushDisplay();
  // Only repaints: the transition that closes the dialogue is not through, so input would come too early.
  editor_.application->appFlushInput(UIF_FLUSH_UPDATES);
}

void hooks_t::putCursorBack() {
  const box_t view = boxOf(getGraphicsView());
  // If the view has moved away from the saved place, the middle of the view serves: for corners
  // (0, 0) and (100, 60) that is (50, 30).
  if (!pointInBox(savedCursor_, view)) savedCursor_ = segmentMidpoint(view.ll, view.ur);
  putGraphicsCursorAt(savedCursor_);
}

void hooks_t::closeAllDialogues() {
  const scoped_value_t closing(closing_, true);
  // The list is emptied before the first dialogue closes, so callbacks during the loop see none as
  // shown and cannot disturb what it walks over.
  for (const shown_dialogue_t& shown : std::exchange(shown_, {})) UIFcloseDialogue(shown.id);
}

bool hooks_t::waitsInDialogue() const {
  return std::ranges::any_of(shown_, &shown_dialogue_t::modal);
}

void hooks_t::askNext(const std::string& question) {
  UIFsetItemValue(OK_DLG_ID, DLG_OK_MSG_TXT, question);
}

void hooks_t::hooksErrorShow(std::string_view text) {
  // The dialogue entered last counts as the one with the cursor. Without a dialogue, or without a
  // focused field, the error is shown plainly.
  const std::string field = shown_.empty() ? "" : focusedFieldName(shown_.back().id);
  if (field.empty()) return hooksAlert(text, alert_t::error);
  // Where it was refused while a macro was recorded, too, the macro goes on to put it right. What was meant
  // for the board would find the dialogue in its way, and begin to act somewhere in the middle.
  application_t& application = *editor_.application;
  const bool wasRefused = application.hasFailedBefore();
  const std::string next = editor_.interpreter->macros().nextEntry();
  // An entry with "dlg_" anywhere in it still belongs to the dialogue and lets the macro go on, as
  // does having no next entry.
  if (!wasRefused && !next.empty() && next.find("dlg_") == next.npos) application.cutMacro();
  hooksAlert(std::string(text) + "\nField: " + field, wasRefused ? alert_t::information : alert_t::error);
}

void hooks_t::hooksAlert(std::string_view text, alert_t kind) {
  // A box would hold up a macro with nobody there to close it. isPlaying also covers the time
  // after a cut, so the error that led to the cut still goes to the stream.
  if (!editor_.interpreter->UICinEventMacro() && !editor_.application->isPlaying()) {
    editor_.application->alert(kind, std::string(text));
    return;
  }
  editor_.interpreter->outputs().errors.write(std::string(text) + "\n");
  std::string& first = editor_.application->errorInMacro;
  // Later errors often follow from the first, so only that one is kept. Information never counts,
  // which is why hooksErrorShow uses that kind for a refusal that was recorded.
  if (kind != alert_t::information && first.empty()) first = text;
}

}  // namespace kavit::editor
