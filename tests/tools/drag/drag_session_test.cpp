/*
 * Plays drags on small boards and compares the routing that is left with an expected text. A board
 * gets its pads and tracks, is connected, and is then dragged on: the first point presses the
 * mouse, the others move it. The session stays open until end() or cancel(), so what is read
 * before that is the state in mid-drag. The text gives the two ends of each track, with "~" and
 * the bulge behind an arc. After end(), whyUnmoved() tells why an item stayed or stopped short,
 * and is empty when it arrived.
 */
#include "tools/drag/drag_session.h"

#include <functional>
#include <gtest/gtest.h>

#include "checks/clearance_check.h"
#include "design/interaction/selection.h"
#include "design/records/create_areas.h"
#include "tools/drag/drag_arc.h"
#include "tools/drag/drag_board.h"
#include "tools/edit/mitre.h"

namespace kavit {
namespace {

// A corner at (2000, 0) between pads at (0, 0) and (2000, 2000).
struct corner_drag_t : drag_board_t {
  net_t& a = net("A");
  pad_item_t &left = pad(a, {0, 0}), &top = pad(a, {2000, 2000});
  track_item_t& across = track(a, {0, 0}, {2000, 0});
  track_item_t& up = track(a, {2000, 0}, {2000, 2000});

  corner_drag_t() : drag_board_t("U") { connect(); }
  // With 1000 cut from each leg the diagonal runs from (1000, 0) to (2000, 1000). The cases that
  // call this therefore take it at (1500, 500), its middle.
  void cutCorner() {
    design.options.mitreMax = 1000;
    selectNets(design, "A");
    mitreSelectedNets(design);
  }
};

TEST(Dragging, FollowsTheCursorInEveryMode) {
  using points_t = std::initializer_list<point_t>;
  const struct {
    const char* what;
    // 0 lets tracks run in any direction; 45 and 90 are the steps in which they turn.
    int angle;
    std::function<void(corner_drag_t&)> prepare;
    // Results land on the grid: a pointer at (1000, 310) brings a level track to y = 300. A
    // diagonal is laid through the pointer: (1700, 400) is on the one from (1300, 0) to (2000,
    // 700).
    points_t points;
    // A bulge is the angle of the arc, 16383 for half a circle and 8192 for a quarter. The half
    // circle comes from a chord of 2000 with the pointer 1000 from its middle.
    std::string routing;
  } cases[] = {
      {"a track at right angles",
       90,
       {},
       {{1000, 0}, {1000, 310}},
       "0,0-0,300 0,300-2000,300 2000,300-2000,2000"},
      {"a track at any angle",
       0,
       {},
       {{1000, 0}, {1000, 310}, {1210, 420}},
       "0,0-1200,400 1200,400-2000,0 2000,0-2000,2000"},
      {"a corner at any angle", 0, {}, {{2000, 0}, {2210, -320}}, "0,0-2200,-300 2000,2000-2200,-300"},
      {"a corner at right angles",
       90,
       {},
       {{2000, 0}, {1600, 100}},
       "0,0-1600,0 1600,0-1600,2000 1600,2000-2000,2000"},
      {"a corner inwards at 45 degrees",
       45,
       {},
       {{2000, 0}, {1700, 400}},
       "0,0-1300,0 1300,0-2000,700 2000,700-2000,2000"},
      {"a corner outwards at 45 degrees",
       45,
       {},
       {{2000, 0}, {2300, -400}},
       "0,-400-0,0 0,-400-2000,-400 2000,-400-2000,2000"},
      {"a diagonal inwards",
       45,
       [](auto& b) { b.cutCorner(); },
       {{1500, 500}, {1300, 700}},
       "0,0-600,0 600,0-2000,1400 2000,1400-2000,2000"},
      {"a diagonal outwards",
       45,
       [](auto& b) { b.cutCorner(); },
       {{1500, 500}, {1600, 400}, {1700, 300}},
       "0,0-1400,0 1400,0-2000,600 2000,600-2000,2000"},
      {"a diagonal out to its corner",
       45,
       [](auto& b) { b.cutCorner(); },
       {{1500, 500}, {2100, -100}},
       "0,0-2000,0 2000,0-2000,2000"},
      {"past a pad that stays",
       90,
       [](auto& b) {
         // The pad's centre is 300 beyond y = 100. The whole track stops there, although the
         // pointer asks for 600.
         b.pad(b.net("B"), {300, 400});
       },
       {{1500, 0}, {1500, 600}},
       "0,0-0,100 0,100-2000,100 2000,100-2000,2000"},
      {"past it as far as there is room",
       90,
       [](auto& b) {
         b.pad(b.net("B"), {300, 400});
         // Now only the piece beside the pad stays at y = 100. From x = 600 on the track goes to
         // 600, where the pointer is.
         b.design.options.contour = true;
       },
       {{1500, 0}, {1500, 600}},
       "0,0-0,100 0,100-600,100 600,100-600,600 600,600-2000,600 2000,600-2000,2000"},
      {"over it with errors",
       90,
       [](auto& b) {
         b.pad(b.net("B"), {300, 400});
         // The track may then lie at y = 400, right through the pad's centre.
         b.design.options.errors = true;
       },
       {{1500, 0}, {1500, 400}},
       "0,0-0,400 0,400-2000,400 2000,400-2000,2000"},
      {"an arc through the cursor",
       0,
       [](auto& b) { b.design.options.curvedRoutes = true; },
       {{1000, 0}, {1000, -1000}},
       "0,0-2000,0~16383 2000,0-2000,2000"},
      {"a rounded corner",
       0,
       [](auto& b) { b.design.options.curvedRoutes = true; },
       {{2000, 0}, {1600, 400}},
       "0,0-700,0 700,0-2000,1300~8192 2000,1300-2000,2000"},
      {"a rounded corner made square again",
       0,
       [](auto& b) { b.design.options.curvedRoutes = true; },
       {{2000, 0}, {1600, 400}, {2010, -10}},
       "0,0-2000,0 2000,0-2000,2000"},
  };
  for (const auto& c : cases) {
    corner_drag_t board;
    board.design.options.angle = c.angle;
    if (c.prepare) c.prepare(board);
    EXPECT_EQ(board.drag(c.points), move_start_t::started) << c.what;
    board.session.end();
    EXPECT_EQ(routing(board.a), c.routing) << c.what;
    // This does not look at distances to other nets: the case that goes over a pad passes as well.
    EXPECT_EQ(netFaults(board.a), "") << c.what;
  }
}

TEST(Dragging, TracksAtOddAnglesFollowWhateverTheAngles) {
  const struct {
    const char* what;
    point_t left;  // the pad from where a track leads to the corner at (2000, 0)
    // In the second case the pointer passes (2000, 600), where the track from (0, 600) lies level
    // for a moment. It must not be held to right angles from then on.
    std::initializer_list<point_t> points;
    std::string routing;
  } cases[] = {
      {"their corner", {0, 600}, {{2000, 0}, {2300, 500}}, "0,600-2300,500 2300,500-4000,1000"},
      {"past where one of them is straight",
       {0, 600},
       {{2000, 0}, {2000, 600}, {2300, 900}},
       "0,600-2300,900 2300,900-4000,1000"},
      {"one of them",
       {0, 0},
       {{3000, 500}, {3000, 600}, {2500, 1500}},
       "0,0-2000,0 2000,0-2500,1500 2500,1500-4000,1000"},
      {"its corner with a straight one", {0, 0}, {{2000, 0}, {2300, 0}}, "0,0-2300,0 2300,0-4000,1000"},
      {"its corner with a diagonal",
       {1000, 1000},
       {{2000, 0}, {2500, -500}},
       "1000,1000-2500,-500 2500,-500-4000,1000"},
  };
  for (const auto& c : cases)
    for (const int angle : {45, 90}) {
      drag_board_t board("U");
      net_t& a = board.net("A");
      board.pad(a, c.left);
      board.pad(a, {4000, 1000});
      board.track(a, c.left, {2000, 0});
      board.track(a, {2000, 0}, {4000, 1000});
      board.connect();
      board.design.options.angle = angle;
      board.drag(c.points);
      board.session.end();
      EXPECT_EQ(routing(a), c.routing) << c.what << " at " << angle;
      EXPECT_EQ(board.session.whyUnmoved(), "");
    }
}

TEST(Dragging, NoArcGoesRoundTheWorld) {
  EXPECT_EQ(bulgeThrough({0, 0}, {100000, 0}, {50000, -50000}), FULL_CIRCLE / 2);
  // The pointer is 150000 from a chord whose half is 50000, so the arc spans 4 * atan(3), about
  // 286 degrees or 0.795 of a full circle.
  EXPECT_EQ(bulgeThrough({0, 0}, {100000, 0}, {50000, -150000}), 26054) << "a long way may be meant";
  // A point behind the end and almost in line with the chord would need nearly a whole circle. The
  // bulge of 0 makes the track straight instead.
  EXPECT_EQ(bulgeThrough({0, 0}, {100000, 0}, {200000, 1}), 0);
  EXPECT_EQ(bulgeThrough({0, 0}, {100000, 0}, {200000, 1000}), 0)
      << "its bulge could not tell how far it goes";
}

TEST(Dragging, ViasTakeTheAxesInTurns) {
  drag_board_t board("XY");
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {2000, 2000});
  board.track(net, {0, 0}, {2000, 0});
  const pad_item_t& via = board.via(net, {2000, 0});
  board.track(net, {2000, 0}, {2000, 2000}, 2);
  board.connect();
  board.design.options.angle = 90;
  // One move changes one axis: (2300, 300) first gives (2300, 0). The next pointer is at x = 2600,
  // but it is the turn of y, which gives (2300, 300).
  board.drag({{2000, 0}, {2300, 300}});
  EXPECT_EQ(via.position, (point_t{2300, 0}));
  board.session.doMoveSegment({2600, 300});
  EXPECT_EQ(via.position, (point_t{2300, 300}));
  board.session.end();
  EXPECT_EQ(netFaults(net), "");
}

TEST(Dragging, TellsThatAnItemStopsShortOfThePointer) {
  drag_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  board.pad(a, {0, 0});
  board.track(a, {0, 0}, {2000, 0});
  board.via(a, {2000, 0});
  const auto via = [&] {  // what is tried and taken back is a new item
    const std::vector<item_t*> items = itemsOf(a);
    return referencePoint(
        **std::ranges::find_if(items, [](const item_t* item) { return item->kind == item_kind_t::via; }));
  };
  // Fixed, and much longer than the moves here, so that it is neither pushed nor passed. The
  // targets at x = 6000 lie behind it.
  board.track(b, {4000, -5000}, {4000, 5000}).fixState = fix_state_t::fixed;
  board.connect();
  board.design.options.angle = 90;
  for (const auto& [to, why] :
       {std::pair(point_t{3000, 1000}, ""), {{6000, 1000}, "No room to go farther"}}) {
    board.drag({via(), to});
    board.session.end();
    EXPECT_EQ(board.session.whyUnmoved(), why);
    EXPECT_EQ(via().y, 1000);
  }
  board.design.options.angle = 0;
  // The track is taken at y = 1000, where both rounds have left it. There is room for the move to
  // 2000, but not for the one that follows.
  board.drag({{500, 1000}, {500, 2000}, {6000, 2000}});
  board.session.end();
  EXPECT_EQ(board.session.whyUnmoved(), "No room to go farther") << routing(a);
}

TEST(Dragging, BringsATrackToThePointerAlsoWhenItIsTakenAtItsEdge) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {0, 0});
  board.pad(a, {2000, 0});
  board.track(a, {0, 0}, {2000, 0}, 1, 600);
  board.connect();
  board.design.options.angle = 90;
  // The track reaches 300 to each side, so it is taken 250 from its middle. It ends at y = 1000
  // under the pointer, and not at 750, as it would if that offset were kept.
  board.drag({{1000, 250}, {1000, 1000}});
  board.session.end();
  EXPECT_EQ(board.session.whyUnmoved(), "");
  EXPECT_NE(routing(a).find("0,1000-2000,1000"), std::string::npos) << routing(a);
}

