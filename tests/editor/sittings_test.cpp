// The editor as its user meets it: the installed machines and menus, driven by nothing but events.
#include <filesystem>
#include <random>
#include <regex>
#include <tuple>

#include "design/connectivity/net_walk.h"
#include "design/design_texts.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/loaded_design.h"
#include "device/input/graphics_input.h"
#include "device/input/typeahead.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/view/design_view.h"
#include "editor/view/view_control.h"
#include "editor/windows/message_line.h"
#include "editor/windows/top_bar.h"
#include "runtime/failures/signals.h"
#include "runtime/files/files.h"
#include "runtime/text/formatted.h"
#include "support/dialogue_places.h"
#include "support/look_for.h"
#include "support/test_editor.h"
#include "support/test_seed.h"
#include "uif/names.h"
#include "workspace/workspace.h"

#include "installed_entries.h"
#include "macro_lines.h"

namespace kavit::editor {
namespace {

using namespace lines;

// A is open along y = 10 mm and C along y = 30 mm, both from x = 10 to 30. B is routed along y = 20 mm.
const std::string BOARD = boardText("1 \"Top\" X 2 \"Underside\" Y", "0 0 0 0 P 1000 50000") + R"(
    .net "A" U S 20000 V "V" .net "B" U S 20000 V "V" .net "C" U S 20000 V "V"
    .pad "V" 100 1 2 1 -30000 0 30000 0 32766 S 1 2 1 -30000 0 30000 0 32766
    .pad "P" 100 1 2 1 -60000 0 60000 0 32766 S 1 2 1 -60000 0 60000 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
    .com "A1" "T" "a" 1000000 1000000 0 0 .com "A2" "T" "a" 3000000 1000000 0 0
    .com "B1" "T" "a" 1000000 2000000 0 0 .com "B2" "T" "a" 3000000 2000000 0 0
    .com "C1" "T" "a" 1000000 3000000 0 0 .com "C2" "T" "a" 3000000 3000000 0 0
    .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 .con "C" "C1" 1 "C2" 1
    .rou "B" 1 20000 U 1000000 2000000 3000000 2000000 .eof )";

// --- Lines of a macro ---

std::string answer(const std::string& button) {
  // The word is pasted into the name of the button, so it has to be the middle part of one: CANCEL
  // keeps everything as it is, DISCARD drops the changes and CONFIRM saves them.
  return "dlg_select SAVE_DLG_ID SAVE_JOB_YN_" + button + "_BUTTON\n";
}

// Serves two ends in these tests: it calls off a route or a drag, and it answers a waiting
// question with no.
const std::string CANCEL = "cancel\n";
const std::string CONFIRM = "dlg_select OK_DLG_ID DLG_OK_OK_BUT\n";

// Finds an installed entry by the beginning of its text and gives the line that chooses it by
// number. The first match wins, so the text has to be long enough to be unambiguous. Without a
// match it throws, which fails the test at once rather than letting it send a useless line.
std::string entryNamed(const std::string& text) {
  for (const entry_t& entry : installedEntries())
    if (entry.text.starts_with(text)) return "menu " + std::to_string(entry.id) + "\n";
  throw std::invalid_argument("there is no entry " + text);
}

// An editor with a board open in a window of 960 by 600, and short questions about its state. The
// tests that press an icon at a fixed pixel count on this size.
class sitting_t : public test_editor_t {
 public:
  explicit sitting_t(const std::string& board = BOARD)
      : test_editor_t({.design = board, .options = {.windowSize = {{960, 600}}}}) {}

  // Alerts wait for nobody while a macro has lines left.
  void play(const std::string& lines) { test_editor_t::play(lines + END_MARK); }
  // Of changes that were there before a macro, the user himself is asked.
  void play(const std::string& lines, const std::string& answer) {
    // The answer is pushed from outside the macro whenever the editor waits, as a user would give
    // it. It is copied into the handler, and the handler is taken away after the macro so that a
    // later question is not answered by it.
    user.whenIdle = [this, answer](bool) { interpreter().UICpushTextEvent(answer); };
    play(lines);
    user.whenIdle = {};
  }

  // Goes through the items of each net and adds one for each that the predicate accepts. On BOARD
  // a net has three items: two pads and either a connection or a track.
  template <class Predicate>
  int count(Predicate counts) {
    int items = 0;
    for (const auto& net : design().nets)
      for (const item_t* item : itemsOf(*net)) items += counts(*item);
    return items;
  }
  // BOARD begins with 2, the connections of A and C, since B is routed. Routing one lowers the
  // number and unrouting B raises it to 3.
  int open() {
    return count([](const item_t& item) { return item.kind == item_kind_t::connection; });
  }
  int vias() {
    return count([](const item_t& item) { return item.kind == item_kind_t::via; });
  }
  int selected() {
    return count([](const item_t& item) { return item.selected; });
  }
  // Tells whether the box of some track spans this height, given in millimetres. The box includes
  // the width: the track of B is 0.2 mm wide and covers 19.9 to 20.1. A vertical or slanting track
  // is found at each height it passes, so 27 finds a track that goes from 30 to 25.
  bool hasTrackAt(double y) {
    return count([y](const item_t& item) {
      return isTrack(item.kind) && item.box.ll.y <= y * MM && y * MM <= item.box.ur.y;
    });
  }
  size_t steps() { return editor.workspace->undo.store().undoSteps().size(); }
  // A reference to the text of the message line itself, so it has to be read before the next event
  // changes it.
  const std::string& hint() { return editor.messageLine->text(); }
  bool isLocked() { return fileExists(job + ".rlk"); }
  // Hands over the alerts collected so far and empties the list, so that the next check sees none
  // but new ones.
  std::string takeAlerts() { return std::exchange(errors, ""); }
};

// The flag starts as false, so an entry for which nothing is filled in counts as disabled.
bool isEnabled(int entry) {
  bool enabled = false;
  UIFgetMenuItemEnabled(MENU_INSTANCE, entry, enabled);
  return enabled;
}

// --- Whole sittings ---

TEST(Sitting, AMacroRoutesAndSavesABoardWithNobodyThere) {
  std::string saved;
  {
    test_editor_t unattended({.options = {.startupMacro = "run", .endAfterMacro = true}});
    unattended.scratch.write("board.rif", BOARD);
    // The route along A changes layer halfway, which gives the one via that is counted at the end.
    // After the save everything is selected and unrouted, so the editor ends with changes that are
    // in no file. With nobody to ask it must still end, and the saved file must hold the finished
    // board.
    unattended.scratch.write("run.rmc", at("move", 10, 10) + key("x") + at("move", 20, 10) + key("v") +
                                            at("click", 30, 10) + menu("HIDMENU_REROUTE") +
                                            "icon ICON_AUTOROUTE\n" + menu("HIDMENU_CHECK") +
                                            menu("FILE_SAVE") + menu("EDIT_ALL") + menu("HIDMENU_UNROUTE"));
    EXPECT_EQ(appRun(unattended.editor, unattended.job + ".rif"), 0);
    EXPECT_EQ(unattended.errors, "");
    EXPECT_FALSE(fileExists(unattended.job + ".rlk"));
    // Read inside the block, because the scratch folder belongs to the editor that ends with it.
    saved = unattended.scratch.read("board.rif");
  }
  sitting_t next(saved);
  EXPECT_EQ(next.open(), 0);
  EXPECT_EQ(next.vias(), 1);
}

TEST(Sitting, AFirstAutorouteCompletesTheExampleAsOneStep) {
  sitting_t user(exampleDesign());
  const int open = user.open();
  EXPECT_FALSE(user.result<bool>("anythingChanged"));
  user.play(menu("HIDMENU_AROUTE") + menu("HIDMENU_CHECK"));
  EXPECT_EQ(user.open(), 0);
  EXPECT_TRUE(user.design().errorMarkers.empty());
  EXPECT_FALSE(user.design().options.errors);
  EXPECT_EQ(user.selected(), 0);
  // A single undo has to bring back all connections, however many the run completed.
  user.send(menu("EDIT_UNDO"));
  EXPECT_EQ(user.open(), open);
  EXPECT_EQ(user.errors, "");
}

TEST(Sitting, WhatWasRecordedPlaysTheSame) {
  sitting_t user;
  ::setenv("vmr_macros_local", user.scratch.file("not/made/yet").c_str(), 1);
  user.play(menu("MACROS_DEFMACRO") + typed("mine"));
  // Sent one at a time, as a user would do it, so that they are recorded. Afterwards the route is
  // undone, and playing the macro has to take the board from 2 open connections to 1 again.
  for (const std::string& event :
       {menu("HIDMENU_MANROUTE"), at("click", 10, 10), at("click", 30, 10), menu("MACROS_FINMACRO")})
    user.send(event);
  user.send(menu("EDIT_UNDO"));
  user.send(CANCEL);
  ASSERT_EQ(user.open(), 2);
  user.play(menu("MACROS_EXECMACRO") + typed("mine"));
  EXPECT_EQ(user.open(), 1);
  // Counts recorded lines that nobody took when they were played. A route that matches by luck
  // while some line was refused would show here.
  EXPECT_EQ(user.interpreter().macros().refusedEntries(), 0);
  EXPECT_EQ(user.errors, "");
}

// Each case records a route on A, a command that is then called off, and a second route from C1
// down to y = 25. When it is played, the command must end the first route just as it did during
// the recording, or the second route would begin in the wrong place.
TEST(Sitting, ACommandThatWasCalledOffOnlyEndsTheRouteInAMacro) {
  const std::pair<std::string, std::string> cases[] = {{menu("FILE_FINISH"), answer("CANCEL")},
                                                       {menu("FILE_CLOSE"), answer("CANCEL")},
                                                       {menu("FILE_REVERT"), CANCEL}};
  for (const auto& [command, calledOff] : cases) {
    SCOPED_TRACE(command);
    sitting_t user;
    user.play(menu("MACROS_DEFMACRO") + typed("mine"));
    for (const std::string& event :
         {menu("HIDMENU_MANROUTE"), at("click", 10, 10), at("click", 15, 10), at("move", 15, 15)})
      user.send(event);
    user.user.whenIdle = [&](bool) { user.interpreter().UICpushTextEvent(calledOff); };
    user.send(command);
    user.user.whenIdle = {};
    for (const std::string& event : {at("click", 10, 30), at("click", 10, 25), menu("MACROS_FINMACRO")})
      user.send(event);
    EXPECT_TRUE(user.hasTrackAt(27));
    // One step for each of the two routes, so the board is back to where the recording began.
    for (int step = 0; step < 2; ++step) user.send(menu("EDIT_UNDO"));
    ASSERT_FALSE(user.hasTrackAt(10) || user.hasTrackAt(27));
    // Fixing leaves the design changed before the macro starts. The question is therefore put to
    // the user, who calls it off from outside the macro.
    user.play(menu("EDIT_ALL") + menu("HIDMENU_FIX") + menu("EDIT_NONE"));  // a change from before the macro
    user.play(menu("MACROS_EXECMACRO") + typed("mine"), calledOff);
    // Had the first route gone on, its next leg would lead from (15, 10) up to (10, 30) and cross
    // y = 17. The second route covers 25 to 30 and leaves 17 free.
    EXPECT_TRUE(user.hasTrackAt(27) && !user.hasTrackAt(17));
    EXPECT_EQ(user.interpreter().macros().refusedEntries(), 0);
    EXPECT_EQ(user.errors, "");
  }
}

// Presses keys and the top bar while the editor routes, once.
class impatient_user_t final : design_events_t {
 public:
  // The object hangs itself into the listeners of the design and takes itself out again when it
  // ends, so it must not outlive the sitting. In the test it is declared after the sitting and
  // therefore goes first.
  explicit impatient_user_t(sitting_t& sitting) : sitting_(sitting) {
    sitting.design().listeners.push_back(this);
  }
  ~impatient_user_t() override {
    // The base is private, so only code inside the class may convert the pointer. The cast does it
    // here, because the comparison inside std::erase could not.
    std::erase(sitting_.design().listeners, static_cast<design_events_t*>(this));
  }

