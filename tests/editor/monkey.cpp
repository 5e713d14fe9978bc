/*
 * Turns numbers from one seeded generator into user input for an editor sitting. act() does a deed
 * through doSomething(), which looks at what is open (file chooser, option menu, dialogue, menu,
 * other window, board) and hands over to a matching method; these end in the small helpers that
 * click, release and choose. The same doSomething() hangs on the user's whenIdle, so a loop inside
 * the editor that waits for an answer gets deeds too. A draw added, dropped or moved changes the
 * whole run that follows for a seed.
 */
#include "monkey.h"

#include "design/connectivity/net_walk.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/windows/top_bar.h"
#include "geometry/coordinate.h"
#include "runtime/failures/signals.h"
#include "runtime/scoped_value.h"
#include "support/test_seed.h"
#include "support/test_user.h"
#include "uif/dialogues/item.h"
#include "uif/menus/cascade.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

using namespace screen;

namespace {

constexpr UIFdialogueId_t FILE_CHOOSER = -32760;
// So many new items and the monkey asks a command to stop. A clock would make no two runs alike.
constexpr int PATIENCE = 1500;

// None of them leads out of the folder.
constexpr const char* TEXTS[] = {"0",    "1",          "2",     "3",     "10", "45",    "0.2",
                                 "0.05", "-1",         "*",     "N*",    "U1", "other", "%s",
                                 "\" (", "2147483647", "1e300", "99999", " ",  "\xe4"};

// Goes down the menu tree and keeps the ids of leaves alone. A disabled submenu hides all that
// lies below it.
void collectEntries(const uif::UIFmenuItem_t& menu, std::vector<int>& entries) {
  for (const auto& item : menu.children) {
    if (!item->enabled || item->isSeparator()) continue;
    item->children.empty() ? entries.push_back(item->resId) : collectEntries(*item, entries);
  }
}

// An unusable group cuts off its children, while a plain text is left out but still searched. The
// pointers lead into the dialogue's own tree, so they must not outlive it.
void collectItems(const uif::UIFdlgItem_t& group, std::vector<const uif::UIFdlgItem_t*>& items) {
  for (const auto& item : group.children) {
    if (!item->isUsable()) continue;
    if (item->type != UIF_ITEM_TEXT || item->isField()) items.push_back(item.get());
    collectItems(*item, items);
  }
}

// They end the work on the board, or slow it down.
bool isRare(int entry) {
  return entry == TOPBAR_FILE_FINISH || entry == TOPBAR_FILE_CLOSE || entry == TOPBAR_HIDMENU_DBAR;
}

}  // namespace

// The former folder is already remembered by a member initializer when the body changes it.
// Listener and callback both hold this object, so the sitting must outlive it.
monkey_t::monkey_t(test_editor_t& sitting, unsigned seed) : sitting_(sitting), random_(testSeed(seed)) {
  std::filesystem::current_path(sitting.scratch.file("."));
  sitting.design().listeners.push_back(this);
  user_.whenIdle = [this](bool) {
    // Tells choose() that the editor is inside a loop of its own, where no menu action may be
    // started.
    const scoped_value_t waiting(waiting_, true);
    doSomething();
  };
}

monkey_t::~monkey_t() {
  user_.whenIdle = {};
  // The base is private, so std::erase could not convert the pointer itself; the cast has to
  // happen in here.
  std::erase(sitting_.design().listeners, static_cast<design_events_t*>(this));
  std::filesystem::current_path(formerFolder_);
  takeStopRequest();
}

// A stop request left from the deed before would otherwise hit this one. Settling may call
// whenIdle, so one call can count several deeds.
void monkey_t::act() {
  takeStopRequest();
  doSomething();
  sitting_.settle();
}

// The release is settled before the menus are closed, so that its effects come first.
void monkey_t::letGo() {
  release();
  sitting_.settle();
  uif::UIFcloseMenus(0, true);
  sitting_.settle();
}

void monkey_t::itemAdded(item_t&) {
  // The remainder repeats the request at 1500, 3000 and so on, for a command that carries on after
  // the first. doSomething() sets the count back.
  if (++itemsSinceDeed_ % PATIENCE == 0) askToStop();
}

// --- Where it is ---

void monkey_t::doSomething() {
  // Counted here and not in act(), so that deeds done while the editor waits count as well.
  ++deeds_;
  itemsSinceDeed_ = 0;
  sitting_.editor.workspace->debug.floodDelay = 0;  // real seconds for each explored region
  wakeFromSignal();                                 // a deed may bring no message
  const view_id dialogue = viewportOf(UIFrecordClass::dialogue);
  // The first match wins, so the order is a ranking. The chooser leaves no way past it, but the
  // others let a few deeds fall through: with only a dialogue open, one in ten goes on to the
  // cases below it.
  if (const auto chooser = uif::UIFfindDialogue(FILE_CHOOSER); chooser && chooser->viewport())
    dialogue == chooser->viewport() ? inFileChooser() : clickIn(dialogue);
  else if (viewportOf(UIFrecordClass::optionMenu) && !oneIn(5))
    clickIn(viewportOf(UIFrecordClass::optionMenu));
  else if (dialogue && !oneIn(10))
    inDialogue(dialogue);
  else if (viewportOf(UIFrecordClass::menu) && !oneIn(5))
    clickIn(viewportOf(UIFrecordClass::menu));
  else if (user_.shownWindows().back() != sitting_.window() && oneIn(10))
    user_.askToClose(user_.shownWindows().back());
  else if (!sitting_.design().isLoaded() && oneIn(5))
    choose(TOPBAR_FILE_OPEN);
  else
    onBoard();
}