// Tracks that are wider than their pad or via count as copper only as far as that reaches.
TEST(Dragging, KeepsDistances) {
  const struct {
    const char* what;
    int angle;
    void (*build)(drag_board_t& board, net_t& wide, net_t& other);
    std::initializer_list<point_t> points;
  } cases[] = {
      {"bent",
       90,
       [](drag_board_t& board, net_t& wide, net_t& other) {
         board.design.options.curvedRoutes = true;
         board.track(wide, {3700, 1000}, {3700, 1600}, 1, 400);
         board.pad(wide, {3700, 1600});
         board.pad(other, {3700, 400});
       },
       {{3700, 1600}, {4620, 1980}}},
      {"an arc by its end",
       0,
       [](drag_board_t& board, net_t& wide, net_t& other) {
         board.pad(wide, {2200, 1400});
         board.track(wide, {2200, 1400}, {4300, 1400}, 1, 400, 8000);
         board.pad(other, {2300, 800});
       },
       {{4300, 1400}, {4030, 1160}}},
      {"a via away from a short track",
       90,
       [](drag_board_t& board, net_t& wide, net_t& other) {
         board.pad(wide, {0, 0});
         board.track(wide, {0, 0}, {0, 100}, 1, 400);
         board.via(wide, {0, 100});
         // Taken whole, the wide track's end at the pad would reach y = -200, only 15 from this
         // track's edge at -215, where 110 is demanded. The board is clear all the same, since
         // only what the pad reaches counts there.
         board.track(other, {-1500, -255}, {1500, -255}, 1, 80);
         for (auto& rule : board.design.description.spacings)
           if (rule.code == TRACK_TRACK) rule.value = 110;
         buildSpacingTables(board.design);
       },
       {{0, 100}, {130, 380}}},
      {"a via onto a fixed track",
       90,
       [](drag_board_t& board, net_t& wide, net_t& other) {
         setObjectFixState(board.track(wide, {0, -2800}, {0, 0}, 1, 400), fix_state_t::fixed);
         board.via(wide, {0, 0});
         board.track(other, {-1000, 300}, {1000, 300});
       },
       {{0, 0}, {0, -950}}},
      {"a track that slides onto another one",
       90,
       [](drag_board_t& board, net_t& wide, net_t& other) {
         board.design.options.slide = true;
         board.track(other, {300, 600}, {900, 600}, 1, 200);
         board.pad(wide, {600, 1300});
         // Three sides of a box: from the pad left to x = 0, down to y = 300 and right again. The
         // other net's track at y = 600 reaches in between them from x = 300.
         for (const line_t& line :
              {line_t{{0, 1300}, {600, 1300}}, line_t{{0, 300}, {0, 1300}}, line_t{{0, 300}, {600, 300}}})
           board.track(wide, line.start, line.end);
       },
       {{600, 1300}, {670, 740}, {320, 70}}},
      {"a via inside the bend of an arc",
       90,
       [](drag_board_t& board, net_t& wide, net_t& other) {
         board.via(wide, {150, 2150});
         // The minus sign bends the arc to the other side, and 30679 is about 337 degrees, almost
         // a full circle.
         board.track(other, {1000, 1500}, {4000, 1500}, 1, 200, -30679);
       },
       {{150, 2150}, {-350, 2390}}},
  };
  for (const auto& c : cases) {
    drag_board_t board("U");
    c.build(board, board.net("wide"), board.net("other"));
    board.connect();
    board.design.options.angle = c.angle;
    // Without a clear board to begin with, the check after the drag could not tell what the drag
    // did.
    ASSERT_TRUE(itemsAreClear(board.design, itemsOf(board.net("wide")))) << c.what;
    EXPECT_EQ(board.drag(c.points), move_start_t::started) << c.what;
    board.session.end();
    EXPECT_TRUE(itemsAreClear(board.design, itemsOf(board.net("wide"))))
        << c.what << ": " << routing(board.net("wide"));
  }
}