 private:
  void itemAdded(item_t&) override {
    constexpr screen::pixel_t ROUTE_BY_HAND_ICON{48, 36};
    screen::memory_screen_t& user = sitting_.user;
    // Set before anything is pressed. A run adds many items, and each would otherwise press
    // everything once more.
    if (std::exchange(hasActed_, true)) return;
    user.advanceClock(4000);
    user.move(sitting_.window(), sitting_.pixelOf({40 * MM, 40 * MM}));
    user.keyDown(screen::KEY_CONTROL);
    user.tap('Z');
    user.keyUp(screen::KEY_CONTROL);
    user.click(sitting_.window(), sitting_.pixelOf({20 * MM, 20 * MM}));
    user.click(sitting_.window(), ROUTE_BY_HAND_ICON);
  }

  sitting_t& sitting_;
  bool hasActed_ = false;
};

// The input comes in the middle of the run and is worked off in its own order afterwards. Control
// and Z undo the run, which leaves 2 open; the click selects the track of B; the icon starts
// routing by hand, whose hint is then shown.
TEST(Sitting, WhatIsPressedDuringARunComesAfterIt) {
  sitting_t user;
  const impatient_user_t impatient(user);
  user.editor.hooks->menuAction()(MAIN_WINDOW, MENU_INSTANCE, TOPBAR_HIDMENU_AROUTE);
  user.settle();
  EXPECT_EQ(user.open(), 2);
  EXPECT_EQ(user.selected(), 1);
  EXPECT_EQ(user.hint(), "Click a pad or connection");
}

// The A is pressed while Control is down, but Control is up again before the message appears. The
// key has to keep the state it was pressed with and wait until Enter has closed the message. More
// than one selected item shows that it came through as select all.
TEST(Sitting, ACommandKeyThatIsPressedBeforeAMessageIsCarriedOutAfterIt) {
  sitting_t user;
  user.user.whenIdle = [&](bool) { user.user.tap(screen::KEY_ENTER); };
  user.user.move(user.window(), user.pixelOf({40 * MM, 40 * MM}));
  user.user.keyDown(screen::KEY_CONTROL);
  user.settle();
  {
    const busy_scope_t operation;
    user.user.tap('A');
    user.user.keyUp(screen::KEY_CONTROL);
    showMessage(0, "No room.");
  }
  user.settle();
  EXPECT_GT(user.selected(), 1);
}

TEST(Sitting, ADoubleClickOnAnIconRoutesOnceAndZoomsTwice) {
  constexpr screen::pixel_t AUTOROUTE_ICON{240, 36}, ZOOM_IN_ICON{448, 36};
  struct : route_progress_t {
    void runStarts(const router_t&) override { ++runs; }
    int runs = 0;
  } counter;
  sitting_t user;
  // Declared after the counter and the sitting it ties together, so it is gone before either of
  // them.
  const following_t following(user.editor.workspace->router.followers, counter);
  user.user.doubleClick(user.window(), AUTOROUTE_ICON);
  user.settle();
  EXPECT_EQ(counter.runs, 1);
  user.user.click(user.window(), AUTOROUTE_ICON);
  user.settle();
  EXPECT_EQ(counter.runs, 2);

  // The factor 1.0 makes the width a double before the subtraction, so the quotients below keep
  // their fractions.
  const auto width = [&] {
    const box_t view = user.editor.view->viewBox();
    return 1.0 * view.ur.x - view.ll.x;
  };
  const double before = width();
  user.user.click(user.window(), ZOOM_IN_ICON);
  user.settle();
  const double once = width();
  user.user.doubleClick(user.window(), ZOOM_IN_ICON);
  user.settle();
  // If one click shrinks the width to a half, the double click has to shrink it to a quarter, so
  // the expected ratio is that of one click squared.
  EXPECT_NEAR(width() / once, once / before * once / before, 0.01);
}

TEST(Sitting, AMacroGivesWhatWasChosenWhateverThereIsBefore) {
  const std::string layer = "dlg_list_select LAYER_DLG_ID " + std::to_string(ROOT_LAYER_ACTIVE + 2),
                    macro = "menu TOPBAR_HIDMENU_VIA gives off\nmenu TOPBAR_SETUP_LAYERS\n" + layer +
                            " gives off\ndlg_select LAYER_DLG_ID DLG_LAYER_OK_BUT\n" +
                            "menu TOPBAR_SETUP_TOOL gives \"1 1 3 my mm\"\n"
                            "dlg_edittext SETT_DLG_ID DLG_SETTINGS_TYPED_WIDTH_ANS 0.5\n"
                            "dlg_select SETT_DLG_ID DLG_SETTINGS_OK\n";
  sitting_t user;
  const std::string unit = user.result<std::string>("getLengthName");
  for (int time = 0; time < 2; ++time) {
    user.play(macro);
    EXPECT_FALSE(user.design().options.vias);
    EXPECT_FALSE(user.design().layers[2].active);
    EXPECT_EQ(user.design().options.widthValue, MM / 2);
    EXPECT_EQ(user.result<std::string>("getLengthName"), unit);
  }
  EXPECT_EQ(user.errors, "");
}

// A recorded event carries the view it was made in, and picking has to use that view. The click
// lies 0.9 mm above the middle of the track of B. In a view 100 mm wide that is near enough, in
// one 2 mm wide it is not. The user's own view stays unless a command of the macro moves it.
TEST(Sitting, AMacroPicksAsItsRecordingDidAndLeavesTheViewAlone) {
  const std::string far = "view -1000000 -1000000 9000000 2000000 )\n",
                    near = "view 900000 900000 1100000 1100000 )\n";
  const auto select = [](double x, double y, const std::string& view) {
    // The first 22 characters are the word click, a space and the 16 characters of the place. What
    // follows in the line is replaced by the view.
    return "( event " + at("click", x, y).substr(0, 22) + " " + view;
  };
  sitting_t user;
  const box_t view = user.editor.view->viewBox();
  user.play(select(20, 20.9, far));
  EXPECT_EQ(user.selected(), 1);
  user.play(select(20, 20.9, near));
  EXPECT_EQ(user.selected(), 0);
  EXPECT_EQ(user.editor.view->viewBox(), view);
  user.play(select(20, 20.9, near) + menu("HIDMENU_FITWIN") + menu("VIEW_ZOOM_IN"));
  EXPECT_NE(user.editor.view->viewBox(), view) << "a command has moved it";
}

TEST(Sitting, AClickOnTheTargetEndsARouteWhoseOnlyLegMissesIt) {
  // Moves A2 up to y = 10.3, so that a level leg from A1 passes below its middle.
  sitting_t user(std::regex_replace(BOARD, std::regex("3000000 1000000"), "3000000 1030000"));
  user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 10) + at("click", 30, 10.3));
  EXPECT_EQ(user.open(), 1);
  EXPECT_EQ(user.hint(), "Click a pad or connection");

  // The piece from (30, 30) to (25, 35) runs at 45 degrees, and (26, 34) lies on it. The route
  // from C1 ends on this track rather than on a pad and still completes the connection.
  user.play(menu("HIDMENU_MANROUTE") + at("click", 30, 30) + at("click", 25, 35) + key("e") +
            at("click", 10, 30) + at("click", 26, 34));
  EXPECT_EQ(user.open(), 0) << "onto a track";
}

TEST(Sitting, ALegWithoutRoomSaysSo) {
  sitting_t user;
  tool_options_t& options = user.design().options;
  options.widthType = width_type_t::typed;
  // Half of 21 mm is 10.5 mm, while the track of B lies 10 mm from A and may not be pushed. A leg
  // along A can therefore not have the typed width.
  options.widthValue = 21 * MM;
  options.pushing = false;
  user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 10) + at("move", 20, 10));
  EXPECT_EQ(user.hint(), "Narrower: no room for its width");
  user.play(menu("HIDMENU_WIDNECK") + at("move", 21, 10));
  EXPECT_EQ(user.hint(), "Click fixes, v via, e ends") << "the route goes on with another width";
  // From A1 straight up the way is barred by the pad of B1 at (10, 20), so the leg stops below it
  // whatever its width.
  user.play(at("move", 10, 25));
  EXPECT_EQ(user.hint(), "No room all the way") << "it ends before the pad of B";
  user.play(at("click", 30, 10));
  EXPECT_EQ(user.open(), 1);
}

// Here the leg is both narrower than asked and too short. Where both apply, the hint has to name
// the shortness, because the click did not lead to its place.
TEST(Sitting, ANarrowLegThatStopsShortSaysThatFirst) {
  sitting_t user;
  user.design().options.widthType = width_type_t::typed;
  user.design().options.widthValue = 21 * MM;
  user.design().options.pushing = false;
  user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 10) + at("click", 10, 25));
  EXPECT_EQ(user.hint(), "No room all the way");
}

