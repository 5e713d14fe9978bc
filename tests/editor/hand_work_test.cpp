// Longer sittings of work by hand, through the installed machines.
#include "checks/net_laws.h"
#include "design/interaction/selection.h"
#include "design/loaded_design.h"
#include "design/ratsnest/connections.h"
#include "design/settings/option_setters.h"
#include "editor/windows/message_line.h"
#include "support/screenshot.h"
#include "support/test_editor.h"
#include "uif/names.h"
#include "workspace/workspace.h"

#include "copper_summary.h"
#include "macro_lines.h"

namespace kavit::editor {
namespace {

using namespace lines;

// Net `name` between two parts at x = 10 and x = 30 mm.
std::string parts(const std::string& name, const std::string& part, int y) {
  // Places are in units of which 100000 make a millimetre, so 1000000 and 3000000 are the two x.
  // `parts("A", "T", 5)` gives A1 at 10, 5 and A2 at 30, 5.
  return formatted(R"(.com "%s1" "%s" "a" 1000000 %d 0 0 .com "%s2" "%s" "a" 3000000 %d 0 0 )", name.c_str(),
                   part.c_str(), y * MM, name.c_str(), part.c_str(), y * MM);
}

// A to D are open at y = 5, 10, 15 and 20 mm. E has a track at y = 22 mm, and S has surface pads at y = 40
// mm.
const std::string HAND_WORK_BOARD = boardText("1 X 2 Y", "0 0 0 0 P 1000 50000") + R"(
    .net "A" U S 20000 V "V" .net "B" U S 20000 V "V" .net "C" U S 20000 V "V" .net "D" U S 20000 V "V"
    .net "E" U S 20000 V "V" .net "S" U S 20000 V "V"
    .pad "V" 100 1 2 1 -30000 0 30000 0 32766 S 1 2 1 -30000 0 30000 0 32766
    .pad "P" 100 1 2 1 -60000 0 60000 0 32766 S 1 2 1 -60000 0 60000 0 32766
    .pad "F" 0 1 1 1 -60000 0 60000 0 32766 S 2 2 1 -60000 0 60000 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .pak "L" "S" 1 "a" "F" 15 .par "T" "K" 0 .par "F" "L" 0 )" +
                                    parts("A", "T", 5) + parts("B", "T", 10) + parts("C", "T", 15) +
                                    parts("D", "T", 20) + parts("E", "T", 22) + parts("S", "F", 40) + R"(
    .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 .con "C" "C1" 1 "C2" 1 .con "D" "D1" 1 "D2" 1
    .con "E" "E1" 1 "E2" 1 .con "S" "S1" 1 "S2" 1
    .rou "E" 1 20000 U 1000000 2200000 3000000 2200000 .eof )";

// A is routed straight, and B with a via at x = 20. D goes up to y = 23 on its way and so crosses
// the track of E at y = 22. C is left to the other routing tool, and S stays open. The select tool
// at the end finishes what is still under way.
const std::string ROUTING =
    menu("HIDMENU_MANROUTE") + at("click", 10, 5) + at("click", 30, 5) +                    //
    at("click", 10, 10) + at("move", 20, 10) + key("v") + at("click", 30, 10) + key("[") +  //
    at("click", 10, 20) + at("click", 14, 20) + at("click", 17, 23) + at("click", 23, 23) +
    at("click", 26, 20) + at("click", 30, 20) + menu("HIDMENU_SEMROUTE") + at("click", 12, 15) +
    at("click", 30, 15) + menu("HIDMENU_SELECT");
// Answers the via dialogue that the key `v` opens: first the item is chosen, then OK. It has to
// follow that key directly.
const std::string VIA_TO_LAST_LAYER =
    "dlg_select VIA_DLG_ID " + std::to_string(ROOT_VIA + 3) + "\ndlg_select VIA_DLG_ID DLG_VIA_OK\n";
// Takes hold of what ROUTING laid, the track of A at its middle and B at its via, so it is of use
// only after it.
const std::string DRAGGING = drag(20, 5, 20, 7) + drag(20, 10, 22, 12);

