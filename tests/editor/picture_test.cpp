// What the graphics window shows, pixel by pixel.
#include <algorithm>
#include <functional>
#include <random>

#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/interaction/selection.h"
#include "design/interaction/selection_gestures.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/loaded_design.h"
#include "editor/view/design_view.h"
#include "editor/view/view_control.h"
#include "geometry/grown_box.h"
#include "router/passes/autoroute.h"
#include "runtime/failures/signals.h"
#include "runtime/program/user_interface.h"
#include "support/screenshot.h"
#include "support/test_editor.h"
#include "support/test_seed.h"
#include "tools/edit/selection_commands.h"
#include "workspace/workspace.h"

namespace kavit::editor {
namespace {

// Checks the graphics window against the board in two ways: by the colour at places given in
// millimetres, and by comparing whole pictures, either with an earlier one or with a full redraw.
// A window of fixed size shows a small board; the tests change the design, the tools, the router
// or the view, let the pending changes be drawn and look again. One test lets a seeded random user
// work and demands after each deed that the picture drawn step by step equals the full one. The
// last tests check which part of the board is in view.
constexpr coord_t MM = 100'000;
// colourAt() returns the highest number it finds, and so relies on the order: any colour beats the
// background, and the overlay beats the other colours tested here.
constexpr colour_t BACKGROUND = 0, GREEN = 2, OVERLAY = 64;

// A: a track on each layer between two pads that go through. B: one open connection. C: a pour with a hole.
const std::string PICTURED_BOARD = boardText("1 X 2 Y", "0 0 0 0 P 1000 50000") + R"(
    .net "A" U S 50000 V "V" .net "B" U S 50000 V "V" .net "C" U S 50000 V "V"
    .cop "C" 2 4 3000000 500000 4500000 500000 0 4500000 500000 4500000 2000000 0
      4500000 2000000 3000000 2000000 0 3000000 2000000 3000000 500000 0 C 1 3500000 1200000 3900000 1200000 32766
    .pad "V" 30000 1 2 1 -50000 0 50000 0 32766 S 1 2 1 -50000 0 50000 0 32766
    .pad "P" 50000 1 2 1 -150000 0 150000 0 32766 S 1 2 1 -150000 0 150000 0 32766
    .pad "F" 0 1 1 4 -200000 -100000 200000 -100000 0 200000 -100000 200000 100000 16383
      200000 100000 -200000 100000 0 -200000 100000 -200000 -100000 16383 S 2 2 1 -150000 0 150000 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .pak "L" "S" 1 "a" "F" 15 .par "T" "K" 0 .par "F" "L" 0
    .com "A1" "T" "a" 1000000 1000000 0 0 .com "A2" "T" "a" 2000000 2000000 0 0
    .com "B1" "T" "a" 1000000 4000000 0 0 .com "B2" "F" "a" 4000000 4000000 0 0
    .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1
    .rou "A" 1 50000 F 1000000 1000000 2000000 1000000 1 50000 F 2000000 1000000 2000000 2000000 .eof )";

// A test editor with a window of 640 by 480 pixels, which keeps the size of a pixel on the board,
// and with it the tolerances of the tests, the same in each run.
class screen_t : public test_editor_t {
 public:
  explicit screen_t(const std::string& text = PICTURED_BOARD)
      : test_editor_t({.design = text, .machines = plainMain(), .options = {.windowSize = {{640, 480}}}}) {}

  workspace_t& workspace() { return *editor.workspace; }
  // Changes are drawn only on demand, so this asks for them and settles before it hands out the
  // picture. It returns a reference: whoever wants to compare with a later state has to keep a
  // copy.
  const screen::surface_t& shown() {
    editor.view->drawChanges();
    settle();
    return picture();
  }
  // The highest colour at the place or a pixel beside it, so that a thin line is found.
  int colourAt(double x, double y) {
    const screen::surface_t& all = shown();
    const screen::pixel_t at = pixelOf({toCoord(x * MM), toCoord(y * MM)});
    int colour = BACKGROUND;
    // Goes through the three by three pixels around the place: i = 0 is the one at -1, -1, i = 4
    // the place itself, i = 5 its right neighbour. BACKGROUND thus means that all nine are empty.
    for (int i = 0; i < 9; ++i) colour = std::max<int>(colour, all.at(at.x + i % 3 - 1, at.y + i / 3 - 1));
    return colour;
  }