// The typed width of 21 mm holds for all nets, so A and C both stay open. With unnecked tracks
// only A is hindered, since the changed board gives the width of 2100000 to A alone.
TEST(Sitting, AutorouteNamesAWidthThatDoesHarm) {
  const std::string board = changed(BOARD, R"("A" U S 20000)", R"("A" U S 20000 U 2100000)");
  for (const auto& [type, width, text] :
       {std::tuple{width_type_t::typed, 21 * MM, "Autoroute: 2 open with the typed width"},
        {width_type_t::unnecked, 0, "Autoroute: 1 open with Unnecked tracks"}}) {
    sitting_t user(board);
    user.design().options.widthType = type;
    user.design().options.widthValue = width;
    user.play(menu("HIDMENU_AROUTE"));
    EXPECT_EQ(user.hint(), text);
  }
}

// --- Menus ---

TEST(Sitting, AnEntryIsTakenExactlyWhenItIsEnabled) {
  for (const bool withDesign : {false, true}) {
    sitting_t user;
    if (!withDesign) user.play(menu("FILE_CLOSE"));
    // Many entries open a dialogue and wait; Escape closes it, so the loop can go on to the next
    // entry.
    user.user.whenIdle = [&user](bool) { user.user.tap(screen::KEY_ESCAPE); };
    for (const auto& [id, text] : installedEntries()) {
      // These are harmless at any time, end the sitting, or wait in a window that is no dialogue of the
      // editor.
      const bool isApart = (id >= TOPBAR_FILE_CLOSE && id <= TOPBAR_FILE_SAVESETT && isEnabled(id)) ||
                           id == TOPBAR_MACROS_FINMACRO || id == TOPBAR_MACRO_INDICATOR ||
                           id == TOPBAR_HELP_NT_CONTENTS || id == TOPBAR_HIDMENU_WCALLS ||
                           (withDesign && (id == TOPBAR_EDIT_UNDO || id == TOPBAR_EDIT_REDO));
      if (isApart) continue;
      SCOPED_TRACE(text);
      // Commands that work on a selection are disabled without one. Everything is selected again
      // for each entry, since the one before may have changed that.
      if (withDesign) user.send(menu("EDIT_ALL"));
      // Read before the entry is sent, because carrying it out may enable or disable it.
      const bool enabled = isEnabled(id);
      user.interpreter().macros().UICrunMacroStream(END_MARK);
      EXPECT_EQ(user.send("menu " + std::to_string(id)), enabled);
    }
  }
}

// With nothing selected the delete key gives an alert and touches nothing. With the track of B
// selected it goes, and 3 connections are open. Selecting the connection of C then limits the
// autorouter to it, which leaves 2.
TEST(Sitting, CommandsThatDestroyNeedASelection) {
  sitting_t user;
  user.play(key("\x7f"));
  EXPECT_TRUE(begins(user.takeAlerts(), "Nothing is selected.\n"));
  user.play(at("click", 20, 20) + key("\x7f"));
  EXPECT_EQ(user.open(), 3);
  user.play(at("click", 20, 30) + menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.open(), 2);
}

// Options come from the defaults until a settings file lies beside the design. Saving stores
// pushing as off, and revert reads it back.
TEST(Sitting, FirstOptionsGiveWayToSavedOnes) {
  sitting_t user;
  EXPECT_TRUE(user.design().options.pushing);
  EXPECT_EQ(user.design().options.passes, 10);
  user.play(menu("HIDMENU_PASIDE"));
  EXPECT_TRUE(user.result<bool>("anythingChanged"));
  user.play(menu("FILE_SAVE") + menu("FILE_REVERT"));
  EXPECT_FALSE(user.design().options.pushing);
  EXPECT_EQ(user.design().options.angle, 45);

  // The new file names effort and passes only. The others must come from the defaults, not from
  // what was in force before: pushing is on again although it was off a moment ago.
  user.scratch.write("board.set", ".set 1 .tool effort 5 passes 3 .eof");
  user.play(menu("FILE_REVERT"));
  const tool_options_t& options = user.design().options;
  EXPECT_TRUE(options.effort == 5 && options.passes == 3 && options.pushing && options.undoLimit == 50);
}

// A change counts by comparison with the files, not because something was switched. Pushing
// switched twice is no change, while sliding switched once is. After a save with pushing switched,
// switching it back is a change once more, because the file now holds the other value.
TEST(Sitting, AnOptionThatIsPutBackLeavesNothingToSave) {
  sitting_t user;
  const std::string push = menu("HIDMENU_PASIDE"), slide = menu("HIDMENU_SLIDE");
  user.play(menu("HIDMENU_WIDTYPED"));
  EXPECT_TRUE(begins(user.takeAlerts(), "Type a track width"));
  EXPECT_FALSE(user.result<bool>("anythingChanged"));
  user.play(push + slide + push);
  EXPECT_TRUE(user.result<bool>("anythingChanged"));
  user.play(slide);
  EXPECT_FALSE(user.result<bool>("anythingChanged"));
  user.play(push + menu("FILE_SAVE") + push);
  EXPECT_TRUE(user.result<bool>("anythingChanged")) << "the file has the other";
}

// The board has two open connections. The search selects the first and Find Next the second; the
// third attempt finds no more, and the fourth begins at the front. A search that finds nothing
// leaves the selection alone and leaves Find Next nothing to go on with, so that entry is refused.
TEST(Sitting, FindingStepsThroughAllAndBeginsAgain) {
  sitting_t user;
  const std::string next = entryNamed("Find Next");
  user.play(menu("EDIT_CONN") + next);
  EXPECT_EQ(user.selected(), 1);
  user.play(next);
  EXPECT_EQ(user.takeAlerts(), "No more open connections.\n");
  user.play(next);
  EXPECT_EQ(user.selected(), 1);
  user.play(menu("EDIT_ERROR"));
  EXPECT_TRUE(begins(user.takeAlerts(), "No error"));
  EXPECT_EQ(user.selected(), 1) << "what was selected stays so";
  EXPECT_FALSE(user.send(next));
}

// The click moves the pointer to the icon, and closing the dialogue has to put it back on the
// board. The whole picture is compared, so an icon that stayed pressed would show. The flag makes
// sure that a dialogue was there at all.
TEST(Sitting, AnIconComesUpAgainAfterItsDialogue) {
  constexpr screen::pixel_t COLOUR_ICON{557, 36}, ON_THE_BOARD{400, 300};
  sitting_t user;
  user.user.move(user.window(), ON_THE_BOARD);
  user.settle();
  const screen::surface_t before = user.picture();
  const point_t cursor = graphicsCursor();
  bool opened = false;
  user.user.whenIdle = [&](bool) {
    opened = true;
    user.user.tap(screen::KEY_ESCAPE);
  };
  user.user.click(user.window(), COLOUR_ICON);
  user.settle();
  EXPECT_TRUE(opened);
  EXPECT_TRUE(user.picture() == before);
  EXPECT_EQ(graphicsCursor(), cursor);
}

// --- Files ---

TEST(Sitting, NothingIsClosedWithoutAnAnswer) {
  // A folder of its own for the second design, apart from the one in which the sitting has its
  // files.
  const scratch_directory_t elsewhere;
  elsewhere.write("other.rif", BOARD);
  for (const std::string& closing :
       {menu("FILE_CLOSE"), menu("FILE_FINISH"), std::string("msg EMULATE_EXIT\n"),
        menu("FILE_OPEN") + typed(elsewhere.file("other"))})
    for (const std::string button : {"CANCEL", "DISCARD", "CONFIRM"}) {
      SCOPED_TRACE(closing + button);
      sitting_t user;
      // The change is made by the macro itself, so the answer to the question is taken from the
      // macro too. CONFIRM alone may write the file, and CANCEL alone may leave the design open
      // and locked.
      user.play(menu("HIDMENU_AROUTE") + closing + answer(button));
      EXPECT_EQ(user.scratch.read("board.rif") != BOARD, button == "CONFIRM");
      const bool stays = button == "CANCEL";
      EXPECT_EQ(user.design().path == user.job + ".rif", stays);
      EXPECT_EQ(user.isLocked(), stays);
      if (stays) {
        EXPECT_EQ(user.open(), 0);
      }
    }
}

// Closing the main window while a message waits has to close the message and go no further. One
// idle call shows that the editor waited once, and the fixed track of B is still there.
TEST(Sitting, ClosingTheMainWindowAnswersAMessageFirst) {
  sitting_t user;
  user.play(menu("EDIT_ALL") + menu("HIDMENU_FIX"));
  int idle = 0;
  user.user.whenIdle = [&](bool) {
    ++idle;
    user.user.askToClose(user.window());
  };
  user.send("menu TOPBAR_HIDMENU_UNROUTE");  // which tells that what is fixed stays
  EXPECT_EQ(idle, 1);
  EXPECT_TRUE(user.hasTrackAt(20));
  EXPECT_FALSE(user.editor.application->hasEnded());
}

// Four macros are played while layer 2 is the user's. Routing leaves it so. Hiding layer 2 in the
// macro has no effect beyond its end. Moving through the layers does: with two layers, down and
// then up ends on 1, which the user keeps.
TEST(Sitting, AMacroGivesBackTheUsersLayerUnlessItLeadsToAnother) {
  sitting_t user;
  setCurLayer(user.design(), 2);
  user.play("gl_standaloneMacro\n" + menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.design().layers.current(), 2);
  const std::string hidesIt = "dlg_list_select LAYER_DLG_ID " + std::to_string(ROOT_LAYER_DISPLAY + 2);
  user.play("gl_standaloneMacro\n" + menu("SETUP_LAYERS") + hidesIt +
            " gives off\ndlg_select LAYER_DLG_ID DLG_LAYER_OK_BUT\n");
  EXPECT_EQ(user.design().layers.current(), 2);
  EXPECT_TRUE(user.design().layers[2].displayed && user.design().layers[2].active);
  user.play("gl_standaloneMacro\n" + menu("HIDMENU_LAYDOWN") + menu("HIDMENU_LAYUP"));
  EXPECT_EQ(user.design().layers.current(), 1);
  user.play("gl_standaloneMacro\n" + menu("HIDMENU_LAYDOWN"));
  EXPECT_EQ(user.design().layers.current(), 2);
}

// Two kinds of answer are told apart. The first change is made by the macro, so its CANCEL counts
// and the routing stays. In the second macro the change is older, so the user's CONFIRM counts and
// the CANCEL in the macro does not.
TEST(Sitting, RevertAsksBeforeChangesAreLost) {
  sitting_t user;
  user.play(menu("HIDMENU_AROUTE") + menu("FILE_REVERT") + CANCEL);
  EXPECT_EQ(user.open(), 0);
  user.play(menu("FILE_REVERT") + CANCEL, CONFIRM);
  EXPECT_EQ(user.open(), 2);
  EXPECT_TRUE(user.isLocked());
  EXPECT_EQ(user.scratch.read("board.rif"), BOARD);
}