// An editor with a given board in a window of fixed size, so that places on the board fall on the
// same pixels in each test.
class hand_work_t : public test_editor_t {
 public:
  explicit hand_work_t(const std::string& board)
      : test_editor_t({.design = board, .options = {.windowSize = {{800, 800}}}}) {}

  // Hides the function of the base class, so every text played through this class gets the end
  // mark.
  void play(const std::string& events) { test_editor_t::play(events + END_MARK); }
  // Saves over the board in the scratch directory and returns the bytes. Two designs can thus be
  // compared as the program writes them.
  std::string saved() {
    play(menu("FILE_SAVE"));
    return scratch.read("board.rif");
  }
  // Sums the net up anew at each call, so the result is always that of the present design. An
  // unknown name throws.
  net_summary_t net(const std::string& name) { return summaryOf(design()).at(name); }
  void expectClean(const std::string& pictureName) {
    // Cancel ends a tool that may still be at work. The check then sets the error markers that are
    // looked at below.
    play("cancel\n" + menu("HIDMENU_CHECK"));
    // Kept before anything is tested, so there is a picture of a failure too.
    keepPicture(pictureName, picture());
    EXPECT_TRUE(design().errorMarkers.empty());
    for (const auto& each : design().nets) EXPECT_TRUE(netIsSound(design(), *each)) << each->name();
    EXPECT_EQ(errors, "");
  }
};

TEST(HandWork, UndoingAllOfItSavesTheDesignThatWasLoaded) {
  hand_work_t user(HAND_WORK_BOARD);
  // The board as the program writes it, not HAND_WORK_BOARD itself, since the written form need
  // not be laid out like that text.
  const std::string loaded = user.saved();
  user.play(ROUTING);
  // The open one is that of S, which ROUTING leaves alone.
  EXPECT_EQ(totalOf(user.design()).open, 1);
  EXPECT_GT(user.net("E").length, 20 * MM) << "D pushes it aside";

  user.play(DRAGGING);
  EXPECT_GT(user.net("A").length, 20 * MM);
  EXPECT_GT(user.net("B").length, 20 * MM);
  // Set in the design directly, so it leaves no step among those undone below. Without it the drag
  // would not be one of the component.
  user.design().options.moveComponents = true;
  user.play(drag(30, 40, 35, 42));
  EXPECT_EQ(findComponent(user.design(), "S2")->pins[0].pad->position, (point_t{35 * MM, 42 * MM}));
  user.editor.workspace->footprints.length1 = user.editor.workspace->footprints.length2 = 2 * MM;
  user.play(menu("HIDMENU_NETFOCUS") + at("click", 10, 40) + menu("TOOLS_FOOTPRINT"));
  // Its pads lie on the surface alone, and each of the two has got a track with a via.
  EXPECT_EQ(user.net("S").vias, 2);
  user.expectClean("hand_work");

  // The limit ends the loop even if undoing never came to an end; the comparison would then fail
  // instead of the test hanging.
  for (int step = 0; step < 20 && user.result<bool>("canUndo"); ++step) user.send(menu("EDIT_UNDO"));
  EXPECT_EQ(user.saved(), loaded);
}

TEST(HandWork, BackspaceDuringADragSparesWhatWasSelectedBefore) {
  hand_work_t user(HAND_WORK_BOARD);
  user.play(ROUTING);
  for (const auto& [x, y] : {std::pair{20, 10}, {40, 5}}) {  // a track, or a box
    // A is selected first, then a drag begins elsewhere, and the backspace comes in the middle of
    // it. The end of the drag still follows, as it does when the user lets go of the button.
    user.play(at("click", 20, 5) + at("startDrag", x, y) + at("move", x + 2, y + 2) + key("\x7f") +
              at("endDrag", x + 2, y + 2));
    // The straight way from x = 10 to 30. A shows that the old selection was spared, B that the
    // track under the pointer was neither deleted nor left moved.
    for (const char* net : {"A", "B"}) EXPECT_EQ(user.net(net).length, 20 * MM) << net;
  }
}