TEST(Dragging, ACornerBetweenPadsOffTheGridSlidesAsOnIt) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {91, 5014});
  board.pad(a, {1591, 5014});
  board.track(a, {91, 5014}, {91, 3514});
  board.track(a, {91, 3514}, {1591, 5014});
  board.connect();
  board.design.options.angle = 45;
  // The pads hold the upright tracks at x = 91 and 1591, so only y can take the grid: 3284 becomes
  // 3300. The diagonal rises by its width of 1500 and ends at 4800.
  board.drag({{91, 3514}, {301, 3284}});
  board.session.end();
  EXPECT_EQ(routing(a), "91,3300-91,5014 91,3300-1591,4800 1591,4800-1591,5014");
}

TEST(Dragging, AViaThatIsDraggedBackAlongItsTrackLeavesNoSpur) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {0, 40});
  board.track(a, {0, 40}, {2960, 40});
  board.track(a, {2960, 40}, {3000, 0});
  board.via(a, {3000, 0});
  board.connect();
  board.design.options.angle = 90;
  // Once the via hangs at x = 1500, the track from there to x = 2960 leads to nothing. That
  // stretch would be the spur.
  board.drag({{3000, 0}, {3000, -1000}, {1500, -1000}});
  board.session.end();
  EXPECT_EQ(routing(a), "0,40-1500,40 1500,-1000-1500,40");
  EXPECT_EQ(netFaults(a), "");
}