TEST(Sitting, AFailedSaveKeepsTheEditorOpen) {
  sitting_t user;
  std::filesystem::remove(user.job + ".rif");
  // A folder with something in it now stands where the design file was, so the save cannot put a
  // file there. The work must stay in the open editor, and the alert has to name the path.
  std::filesystem::create_directories(user.job + ".rif/in the way");
  user.play(menu("HIDMENU_AROUTE") + menu("FILE_FINISH") + answer("CONFIRM"));
  EXPECT_NE(user.errors.find("Unable to save design\n" + user.job + ".rif: "), std::string::npos)
      << user.errors;
  EXPECT_FALSE(user.editor.application->hasEnded());
  EXPECT_EQ(user.open(), 0);
}

// The folder in the name does not exist, so neither loading nor saving can succeed. Each failure
// has to give an alert and also set the flag on the application.
TEST(Sitting, FilesThatFailAreToldAndCounted) {
  for (const std::string command : {"SAVESETT", "LOADSETT", "SAVEDELTA", "LOADDELTA"}) {
    sitting_t user;
    user.play(menu("FILE_" + command) + typed(user.scratch.file("no/folder")));
    EXPECT_NE(user.errors, "") << command;
    EXPECT_TRUE(user.editor.application->hasFailed) << command;
  }
}

TEST(Sitting, AMacroEndsWhereADesignFailsAndGoesOnWithoutOtherFiles) {
  for (const std::string command : {"OPEN", "SAVEAS", "LOADSETT", "SAVESETT", "LOADDELTA", "SAVEDELTA"})
    for (const bool failedBefore : {false, true}) {
      sitting_t user;
      const std::string before = user.scratch.read("board.rif");
      std::string file = menu("FILE_" + command) + typed(user.scratch.file("no/such"));
      // The last character is the line break, so the words go to the end of the last line. They
      // say that the same command failed when the macro was recorded.
      if (failedBefore) file.insert(file.size() - 1, " gives failed");
      user.play(file + menu("HIDMENU_AROUTE") + menu("FILE_SAVE"));
      // What follows was meant for the design that could not be opened or saved, so the macro has
      // to end there. Settings and deltas are not worth that, nor is a failure that was there in
      // the recording: then routing and saving go on, and both the open count and the file show
      // it.
      const bool ends = !failedBefore && (command == "OPEN" || command == "SAVEAS");
      EXPECT_EQ(user.open(), ends ? 2 : 0) << command;
      EXPECT_EQ(user.scratch.read("board.rif") == before, ends) << command;
      EXPECT_EQ(user.hint().ends_with(": macro ended"), ends) << user.hint();
      EXPECT_TRUE(user.editor.application->hasFailed);
    }
}

// Only the design of another name, hers.rif, brings up the question, and the user says no to it:
// the file stays and the macro ends before it routes. The design's own file, a delta and settings
// are replaced without a word, and the routing follows.
TEST(Sitting, AMacroAsksOnlyBeforeItReplacesAnotherDesign) {
  const std::tuple<std::string, std::string, std::string> cases[] = {{"SAVEAS", "hers", "hers.rif"},
                                                                     {"SAVEAS", "board", "board.rif"},
                                                                     {"SAVEDELTA", "hers", "hers.oif"},
                                                                     {"SAVESETT", "hers", "hers.set"}};
  for (const auto& [command, name, file] : cases) {
    SCOPED_TRACE(command + ' ' + file);
    sitting_t user;
    if (name == "hers") user.scratch.write(file, "hers");
    const std::string before = user.scratch.read(file);
    user.user.whenIdle = [&](bool) { user.user.type("\r"); };  // No
    user.play(menu("FILE_" + command) + typed(user.scratch.file(name)) + menu("HIDMENU_AROUTE"));
    const bool isAsked = file == "hers.rif";
    EXPECT_EQ(user.scratch.read(file) == before, isAsked);
    EXPECT_EQ(user.open(), isAsked ? 2 : 0) << "the rest was meant for the new file";
    EXPECT_EQ(user.hint() == "Macro ended", isAsked) << user.hint();
  }
}

TEST(Sitting, AMacroSavesSettingsBesideADesignThatWasOpenedWithItsFolder) {
  const std::filesystem::path before = std::filesystem::current_path();
  sitting_t user;
  std::filesystem::create_directories(user.scratch.file("in/folder"));
  user.scratch.write("in/folder/design.rif", BOARD);
  // The design is opened by a path relative to this folder. A name beginning with a dot and a
  // slash must then mean the folder of the design, in/folder, and with nothing after the slash the
  // design's own name is used.
  std::filesystem::current_path(user.scratch.file("."));
  user.play(menu("FILE_OPEN") + typed("in/folder/design") + menu("FILE_SAVESETT") + typed("./name") +
            menu("FILE_SAVESETT") + typed("./"));
  // The current folder belongs to the whole process, so it is put back before the checks and for
  // the tests that follow.
  std::filesystem::current_path(before);
  for (const std::string name : {"name", "design"})
    EXPECT_TRUE(fileExists(user.scratch.file("in/folder/" + name + ".set"))) << user.errors;
}

// Without a recorded answer, or with a yes, the file is replaced. A recorded no keeps it as it
// was. In all three cases the macro goes on and routes the board.
TEST(Sitting, AMacroReplacesAFootprintFileUnlessItHoldsANo) {
  for (const std::string answer :
       {"", "dlg_select OK_DLG_ID DLG_OK_OK_BUT\n", "dlg_select OK_DLG_ID DLG_OK_CANCEL_BUT\n"}) {
    sitting_t user;
    user.scratch.write("fan.out", ".foot");
    user.editor.workspace->footprints.outName = user.scratch.file("fan.out");
    user.editor.workspace->footprints.length1 = 200000;
    user.play(menu("EDIT_ALL") + menu("TOOLS_FOOTPRINT") + menu("TOOLS_FOOTWRITE") + answer +
              menu("HIDMENU_AROUTE"));
    EXPECT_EQ(user.scratch.read("fan.out") != ".foot", !holds(answer, "CANCEL"));
    EXPECT_EQ(user.open(), 0);
  }
}

// The output name is set to each file that goes with the design in turn. The command has to refuse
// with a hint and leave the content as it was.
TEST(Sitting, FootprintsReplaceNothingThatBelongsToTheDesign) {
  sitting_t user;
  for (const std::string file : {"board.rif", "board.set", "board.oif"}) {
    const std::string before = user.scratch.read(file);
    user.editor.workspace->footprints.outName = user.scratch.file(file);
    user.play(menu("EDIT_ALL") + menu("TOOLS_FOOTWRITE"));
    EXPECT_EQ(user.scratch.read(file), before);
    EXPECT_TRUE(user.hint().ends_with(" belongs to a design.")) << user.hint();
  }
}

TEST(Sitting, AMacroColoursThePatternThatWasClickedWhereverItStands) {
  sitting_t user;
  const auto patternDialogue = [](const std::string& events) {
    return menu("SETUP_COLORS") + events + "dlg_select COLOR_DLG_ID DLG_COLOR_OK\n";
  };
  const auto add = [](const std::string& name) {
    return "dlg_edittext COLOR_DLG_ID DLG_COLOR_WILDCARD_VAL " + name +
           "\ndlg_select COLOR_DLG_ID DLG_COLOR_ADD_WC_BUT\n";
  };
  user.play(patternDialogue(add("A") + add("C")));
  const colour_maps_t& colours = user.editor.view->colours();
  const auto colourOf = [&](int map) { return colours.colourMapEntry(colour_item_t::track, 1, map); };
  const colour_t first = colourOf(2);
  // A was added first and C second, and the list has the newest in front: C is pattern 1 and A is
  // pattern 2.
  ASSERT_EQ(colours.pattern(1) + colours.pattern(2), "CA");
  const std::string clear = "dlg_list_clear COLOR_DLG_ID ", select = "dlg_list_select COLOR_DLG_ID ";
  // The row says 3, but the words after it say that C was clicked. C now stands elsewhere, and the
  // name has to win: the colour of pattern 1 changes and that of A does not.
  user.play(patternDialogue(clear + "DLG_COLOR_SIGNALS_COL\n" + select + std::to_string(ROOT_SIGNAL + 3) +
                            " gives C\n" + clear + "DLG_COLOR_ITEMS_COL\n" + select +
                            std::to_string(ROOT_ITEM + 5) +
                            "\ndlg_select COLOR_DLG_ID DLG_COLOR_CYAN_ICON\n"));
  EXPECT_EQ(colourOf(2), first);
  EXPECT_NE(colourOf(1), first);
}

// The macro comes from a board with at least four layers. The clicks on layer 4 find nothing and
// leave a hint, while the click on layer 2 still works. Both connections can be routed on layer 1,
// so none stays open.
TEST(Sitting, AMacroGoesOnWithoutALayer) {
  sitting_t user;
  const auto click = [](int row) { return "dlg_list_select LAYER_DLG_ID " + std::to_string(row); };
  user.play(menu("SETUP_LAYERS") + "dlg_list_clear LAYER_DLG_ID DLG_LAYER_NUMBER_COL\n" +
            click(ROOT_LAYER_NUMBER + 4) + "\n" + click(ROOT_LAYER_ACTIVE + 4) + " gives on\n" +
            click(ROOT_LAYER_ACTIVE + 2) + " gives off\ndlg_select LAYER_DLG_ID DLG_LAYER_OK_BUT\n" +
            menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "The design has only 2 layers.");
  EXPECT_EQ(user.design().layers.current(), 1);
  EXPECT_FALSE(user.design().layers[2].active);
  EXPECT_EQ(user.open(), 0);
}

// The row is where the net stood during the recording, the name is what was clicked. B is found
// although row 99 is far off. D is on no row, so the macro ends and the autorouter is not let
// loose on whatever is selected then.
TEST(Sitting, AMacroChoosesTheNetThatWasClickedWhereverItStands) {
  sitting_t user;
  const auto choose = [&](const std::string& net, int row = 1) {
    return menu("EDIT_SIG") +
           "dlg_list_clear SIGNAL_DLG_ID DLG_SIGNAL_COL_1\ndlg_list_select SIGNAL_DLG_ID " +
           std::to_string(ROOT_SIGNAL_BROWSE + row) + " gives " + net +
           "\ndlg_select SIGNAL_DLG_ID DLG_SIGNAL_OK_BUT\n";
  };
  user.play(choose("C"));
  EXPECT_EQ(selectedNets(user.design()), std::vector{findNet(user.design(), "C")});
  user.play(choose("B", 99));
  EXPECT_EQ(selectedNets(user.design()), std::vector{findNet(user.design(), "B")});
  user.play(choose("D") + menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.open(), 2) << "what was meant for D met something else";
  EXPECT_EQ(user.hint(), "The list has no D.");
}