  // From the board as it is, with nothing that was kept.
  testing::AssertionResult equalsFullRedraw() {
    // A copy, since the redraw below changes the picture that shown() refers to.
    const screen::surface_t followed = shown();
    // Reports each item as changed to all listeners, then sets the same colours again and
    // repaints, so that the second picture owes nothing to earlier drawing. Items that are not
    // indexed are left out.
    for (const auto& net : design().nets)
      for (item_t* item : itemsOf(*net))
        for (design_events_t* listener : design().listeners)
          if (item->indexed) listener->itemLooksChanged(*item);
    editor.view->setColours(editor.view->colours());
    call("requestRepaint");
    if (followed == shown()) return testing::AssertionSuccess();
    // Keeps both pictures, so that a failure can be looked at.
    keepPicture("followed", followed);
    keepPicture("redrawn", picture());
    return testing::AssertionFailure() << "the picture differs from a full redraw";
  }
};

TEST(Picture, ShowsEachThingInItsColour) {
  screen_t screen;
  setCurLayer(screen.design(), 1);
  keepPicture("board", screen.shown());
  // Places in millimetres, where the board text has 100000 units to one. The track is 0.5 mm wide,
  // so 1 mm beside it is empty. The hole has a radius of 2 mm around 37, 12. The finger's round
  // end reaches 3 mm from its centre, to x = 43: 42.7 lies on it, but the corner at 42.95, 40.95
  // is outside the rounding.
  const struct {
    const char* what;
    double x, y;
    int colour;
  } places[] = {{"track", 15, 10, RED},
                {"beside it", 15, 11, BACKGROUND},
                {"pad", 10, 11, RED},
                {"connection", 25, 40, YELLOW},
                {"pour", 42, 18, GREEN},
                {"its hole", 37, 12, BACKGROUND},
                {"finger's tip", 42.7, 40, RED},
                {"finger's corner", 42.95, 40.95, BACKGROUND},
                {"outline", 25, 50, RED}};
  for (const auto& place : places) EXPECT_EQ(screen.colourAt(place.x, place.y), place.colour) << place.what;
}

TEST(Picture, AShortWideTrackBetweenNarrowOnesShowsNoGap) {
  std::string board = PICTURED_BOARD;
  const std::string track = "1 50000 F 1000000 1000000 2000000 1000000";
  // The same way from 10 to 20 mm in three pieces: the middle one is 1 mm wide but only 0.5 mm
  // long, with tracks of 0.1 mm on both sides. The check looks at its middle, 14.25.
  board.replace(board.find(track), track.size(), R"(1 10000 F 1000000 1000000 1400000 1000000
      1 100000 F 1400000 1000000 1450000 1000000 1 10000 F 1450000 1000000 2000000 1000000)");
  screen_t screen(board);
  EXPECT_EQ(screen.colourAt(14.25, 10), RED);
}

TEST(Picture, PadIsDrawnOnItsTopmostVisibleLayer) {
  screen_t screen;
  setCurLayer(screen.design(), 2);
  // The pad is on both layers and takes the colour of the current one. Once layer 2 is hidden, its
  // copper on layer 1 shows, while the pour, which is on layer 2 alone, vanishes.
  EXPECT_EQ(screen.colourAt(10, 11), GREEN);
  setLayerDisplay(screen.design(), 2, false);
  EXPECT_EQ(screen.colourAt(10, 11), RED);
  EXPECT_EQ(screen.colourAt(42, 18), BACKGROUND);
}

TEST(Picture, SelectionIsHighlightedWhileTheUserWantsIt) {
  screen_t screen;
  selectTyped(screen.design(), "A");
  EXPECT_EQ(screen.colourAt(15, 10), WHITE);
  // The net stays selected; only its look changes, and the picture has to follow that as well.
  screen.design().selection.highlight = false;
  EXPECT_EQ(screen.colourAt(15, 10), RED);
}

TEST(Picture, ShowsBehindAMessageWhatTheCommandHasDone) {
  screen_t screen;
  // The tracks of this net are fixed in the board text, and unrouting would leave them in place.
  for (item_t* item : itemsOf(*findNet(screen.design(), "A")))
    if (item->kind == item_kind_t::x_track) setObjectFixState(screen.design(), *item, fix_state_t::unfixed);
  screen.call("selectAll");
  EXPECT_EQ(screen.colourAt(15, 10.2), WHITE);
  // At 10.2 the place is off the centre line but still within the half width of 0.25 mm. The pixel
  // is worked out beforehand, so the handler has only to read it.
  const screen::pixel_t track = screen.pixelOf({15 * MM, 102 * MM / 10});
  int behindMessage = -1;
  screen.user.whenIdle = [&](bool) {
    // Reads the picture as it is. shown() would draw the pending changes itself and so hide that
    // the command had not done it. The pixel must be read before the key closes the message.
    behindMessage = screen.picture().at(track.x, track.y);
    screen.user.type("\n");
  };
  screen.call("unrouteTree");
  // The handler refers to variables that are gone before the screen is, so it must not be left in
  // place.
  screen.user.whenIdle = nullptr;
  // The starting value -1 would show that no message had come up at all.
  EXPECT_EQ(behindMessage, BACKGROUND);
}

TEST(Picture, ConnectionNeedsAnEndInView) {
  screen_t screen;
  // The connection runs from 10 to 40 mm at y = 40. This view contains its left end; the next one
  // lies between the two ends and is crossed by the line, yet shows nothing.
  frameViewRect(screen.editor, {8 * MM, 35 * MM}, {28 * MM, 45 * MM});
  EXPECT_EQ(screen.colourAt(25, 40), YELLOW);
  frameViewRect(screen.editor, {20 * MM, 35 * MM}, {30 * MM, 45 * MM});
  EXPECT_EQ(screen.colourAt(25, 40), BACKGROUND);
}

TEST(Picture, WhatChangesWhileRedrawIsSuspendedShowsAfterwards) {
  screen_t screen;
  {
    const redraw_pause_t pause;
    selectTyped(screen.design(), "A");
    // colourAt() asks for the changes to be drawn, but the pause holds them back. They must be
    // remembered, not lost, as the check after the scope shows.
    EXPECT_EQ(screen.colourAt(15, 10), RED);
  }
  EXPECT_EQ(screen.colourAt(15, 10), WHITE);
}

TEST(Picture, RubberBandLeavesNoTraceEvenAcrossARepaint) {
  screen_t screen;
  const screen::surface_t before = screen.shown();
  const point_t from{5 * MM, 10 * MM}, to{42 * MM, 30 * MM};
  screen.call("drawDynBox", from, to);
  // The place is on the upper edge of the box, halfway along the board.
  EXPECT_EQ(screen.colourAt(25, 30), OVERLAY);
  // A repaint wipes the window, so the band has to be drawn again with it. If it were left out or
  // drawn double, the undrawing below would not restore the picture.
  screen.call("requestRepaint");
  EXPECT_EQ(screen.colourAt(25, 30), OVERLAY);
  screen.call("undrawDynBox", from, to);
  EXPECT_TRUE(screen.shown() == before);
}

TEST(Picture, ExclusiveOrEndsEvenUnderAReport) {
  screen_t screen;
  setCurLayer(screen.design(), 1);
  selectTyped(screen.design(), "B");
  screen.call("autoRouteTree");
  const point_t hidden{10 * MM, 40 * MM};
  // Draws what the routing has changed before the drawing mode is touched.
  screen.shown();
  selectGraphicsView();
  // Draws a line with exclusive or inside a small clip area far from the place that is checked,
  // then goes back to copying.
  dspSetRasterOp(DSP_XOR);
  dspFlush();
  dspLimClip(hidden, {hidden.x + MM, hidden.y + MM});
  dspMove(hidden);
  dspDraw({hidden.x + MM, hidden.y});
  dspSetRasterOp(DSP_COPY);
  dspFlush();

  // With exclusive or still in force, the red of the track on the red of the pad would give 0, the
  // background.
  screen.editor.view->redrawRect(screen.editor.view->viewBox());
  EXPECT_EQ(screen.colourAt(11, 10), RED) << "the track lies on its pad";
}

TEST(Picture, ErrorLettersAndPinLabelsComeAndGo) {
  screen_t screen;
  design_t& design = screen.design();
  net_t& net = *findNet(design, "A");
  selectTyped(design, "A");
  const screen::surface_t plain = screen.shown();

  // The marker gets a place away from net A, so its letter changes pixels that were empty.
  // Clearing the errors must give exactly the picture from before.
  addItemToDesign(design, *createErrorMarker(design, 1, {25 * MM, 30 * MM}, 1, MM, 0, net.root, nullptr));
  keepPicture("letter", screen.shown());
  EXPECT_FALSE(screen.shown() == plain);
  EXPECT_TRUE(screen.equalsFullRedraw());
  screen.workspace().markers.doClearErrs();
  EXPECT_TRUE(screen.shown() == plain);

  // The design owns the information, and the pin only points to it.
  pin_info_t& pin = *design.pinInfos.emplace_back(std::make_unique<pin_info_t>());
  pin.order = "$";
  findComponent(design, "A1")->pins[0].info = &pin;
  // The labels need both, a net that is ordered and the option that shows the order.
  net.ordered = design.options.display.pinOrder = true;
  keepPicture("label", screen.shown());
  EXPECT_FALSE(screen.shown() == plain);
  design.options.display.pinOrder = false;
  EXPECT_TRUE(screen.shown() == plain);

  // A route by hand selects its net, but not the items.
  design.options.display.pinOrder = true;
  clearSelection(design);
  const screen::surface_t unselected = screen.shown();
  // The labels have to appear for the net alone, as the items do not count as selected here.
  // Clearing must remove them again.
  addNetToSelection(design, net);
  EXPECT_FALSE(screen.shown() == unselected);
  clearSelection(design);
  EXPECT_TRUE(screen.shown() == unselected);
}

// Shorter than a pixel, it is shown as a marker, which is larger than these pads.
TEST(Picture, NothingIsLeftOfAShortConnectionThatGoes) {
  // The two pads of B are moved to 0.05 mm from each other in x and y, about 0.07 mm apart, and
  // all round pads shrink to a radius of 0.2 mm, so that the marker sticks out beyond them.
  std::string board = PICTURED_BOARD;
  const auto replace = [&](const std::string& text, const std::string& by) {
    // Repeats until the text is no longer found, so the replacement must not contain the text
    // itself, or this would not end.
    for (size_t at; (at = board.find(text)) != std::string::npos;) board.replace(at, text.size(), by);
  };
  replace("150000", "20000");
  replace("\"F\" \"a\" 4000000 4000000", "\"T\" \"a\" 1005000 4005000");
  screen_t screen(board);
  const screen::surface_t open = screen.shown();
  removeAndDeleteItem(screen.design(), findNet(screen.design(), "B")->connections.front());
  // The marker must have been visible before, otherwise the comparison below would prove nothing.
  EXPECT_FALSE(screen.shown() == open);
  EXPECT_TRUE(screen.equalsFullRedraw());
}

// The least that a tool can be: it becomes active, counts as having finished a step and offers a
// fixed overlay until it is destroyed.
class showing_tool_t final : public tool_session_t {
 public:
  showing_tool_t(design_t& design, overlay_t overlay) : tool_session_t(design), overlay_(std::move(overlay)) {
    activate();
    finishStep();
  }
  // Ended here and not in the base class, because during the destructor of the base the overrides
  // of this class can no longer be called.
  ~showing_tool_t() override { end(); }
  overlay_t overlay() const override { return overlay_; }