TEST(Dragging, ACornerDrawnBackOverItsTracksLeavesNoSpur) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {6000, 0});
  board.pad(a, {6000, 2700});
  const std::vector<point_t> way{{6000, 0}, {0, 0}, {0, 2700}, {6000, 2700}};
  for (size_t i = 1; i < way.size(); ++i) board.track(a, way[i - 1], way[i]);
  board.connect();
  board.design.options.angle = 45;
  // The last pointer is beyond the upper track. One diagonal is left, from the pad at (6000, 0) by
  // 2700 each way to (3300, 2700), and the upper track begins only there.
  board.drag({{0, 0}, {1200, 1000}, {2400, 2100}, {3600, 3200}, {4800, 4200}});
  board.session.end();
  EXPECT_EQ(routing(a), "3300,2700-6000,0 3300,2700-6000,2700");
}

// Only what leads nowhere else goes.
TEST(Dragging, ACornerDraggedAcrossItsOwnTrackLeavesNoRing) {
  for (const bool hasBranch : {false, true}) {
    drag_board_t board("U");
    net_t& a = board.net("A");
    board.pad(a, {0, 0});
    board.pad(a, {6000, 2000});
    const std::vector<point_t> way{{0, 0}, {3000, 0}, {3000, 4000}, {5000, 4000}, {5000, 2000}, {6000, 2000}};
    for (size_t i = 1; i < way.size(); ++i) board.track(a, way[i - 1], way[i]);
    // The dragged track crosses x = 3000 at y = 2000, which closes a ring through (3000, 4000).
    // With a pad at that corner the ring leads somewhere and stays; without it, all that is above
    // y = 2000 goes.
    if (hasBranch) board.pad(a, {3000, 4000});
    board.connect();
    board.design.options.angle = 90;
    board.drag({{5000, 2000}, {1000, 2000}});
    board.session.end();
    EXPECT_EQ(routing(a), hasBranch
                              ? "0,0-3000,0 1000,2000-1000,4000 1000,2000-6000,2000 1000,4000-3000,4000 "
                                "3000,0-3000,4000"
                              : "0,0-3000,0 3000,0-3000,2000 3000,2000-6000,2000");
    EXPECT_EQ(netFaults(a), "");
  }
}

// Also one that is only pushed aside.
TEST(Dragging, AWideTrackIsJoinedByWideOnesWhereThereIsRoom) {
  for (const bool isPushed : {false, true})
    for (const bool hasRoom : {true, false}) {
      drag_board_t board("U");
      net_t& a = board.net("A");
      board.track(a, {-3000, 0}, {0, 0});
      board.track(a, {0, 0}, {3000, 0}, 1, 400);
      board.track(a, {3000, 0}, {3000, -3000}, 1, 400);
      // The joining track begins at (0, 0). At a width of 400 its end would reach y = -200, too
      // near a pad that is centred at -300, so it gets 100.
      if (!hasRoom) board.pad(board.net("B"), {0, -300});
      if (isPushed) board.track(board.net("C"), {1000, -500}, {2000, -500});
      board.connect();
      board.design.options.angle = 90;
      board.design.options.pushing = true;
      isPushed ? board.drag({{1500, -500}, {1500, -100}}) : board.drag({{1500, 0}, {1500, 1000}});
      board.session.end();
      // Of the track that stands on x = 0, between the narrow track and the wide one that was
      // moved. It stays 0 if there is none.
      coord_t width = 0;
      for (const item_t* item : itemsOf(a))
        if (isTrack(item->kind) && asTrack(*item).edge.start.x == 0 && asTrack(*item).edge.end.x == 0)
          width = asTrack(*item).width;
      EXPECT_EQ(width, hasRoom ? 400 : 100) << routing(a);
    }
}