TEST(Sitting, AutorouteNamesWhatKeepsConnectionsOpen) {
  // The fixed track of B crosses from x = 0 to 50 at y = 25 on layer 1. A has to get from y = 10
  // to 40, and its pads are on layer 1 alone, so it needs vias to pass. With those switched off it
  // stays open.
  sitting_t user(boardText("1 \"Top\" X 2 \"Underside\" Y", "0 0 0 0 P 1000 50000") + R"(
      .net "A" U S 20000 V "V" .net "B" U S 20000 V "V" .net "C" F S 20000 V "V"
      .pad "V" 100 1 2 1 -30000 0 30000 0 32766 S 1 2 1 -30000 0 30000 0 32766
      .pad "P" 100 1 1 1 -60000 0 60000 0 32766 S 1 1 1 -60000 0 60000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
      .com "A1" "T" "a" 2500000 1000000 0 0 .com "A2" "T" "a" 2500000 4000000 0 0
      .com "C1" "T" "a" 1000000 1000000 0 0 .com "C2" "T" "a" 1000000 2000000 0 0
      .con "A" "A1" 1 "A2" 1 .con "C" "C1" 1 "C2" 1
      .rou "B" 1 20000 F 0 2500000 5000000 2500000 .eof )");
  user.design().options.vias = false;
  selectItem(user.design(), *findNet(user.design(), "A")->connections.front(), true);
  user.play(menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "Autoroute: 1 open: Allow Vias is off");
  // Now C takes part too, and the hint has to add to the reason for A that there is one more.
  user.play(menu("EDIT_ALL") + menu("HIDMENU_AROUTE"));
  EXPECT_TRUE(user.hint().starts_with("Autoroute: 1 open: Allow Vias is off, 1 more")) << user.hint();
}

TEST(Sitting, AConnectionLeadsOutsideAlsoFromTheTrackOfAParkedComponent) {
  std::string board = BOARD;
  // A2 goes to x = -10 mm, off the board, and a track leads from it to x = -5 mm, which is still
  // outside. The connection now starts at the end of that track and not at the pad, and has to
  // count as leading outside all the same.
  board.replace(board.find("3000000 1000000"), 15, "-1000000 1000000");
  board.replace(board.find(".eof"), 4, R"(.rou "A" 1 20000 U -1000000 1000000 -500000 1000000 .eof)");
  sitting_t user(board);
  user.play(menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "Autoroute: 1 open lead outside");
}

TEST(Sitting, JoinCountsOnlyWhatWasSelected) {
  std::string board = BOARD;
  // Gives the connection of C1 and C2 to net A, which then has open connections in two places.
  // Those along y = 10 mm are selected, and the hint must not speak of the others as staying open.
  sitting_t user(board.replace(board.find(".con \"C\""), 8, ".con \"A\""));
  for (item_t* connection : findNet(user.design(), "A")->connections)
    if (itemEndPoints(*connection).start.y == 1000000 && itemEndPoints(*connection).end.y == 1000000)
      selectItem(user.design(), *connection, true);
  user.play(menu("TOOLS_JOIN"));
  EXPECT_EQ(user.open(), 2);
  EXPECT_FALSE(holds(user.hint(), "stay open")) << user.hint();
}

TEST(Sitting, UnroutingOneOfTwoTracksThatLieOnEachOtherTellsOfTheOther) {
  std::string board = BOARD;
  // A second track of B lies on the first but ends at x = 25 mm. It is 1500000 long and the first
  // 2000000, so the limit of 1600000 below picks the short one.
  board.replace(board.find(".eof"), 4, R"(.rou "B" 1 20000 U 1000000 2000000 2500000 2000000 .eof)");
  sitting_t user(board);
  for (item_t* item : itemsOf(*findNet(user.design(), "B")))
    if (isTrack(item->kind) && itemLength(*item) < 1600000) selectItem(user.design(), *item, true);
  user.play(menu("HIDMENU_UNROUTE"));
  EXPECT_EQ(user.hint(), "Unroute: another track lies there");
  EXPECT_EQ(user.steps(), 0u);
}

TEST(Sitting, ASaveTellsThatItEndsRedo) {
  sitting_t user;
  user.play(menu("HIDMENU_AROUTE") + menu("EDIT_UNDO") + menu("FILE_SAVE"));
  EXPECT_EQ(user.hint(), "Saved board.rif without what was undone");
}

// Both the later save and the revert have to work on the copy. The first file keeps its text, and
// the routing comes back from the copy.
TEST(Sitting, AfterSaveAsTheNewNameHolds) {
  sitting_t user;
  user.play(menu("FILE_SAVEAS") + typed(user.scratch.file("copy")) + menu("HIDMENU_AROUTE") +
            menu("FILE_SAVE") + menu("FILE_REVERT"));
  EXPECT_EQ(user.scratch.read("board.rif"), BOARD);
  EXPECT_EQ(user.design().path, user.scratch.file("copy.rif"));
  EXPECT_EQ(user.open(), 0);
}

TEST(Sitting, DeltasAndSettingsGoToFilesAndComeBack) {
  sitting_t user;
  const std::string name = typed(user.scratch.file("aside"));
  user.play(menu("HIDMENU_AROUTE") + menu("HIDMENU_SLIDE") + menu("FILE_SAVEDELTA") + name +
            menu("FILE_SAVESETT") + name + menu("FILE_REVERT") + CONFIRM);
  // Revert has brought back the board and options of the file, so what follows can come from
  // nothing but the two files written aside.
  ASSERT_FALSE(user.design().options.slide);
  user.play(menu("FILE_LOADSETT") + name);
  EXPECT_TRUE(user.result<bool>("anythingChanged")) << "the design has other settings beside it";
  user.play(menu("FILE_LOADDELTA") + name);
  EXPECT_EQ(user.open(), 0);
  EXPECT_TRUE(user.design().options.slide);
  user.send(menu("EDIT_UNDO"));
  EXPECT_EQ(user.open(), 2);
  // A delta holds the difference from the saved design. Right after a save there is none, so the
  // file is written empty, and loading it brings nothing.
  user.play(menu("HIDMENU_AROUTE") + menu("FILE_SAVE") + menu("FILE_SAVEDELTA") +
            typed(user.scratch.file("late")));
  EXPECT_EQ(user.editor.messageLine->text(), "late.oif is empty: no net or part has changed");
  user.play(menu("FILE_LOADDELTA") + typed(user.scratch.file("late")));
  EXPECT_EQ(user.editor.messageLine->text(), "late.oif brings nothing new");
  // The three tracks go from C1 down to B1, along the track of B to B2 and up to C2. Each of them
  // touches something of B, which makes the 3 in the hint.
  user.scratch.write("across.oif",
                     R"(.rif .net "C" U S 20000 V "V" .rou "C" 1 20000 U 1000000 3000000 1000000 2000000
                        1 20000 U 1000000 2000000 3000000 2000000 1 20000 U 3000000 2000000 3000000 3000000 .eof)");
  user.play(menu("FILE_LOADDELTA") + typed(user.scratch.file("across")));
  EXPECT_EQ(user.hint(), "Loaded across.oif. 3 track(s) or via(s) too close");
}

// The events carry a view of their own, 10 mm wide and 6 mm high. The picture has to show the
// user's view nevertheless, so a second one, taken without such events, has to be the same byte
// for byte.
TEST(Sitting, APictureShowsTheUsersViewAndNoReport) {
  sitting_t user;
  user.play(
      "( event gl_standaloneMacro view 0 0 1000000 600000 )\n"
      "( event move 0000000000000000 view 0 0 1000000 600000 )\n" +
      menu("HIDMENU_AROUTE") + menu("HIDMENU_SCRDUMP"));
  ASSERT_EQ(user.hint(), "Saved board.bmp");
  user.editor.messageLine->endNote();
  const std::string picture = user.scratch.read("board.bmp");
  // Emptied first, so that a second picture that was not written could not pass for an equal one.
  user.scratch.write("board.bmp", "");
  user.play(menu("HIDMENU_SCRDUMP"));
  EXPECT_TRUE(user.scratch.read("board.bmp") == picture) << user.hint();
}

TEST(Sitting, ATrackGridOtherThanTheDesignsIsTold) {
  sitting_t user;
  user.call("setTrkGrid", "5");
  user.play(menu("FILE_SAVESETT") + typed(user.job) + menu("FILE_REVERT"));
  EXPECT_TRUE(holds(user.hint(), "Track grid by settings: 5")) << user.hint();
  user.play(menu("FILE_LOADSETT") + typed(user.job));
  EXPECT_TRUE(holds(user.hint(), "Loaded board.set. Track grid by settings: 5")) << user.hint();
}

// The file is written with a limit of 1 and the limit put back to 50. Of the three commands
// selecting makes no undo step, which leaves 2. Loading the settings cuts them to 1 and says so.
TEST(Sitting, SettingsThatKeepFewerUndoStepsSaySo) {
  sitting_t user;
  user.call("setUndoLimit", 1);
  user.play(menu("FILE_SAVESETT") + typed("few"));
  user.call("setUndoLimit", 50);
  for (const std::string command : {"HIDMENU_AROUTE", "EDIT_ALL", "HIDMENU_UNROUTE"})
    user.play(menu(command));
  ASSERT_EQ(user.steps(), 2u);
  user.play(menu("FILE_LOADSETT") + typed("few"));
  EXPECT_EQ(user.steps(), 1u);
  EXPECT_EQ(user.hint(), "Loaded few.set. Undo steps by settings: 1");
}

TEST(Sitting, ChangesThatADesignDoesNotHaveYetAreToldWhenItOpens) {
  sitting_t user;
  user.play(menu("HIDMENU_AROUTE") + menu("FILE_SAVEDELTA") + typed(user.job) + menu("FILE_REVERT") +
            CONFIRM);
  // The design file is dated one second before the delta, so the order does not depend on how fast
  // the two were written. A newer delta means that the design lacks changes, which revert then
  // tells. After loading and saving, the design is the newer one and nothing is told.
  const auto earlier = std::filesystem::last_write_time(user.job + ".oif") - std::chrono::seconds(1);
  std::filesystem::last_write_time(user.job + ".rif", earlier);
  user.play(menu("FILE_REVERT"));
  EXPECT_TRUE(holds(user.takeAlerts(), "File > Load Delta"));
  user.play(menu("FILE_LOADDELTA") + typed(user.job) + menu("FILE_SAVE") + menu("FILE_REVERT"));
  EXPECT_EQ(user.takeAlerts(), "");
  EXPECT_EQ(user.open(), 0);
}