// The shortest one would begin at the pad.
TEST(HandWork, AfterUndoAndRedoTheOpenConnectionGoesOnFromTheRoutesEnd) {
  hand_work_t user(HAND_WORK_BOARD);
  const auto places = [&] { return connectionPlaces(*findNet(user.design(), "A")); };
  // Starts at the pad of A1 and ends in the air where the second click was, because choosing the
  // select tool gives the route up there.
  const auto routeTo = [&](double x, double y) {
    user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 5) + at("click", x, y) + menu("HIDMENU_SELECT"));
  };
  const std::vector<line_t> unrouted = places();
  routeTo(5, 5);
  const std::vector<line_t> routed = places();
  // The route led 5 mm away from A2, so the line from its end is 25 mm long, while one from the
  // pad would have 20.
  EXPECT_EQ(routed, (std::vector<line_t>{{{5 * MM, 5 * MM}, {30 * MM, 5 * MM}}}));
  user.send(menu("EDIT_UNDO"));
  EXPECT_EQ(places(), unrouted);
  user.send(menu("EDIT_REDO"));
  EXPECT_EQ(places(), routed);
  // A second route from the same pad. Undoing it has to bring back the line from the end of the
  // first one.
  routeTo(10, 2);
  user.send(menu("EDIT_UNDO"));
  EXPECT_EQ(places(), routed);
  EXPECT_TRUE(netIsSound(user.design(), *findNet(user.design(), "A")));
}

TEST(HandWork, DuringARouteOfWhichNothingIsFixedUndoDropsOnlyThatAndRedoWaits) {
  hand_work_t user(HAND_WORK_BOARD);
  // The key ends the route at 5, 5 and leaves its track in the design, which makes one step to
  // undo.
  user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 5) + at("click", 5, 5) + key("e"));
  const double length = user.net("A").length;
  EXPECT_GT(length, 0);
  // Only the start of this route is clicked, and the pointer has moved on, so no track of it is
  // fixed.
  user.play(at("click", 10, 10) + at("move", 15, 10));
  user.send(menu("EDIT_UNDO"));
  EXPECT_FALSE(user.design().activeTool);
  EXPECT_EQ(user.net("A").length, length);
  // No route is under way any more, so this one reaches the finished track of A.
  user.send(menu("EDIT_UNDO"));
  EXPECT_EQ(user.net("A").length, 0);

  user.play(at("click", 10, 10) + at("move", 15, 10));
  user.send(menu("EDIT_REDO"));
  EXPECT_TRUE(user.design().activeTool) << "the route goes on";
  user.send("cancel");
  // Dropping the unfinished route has not cleared what could be redone, so the track of A comes
  // back in its full length.
  user.send(menu("EDIT_REDO"));
  EXPECT_EQ(user.net("A").length, length);
}

// The pad is not the one that its connection leads to, and is not hit in the middle.
TEST(HandWork, RecordedFromTheMouseItPlaysUnattendedToTheSameBytes) {
  std::string macro, byHand;
  {
    hand_work_t user(HAND_WORK_BOARD);
    // The mouse works in pixels of the window, so places given in millimetres are converted with
    // the present view.
    const auto pixel = [&](int x, int y) { return user.pixelOf({x * MM, y * MM}); };
    const auto click = [&](int x, int y) {
      user.user.click(user.window(), pixel(x, y));
      // Each click is handled before the next is made, so that the tool has done its part in
      // between.
      user.settle();
    };
    // The macro begins with the tools and the layer with which it will be played.
    user.play(menu("HIDMENU_LAYDOWN") + menu("HIDMENU_NETFOCUS") + menu("MACROS_DEFMACRO") + typed("work"));
    user.send(menu("HIDMENU_MANROUTE"));
    for (const auto& [x, y] : {std::pair{10, 20}, {14, 20}, {17, 23}, {23, 23}, {26, 20}, {30, 20}})
      click(x, y);
    user.send(menu("HIDMENU_SEMROUTE"));
    click(12, 15);
    click(30, 15);
    user.send(menu("HIDMENU_SELECT"));
    // Takes the finished track of C by its middle and pulls it down from y = 15 to 12. The stops
    // on the way are handled one by one, as with a real hand.
    user.user.move(user.window(), pixel(20, 15));
    user.user.press();
    for (const int y : {14, 13, 12}) {
      user.user.advanceClock(500);
      user.user.move(user.window(), pixel(20, y));
      user.settle();
    }
    user.user.release();
    user.settle();
    user.send(menu("FILE_SAVE"));
    user.send(menu("MACROS_FINMACRO"));
    // A, B and S were not routed.
    ASSERT_EQ(totalOf(user.design()).open, 3);
    ASSERT_GT(user.net("C").length, 21 * MM);
    macro = user.scratch.read("work.rmc");
    byHand = user.scratch.read("board.rif");
  }
  // The editor is given just the name of a macro, which it plays at its start and then ends. Board
  // and macro have to be in its scratch directory before appRun().
  test_editor_t unattended({.options = {.startupMacro = "work", .endAfterMacro = true}});
  unattended.scratch.write("board.rif", HAND_WORK_BOARD);
  unattended.scratch.write("work.rmc", macro);
  EXPECT_EQ(appRun(unattended.editor, unattended.job), 0) << unattended.errors;
  EXPECT_EQ(unattended.scratch.read("board.rif"), byHand);
}