TEST(Dragging, ANarrowPieceThatAWideTrackHidesIsNotDrawnOut) {
  for (const bool moves : {false, true}) {
    drag_board_t board("U");
    net_t& a = board.net("A");
    board.pad(a, {-3000, 0});
    board.pad(a, {3000, 10});
    board.track(a, {-3000, 0}, {0, 0}, 1, 400);
    // Ten long and 100 wide, this piece lies within the wide ends around it, which reach 200.
    // Drawn out to y = 1000 it would be a narrow neck, so a wide track takes its place.
    board.track(a, {0, 0}, {0, 10});
    board.track(a, {0, 10}, {3000, 10}, 1, 400);
    board.connect();
    board.design.options.angle = 90;
    board.drag({{1500, 10}, {1500, moves ? 1000 : 10}});
    board.session.end();
    EXPECT_EQ(routing(a), moves ? "-3000,0-0,0 0,0-0,1000 0,1000-3000,1000 3000,10-3000,1000"
                                : "-3000,0-0,0 0,0-0,10 0,10-3000,10");
    const std::vector<item_t*> items = itemsOf(a);
    EXPECT_EQ(
        std::ranges::count_if(
            items, [](const item_t* item) { return isTrack(item->kind) && asTrack(*item).width == 100; }),
        moves ? 0 : 1);
    EXPECT_EQ(board.undo.canUndo(), moves);
  }
}

TEST(Dragging, ATrackThatIsDroppedOnAnotherOfItsNetBecomesOneWithIt) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  for (const point_t at : {point_t{0, 0}, {6000, 0}, {-2000, 2000}, {8000, 2000}}) board.pad(a, at);
  board.track(a, {0, 0}, {6000, 0});
  board.track(a, {-2000, 2000}, {8000, 2000});
  board.track(a, {0, 0}, {0, -1000});
  board.track(a, {0, -1000}, {-2000, -1000});
  board.track(a, {-2000, -1000}, {-2000, 2000});
  board.connect();
  board.design.options.angle = 90;
  // Both tracks then cover y = 2000 from x = 0 to 6000, and the text has that stretch once, split
  // where the leg from (6000, 0) arrives. No leg stands on x = 0, because the way round by (-2000,
  // -1000) already joins that pad.
  board.drag({{3000, 0}, {3000, 2000}});
  board.session.end();
  EXPECT_EQ(routing(a),
            "-2000,-1000--2000,2000 -2000,-1000-0,-1000 -2000,2000-6000,2000 0,-1000-0,0 "
            "6000,0-6000,2000 6000,2000-8000,2000");
  EXPECT_EQ(netFaults(a), "");
}

// Boards that come from elsewhere have narrow tracks on wide ones.
TEST(Dragging, TracksThatLieOnEachOtherElsewhereStayAsTheyAre) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  for (const point_t at : {point_t{0, 0}, {9000, 0}, {0, 5000}}) board.pad(a, at);
  board.track(a, {0, 0}, {9000, 0}, 1, 300);
  board.track(a, {4000, 0}, {9000, 0}, 1, 100);
  board.track(a, {0, 0}, {0, 5000});
  board.connect();
  // The upright track is taken, which is in the same net but apart from the doubled pair. The
  // narrow track from x = 4000 is therefore still listed beside the wide one.
  board.drag({{0, 2500}, {500, 2500}});
  board.session.end();
  EXPECT_EQ(routing(a), "0,0-500,2500 0,0-9000,0 0,5000-500,2500 4000,0-9000,0");
}

TEST(Dragging, ACornerInAPadIsNotDrawnOutOfIt) {
  // At the pad's centre nothing can be taken; at (0, 80), on the long track, the drag starts. In
  // both cases the corner at (0, 0), 30 from that centre, has to stay.
  for (const auto& [grip, started] :
       {std::pair(point_t{-30, 0}, move_start_t::nothingThere), {{0, 80}, move_start_t::started}}) {
    drag_board_t board("U");
    net_t& a = board.net("A");
    board.pad(a, {-30, 0});
    board.track(a, {-30, 0}, {0, 0});
    board.track(a, {0, 0}, {0, 3000});
    board.connect();
    board.design.options.angle = 90;
    EXPECT_EQ(board.drag({grip, {0, -1000}}), started);
    board.session.end();
    EXPECT_EQ(routing(a), "-30,0-0,0 0,0-0,3000");
  }
}