// Four ways to fail: the design is locked, the file is no design, there is no file, or the open
// design's own file was cut in half. In each the routed board has to stay, with its undo step and
// its lock.
TEST(Sitting, ADesignThatCannotBeOpenedIsToldAndCostsNothing) {
  for (const std::string name : {"taken", "notes", "none", "board"}) {
    SCOPED_TRACE(name);
    sitting_t user;
    user.scratch.write("taken.rif", BOARD);
    user.scratch.write("taken.rlk", "");
    user.scratch.write("notes.rif", "Ask about the fuse.\n");
    // The board was loaded before, so this harms the file and not what is open. Revert is what
    // reads the damaged file.
    user.scratch.write("board.rif", BOARD.substr(0, BOARD.size() / 2));
    const std::string file = user.scratch.file(name);
    user.play(menu("HIDMENU_AROUTE") + (name == "board"
                                            ? menu("FILE_REVERT") + CONFIRM
                                            : menu("FILE_OPEN") + typed(file) + answer("DISCARD")));
    // For the locked design the alert has to name the lock file, since that is what stands in the
    // way.
    EXPECT_TRUE(holds(user.takeAlerts(), name == "taken" ? file + ".rlk" : file));
    EXPECT_EQ(user.open(), 0);
    EXPECT_EQ(user.steps(), 1u);
    EXPECT_TRUE(user.isLocked());
  }
}

// --- The pointer ---

TEST(Sitting, ClicksAndBoxesSelect) {
  const std::string box = at("move", 20, 15) + at("endDrag", 35, 15);
  // Counts of selected items. The box from (5, 5) to (35, 15) holds the two pads and the
  // connection of A, which is 3, and with shift the track of B stays selected for 4. By nets a
  // click gives the 3 items of B, and selecting all gives 3 times 3. None of it is an undo step.
  const std::pair<std::string, int> cases[] = {
      {at("click", 20, 20), 1},
      {at("click", 20, 20) + at("click", 20, 10), 1},
      {at("click", 20, 20) + at("shift_click", 20, 10), 2},
      {at("click", 20, 20) + at("shift_click", 20, 20), 0},
      {at("click", 20, 20) + CANCEL, 0},
      {at("startDrag", 20, 20) + at("endDrag", 20, 20), 1},  // held, not moved
      {"icon ICON_NET\n" + at("click", 20, 20), 3},
      {at("click", 20, 20) + at("startDrag", 5, 5) + box, 3},
      {at("click", 20, 20) + at("shift_startDrag", 5, 5) + box, 4},
      {at("startDrag", 5, 5) + at("move", 35, 15) + CANCEL + at("endDrag", 35, 15), 0},
      {"icon ICON_NTN\n" + menu("EDIT_ALL"), 9},
      {menu("REPORTS_BRDSTAT") + at("click", 20, 20), 1},  // the mode is the user's again
  };
  for (const auto& [events, selected] : cases) {
    sitting_t user;
    user.play(events);
    EXPECT_EQ(user.selected(), selected) << events;
    EXPECT_EQ(user.steps(), 0) << events;
  }
}

TEST(Sitting, ADragMovesUnlessItIsCancelled) {
  // The release comes at y = 23 where the drag began at 20, so a track at 23 means that the drag
  // was carried out.
  const std::string release = at("endDrag", 20, 23), atRest = "Click selects, drag moves";
  const struct {
    std::string ending;
    bool moved;
    std::string hint;
  } cases[] = {{release, true, atRest},
               {menu("FILE_SAVESETT") + CANCEL, true, atRest},
               {key("m"), true, atRest},  // the menu would take the release
               {menu("FILE_SAVE") + release, false, "Drag put back. Saved board.rif"},
               {CANCEL + release, false, atRest}};
  for (const auto& [ending, moved, hint] : cases) {
    sitting_t user;
    user.play(at("startDrag", 20, 20) + at("move", 20, 23) + ending);
    EXPECT_EQ(user.hasTrackAt(23), moved) << ending;
    EXPECT_EQ(user.steps(), moved) << ending;
    EXPECT_EQ(user.hint(), hint);
  }
  sitting_t user;
  user.play(at("startDrag", 5, 5) + at("move", 20, 23) + menu("HIDMENU_CHECK") + release);
  EXPECT_TRUE(user.editor.workspace->reporter.shown()) << "the release closes no report";
}

// A1 is put where B1 stands and is blocked by net B. Then B1 goes to the height of C2, and it is
// its tracks that find no way. The hint stays after a click on an empty place, until the note is
// ended.
TEST(Sitting, AComponentThatFindsNoRoomSaysWhatIsInTheWay) {
  sitting_t user;
  user.design().options.moveComponents = true;
  user.play(drag(10, 10, 10, 20));
  EXPECT_EQ(user.hint(), "Blocked by net B");
  user.play(menu("EDIT_ALL") + menu("HIDMENU_UNFIX") + drag(9.5, 20, 14, 30));
  EXPECT_EQ(user.hint(), "Its tracks hit C2");
  user.play(at("click", 20, 5));
  EXPECT_EQ(user.hint(), "Its tracks hit C2") << "what a macro had to say";
  user.editor.messageLine->endNote();
  EXPECT_EQ(user.hint(), "Click selects, drag moves");
}

TEST(Sitting, WhatIsParkedBesideTheBoardStaysUnderThePointerAndInReachOfTheView) {
  // Places to the left of the board, below it and to the right, in millimetres. The drop may not
  // shift the view, a full repaint has to give the same picture as the drop did, and fitting the
  // window has to take in the place.
  for (const point_t place : {point_t{-8, 10}, {10, -2}, {58, 10}}) {
    test_editor_t user({.design = BOARD, .options = {.windowSize = {{640, 480}}}});
    user.design().options.moveComponents = true;
    const box_t before = user.editor.view->viewBox();
    user.user.move(user.window(), user.pixelOf({10 * MM, 10 * MM}));
    user.user.press();
    user.user.move(user.window(), user.pixelOf({place.x * MM, place.y * MM}));
    user.user.release();
    user.settle();
    EXPECT_EQ(user.editor.view->viewBox(), before) << place.x << " " << place.y;
    const screen::surface_t dropped = user.picture();
    user.play(menu("HIDMENU_REPAINT"));
    EXPECT_TRUE(user.picture() == dropped) << place.x << " " << place.y;
    user.play(menu("HIDMENU_FITWIN"));
    EXPECT_TRUE(pointInBox({place.x * MM, place.y * MM}, user.editor.view->viewBox()));
  }
}

TEST(Sitting, TheMarksOfARoutingAreaGoWithIt) {
  std::string board = BOARD;
  // The area is the rectangle from 0 to 20 mm in x and 0 to 40 mm in y, so it holds the pads at x
  // = 10 and not those at x = 30. It goes in before the first net. Choosing it puts marks on
  // items, and taking the choice back must leave none.
  board.insert(board.find(".net"),
               ".rar \"half\" 4 0 0 2000000 0 0 2000000 0 2000000 4000000 0 "
               "2000000 4000000 0 4000000 0 0 4000000 0 0 0 ");
  sitting_t user(board);
  user.result<int>("setUpRarDialog");
  for (const bool isChosen : {true, false}) {
    user.call("highlightRar", ROOT_RAR + 1, isChosen);
    user.call("setRar");
    EXPECT_EQ(user.count([](const item_t& item) { return item.errorMark; }) > 0, isChosen);
  }
}

TEST(Sitting, WhatTheDesignLacksIsNotedWithoutABox) {
  std::string board = BOARD;
  // Replaces the first via name only, that of A. No pad W is defined, and the design still opens,
  // with the lack told in the message line.
  sitting_t user(board.replace(board.find("20000 V \"V\""), 11, "20000 V \"W\""));
  EXPECT_EQ(user.hint(), "The design does not have: via W, for A");
}

TEST(Sitting, CursorKeysStepOverTheGridDuringADragOnly) {
  sitting_t sitting;
  // With a grid of 1 mm, a drag from y = 20 to 22 and two steps up end at 24. Checking 25 as well
  // shows that no key counted twice. Without a drag the same key must leave the pointer where it
  // is.
  sitting.design().rules.trackGrid = MM;
  const auto pointTo = [&](coord_t y) {
    sitting.user.move(sitting.window(), sitting.pixelOf({20 * MM, y * MM}));
    sitting.settle();
  };
  const auto stepUp = [&] {
    sitting.user.tap(screen::KEY_UP);
    sitting.settle();
  };
  pointTo(20);
  sitting.user.press();
  pointTo(22);
  stepUp();
  stepUp();
  sitting.user.release();
  sitting.settle();
  EXPECT_TRUE(sitting.hasTrackAt(24));
  EXPECT_FALSE(sitting.hasTrackAt(25));

  const int y = screen::pointerIn(sitting.window()).y;
  stepUp();
  EXPECT_EQ(screen::pointerIn(sitting.window()).y, y);
}

// The route from C fixes its legs up to y = 33 with the second click, and the legs to y = 40 are
// loose. Cancelling, changing the tool or asking for a report drops the loose ones; e, a double
// click or reaching the pad at (30, 30) keeps them. The route is one undo step in each case.
TEST(Sitting, ARouteKeepsWhatWasFixed) {
  const struct {
    std::string ending;
    bool keepsLooseLegs;
    int open;
  } cases[] = {{CANCEL, false, 2},
               {menu("HIDMENU_SELECT"), false, 2},
               {menu("REPORTS_BRDSTAT"), false, 2},
               {key("e"), true, 2},
               {at("click", 20, 40) + at("double_click", 20, 40), true, 2},
               {at("click", 20, 40) + at("click", 30, 30), true, 1}};
  for (const std::string tool : {"MANROUTE", "SEMROUTE"})
    for (const auto& [ending, keepsLooseLegs, open] : cases) {
      SCOPED_TRACE(tool + " " + ending);
      sitting_t user;
      user.play(menu("HIDMENU_" + tool) + at("click", 12, 30) + at("click", 13, 33) + at("move", 20, 40) +
                ending);
      EXPECT_TRUE(user.hasTrackAt(33));
      EXPECT_EQ(user.hasTrackAt(40), keepsLooseLegs);
      EXPECT_EQ(user.open(), open);
      EXPECT_EQ(user.steps(), 1);
      EXPECT_EQ(user.design().activeTool, nullptr);
    }
}