void monkey_t::onBoard() {
  constexpr struct {
    int weight;
    void (monkey_t::*deed)();
  } DEEDS[] = {{30, &monkey_t::moveOnBoard},  {18, &monkey_t::clickOnBoard}, {14, &monkey_t::pressOrRelease},
               {10, &monkey_t::typeCommand},  {10, &monkey_t::chooseEntry},  {6, &monkey_t::chooseTool},
               {5, &monkey_t::clickAnywhere}, {3, &monkey_t::tapAnyKey},     {3, &monkey_t::wait},
               {1, &monkey_t::resize}};
  // The weights add up to 100, and must, or some lots would find no deed or the last deeds no lot.
  // A lot of 50 becomes 20, then 2, then -12, which picks pressOrRelease.
  int lot = below(100);
  for (const auto& [weight, deed] : DEEDS)
    if ((lot -= weight) < 0) return (this->*deed)();
}

void monkey_t::inDialogue(view_id dialogue) {
  std::vector<const uif::UIFdlgItem_t*> items;
  collectItems(uif::dialogueOfViewport(dialogue)->root, items);
  const window_id_t window = screen_user_t::windowOf(dialogue);
  // A dialogue without usable items can only be answered by key, and oneOf() below needs a choice.
  if (oneIn(15) || items.empty()) return user_.tap(oneIn(3) ? KEY_ESCAPE : KEY_ENTER);
  if (oneIn(60)) return user_.askToClose(window);
  if (oneIn(10)) return tapAnyKey();

  const uif::UIFdlgItem_t& item = *oneOf(items);
  // The added one includes the far edge, and keeps a box without extent from a remainder by zero:
  // a width of 10 gives offsets 0 to 10.
  const box_t box = item.box();
  const point_t place{box.ll.x + below(std::abs(box.ur.x - box.ll.x) + 1),
                      box.ll.y + below(std::abs(box.ur.y - box.ll.y) + 1)};
  click(window, screen_user_t::pixelOf(dialogue, place));
  if (!item.isField()) return;
  // The click may put the caret anywhere in the text, so it is cleared in both directions. One
  // time in four the old text stays and the new is mixed into it.
  for (int left = oneIn(4) ? 0 : 12; left > 0; --left) {
    user_.tap(KEY_BACKSPACE);
    user_.tap(KEY_DELETE);
  }
  user_.type(oneOf(TEXTS));
}

// Clicks could lead to other people's files.
void monkey_t::inFileChooser() {
  release();
  const uif::dialogue_ptr_t chooser = uif::UIFfindDialogue(FILE_CHOOSER);
  // Sets the fields directly instead of typing, with a draw for each, so that the path stays in
  // the scratch folder.
  for (const auto& item : chooser->root.children)
    if (item->isField())
      UIFsetItemValue(FILE_CHOOSER, item->resId, sitting_.scratch.file(oneIn(3) ? "other" : "board"));
  const window_id_t window = screen_user_t::windowOf(chooser->viewport());
  giveKeyboardTo(window);
  user_.move(window, {3, 3});
  user_.tap(oneIn(5) ? KEY_ESCAPE : KEY_ENTER);
}

// --- Deeds ---

void monkey_t::moveOnBoard() {
  user_.move(sitting_.window(), placeOnBoard());
}

void monkey_t::clickOnBoard() {
  click(sitting_.window(), placeOnBoard());
}

void monkey_t::clickAnywhere() {
  // The viewport may belong to a window that is not shown; clickIn() then does nothing.
  clickIn(oneOf(uif::registeredViewports()));
}

// A button stays down across deeds, so moves in between become drags, until this, a click, the
// file chooser or letGo() releases it.
void monkey_t::pressOrRelease() {
  if (held_) return release();
  moveOnBoard();
  user_.advanceClock(1000);
  user_.press(*(held_ = someButton()));
}

void monkey_t::typeCommand() {
  // Repeated letters are weights: x comes 3 times in 18. The string_view keeps the literal's
  // closing zero out of the draw.
  user_.type(std::string(1, oneOf(std::string_view("xxxvvvee++-ffc[]\b\x1b"))));
}