TEST(Dragging, ABondPadMovesAlsoWhereAShortTrackHidesInIt) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  pad_item_t& pad = *createPadItem(board.design, a.groups, &board.roundPad(board.RADIUS), {0, 0}, nullptr, 0,
                                   0, spanOf(1, 1), fix_state_t::unfixed);
  addItemToDesign(board.design, pad);
  board.track(a, {0, 0}, {80, 0});
  board.track(a, {80, 0}, {80, 3000});
  board.connect();
  // The pointer moves by 1000 and so does the pad, although it is taken 40 from its centre.
  EXPECT_EQ(board.drag({{-40, 0}, {960, 0}}), move_start_t::started);
  board.session.end();
  EXPECT_EQ(pad.position, (point_t{1000, 0}));
}

TEST(Dragging, CancelledMovesLeaveNoTrace) {
  // A limit of 0 leaves no step to undo, yet cancel() still has to bring the routing back and must
  // leave the limit as it was.
  for (const int limit : {0, 5}) {
    corner_drag_t board;
    board.design.options.angle = 90;
    board.design.options.undoLimit = limit;
    board.drag({{1000, 0}, {1000, 300}});
    board.session.end();
    const std::string before = routing(board.a);
    board.drag({{2000, 1000}, {2300, 1000}, {2600, 1500}});
    // Shows that the drag has moved something, without which the comparison after cancel() would
    // prove nothing.
    EXPECT_NE(routing(board.a), before);
    board.session.cancel();
    EXPECT_EQ(routing(board.a), before);
    EXPECT_FALSE(board.undo.canRedo());
    EXPECT_FALSE(board.session.isActive());
    EXPECT_EQ(board.design.options.undoLimit, limit);
    EXPECT_EQ(board.undo.canUndo(), limit > 0) << "the move before is still there";
  }
}

// On its way the pointer is still over what the track lies on.
TEST(Dragging, DrawsTracksOutOfTheirErrors) {
  const auto hole = [](drag_board_t& b) {
    const outline_t edge = board_fixture_t::rectangle({{-9000, -9000}, {9000, 9000}});
    b.design.description.boardOutline = rif_outline_rec_t{{edge}, {{circleEdge({1000, 300}, 600)}}};
    createAreaItems(b.design);
  };
  const auto foreignPad = [](drag_board_t& b) { b.pad(b.net("B"), {1000, 300}, {}, 600); };
  const auto obstacles = {std::function<void(drag_board_t&)>(hole),
                          std::function<void(drag_board_t&)>(foreignPad)};
  for (const auto& addObstacle : obstacles)
    for (const int angle : {0, 45, 90})
      for (const bool slide : {false, true})
        for (const coord_t to : {-700, 1700}) {
          drag_board_t board("U");
          net_t& a = board.net("A");
          for (const coord_t x : {-1000, 3000}) {
            board.pad(a, {x, 2000});
            board.track(a, {x, 2000}, {x, 0});
          }
          board.track(a, {-1000, 0}, {3000, 0});
          addObstacle(board);
          board.connect();
          board.design.options.angle = angle;
          board.design.options.slide = slide;
          // The pointer stops at a third of the way, at -233 or 566. A drag that gave up there
          // would never come to -700 or 1700.
          board.drag({{1000, 0}, {1000, to / 3}, {1000, to}});
          board.session.end();
          EXPECT_EQ(board.session.whyUnmoved(), "");
          EXPECT_EQ(netFaults(a), "");
          for (item_t* item : itemsOf(a)) EXPECT_TRUE(itemIsClear(board.design, *item)) << routing(a);
        }
}

TEST(Dragging, ItsConnectionToAPlaneStaysBesideAPad) {
  drag_board_t board("UU");
  net_t& a = board.net("A");
  a.hasPlane = true;
  board.area(item_kind_t::power_plane, a, {{-5000, -5000}, {5000, 5000}}, spanOf(2, 2));
  pad_item_t& pad = board.pad(a, {0, 0}, spanOf(1, 1));
  pad.kind = item_kind_t::bond_pad;
  pad.fixState = fix_state_t::unfixed;
  board.connect();
  board.drag({{0, 0}, {3000, 0}});
  board.session.end();
  EXPECT_EQ(pad.position, (point_t{3000, 0}));
  // A connection that had kept its old end would now be 3000 long.
  ASSERT_EQ(a.connections.size(), 1u);
  EXPECT_LE(itemLength(*a.connections.front()), 100);
}

TEST(Dragging, TellsWhyAnItemStays) {
  corner_drag_t board;
  board.across.fixState = fix_state_t::fixed;
  EXPECT_EQ(board.drag({{1000, 0}}), move_start_t::refused);
  EXPECT_EQ(board.drag({{1000, 500}}), move_start_t::nothingThere);
  // This point is on the fixed track and at the corner. The fixed track keeps its end at (2000,
  // 0), and a new piece from there to (2100, 100) joins the free one.
  EXPECT_EQ(board.drag({{1990, 0}, {2100, 100}}), move_start_t::started) << "the other track is free";
  board.session.end();
  EXPECT_EQ(routing(board.a), "0,0-2000,0 2000,0-2100,100 2000,2000-2100,100");
  EXPECT_EQ(netFaults(board.a), "");
}