 private:
  // This and the next have nothing to do, since the tool changes nothing in the design.
  void keep() override {}
  void takeBack() override {}
  overlay_t overlay_;
};

TEST(Picture, ShowsWhatAToolWantsUntilItEnds) {
  screen_t screen;
  design_t& design = screen.design();
  setCurLayer(design, 1);
  const screen::surface_t before = screen.shown();
  {
    overlay_t overlay;
    // The overlay refers to items by handles from the store, not by pointers.
    overlay.rubberConnection = design.store.handle(findNet(design, "B")->connections.front());
    overlay.guide = {{25 * MM, 30 * MM}, true};
    for (const item_t* item : itemsOf(*findNet(design, "A")))
      if (isTrack(item->kind)) overlay.clearances.push_back({design.store.handle(item), 2 * MM});
    // Collects the copper of the pour, which fills this box on layer 2, through the index of the
    // board.
    design.tree.visit(boxOfTwoPoints({30 * MM, 5 * MM}, {45 * MM, 20 * MM}), spanOf(1, 2),
                      [&](item_part_t& part) {
                        if (part.kind == item_kind_t::copper)
                          overlay.clearances.push_back({design.store.handle(part.item), 2 * MM});
                        return false;
                      });
    const showing_tool_t tool(design, overlay);
    keepPicture("overlay", screen.shown());
    EXPECT_EQ(screen.colourAt(25, 40), OVERLAY);
    EXPECT_EQ(screen.colourAt(25, 30), OVERLAY);
    // 1.5 mm from the centre of a track that reaches only 0.25 mm, so what is seen here is the rim
    // of the clearance. The place at x = 29 is likewise outside the pour, whose edge is at 30.
    EXPECT_EQ(screen.colourAt(15, 11.5), WHITE);
    EXPECT_EQ(screen.colourAt(29, 12), WHITE) << "a polygon has a rim, too";
    EXPECT_TRUE(screen.equalsFullRedraw());
  }
  // The tool has ended with the scope, and all that it showed must be gone.
  EXPECT_TRUE(screen.shown() == before);
}

TEST(Picture, FloodShowsOnlyOnRequestAndWhileTheSearchLasts) {
  // Passes on one of the router's reports, so that the test can look at the window in the middle
  // of a search.
  struct watcher_t : route_progress_t {
    std::function<void()> look;
    void pointsTraced(const search_t&, const std::vector<path_point_t>&) override { look(); }
  };
  for (const bool wanted : {false, true}) {
    screen_t screen;
    workspace_t& workspace = screen.workspace();
    workspace.debug.showFlood = wanted;
    bool flooded = false;
    watcher_t watcher;
    // Keeps the result over all reports: one sight of the flood is enough. The place is 7 mm from
    // the straight way at y = 40, so a colour there comes from the search and not from the
    // finished track.
    watcher.look = [&] { flooded |= screen.colourAt(25, 33) == BLUE || screen.colourAt(25, 33) == CYAN; };
    // Declared after the watcher, and so ends before it: the router is never left with a follower
    // that is gone.
    const following_t following(workspace.router.followers, watcher);
    selectTyped(screen.design(), "B");
    autoRouteSelected(workspace.router);
    EXPECT_EQ(flooded, wanted);
    EXPECT_EQ(screen.colourAt(25, 33), BACKGROUND);
  }
}

TEST(Picture, AStopEndsThePauseAfterAnExploredRegion) {
  screen_t screen;
  router_t& router = screen.workspace().router;
  // The pause is far longer than a test should take. The stop is asked for before the region is
  // reported, so the report has to come back early.
  screen.workspace().debug = {.showFlood = true, .floodDelay = 1'000'000};
  const interrupt_scope_t operation;
  askToStop();
  router.followers.tell(&route_progress_t::regionExplored, router.search, box_t{{0, 0}, {MM, MM}}, 1);
  // Ending the pause must not use up the request, because the operation around it still has to see
  // it.
  EXPECT_TRUE(checkInterrupt());
}

TEST(Picture, ShowsTheWayAndTheDelayFramesOfASearchThatIsWatched) {
  screen_t screen;
  router_t& router = screen.workspace().router;
  const screen::surface_t before = screen.shown();
  const box_t box{{20 * MM, 28 * MM}, {30 * MM, 32 * MM}};
  // Reports a frame around the box by this distance. The box ends at y = 32, so 3 mm put the edge
  // at 35 and 0 puts it on 32.
  const auto frameAt = [&](coord_t outer) {
    router.followers.tell(&route_progress_t::delayFrameChanged, router.search, delay_frame_t{box, 0, outer});
  };
  frameAt(3 * MM);
  // Nobody watches the search yet, so the report must leave no trace.
  EXPECT_TRUE(screen.shown() == before);

  screen.workspace().debug = {.stop = router_stop_t::net, .showFlood = true};
  frameAt(3 * MM);
  EXPECT_EQ(screen.colourAt(25, 35), OVERLAY);
  EXPECT_EQ(screen.colourAt(25, 32), BACKGROUND);
  frameAt(0);
  // The new frame replaces the old one, whose edge has to be wiped out.
  EXPECT_EQ(screen.colourAt(25, 35), BACKGROUND);
  EXPECT_EQ(screen.colourAt(25, 32), OVERLAY);

  screen.workspace().debug.stop = router_stop_t::route;
  // Runs 10 mm along layer 1, changes to layer 2 at 15, 25 and goes up from there. The check for
  // white is at the change.
  const std::vector<path_point_t> path{
      {{5 * MM, 25 * MM}, 1}, {{15 * MM, 25 * MM}, 1}, {{15 * MM, 35 * MM}, 2}};
  router.followers.tell(&route_progress_t::pointsTraced, router.search, path);
  keepPicture("search", screen.shown());
  EXPECT_EQ(screen.colourAt(15, 25), WHITE);
  // Two places 0.4 mm apart, since one of them can fall into a gap of the dashes.
  EXPECT_EQ(std::max(screen.colourAt(10, 25), screen.colourAt(10.4, 25)), RED) << "it is dashed";
  EXPECT_TRUE(screen.equalsFullRedraw());

  router.followers.tell(&route_progress_t::searchEnds, router.search);
  // The end of the search takes away the way as well as the frame.
  EXPECT_TRUE(screen.shown() == before);
}

// Somebody who does all sorts of things, mostly where they can be seen.
class random_user_t {
 public:
  // All choices come from this one generator, so the same seed on the same board leads to the same
  // deeds.
  random_user_t(screen_t& screen, unsigned seed) : screen_(screen), random_(testSeed(seed)) {}