TEST(HandWork, AMacroSavesBesideTheDesignOnWhichItIsPlayed) {
  // The typed text is added to the name that is offered. `2` makes board2, and since the design
  // now has that name, `3` makes board23 for the settings.
  const auto hasSaved = [](const hand_work_t& user) {
    return fileExists(user.scratch.file("board2.rif")) && fileExists(user.scratch.file("board23.set"));
  };
  std::string macro;
  {
    hand_work_t user(HAND_WORK_BOARD);
    user.play(menu("MACROS_DEFMACRO") + typed("keep"));
    for (const auto& [command, added] : {std::pair{"FILE_SAVEAS", "2\n"}, {"FILE_SAVESETT", "3\n"}}) {
      // The command waits for a name inside send(), so the answer must be ready beforehand.
      user.user.whenIdle = [&](bool) { user.user.type(added); };
      user.send(menu(command));
    }
    user.user.whenIdle = {};
    user.send(menu("MACROS_FINMACRO"));
    EXPECT_TRUE(hasSaved(user));
    macro = user.scratch.read("keep.rmc");
  }
  // Has a scratch directory of its own, so the files are found there only if the macro does not
  // hold the path of the first design.
  hand_work_t other(HAND_WORK_BOARD);
  other.play(macro);
  EXPECT_TRUE(hasSaved(other)) << macro;
}

TEST(HandWork, ANameThatWasOnlyConfirmedIsThatOfTheDesignOnWhichAMacroIsPlayed) {
  std::string macro;
  {
    hand_work_t user(HAND_WORK_BOARD);
    user.play(menu("MACROS_DEFMACRO") + typed("keep"));
    // Return alone takes the name that is offered and types nothing of its own.
    user.user.whenIdle = [&](bool) { user.user.type("\n"); };
    user.send(menu("FILE_SAVESETT"));
    user.user.whenIdle = {};
    user.send(menu("MACROS_FINMACRO"));
    macro = user.scratch.read("keep.rmc");
  }
  hand_work_t other(HAND_WORK_BOARD);
  // Gives this design a name other than the one under which the macro was recorded, so that the
  // two can be told apart.
  other.play(menu("FILE_SAVEAS") + typed(other.scratch.file("copy")));
  std::filesystem::remove(other.scratch.file("copy.set"));  // nobody is there to let it be replaced
  other.play(macro);
  EXPECT_EQ(other.editor.messageLine->text(), "Saved copy.set") << macro;
}