TEST(Dragging, ALooseEndTellsHowItIsLengthened) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {0, 0});
  board.track(a, {0, 0}, {2000, 0});
  board.connect();
  board.design.options.angle = 45;
  // The pull is along the track, where a sideways move has nothing to do. The drag starts all the
  // same, and only whyUnmoved() tells the user what to do instead.
  EXPECT_EQ(board.drag({{2000, 0}, {2600, 0}}), move_start_t::started);
  board.session.end();
  EXPECT_EQ(board.session.whyUnmoved(), "x lengthens a track from its end");
}

TEST(Dragging, WhatEndsWhereItWasLeavesNoStep) {
  const struct {
    // In the first three cases 30 rounds to 0 on the grid, 500 is along the track, and the last
    // pointer is back at y = 0. All of them end at the old place, for the same reason.
    std::initializer_list<point_t> points;
    bool isBlocked;
    const char* why;
    bool isCurved = false;
  } cases[] = {{{{1000, 0}, {1000, 30}}, false, "Tracks move sideways, by the grid"},
               {{{1000, 0}, {1500, 0}}, false, "Tracks move sideways, by the grid"},
               {{{1000, 0}, {1000, 300}, {1000, 0}}, false, "Tracks move sideways, by the grid"},
               {{{1000, 0}, {1000, 300}}, true, "No room to move it there"},
               {{{2000, 0}, {2300, -300}}, false, "Curved corners: drag it inwards", true}};
  for (const auto& [points, isBlocked, why, isCurved] : cases) {
    corner_drag_t board;
    board.design.options.angle = 90;
    board.design.options.curvedRoutes = isCurved;
    board.across.fixState = fix_state_t::preroute;  // as after loading
    // Longer than the dragged track at both ends, so that a move to y = 300 would have to cross
    // it.
    if (isBlocked) board.track(board.net("B"), {-100, 200}, {2100, 200}).fixState = fix_state_t::fixed;
    const std::string before = routing(board.a);
    EXPECT_EQ(board.drag(points), move_start_t::started);
    board.session.end();
    EXPECT_EQ(routing(board.a), before);
    EXPECT_EQ(board.session.whyUnmoved(), why);
    EXPECT_FALSE(board.undo.canUndo()) << why;
  }
}

// Two tracks that hang between pads, the lower one from below and the upper one from above.
struct slide_board_t : drag_board_t {
  net_t &lower = net("LOWER"), &upper = net("UPPER");
  track_item_t& bar = hang(upper, {1000, 4000}, {4000, 4000}, 1700);

  slide_board_t() : drag_board_t("U") {
    hang(lower, {0, 0}, {5000, 0}, 1000);
    design.options.angle = 90;
    design.options.slide = true;
  }
  // Draws a bar at the given level and a leg to it from each of the two pads. The lower bar runs
  // at y = 1000 above pads at 0, the upper one at 1700 below pads at 4000.
  track_item_t& hang(net_t& owner, point_t a, point_t b, coord_t level) {
    for (const point_t end : {a, b}) {
      pad(owner, end);
      track(owner, end, {end.x, level});
    }
    return track(owner, {a.x, level}, {b.x, level});
  }
  // Where the two bars are after the lower one was dragged to a level.
  std::pair<coord_t, coord_t> slideTo(coord_t level) {
    // Connects only here, so that a case can first add its own items.
    connect();
    drag({{2500, 1000}, {2500, level}});
    session.end();
    for (const net_t* net : {&lower, &upper}) EXPECT_EQ(netFaults(*net), "");
    return {levelOf(lower), levelOf(upper)};
  }
  // Takes the first level track. The legs are upright, so this is the bar; 0 if the net has none.
  static coord_t levelOf(const net_t& net) {
    for (const item_t* item : itemsOf(net))
      if (item->kind == item_kind_t::x_track) return asTrack(*item).edge.start.y;
    return 0;
  }
};

TEST(Sliding, DrivesParallelTracksOrStopsBeforeThem) {
  // The bars are 100 wide and keep their middles 200 apart. A pointer at 1640 asks for 1600:
  // without pushing the lower bar stops at 1500, below 1700, and with pushing it gets there and
  // drives the upper one to 1800.
  const struct {
    const char* what;
    std::function<void(slide_board_t&)> prepare;
    coord_t to;
    std::pair<coord_t, coord_t> levels;
  } cases[] = {
      {"free", {}, 1440, {1400, 1700}},
      {"no pushing", {}, 1640, {1500, 1700}},
      {"pushing", [](auto& b) { b.design.options.pushing = true; }, 1640, {1600, 1800}},
      {"pushing against something fixed",
       [](auto& b) {
         b.design.options.pushing = true;
         b.bar.fixState = fix_state_t::fixed;
       },
       1640,
       {1500, 1700}},
      {"pushing against something that stops behind",
       [](auto& b) {
         b.design.options.pushing = true;
         // The area begins at y = 1900, so the upper bar can only be driven to 1800. That holds
         // the lower one at 1600, although 1940 is asked for.
         b.area(item_kind_t::no_track_area, *b.design.unassignedNet, {{2000, 1900}, {3000, 3500}},
                spanOf(1, 1));
       },
       1940,
       {1600, 1800}},
      {"errors allowed", [](auto& b) { b.design.options.errors = true; }, 1640, {1600, 1700}},
      {"past a pad",
       [](auto& b) {
         // The pad is at the very level that is asked for. The bar goes on past it to the next
         // free place, 300 beyond its centre.
         b.pad(b.net("PAD"), {500, 1200});
       },
       1200,
       {1500, 1700}},
      {"crossing a track, which cancels the move",
       [](auto& b) {
         // It passes x = 0 at y = 1225, where the lower bar's leg would have to grow through it on
         // the way to 1500.
         b.track(b.net("CROSS"), {-500, 1100}, {300, 1300});
       },
       1500,
       {1000, 1700}},
  };
  for (const auto& c : cases) {
    slide_board_t board;
    if (c.prepare) c.prepare(board);
    EXPECT_EQ(board.slideTo(c.to), c.levels) << c.what;
  }
}