  void doSomething() {
    using deed_t = void (random_user_t::*)();
    // The repeats are weights: of nine entries three are drags and two are commands. The others
    // come up once each.
    constexpr deed_t DEEDS[] = {
        &random_user_t::drag,     &random_user_t::drag,        &random_user_t::drag,
        &random_user_t::command,  &random_user_t::command,     &random_user_t::undoOrRedo,
        &random_user_t::moveView, &random_user_t::changeLooks, &random_user_t::routeByHand};
    (this->*DEEDS[below(std::size(DEEDS))])();
  }

 private:
  // From 0 to limit - 1. The limit must not be 0. With 2 it serves as a coin; with 4 it is true
  // three times out of four.
  int below(size_t limit) { return static_cast<int>(random_() % limit); }
  // Moves each coordinate by -reach up to reach - 1.
  point_t near(point_t point, coord_t reach) {
    return {point.x + below(2 * reach) - reach, point.y + below(2 * reach) - reach};
  }
  int someLayer() {
    const std::vector<int> layers = presentLayers(design_);
    return layers[below(layers.size())];
  }
  // Up to 30 times picks an item of a random net, until the centre of its box is in view. A net
  // without items leaves the last point as it was. If no try succeeds, the last point is used
  // although it is out of view.
  point_t onSomeItem() {
    point_t point;
    for (int tries = 0; tries < 30; ++tries) {
      const std::vector<item_t*> items = itemsOf(*design_.nets[below(design_.nets.size())]);
      if (!items.empty()) point = boxCentre(items[below(items.size())]->box);
      if (pointInBox(point, screen_.editor.view->viewBox())) break;
    }
    return point;
  }