TEST(Sitting, ACancelledRouteThatFixedNothingPutsBackWhatItPushed) {
  const std::string push = menu("HIDMENU_MANROUTE") + at("click", 10, 10) + at("move", 20, 20);
  for (const std::string& ending : {CANCEL, menu("HIDMENU_SELECT"), menu("FILE_SAVESETT") + CANCEL}) {
    sitting_t user;
    const auto tracks = [&] { return user.count([](const item_t& item) { return isTrack(item.kind); }); };
    user.play(push);
    // The route of A moves onto the track of B, which is bent aside into several pieces. Together
    // with the legs that makes more than 3 tracks; after the cancel there is the single one of B
    // again.
    ASSERT_GT(tracks(), 3) << "the neighbour makes way";
    user.play(ending);
    EXPECT_EQ(tracks(), 1);
    EXPECT_EQ(user.open(), 2);
    EXPECT_EQ(user.steps(), 0);
  }
}

// The x begins a route while a box is still being drawn. The release that follows belongs to the
// box and may not count as a click for the route, so nothing is fixed and no step arises. A real
// click afterwards does fix a leg.
TEST(Sitting, TheReleaseOfABoxFixesNoLegOfARoute) {
  sitting_t user;
  user.play(at("startDrag", 5, 5) + at("move", 10, 10) + key("x") + at("move", 20, 10) +
            at("endDrag", 20, 12) + at("move", 20, 10) + CANCEL);
  EXPECT_EQ(user.steps(), 0);
  user.play(at("startDrag", 5, 5) + at("move", 10, 10) + key("x") + at("endDrag", 20, 12) +
            at("click", 20, 10) + CANCEL);
  EXPECT_EQ(user.steps(), 1) << "it goes from where x was typed";
}

// The same key deletes a selection at other times. During a route it ends the route, keeps the leg
// that was fixed and gives no alert about a missing selection.
TEST(Sitting, BackspaceOnlyEndsARoute) {
  sitting_t user;
  user.play(at("move", 10, 10) + key("x") + at("click", 12, 12) + key("\x7F"));
  EXPECT_EQ(user.hint(), "The route has ended");
  EXPECT_TRUE(user.hasTrackAt(12));
  EXPECT_EQ(user.takeAlerts(), "");
}

TEST(Sitting, TheKeysForAHangingProgramEndNoneThatListens) {
  sitting_t user;
  user.user.keyDown(screen::KEY_CONTROL);
  for (const char key : {'C', 'Q', 'Q'}) user.user.tap(key);
  user.user.keyUp(screen::KEY_CONTROL);
  user.settle();
  EXPECT_FALSE(endRequested());
  EXPECT_EQ(user.hint(), "File > Exit leaves the editor");
}

TEST(Sitting, WhatIsTakenBackIsNoChange) {
  sitting_t user;
  for (const std::string& lines :
       {menu("HIDMENU_AROUTE") + menu("EDIT_UNDO"), drag(20, 20, 20, 10) + menu("EDIT_UNDO"),
        at("move", 10, 10) + key("x") + CANCEL}) {
    user.play(lines);
    EXPECT_FALSE(user.result<bool>("anythingChanged")) << lines;
  }
  // The step that was undone can still be redone, because the route that was called off in between
  // added none.
  user.send(menu("EDIT_REDO"));
  EXPECT_TRUE(user.result<bool>("anythingChanged"));
}

// The pointer goes back to the board with the first press, and the second comes there.
TEST(Sitting, ADoubleClickOnAButtonLeavesTheSelectionAlone) {
  sitting_t user;
  user.call("selectAll");
  const int selected = user.selected();
  user.user.whenIdle = [&](bool) {
    // There is no view while the dialogue is not up, and then nothing is clicked.
    const view_id box = dialogueViewport(UNITS_DLG_ID);
    if (box)
      user.user.click(screen_user_t::windowOf(box),
                      screen_user_t::pixelOf(box, placeOf(UNITS_DLG_ID, DLG_UNITS_OK_BUT)));
  };
  user.send(menu("SETUP_UNITS"));
  user.user.press();
  user.user.release();
  user.settle();
  EXPECT_GT(selected, 0);
  EXPECT_EQ(user.selected(), selected);
}

// The name VCC is on no net of this board, so unrouting finds nothing to do, though it did in the
// recording. The undo that follows belongs to that command and must not take an older step
// instead.
TEST(Sitting, AnUndoInAMacroTakesNoOtherStepThanThatOfItsCommand) {
  const std::string undo = menu("EDIT_UNDO"), redo = menu("EDIT_REDO"), routeAll = menu("HIDMENU_AROUTE"),
                    unrouteMissing = menu("EDIT_BY_NAME") +
                                     "dlg_edittext TYPE_DLG_ID DLG_TYPE_EDITEDNAME VCC\n" +
                                     "dlg_select TYPE_DLG_ID DLG_TYPE_OK gives found\n" +
                                     "( event menu TOPBAR_HIDMENU_UNROUTE gives found )\n";
  sitting_t user;
  user.play(routeAll + unrouteMissing + unrouteMissing + undo + undo);
  EXPECT_EQ(user.open(), 0);
  user.play(routeAll + undo);
  EXPECT_EQ(user.open(), 0) << "there was nothing to route";
  // The first undo answers the unrouting, which did nothing here, and the second takes back the
  // drag from y = 20 to 15. The routing from the earlier macro is not touched.
  user.play(drag(20, 20, 20, 15) + unrouteMissing + undo + undo);
  EXPECT_TRUE(user.hasTrackAt(20));
  EXPECT_EQ(user.open(), 0);
  // No command stands before this undo in its macro, so it takes the step from before and opens
  // both connections again.
  user.play(undo);
  EXPECT_EQ(user.open(), 2) << "of the time before the macro";
  user.play(redo);
  EXPECT_EQ(user.open(), 0);
}

TEST(Sitting, AMacroGoesOnWithNothingWhereOnlyItsRecordingFoundSomething) {
  const std::string pin =
      "dlg_edittext PIN_DLG_ID DLG_PIN_COMP_ANS Z\ndlg_select PIN_DLG_ID DLG_PIN_OK_BUT\n";
  for (std::string search : {menu("EDIT_BY_NAME") + typed("Z"), menu("EDIT_PIN") + pin, menu("EDIT_ERROR"),
                             at("click", -50, -50), drag(-50, -50, -40, -40), menu("HIDMENU_UNFIX")}) {
    // Takes off the line break, so that what the recording found can be added to the last line.
    search.pop_back();
    for (const bool wasFound : {true, false}) {
      sitting_t user;
      // A selection from before the macro must not stand in for the one the search failed to make.
      // If something was found in the recording, routing is held back and 2 stay open. If nothing
      // was found then either, the macro goes on as recorded and routes the board.
      if (!holds(search, "UNFIX")) user.call("selectAll");
      user.play(search + (wasFound ? " gives found\n" : " gives nothing\n") + menu("HIDMENU_AROUTE") +
                menu("HIDMENU_CHECK"));
      EXPECT_EQ(user.open(), wasFound ? 2 : 0) << search;
      EXPECT_EQ(user.hint() == "Nothing found", wasFound) << user.hint();
      EXPECT_EQ(user.editor.application->hasFailed, wasFound);
      EXPECT_EQ(user.selected() > 0, !wasFound && holds(search, "ERROR"));
      // A fresh selection lifts the hold, so routing and saving work again in the next macro.
      user.play(menu("EDIT_ALL") + menu("HIDMENU_AROUTE") + menu("FILE_SAVE"));
      EXPECT_EQ(user.open(), 0);
    }
  }
}

TEST(Sitting, AMacroTellsOfARefusedFieldUnlessItWasRefusedBefore) {
  for (const bool wasRefused : {false, true}) {
    sitting_t user;
    // The x is no pin number, so the dialogue refuses it and stays open until the cancel button is
    // pressed. If the recording met the same refusal, it is not worth a hint.
    user.play(menu("EDIT_PIN") + "dlg_edittext PIN_DLG_ID DLG_PIN_PIN_NUMBER_ANS x\n" +
              "dlg_select PIN_DLG_ID DLG_PIN_OK_BUT" + (wasRefused ? " gives failed\n" : "\n") +
              "dlg_select PIN_DLG_ID DLG_PIN_CANCEL_BUT\n" + menu("EDIT_ALL"));
    EXPECT_EQ(user.hint(), wasRefused ? "Click selects, drag moves" : "Illegal integer.");
  }
}

// Had the macro gone on after the refused field, the last command would have selected everything.
// Nothing selected shows that it ended before it reached the board.
TEST(Sitting, AMacroEndsWhereAFieldIsRefusedBeforeWorkOnTheBoard) {
  sitting_t user;
  user.play(menu("EDIT_PIN") + "dlg_edittext PIN_DLG_ID DLG_PIN_PIN_NUMBER_ANS x\n" +
                "dlg_select PIN_DLG_ID DLG_PIN_OK_BUT\n" + at("move", 10, 10) + menu("EDIT_NONE") + CANCEL +
                menu("EDIT_ALL"),
            CANCEL);
  EXPECT_EQ(user.selected(), 0);
}

TEST(Sitting, AKeyForARouteThatIsNotThereSaysSoOnce) {
  sitting_t user;
  user.play(at("move", 10, 10) + key("e"));
  EXPECT_EQ(user.hint(), "No route yet: x begins one");
  user.send(CANCEL);
  EXPECT_EQ(user.hint(), "Click selects, drag moves");
}

TEST(Sitting, AMacroTellsOfEventsThatNobodyTook) {
  sitting_t user;
  user.play(menu("FILE_CLOSE") + menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "No design: not every event taken");
}

// Without a typed width the option is refused with an alert, and the route that follows is made
// with the width in force before. Once a width is set the same entry is accepted.
TEST(Sitting, TheTypedWidthIsRefusedUntilThereIsOne) {
  sitting_t user;
  user.play(menu("HIDMENU_WIDTYPED") + at("move", 10, 10) + key("x") + at("click", 30, 10));
  EXPECT_TRUE(begins(user.takeAlerts(), "Type a track width"));
  EXPECT_EQ(user.open(), 1);
  user.call("setWidthLen", "1");
  user.play(menu("HIDMENU_WIDTYPED"));
  EXPECT_EQ(user.design().options.widthType, width_type_t::typed);
}

TEST(Sitting, AViaFindsTheGridFromAPadThatIsOffIt) {
  // A1 goes to y = 10.1 mm, off the grid, while the via is asked for at (20, 10). The route has to
  // come onto the grid for it and go on along layer 2.
  sitting_t user(std::regex_replace(BOARD, std::regex("1000000 1000000"), "1000000 1010000"));
  user.play(at("move", 10, 10) + key("x") + at("move", 20, 10) + key("v"));
  EXPECT_EQ(user.vias(), 1);
  EXPECT_EQ(user.design().layers.current(), 2);
}