void monkey_t::tapAnyKey() {
  constexpr int KEYS[] = {KEY_TAB,  KEY_ENTER,  KEY_SPACE,  KEY_PAGE_UP, KEY_PAGE_DOWN, KEY_END,
                          KEY_HOME, KEY_LEFT,   KEY_UP,     KEY_RIGHT,   KEY_DOWN,      KEY_INSERT,
                          KEY_F2,   KEY_DELETE, KEY_ESCAPE, KEY_F1 + 2,  KEY_F1 + 8,    KEY_PAD_0 + 4};
  if (oneIn(2)) return user_.tap(oneOf(KEYS));
  user_.keyDown(KEY_CONTROL);
  user_.tap(oneOf(std::string_view("ZZZYYAKNRSF")));
  user_.keyUp(KEY_CONTROL);
}

// The menu is read anew each time because entries are enabled and disabled as the work goes on. A
// rare entry is dropped nine times in ten, and the deed is then spent on nothing.
void monkey_t::chooseEntry() {
  std::vector<int> entries;
  collectEntries(*uif::UIFfindMenuInst(MENU_INSTANCE), entries);
  std::erase(entries, TOPBAR_HIDMENU_WCALLS);  // it fills the output
  const int entry = oneOf(entries);
  if (!isRare(entry) || oneIn(10)) choose(entry);
}

void monkey_t::chooseTool() {
  // Repeats are weights again: selecting has 3 chances in 8, undo 2.
  constexpr int ENTRIES[] = {TOPBAR_HIDMENU_SELECT,   TOPBAR_HIDMENU_SELECT,   TOPBAR_HIDMENU_SELECT,
                             TOPBAR_HIDMENU_MANROUTE, TOPBAR_HIDMENU_SEMROUTE, TOPBAR_EDIT_UNDO,
                             TOPBAR_EDIT_UNDO,        TOPBAR_EDIT_REDO};
  choose(oneOf(ENTRIES));
}

void monkey_t::resize() {
  const bool tiny = oneIn(10);
  user_.resize(sitting_.window(), tiny ? 1 + below(200) : 500 + below(500),
               tiny ? 1 + below(200) : 400 + below(300));
}

void monkey_t::wait() {
  user_.advanceClock(below(600));
}

// --- Hands ---

// As its menu would, which spares the way there.
void monkey_t::choose(int entry) {
  // Calling the action directly skips the checks of a real menu, so they are made here.
  // chooseTool() in particular does not look whether its entry is enabled.
  const bool isFree = !viewportOf(UIFrecordClass::dialogue) && !viewportOf(UIFrecordClass::menu) && !waiting_;
  if (isFree && uif::UIFfindMenuNode(MENU_INSTANCE, entry)->isReachable())
    sitting_.editor.hooks->menuAction()(MAIN_WINDOW, MENU_INSTANCE, entry);
}

void monkey_t::click(window_id_t window, pixel_t pixel) {
  // pressOrRelease() may have left a button down, and a click must start with none.
  release();
  oneIn(12) ? user_.doubleClick(window, pixel) : user_.click(window, pixel, someButton());
}

void monkey_t::clickIn(view_id viewport) {
  const viewport_t& record = *vfindViewport(viewport);
  const surface_t* surface = surfaceOf(record.windowId);
  if (!surface || !isWindowShown(record.windowId)) return;
  const point_t low = record.isPane() ? record.llPixel : point_t{0, 0};
  const point_t high = record.isPane() ? record.urPixel : point_t{surface->width(), surface->height()};
  // Takes the corners in either order and includes both: 40 and 10 give 10 to 40.
  const auto between = [this](int a, int b) { return std::min(a, b) + below(std::abs(a - b) + 1); };
  click(record.windowId, {between(low.x, high.x), between(low.y, high.y)});
}

void monkey_t::release() {
  // held_ is emptied before the release goes out, so a release() from within finds nothing to do.
  if (held_) user_.release(*std::exchange(held_, std::nullopt));
}

// Near the last place, or on an item that is in sight, or anywhere.
pixel_t monkey_t::placeOnBoard() {
  const pixel_box_t window = surfaceOf(sitting_.window())->box();
  // Moves up to 30 pixels each way from the last place, which makes short drags and repeated hits
  // likely.
  if (oneIn(3)) return pointer_ = {pointer_.x + below(61) - 30, pointer_.y + below(61) - 30};
  const auto& nets = sitting_.design().nets;
  const box_t view = boxOf(getGraphicsView());
  // Without nets there must be no try, as below(0) would divide by zero. An empty net or an item
  // out of sight uses up a try; after 30 the place is drawn from the whole window.
  for (int tries = nets.empty() || oneIn(5) ? 0 : 30; tries > 0; --tries) {
    const std::vector<item_t*> items = itemsOf(*nets[below(nets.size())]);
    if (items.empty()) continue;
    const point_t centre = boxCentre(oneOf(items)->box);
    if (pointInBox(centre, view)) return pointer_ = sitting_.pixelOf(centre);
  }
  return pointer_ = {below(window.width), below(window.height)};
}

button_t monkey_t::someButton() {
  // Left comes 21 times in 24, middle twice, right once.
  return !oneIn(8) ? button_t::left : oneIn(3) ? button_t::right : button_t::middle;
}

}  // namespace kavit::editor