  void drag() {
    tool_options_t& options = design_.options;
    options.angle = 45 * below(3);
    for (bool* option : {&options.pushing, &options.errors, &options.curvedRoutes, &options.onlineDrc,
                         &options.moveComponents})
      *option = below(2);
    point_t at = onSomeItem();
    // Not each item can be dragged. If nothing has begun, there is nothing to end, and the deed is
    // over.
    if (workspace_.drag.startMoveSegment(at) != move_start_t::started) return;
    for (int step = 0; step < 3; ++step) {
      // Each step starts from the last point, so the drag wanders instead of jumping around its
      // beginning.
      workspace_.drag.doMoveSegment(at = near(at, 2 * MM));
      // Leaves only this method when it fails; the test itself stops at the
      // ASSERT_NO_FATAL_FAILURE around the deed.
      ASSERT_TRUE(screen_.equalsFullRedraw()) << "while dragging";
    }
    // One drag in four is given up, which has to bring the old picture back.
    below(4) ? workspace_.drag.end() : workspace_.drag.cancel();
  }

  void routeByHand() {
    design_.options.display.clearance = below(2);
    // Chooses between two sets of commands. Start, step, fix and end must come from the same set,
    // so the choice is kept for the whole route.
    const bool isManual = below(2);
    point_t at = onSomeItem();
    if (!screen_.result<bool>(isManual ? "startManRtp" : "startRtp", at, false)) return;
    for (int step = 0; step < 4; ++step) {
      screen_.call(isManual ? "doManRtp" : "doRtp", at = near(at, 3 * MM));
      if (below(2)) screen_.call(isManual ? "fixManualRoute" : "fixRtp");
      // Only the manual route changes layers here, in about one step of four.
      if (isManual && below(4) == 0) screen_.call("attemptLayerSwap", static_cast<layer_t>(someLayer()));
      ASSERT_TRUE(screen_.equalsFullRedraw()) << "while routing by hand";
    }
    screen_.call(isManual ? "endManRtp" : "endRtp");
  }