// Keys and scroll bars that move the view raise no event, but what a click hits depends on it.
TEST(HandWork, AMacroIsPlayedInTheViewsInWhichItWasRecorded) {
  const auto namesOfSelection = [](hand_work_t& user) {
    std::string names;
    for (const net_t* net : selectedNets(user.design())) names += net->name();
    return names;
  };
  std::string macro, byHand;
  {
    hand_work_t user(HAND_WORK_BOARD);
    user.play(menu("MACROS_DEFMACRO") + typed("views"));
    const auto click = [&](double x, double y) {
      user.user.click(user.window(), user.pixelOf({toCoord(x * MM), toCoord(y * MM)}));
      user.settle();
    };
    // Made in the first view, before the zoom, so the macro has to carry both views and keep them
    // in order.
    click(20, 5);
    EXPECT_EQ(namesOfSelection(user), "A");
    // Called directly, without any event that a recorder of events could write down.
    for (int step = 0; step < 2; ++step) UIFzoom(GRAPHICS_WINDOW, UIF_ZOOM_IN);
    // This is 0.45 mm beside the connection of B at y = 10. How far that is in pixels depends on
    // the zoom, so a macro played in the first view could select something else.
    click(20, 10.45);
    user.send(menu("MACROS_FINMACRO"));
    byHand = namesOfSelection(user);
    EXPECT_NE(byHand, "B") << "that is too far away in this view";
    macro = user.scratch.read("views.rmc");
  }
  hand_work_t user(HAND_WORK_BOARD);
  user.play(macro);
  EXPECT_EQ(namesOfSelection(user), byHand) << macro;
}

TEST(HandWork, RoutesEndOnPlanesAndPours) {
  // G has a plane over the board; H has a pour on top, from x = 25 to 35 mm.
  hand_work_t user(
      boardText("1 X 2 P 3 Y", "0 0 0 0 P 1000 50000") + R"(
    .net "G" U S 20000 V "V" .net "H" U S 20000 V "V"
    .cop "H" 1 4 2500000 1500000 3500000 1500000 0 3500000 1500000 3500000 2500000 0
      3500000 2500000 2500000 2500000 0 2500000 2500000 2500000 1500000 0
    .pop "G" 2 4 100000 100000 4900000 100000 0 4900000 100000 4900000 4900000 0
      4900000 4900000 100000 4900000 0 100000 4900000 100000 100000 0
    .pad "V" 100 1 3 1 -30000 0 30000 0 32766 S 1 3 1 -30000 0 30000 0 32766
    .pad "F" 0 1 1 1 -60000 0 60000 0 32766 S 3 3 1 -60000 0 60000 0 32766
    .sym "S" 1 "a" 0 0 .pak "L" "S" 1 "a" "F" 15 .par "F" "L" 0 )" +
      parts("G", "F", 10) + parts("H", "F", 20) +
      R"(.com "H3" "F" "a" 3300000 2300000 0 0 .con "G" "G1" 1 "G2" 1 .con "H" "H1" 1 "H2" 1 "H3" 1 .eof )");
  // The route on the top layer ends in the middle of nowhere, but right over the plane of its net.
  // Its connection therefore begins and ends at the same place.
  const point_t inTheAir{15 * MM, 10 * MM};
  user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 10) + at("click", 15, 10) + key("e"));
  EXPECT_EQ(std::ranges::count(connectionPlaces(*findNet(user.design(), "G")), line_t{inTheAir, inTheAir}), 1)
      << "the plane lies below";
  user.send(menu("EDIT_UNDO"));

  // H1 is at x = 10, and 27 is inside the pour, which also covers the pads of H2 and H3. One track
  // is thus enough to close the net.
  user.play(menu("HIDMENU_MANROUTE") + at("click", 10, 20) + at("click", 27, 20) + menu("HIDMENU_SELECT"));
  EXPECT_EQ(user.net("H").open, 0);
  user.play(menu("HIDMENU_AROUTE") + drag(18, 20, 18, 22));
  EXPECT_EQ(totalOf(user.design()).open, 0);
  // One for each pad, down to the plane.
  EXPECT_EQ(user.net("G").vias, 2);
  // The straight route was 17 mm long, from x = 10 to 27. That it is longer now shows that the
  // drag at x = 18 has bent it.
  EXPECT_GT(user.net("H").length, 17.5 * MM);
  user.expectClean("plane_and_pour");
}