// The tracks at its ends can grow for ever, and one of them has a pad in its way.
TEST(Sliding, ADiagonalThatFindsNoPlaceStays) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {0, -1000});
  board.pad(a, {-1000, 0});
  board.track(a, {0, -1000}, {1000, -1000});
  board.track(a, {1000, -1000}, {-1000, 1000});
  board.track(a, {-1000, 1000}, {-1000, 0});
  // Through (500, 500) the diagonal would need the lower track to reach (2000, -1000), straight
  // through this pad. Farther out that track only grows longer, so there is no free place behind
  // the pad either.
  board.pad(board.net("B"), {1500, -1000});
  board.connect();
  board.design.options.angle = 45;
  board.design.options.slide = true;
  const std::string before = routing(a);
  board.drag({{0, 0}, {500, 500}});
  board.session.end();
  EXPECT_EQ(routing(a), before);
  EXPECT_EQ(board.session.whyUnmoved(), "No room to move it there");
}

TEST(Sliding, ADiagonalTellsThatItStopsShortOfThePointer) {
  drag_board_t board("U");
  net_t& a = board.net("A");
  board.pad(a, {0, 0});
  board.pad(a, {5000, 2000});
  board.track(a, {0, 0}, {1000, 0});
  board.track(a, {1000, 0}, {3000, 2000});
  board.track(a, {3000, 2000}, {5000, 2000});
  board.track(board.net("B"), {3000, 500}, {3500, 1000}).fixState = fix_state_t::fixed;
  board.connect();
  board.design.options.angle = 45;
  board.design.options.slide = true;
  // The fixed track lies on the line through the last pointer. With its lower end at x = 2200 the
  // diagonal is 300 from it along x, about 212 across, and 200 is needed. The next grid step would
  // leave only 141.
  board.drag({{1500, 500}, {2000, 500}, {3000, 500}});
  board.session.end();
  EXPECT_EQ(routing(a), "0,0-2200,0 2200,0-4200,2000 4200,2000-5000,2000");
  EXPECT_EQ(board.session.whyUnmoved(), "No room to go farther");
}

// As it may come from a file.
TEST(Sliding, ATrackInTwoPiecesIsDraggedAsWithoutSliding) {
  for (const bool slides : {false, true}) {
    drag_board_t board("U");
    net_t& a = board.net("A");
    board.pad(a, {0, 0});
    board.pad(a, {4000, 3000});
    board.track(a, {0, 0}, {1000, 0});
    board.track(a, {1000, 0}, {2000, 1000});
    board.track(a, {2000, 1000}, {4000, 3000});
    board.connect();
    board.design.options.angle = 45;
    board.design.options.slide = slides;
    // The new pointer is on the diagonal from (1600, 0) to (2000, 400). The second piece stays,
    // and an upright track at x = 2000 joins the two from y = 400 to 1000.
    board.drag({{1500, 500}, {1800, 200}});
    board.session.end();
    EXPECT_EQ(routing(a), "0,0-1600,0 1600,0-2000,400 2000,400-2000,1000 2000,1000-4000,3000") << slides;
  }
}

TEST(Sliding, WhatWasOnlyMetOnTheWayComesBack) {
  slide_board_t board;
  board.design.options.pushing = true;
  board.connect();
  const auto levels = [&] { return std::pair(board.levelOf(board.lower), board.levelOf(board.upper)); };
  // At 1640 the upper bar is driven to 1800. Back at 1400 nothing needs it there, but it returns
  // to 1700 only with end(), so the levels are read before and after.
  board.drag({{2500, 1000}, {2500, 1640}, {2500, 1400}});
  EXPECT_EQ(levels(), (std::pair<coord_t, coord_t>{1400, 1800}));
  board.session.end();
  EXPECT_EQ(levels(), (std::pair<coord_t, coord_t>{1400, 1700}));
  const size_t steps = board.undo.undoSteps().size();
  // Starts and ends at 1400 and meets the upper bar in between, so neither the push nor a step to
  // undo may be left.
  board.drag({{2500, 1400}, {2500, 1640}, {2500, 1400}});
  board.session.end();
  EXPECT_EQ(levels(), (std::pair<coord_t, coord_t>{1400, 1700}));
  EXPECT_EQ(board.undo.undoSteps().size(), steps) << "nothing has changed";
}

}  // namespace
}  // namespace kavit