  void command() {
    const point_t centre = onSomeItem();
    // A square of 12 mm around the item, unless the range of coordinates cuts it off.
    const box_t box = grownWithinRange({centre, centre}, 6 * MM);
    clearSelection(design_);
    design_.selection.mode = static_cast<selection_mode_t>(below(3));
    addAreaSelection(design_, box.ll, box.ur, false);
    ASSERT_TRUE(screen_.equalsFullRedraw()) << "after selecting";
    design_.options.widthType = width_type_t::typed;
    // From 0.25 to 2 mm in steps of a quarter. The typed width is for the command that changes
    // widths and is set back to necked afterwards.
    design_.options.widthValue = MM / 4 * (1 + below(8));
    // The first entry is there twice, so routing comes up in two commands of eight and there is
    // something for the others to work on.
    const std::function<void()> commands[] = {[&] { autoRouteSelected(workspace_.router); },
                                              [&] { autoRouteSelected(workspace_.router); },
                                              [&] { unrouteSelection(design_); },
                                              [&] { changeWidthOfSelection(workspace_.push); },
                                              [&] { unfixSelectedItems(design_); },
                                              [&] { fixSelectedItems(design_); },
                                              [&] { workspace_.markers.checkTree(); },
                                              [&] { minconTree(design_); }};
    workspace_.run("Command", commands[below(std::size(commands))]);
    design_.options.widthType = width_type_t::necked;
  }