// While a route is going on the bracket only gives a hint. V changes the layer with a via, and
// once the route is called off the bracket works again and leads back to layer 1.
TEST(Sitting, AKeyForLayersLeavesARouteGoing) {
  sitting_t user;
  user.play(at("move", 10, 10) + key("x") + at("move", 20, 10) + key("]"));
  EXPECT_EQ(user.hint(), "v changes the layer");
  user.play(key("V") + CANCEL + CANCEL + key("["));
  EXPECT_EQ(user.vias(), 1);
  EXPECT_EQ(user.design().layers.current(), 1);
}

TEST(Sitting, EscapeClosesAReportAndKeepsTheSelectionItIsAbout) {
  sitting_t user;
  const reporter_t& reporter = user.editor.workspace->reporter;
  constexpr screen::pixel_t BESIDE_THE_REPORT{20, 500};
  user.user.move(user.window(), BESIDE_THE_REPORT);
  for (const bool played : {false, true}) {
    user.play(menu("EDIT_ALL") + menu("REPORTS_BRDSTAT"));
    ASSERT_TRUE(reporter.shown());
    // The first Escape closes the report and leaves the selection, the second clears it. The key
    // itself and a cancel played by a macro have to behave alike.
    for (const bool stays : {true, false}) {
      played ? user.play(CANCEL) : user.user.tap(screen::KEY_ESCAPE);
      user.settle();
      EXPECT_FALSE(reporter.shown());
      EXPECT_EQ(!selectedNets(user.design()).empty(), stays) << played;
    }
  }
}

// On a screen of 1024 x 768, with a long name for the layer in front.
TEST(Sitting, AMessageOfThirtyCharactersIsSeenToItsEnd) {
  test_editor_t user({.design = BOARD, .options = {.windowSize = {{768, 576}}}});
  user.play(std::string("showTyping ]\n") + END_MARK);
  // Thirty characters of which only the last differs. If it were cut off at the edge, the pictures
  // with a blank and with an M would be the same.
  const auto shown = [&](char last) {
    std::string message(30, '-');
    message.back() = last;
    user.editor.messageLine->showOperationText(message);
    user.settle();
    return user.picture();
  };
  const screen::surface_t blank = shown(' ');
  EXPECT_FALSE(shown('M') == blank);
}

TEST(Sitting, LayersThatAreShownButNotActiveAreNamed) {
  sitting_t user;
  const auto expectNoVia = [&] {
    user.play(at("move", 10, 10) + key("x") + at("move", 20, 10) + key("v") + CANCEL + CANCEL);
    EXPECT_EQ(user.takeAlerts(), "Cannot swap layer.\nLayer 2 inactive: View > Layers\n");
  };
  user.call("setLayerActive", uint8_t(2), false);
  expectNoVia();
  user.play(menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "Layer 2 inactive: View > Layers");
  user.call("setLayerDisplay", uint8_t(2), false);
  expectNoVia();
  user.play(menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "Autoroute: no connection was open");
  // The board is routed by now, so the inactive layer alone would not be mentioned. An error mark
  // on an item is reason enough to name it again.
  setItemErrorMark(user.design(), *itemsOf(*user.design().nets.front()).front(), true);
  user.play(menu("HIDMENU_AROUTE"));
  EXPECT_TRUE(user.hint().ends_with("Layer 2 inactive: View > Layers")) << "the error may stay for that";
  user.design().options.widthType = width_type_t::typed;
  user.design().options.widthValue = 21 * MM;
  // Two undos open both connections again. At 21 mm neither finds room beside the track of B, and
  // the hint has to give the count as well as the layer.
  for (int step = 0; step < 2; ++step) user.send(menu("EDIT_UNDO"));
  user.play(menu("HIDMENU_AROUTE"));
  EXPECT_EQ(user.hint(), "Autoroute: 2 open. Layer 2 inactive: View > Layers");
}

TEST(Sitting, AViaThatStaysForAnInactiveLayerNamesIt) {
  sitting_t user;
  // The via at (20, 10) joins the leg on layer 1 to the one on layer 2 that goes up to y = 20.
  // Moving it would move the leg on the layer that is switched off next, so it has to stay.
  user.play(at("move", 10, 10) + key("x") + at("move", 20, 10) + key("v") + at("click", 20, 20) + CANCEL +
            menu("HIDMENU_SELECT"));
  ASSERT_EQ(user.vias(), 1);
  user.call("setLayerActive", uint8_t(2), false);
  user.play(drag(20, 10, 22, 12));
  EXPECT_EQ(user.takeAlerts(),
            "Cannot move via because a contact layer is inactive.\nLayer 2 inactive: View > Layers\n");
}

// The board has two layers and begins on 1. The first bracket goes to 2 without a word, and the
// next has nowhere to go. On the way back one press leads to 1, and the second has nowhere to go.
TEST(Sitting, TheKeysForLayersTellWhereThereIsNoOther) {
  sitting_t user;
  user.send(key("]"));
  EXPECT_EQ(user.hint(), "Click selects, drag moves");
  for (const char* bracket : {"]", "["}) {
    user.send(key(bracket));
    if (*bracket == '[') user.send(key(bracket));
    EXPECT_EQ(user.hint(), "No other active layer that way") << bracket;
  }
}

TEST(Sitting, ARefusedViaGetsAWord) {
  sitting_t user;
  // With a via grid of 7 mm neither 20 nor 10 lies on it, so the via is refused.
  user.design().rules.viaGrid = 7 * MM;
  user.play(at("move", 10, 10) + key("x") + at("move", 20, 10) + key("v"));
  EXPECT_EQ(user.hint(), "No via: off grid, on a pad or no room");
  user.play(CANCEL + CANCEL);
  EXPECT_TRUE(user.result<bool>("canUndo")) << "the leg was fixed for it, and stays";
  user.play(menu("HIDMENU_VIA") + menu("HIDMENU_MANROUTE") + at("click", 10, 30) + at("move", 15, 30) +
            key("v"));
  // All alerts of the sitting are compared, so the earlier refusal must have been told in the
  // message line alone.
  EXPECT_EQ(user.errors, "Cannot swap layer.\nOptions > Allow Vias is off.\n");
  EXPECT_EQ(user.vias(), 0);
}

// The pointer, which has gone to the window with the layers, comes back to the pixel where it was. In this
// view the place on the board rounds to the one beside it.
TEST(Sitting, ARefusedViaGetsAWordAlsoWhereALayerWasChosen) {
  std::string board = BOARD;
  // A third layer, so that v has more than one layer to lead to and asks which. The answer is
  // given while the editor waits, after the pointer has been moved.
  sitting_t user(board.replace(board.find(" 2 \"Underside\" Y"), 16, " 2 \"Inner\" Y 3 \"Underside\" X"));
  user.design().rules.viaGrid = 7 * MM;
  frameViewRect(user.editor, {4 * MM, 4 * MM}, {26 * MM, 26 * MM});
  user.settle();
  user.send(menu("HIDMENU_MANROUTE"));
  user.user.click(user.window(), user.pixelOf({10 * MM, 10 * MM}));
  user.user.move(user.window(), user.pixelOf({20 * MM, 10 * MM}));
  user.settle();
  bool hasChosen = false;
  user.user.whenIdle = [&](bool) {
    if (std::exchange(hasChosen, true)) return;
    user.user.move(user.window(), user.pixelOf({20 * MM, 12 * MM}));
    user.user.type("\n");
  };
  user.user.type("v");
  user.settle();
  user.user.whenIdle = {};
  EXPECT_TRUE(hasChosen);
  EXPECT_EQ(user.hint(), "No via: off grid, on a pad or no room");
}

// The X server may tell of its new place only after the board has been told of the old one.
TEST(Sitting, APointerThatIsPutBackLeavesNoOlderMoveWaiting) {
  sitting_t user;
  user.user.move(user.window(), user.pixelOf({20 * MM, 10 * MM}));
  // Takes the move in and leaves it counted as one that the board has not yet seen. Putting the
  // pointer elsewhere has to drop it, or the older place would arrive last.
  winPumpMessages(false);
  ASSERT_EQ(ginMotionCount(), 1);
  putGraphicsCursorAt({10 * MM, 10 * MM});
  EXPECT_EQ(ginMotionCount(), 0);
}

// Sends 60 rounds of 15 events in a random order. Two of three are pointer events at places 5 mm
// apart between 10 and 30, where the pads, tracks and connections are; the rest are keys and
// commands. The seed is fixed unless testSeed gives another, so a failure can be repeated.
TEST(Sitting, NoOrderOfEventsLeavesAStepOrANameOpen) {
  const char* pointerEvents[] = {"click",   "move",         "move",           "startDrag",
                                 "endDrag", "double_click", "shift_startDrag"};
  const std::string others[] = {CANCEL,
                                key("x"),
                                key("v"),
                                key("e"),
                                key("]"),
                                key("["),
                                key("\x7f"),
                                key("f"),
                                menu("HIDMENU_SELECT"),
                                menu("HIDMENU_SEMROUTE"),
                                menu("HIDMENU_FRAME"),
                                menu("REPORTS_SEPARATION"),
                                menu("EDIT_UNDO"),
                                menu("EDIT_REDO"),
                                menu("EDIT_CONN"),
                                menu("HIDMENU_AROUTE"),
                                menu("HIDMENU_CHECK"),
                                menu("FILE_SAVE")};
  sitting_t user;
  const size_t names = user.editor.messageLine->depth();
  std::mt19937 random(testSeed(1));
  for (int round = 0; round < 60; ++round) {
    for (int step = 0; step < 15; ++step) {
      user.interpreter().macros().UICrunMacroStream(END_MARK);
      const double x = 10 + 5 * (random() % 5), y = 10 + 5 * (random() % 5);
      user.send(random() % 3 ? at(pointerEvents[random() % std::size(pointerEvents)], x, y)
                             : others[random() % std::size(others)]);
    }
    // Brings the editor to rest whatever the round left going. After that no undo step may be
    // open, and the message line must hold as many names as at the start.
    user.play(menu("HIDMENU_SELECT") + key("f"));
    ASSERT_EQ(user.editor.workspace->undo.store().depth(), 0) << round;
    ASSERT_EQ(user.editor.messageLine->depth(), names) << round;
    ASSERT_EQ(user.errors.find("Warning"), std::string::npos) << user.errors;
  }
}

}  // namespace
}  // namespace kavit::editor