TEST(HandWork, TheViaDialogueOffersTheFirstLayerThatIsNoPlane) {
  test_editor_t user({.design = boardText("1 P 2 P 3 X 4 Y") + " .eof "});
  // The first two layers are planes. If there is another among those offered, the first such is
  // marked; with 1 and 2 alone there is none, and the first of all is taken.
  const std::pair<uic::layer_list_t, int> cases[] = {{{1, 2, 3}, 3}, {{3, 4}, 3}, {{1, 2}, 1}};
  for (const auto& [layers, marked] : cases) {
    // Has to come first, with the same layers, as the question below reads what it has marked.
    user.call("setUpViaDialog", layers);
    EXPECT_EQ(user.result<layer_t>("getLayerFromDialog", layers, uic::dialogue_id_t{VIA_DLG_ID},
                                   uic::resource_id_t{ROOT_VIA}),
              marked);
  }
}

TEST(HandWork, AHybridIsRoutedFromItsBondPadsThroughSpiralVias) {
  // A die on top with its wires bonded, and two pads on the underside, three vias away.
  hand_work_t user(boardText("1 B 2 X 3 Y 4 X 5 Y",
                             "0 0 0 0 B A 2 3 3 4 4 5 N 1000 50000 M 100000 600000 C 2 5 DESTYPE hybrid") +
                   R"(
    .net "A" U S 20000 V "V" .net "B" U S 20000 V "V"
    .pad "V" 100 2 5 1 -30000 0 30000 0 32766 S 2 5 1 -30000 0 30000 0 32766
    .pad "F" 0 2 2 1 -60000 0 60000 0 32766 S 5 5 1 -60000 0 60000 0 32766
    .sym "S" 1 "a" 0 0 .sym "D" 2 "a" 100000 -500000 100000 500000
    .pak "L" "S" 1 "a" "F" 15 .pak "D" "D" 2 "a" "F" 15 B "F" 15 B .par "F" "L" 0 .par "DIE" "D" 0
    .com "U" "DIE" "a" 1000000 2500000 0 0 bpd 1 400000 0 0 2 400000 0 0
    .com "A" "F" "a" 4000000 2000000 0 1 .com "B" "F" "a" 4000000 3000000 0 1
    .con "A" "U" 1 "A" 1 .con "B" "U" 2 "B" 1
    .rou "A" 1 2500 U 1100000 2000000 1500000 2000000 .rou "B" 1 2500 U 1100000 3000000 1500000 3000000 .eof )");
  setSpiviaToggle(user.design(), true);
  user.design().options.spiralSeparation = MM;
  // Without the option the rest would not test spiral vias at all, so the test stops here if the
  // setter has not taken it.
  ASSERT_TRUE(user.design().options.spiralVias);
  // Begins at 15, 20, where the wire of the first bond pad ends, and changes to the underside at x
  // = 25. The pad of A is reached there.
  user.play(menu("HIDMENU_MANROUTE") + at("click", 15, 20) + at("move", 25, 20) + key("v") +
            VIA_TO_LAST_LAYER);
  EXPECT_GT(user.net("A").vias, 1);
  // B is selected by a click on its open connection and then left to the autorouter.
  user.play(at("click", 40, 20) + menu("HIDMENU_SELECT") + at("click", 30, 30) + menu("HIDMENU_AROUTE"));
  EXPECT_EQ(totalOf(user.design()).open, 0);
  EXPECT_GT(user.net("B").vias, 0) << "the bond pad has no copper on the underside";
  user.expectClean("hybrid");

  // Kept before the drag, to be compared with the design after undoing, saving and loading.
  const copper_summary_t routed = summaryOf(user.design());
  // Takes hold 0.8 mm beside the middle of the bond pad and moves it 2 mm down. It ends at y = 18,
  // not at that of the pointer.
  user.play(drag(15, 20.8, 15, 18.8));
  EXPECT_LT(findComponent(user.design(), "U")->bondPads[0]->position.y, 19 * MM);
  EXPECT_EQ(user.net("A").open, 0) << "wire and track follow the bond pad";
  user.expectClean("hybrid_edited");
  user.send(menu("EDIT_UNDO"));
  user.play(menu("FILE_SAVE") + menu("FILE_REVERT"));
  // Loading may cut or order the tracks in another way, so the sums are compared and not the
  // items.
  EXPECT_TRUE(hasSameCopper(routed, user.design()));
}

}  // namespace
}  // namespace kavit::editor