  // Two undos for one redo on average, so the user often goes back several steps.
  void undoOrRedo() { below(3) ? workspace_.undo.undo() : workspace_.undo.redo(); }

  void moveView() {
    const point_t centre = onSomeItem();
    // The shift gives 1, 2, 4 and so on up to 32 mm on each side of the item.
    const box_t frame = grownWithinRange({centre, centre}, MM << below(6));
    below(4) ? frameViewRect(screen_.editor, frame.ll, frame.ur) : doResetMag(screen_.editor);
  }

  void changeLooks() {
    setCurLayer(design_, someLayer());
    design_.options.display.grid = below(2) ? screen_grid_t::track : screen_grid_t::off;
    design_.selection.highlight = below(4);
    // Nothing in this class takes the line back, so that later deeds also have to draw beneath a
    // rubber line.
    screen_.call("drawDynLine", onSomeItem(), onSomeItem());
  }

  // The two references after it are taken from screen_, so it has to be declared first.
  screen_t& screen_;
  workspace_t& workspace_ = screen_.workspace();
  design_t& design_ = screen_.design();
  std::mt19937 random_;
};

// KAVIT_BOARD and KAVIT_DEEDS put this to other boards, and for longer.
TEST(Picture, EqualsAFullRedrawWhateverTheUserDoes) {
  // Both are null unless set; then the example board and 120 deeds are used.
  const char *board = std::getenv("KAVIT_BOARD"), *deeds = std::getenv("KAVIT_DEEDS");
  screen_t screen(board ? contentOf(board) : exampleDesign());
  screen.user.whenIdle = [&](bool) { screen.user.type("\r"); };  // what may not be moved is told in a box
  // Gives the user tracks to drag and unroute from the start. A board from outside is taken as it
  // is.
  if (!board) {
    selectTyped(screen.design(), "*");
    autoRouteSelected(screen.workspace().router);
  }
  random_user_t user(screen, 1);
  for (int deed = 0; deed < (deeds ? std::atoi(deeds) : 120); ++deed) {
    // Adds the number of the deed to each failure, which tells how long to repeat the run.
    SCOPED_TRACE(deed);
    // A failure inside the deed ends only that method. This passes it on and stops the test.
    ASSERT_NO_FATAL_FAILURE(user.doSomething());
    ASSERT_TRUE(screen.equalsFullRedraw());
  }
  keepPicture("worked_on", screen.shown());
}

TEST(ViewControl, ZoomsAndPans) {
  screen_t screen;
  const auto view = [&] { return screen.editor.view->viewBox(); };
  const auto width = [&] { return double(view().ur.x - view().ll.x); };
  const box_t whole = view();
  // The box is 10 by 2 mm, much flatter than the window, so its width decides the view.
  screen.call("do_frame", point_t{20 * MM, 24 * MM}, point_t{30 * MM, 26 * MM});
  EXPECT_NEAR(width(), 10 * MM, MM / 2);
  // 100 units are a thousandth of a millimetre, too small to be meant as a frame, so the view
  // stays.
  screen.call("do_frame", point_t{20 * MM, 24 * MM}, point_t{20 * MM + 100, 24 * MM + 100});
  EXPECT_NEAR(width(), 10 * MM, MM / 2) << "a click rather than a box";
  screen.call("zoomIn");
  EXPECT_NEAR(width(), 5 * MM, MM / 2);
  screen.call("zoomOut");
  EXPECT_NEAR(width(), 10 * MM, MM / 2);

  // From right to left over the left half: it widens to the right.
  const box_t before = view();
  // The old view is 10 mm wide and the box covers 5 mm of it. The left edge stays and the right
  // one moves out by those 5 mm.
  screen.call("do_frame", point_t{boxCentre(before).x, before.ur.y}, before.ll);
  EXPECT_NEAR(view().ll.x, before.ll.x, MM / 2);
  EXPECT_NEAR(view().ur.x, before.ur.x + 5 * MM, MM / 2);

  centreViewOn(screen.editor, {30 * MM, 20 * MM});
  EXPECT_LT(pointDistance(boxCentre(view()), {30 * MM, 20 * MM}), MM / 2);
  selectTyped(screen.design(), "B");
  fitViewToSelection(screen.editor);
  // Both pads of B must be in view, although neither was near the place shown before.
  EXPECT_TRUE(pointInBox({10 * MM, 40 * MM}, view()) && pointInBox({40 * MM, 40 * MM}, view()));
  screen.call("doResetMag");
  EXPECT_EQ(view(), whole);
}

TEST(ViewControl, FollowsThePointer) {
  screen_t screen;
  screen.call("addToolbar");  // with the scroll bars, which do the scrolling
  screen.settle();
  const auto centre = [&] { return boxCentre(screen.editor.view->viewBox()); };
  screen.call("do_frame", point_t{20 * MM, 24 * MM}, point_t{30 * MM, 26 * MM});
  screen.user.move(screen.window(), screen.pixelOf({28 * MM, 27 * MM}));
  // The editor has to learn of the pointer's new place before the command can centre on it, and
  // the scroll bars need the second settling to move the view.
  screen.settle();
  screen.call("centreCursor");
  screen.settle();
  EXPECT_LT(pointDistance(centre(), {28 * MM, 27 * MM}), MM / 2);

  screen.call("setAutoScroll", 1);
  // The same movement is made without and with the option, so that the first round proves that the
  // option and not the pointer alone moves the view.
  for (const bool autopan : {false, true}) {
    screen.call("setAutoPanToggle", autopan);
    const point_t before = centre();
    // First well inside the view, then 0.05 mm from its right edge, so that the pointer really
    // travels towards the edge.
    for (const coord_t inset : {2 * MM, MM / 20}) {
      const point_t nearEdge{screen.editor.view->viewBox().ur.x - inset, before.y};
      screen.user.move(screen.window(), screen.pixelOf(nearEdge));
      screen.settle();
    }
    EXPECT_EQ(centre().x > before.x, autopan);
    EXPECT_TRUE(screen.equalsFullRedraw());
  }
}

TEST(ViewControl, SettingsKeepTheView) {
  screen_t screen;
  screen.call("do_frame", point_t{10 * MM, 14 * MM}, point_t{20 * MM, 16 * MM});
  const box_t saved = screen.editor.view->viewBox();
  screen.call("saveSettings", std::string("mine"));
  // Leaves the saved view, so that loading has something to bring back.
  screen.call("doResetMag");
  screen.call("loadSettings", std::string("mine"));
  const box_t view = screen.editor.view->viewBox();
  // The distances of both corners together stay below half a millimetre, so position and size are
  // checked at once.
  EXPECT_LT(pointDistance(view.ll, saved.ll) + pointDistance(view.ur, saved.ur), MM / 2);
}

}  // namespace
}  // namespace kavit::editor
