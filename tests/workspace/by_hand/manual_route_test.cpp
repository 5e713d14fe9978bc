/*
 * Drives two routing tools over small boards written as text and compares what they leave behind.
 * A test opens a board, starts a tool at a point, moves the cursor, which shows tentative legs,
 * and clicks, which makes them last and tells whether the target is reached. Ending the tool drops
 * legs that were not clicked. Results are read back as texts of the tracks, places of vias, open
 * connections and the message about the obstacle, and several tests also undo the route to see the
 * earlier board again.
 */
#include "design/design_texts.h"
#include "runtime/text/formatted.h"
#include "workspace/by_hand/hand_job.h"

namespace kavit {
namespace {

struct ManualRoute : hand_job_t {
  manual_route_t& route = workspace.manualRoute;
  const std::string PADS = padsOf("A", {{10000, 10000}, {20000, 10000}});

  // Moves the cursor, then commits. False means that the target is not reached yet, not that
  // nothing was laid: the legs of such a click are in the routing that the tests compare.
  bool click(point_t point) {
    route.doManRtp(point);
    return route.commitManualRoute();
  }
};

TEST_F(ManualRoute, GoesAroundAnObstacleAndThroughViasToItsTargetInOneStep) {
  open(handJob() + PADS + padsOf("B", {{15000, 10000}}, "H"));
  options.angle = 90;
  ASSERT_TRUE(route.startManRtp({10500, 10000}, false));
  EXPECT_EQ(names.back(), "Manual route(A)");
  EXPECT_FALSE(click({19000, 10020}));
  // The through pad of B blocks the straight way. Its edge is at 14700; the spacing of 100 and
  // half the width, 50, leave 14550, and the grid makes that 14500.
  EXPECT_EQ(routingOf("A"), "10000,10000-14500,10000");
  EXPECT_EQ(design.store.find(activeOverlay(design).rubberConnection)->box,
            (box_t{{14500, 10000}, {20000, 10000}}));

  EXPECT_EQ(route.swapLayerList(), std::vector<layer_t>{2});
  route.doManRtp({14000, 12000});
  route.attemptLayerSwap(2);
  EXPECT_EQ(design.layers.current(), 2);
  EXPECT_FALSE(click({20000, 12000}));
  // The cursor is over the target pad, but on layer 2, where that pad has no copper, so the route
  // cannot end before it has changed back.
  route.doManRtp({20100, 10100});
  EXPECT_FALSE(activeOverlay(design).guide.value().onSameLayer);
  EXPECT_EQ(route.obstacle(), "On another layer: v before it");
  route.doManRtp({20000, 11000});
  route.attemptLayerSwap(1);
  EXPECT_TRUE(click({20100, 10100}));
  route.doManRtp({30000, 30000});
  EXPECT_TRUE(route.swapLayerList().empty());
  route.end();

  EXPECT_EQ(routingOf("A"),
            "10000,10000-14000,10000 14000,10000-14000,12000 14000,12000-20000,12000 20000,10000-20000,11000 "
            "20000,11000-20000,12000");
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{14000, 12000}, {20000, 11000}}));
  EXPECT_TRUE(net("A").connections.empty());
  workspace.undo.undo();
  EXPECT_EQ(routingOf("A"), "");
  EXPECT_FALSE(workspace.undoStore.canUndo());
}

// The pad B2 is on layer 1, and the track on layer 2 begins inside its circle. With layer 2
// current the click must find the track and not be held up by the pad.
TEST_F(ManualRoute, EndsAtATrackAlsoWhereAPadOfAnotherLayerLies) {
  open(handJob() + R"(.com "B1" "H" "a" 10000 10000 0 0 .com "B2" "T" "a" 20000 10000 0 0
       .con "B" "B1" 1 "B2" 1 .rou "B" 2 100 U 20100 10000 25000 10000)");
  setCurLayer(design, 2);
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  EXPECT_TRUE(click({20100, 10000}));
  EXPECT_EQ(route.obstacle(), "");
}

TEST_F(ManualRoute, BeginsOnTheCurrentLayerWhereThePadHasATrackOnAnother) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}, "H") +
       R"(.rou "A" 1 100 U 10000 10000 12000 10000)");
  setCurLayer(design, 2);
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  EXPECT_EQ(design.layers.current(), 2);
}

TEST_F(ManualRoute, TellsThatAPadHasNoNet) {
  open(handJob() + R"(.com "U1" "T" "a" 10000 10000 0 0 )");
  EXPECT_FALSE(route.startManRtp({10000, 10000}, false));
  EXPECT_EQ(route.obstacle(), "It belongs to no net");
  EXPECT_FALSE(route.startManRtp({20000, 10000}, false));
  EXPECT_EQ(route.obstacle(), "");
}

TEST_F(ManualRoute, TellsThatATrackRunsOnAPowerPlane) {
  open(handJob() + PADS);
  design.layers[1].direction = 'P';
  ASSERT_TRUE(route.startManRtp({10500, 10000}, false));
  route.doManRtp({15000, 10000});
  EXPECT_EQ(route.obstacle(), "Runs on a power plane");
  route.end();
}

TEST_F(ManualRoute, AClickOnTheTargetPadCompletesTheRouteWhereverTheFirstLegEnds) {
  // The click is 100 from the centre of the pad, inside its radius of 300, but off the lines that
  // a single leg can take from the start at either angle.
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 12000}}));
  for (const int angle : {45, 90}) {
    options.angle = angle;
    ASSERT_TRUE(route.startManRtp({10100, 10000}, false));
    EXPECT_TRUE(click({20000, 12100})) << angle;
    route.end();
    EXPECT_TRUE(net("A").connections.empty());
    workspace.undo.undo();
  }
}

// Whether the legs would get there or not, and what they have pushed aside on their way comes back.
TEST_F(ManualRoute, AClickBackOnTheNewTrackGoesOnFromThere) {
  open(handJob() + PADS + padsOf("B", {{9000, 11500}, {16000, 11500}}) +
       R"(.rou "B" 1 100 U 9000 11500 16000 11500)");
  const std::string other = routingOf("B");
  // The second leg ends at 10500, 11500 or 12000. The track of B lies at 11500, so in the last two
  // cases it is in the way, and must be back in its place once the click on the own track has
  // taken that leg away.
  for (const auto& [angle, down, back] : {std::tuple(45, 500, 300), {45, 1500, 1000}, {90, 2000, 3000}}) {
    SCOPED_TRACE(formatted("%d degrees, %d down, %d back", angle, down, back));
    options.angle = angle;
    options.pushing = true;
    ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
    EXPECT_FALSE(click({15000, 10000}));
    EXPECT_FALSE(click({15000, 10000 + down}));
    EXPECT_FALSE(click({15000 - back, 10000}));
    EXPECT_EQ(routingOf("A"), formatted("10000,10000-%d,10000", 15000 - back));
    EXPECT_EQ(routingOf("B"), other);
    EXPECT_TRUE(click({20000, 10000}));
    route.end();
    workspace.undo.undo();
  }
}

TEST_F(ManualRoute, LegsAcrossItsOwnTracksLeaveNoRing) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) +
       R"(.rou "A" 1 100 U 17000 10000 20000 10000)");
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  for (const point_t corner : {point_t{14000, 10000}, {14000, 13000}, {12000, 13000}, {12000, 8000}})
    EXPECT_FALSE(click(corner));
  // The fourth corner leads across the first leg at 12000, so the loop by way of 14000 and 13000
  // is cut out and the route goes on from 12000,8000.
  EXPECT_EQ(routingOf("A"), "10000,10000-12000,10000 12000,8000-12000,10000 17000,10000-20000,10000");
  EXPECT_FALSE(click({18000, 8000}));
  EXPECT_FALSE(click({18000, 12000}));
  EXPECT_FALSE(click({17000, 12000}));
  EXPECT_TRUE(click({17000, 10000}));
  // The way crosses the old track at 18000 and comes back to it at 17000, which would close a
  // ring. The joint at 18000 is kept, and the piece from 17000 to 18000 goes together with the
  // loop beyond it.
  EXPECT_EQ(routingOf("A"),
            "10000,10000-12000,10000 12000,8000-12000,10000 12000,8000-18000,8000 "
            "18000,8000-18000,10000 18000,10000-20000,10000");
}

TEST_F(ManualRoute, ARailStaysWhenAPadIsJoinedToIt) {
  open(handJob() + padsOf("A", {{10000, 10000}, {17000, 12000}}) +
       R"(.rou "A" 1 100 U 10000 10000 20000 10000)");
  ASSERT_TRUE(route.startManRtp({17000, 12000}, false));
  EXPECT_TRUE(click({17000, 10000}));
  route.end();
  EXPECT_EQ(routingOf("A"), "10000,10000-17000,10000 17000,10000-17000,12000 17000,10000-20000,10000");
}

// Half of it would end in the open: it all goes, or stays where a piece lies beside the routing area.
TEST_F(ManualRoute, ANewWayReplacesTheWholeOldOne) {
  // The area begins at y 9000, so the part of the old way at 8000 lies outside.
  const std::string area =
      R"(.rar "top" D 4 0 9000 50000 9000 0 50000 9000 50000 50000 0 50000 50000 0 50000 0
      0 50000 0 9000 0 )";
  for (const bool hasArea : {false, true}) {
    workspace.job.closeJob();
    open(
        changed(handJob(), R"(.net "A")", (hasArea ? area : "") + R"(.net "A")") + PADS +
        R"(.via "A" "V" 12000 10000 1 2 U .via "A" "V" 18000 10000 1 2 U .rou "A" 1 100 U 10000 10000 12000 10000
            2 100 U 12000 10000 12000 8000 2 100 U 12000 8000 18000 8000 2 100 U 18000 8000 18000 10000
            1 100 U 18000 10000 20000 10000)");
    setLayerActive(design, 2, false);
    ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
    for (const point_t corner : {point_t{10000, 12000}, {20000, 12000}}) EXPECT_FALSE(click(corner));
    EXPECT_TRUE(click({20000, 10000}));
    route.end();
    // The new way has 3 tracks. Without the area they replace the old 5 and both vias; with it
    // everything stays, which makes 8 tracks and 2 vias.
    EXPECT_EQ(tracks("A"), hasArea ? 8 : 3) << routingOf("A");
    EXPECT_EQ(viasOf("A").size(), hasArea ? 2u : 0u);
  }
}

TEST_F(ManualRoute, GetsAViaAlsoWhereItRunsAlongAnOlderTrack) {
  open(handJob() + padsOf("A", {{10000, 10006}, {20000, 10000}}) +
       R"(.rou "A" 1 100 U 10000 10006 10000 10000 1 100 U 10000 10000 12000 10000)");
  options.angle = 45;
  ASSERT_TRUE(route.startManRtp({9700, 9900}, false));
  // The cursor is at the end of the older track, so this leg adds no way that is not there
  // already, and yet the via must be made.
  route.doManRtp({12000, 10000});
  route.attemptLayerSwap(2);
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{12000, 10000}})) << routingOf("A");
}

TEST_F(ManualRoute, GetsAViaWhereItEndsBesideTheTrackThatItCameFrom) {
  open(handJob() + padsOf("A", {{10025, 10014}, {20000, 10000}}) +
       R"(.rou "A" 1 100 U 10025 10014 8304 8293)");
  options.angle = 45;
  ASSERT_TRUE(route.startManRtp({9590, 9774}, false));
  click({11825, 9314});
  route.doManRtp({9534, 9446});
  route.attemptLayerSwap(2);
  EXPECT_EQ(viasOf("A").size(), 1u) << routingOf("A");
}

TEST_F(ManualRoute, GetsAViaOnTheGridAlsoFromAPadBesideIt) {
  // The pad is 6 and 30 off the grid, so a leg at 45 degrees from its centre meets no grid point
  // by itself. The via must be at the cursor all the same.
  open(handJob() + padsOf("A", {{10006, 10030}, {20000, 10000}}));
  options.angle = 45;
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  route.doManRtp({12000, 11000});
  route.attemptLayerSwap(2);
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{12000, 11000}})) << routingOf("A");
}

TEST_F(ManualRoute, LeavesTheLastLegEarlierToGetAViaWhereTheClickWas) {
  open(handJob() + PADS);
  options.angle = 45;
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  click({13000, 12000});
  // A single diagonal leg gets nearest to the click at 12500,12500, which is half of 3000 + 2000
  // along each axis.
  EXPECT_EQ(routingOf("A"), "10000,10000-12500,12500");
  route.doManRtp({13000, 12000});
  route.attemptLayerSwap(2);
  // The via has to be where the cursor is, so the diagonal is left at 12000 and a second leg
  // covers the last 1000.
  EXPECT_EQ(routingOf("A"), "10000,10000-12000,12000 12000,12000-13000,12000");
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{13000, 12000}}));
}

TEST_F(ManualRoute, AClickOnTheLastLegTakesBackTheRestOfItAtAnyAngle) {
  open(handJob() + PADS);
  options.angle = 1;
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  for (const point_t corner : {point_t{12000, 13000}, {15700, 15300}, {14050, 14210}}) {
    route.doManRtp(corner);
    EXPECT_FALSE(click(corner));
  }
  // The second leg rises 2300 over 3700, so at 14000 it is at 13000 + 2000 * 2300 / 3700 = 14243,
  // where the third click cuts it.
  EXPECT_EQ(routingOf("A"), "10000,10000-12000,13000 12000,13000-14000,14243");
  route.attemptLayerSwap(2);
  // The grid point nearest to 14243 is 14200, and the via goes there.
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{14000, 14200}})) << "the leg is not on the grid there";
}

// There rounding puts the nearest point of the arc beside its end.
TEST_F(ManualRoute, BeginsExactlyWhereAnArcEnds) {
  open(handJob() + PADS +
       R"(.rou "A" 1 100 F 10000 10000 10200 11900 A 8191 1 100 F 10200 11900 11000 11900)");
  ASSERT_TRUE(route.startManRtp({10200, 11900}, false));
  click({10200, 14000});
  route.end();
  // The new track must begin at 10200,11900 to the unit, or it would share no point with the arc
  // and the older track.
  EXPECT_EQ(routingOf("A"), "10000,10000-10200,11900~8191 10200,11900-10200,14000 10200,11900-11000,11900");
}

TEST_F(ManualRoute, LegsKeepTheAngleAndGoWhenTheRouteEnds) {
  open(handJob() + PADS + R"(.rou "A" 1 100 U 10000 10000 12000 10000)");
  const std::string before = routingOf("A");
  // Angle 0 leads straight to the cursor. Otherwise there is a single leg from the pad, along the
  // line that gets nearest: at 45 degrees, 2000 and 2200 away give 2100 both ways. From the end of
  // the track the way goes straight on first and then turns: 3000 and 1000 away give 2000 straight
  // and 1000 diagonal.
  const std::tuple<int, point_t, point_t, std::string> cases[] = {
      {0, {20000, 10000}, {21000, 12000}, " 20000,10000-21000,12000"},
      {90, {20000, 10000}, {21000, 12000}, " 20000,10000-20000,12000"},
      {45, {20000, 10000}, {22000, 12200}, " 20000,10000-22100,12100"},
      {45, {12000, 10000}, {15000, 11000}, " 12000,10000-14000,10000 14000,10000-15000,11000"},
      {90, {12000, 10000}, {15000, 11000}, " 12000,10000-15000,10000 15000,10000-15000,11000"},
      {45, {12000, 10000}, {15000, 10000}, " 12000,10000-15000,10000"},
      {45, {12000, 10000}, {12000, 10000}, ""}};
  for (const auto& [angle, from, to, legs] : cases) {
    options.angle = angle;
    ASSERT_TRUE(route.startManRtp(from, false));
    route.doManRtp({17000, 17000});
    route.doManRtp(to);
    EXPECT_EQ(routingOf("A"), before + legs);
    route.end();
    EXPECT_EQ(routingOf("A"), before);
  }
}

TEST_F(ManualRoute, StopsPushesOrMakesErrorsAsTheOptionsSay) {
  open(handJob() + PADS + padsOf("B", {{15000, 5000}, {15000, 15000}}) +
       R"(.rou "B" 1 100 U 15000 5000 15000 15000)");
  const std::string crossing = routingOf("B");
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  route.doManRtp({16000, 10000});
  // The middle lines keep 50 + 100 + 50 = 200 apart, so the leg stops at 14800.
  EXPECT_EQ(routingOf("A"), "10000,10000-14800,10000");

  options.errors = true;
  options.display.clearance = 1;
  route.doManRtp({16100, 10000});
  EXPECT_EQ(routingOf("A"), "10000,10000-16100,10000");
  EXPECT_EQ(activeOverlay(design).clearances.size(), 1u);
  EXPECT_EQ(routingOf("B"), crossing);

  options.errors = false;
  options.pushing = true;
  for (const point_t to : {point_t{16000, 10000}, point_t{16500, 11500}}) {
    route.doManRtp(to);
    EXPECT_EQ(routingOf("A"), "10000,10000-" + std::to_string(to.x) + "," + std::to_string(to.y));
    EXPECT_TRUE(isClear("B"));
  }
  // What is pushed for a place of the cursor lasts only as long as the cursor is there, until a
  // click makes it last.
  route.doManRtp({12000, 10000});
  EXPECT_EQ(routingOf("B"), crossing) << "the cursor has only passed there";
  EXPECT_FALSE(click({16000, 10000}));
  const std::string pushed = routingOf("B");
  EXPECT_NE(pushed, crossing);
  route.doManRtp({16000, 12000});
  route.end();
  EXPECT_EQ(routingOf("B"), pushed);
  workspace.undo.undo();
  EXPECT_EQ(routingOf("B"), crossing);
}

TEST_F(ManualRoute, TellsWhereNoLegShowsOutsideItsPad) {
  open(handJob() + PADS + padsOf("B", {{9400, 10000}, {10600, 10000}}));
  options.angle = 90;
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  // The cursor is farther along x than along y, 4000 against 3000, so the leg goes that way. There
  // the pad of B allows only 10600 - 300 - 100 - 50 = 10150, which is inside the own pad of radius
  // 300, so nothing could be seen of it.
  route.doManRtp({14000, 13000});
  EXPECT_EQ(route.obstacle(), "No room from here to there");
  route.doManRtp({12000, 13000});
  EXPECT_EQ(routingOf("A"), "10000,10000-10000,13000");
  EXPECT_EQ(route.obstacle(), "");
}

// Nobody could see it there.
TEST_F(ManualRoute, ALegThatEndsInItsOwnPadGoesWithTheRoute) {
  open(handJob() + PADS + padsOf("B", {{10600, 10000}}));
  for (const point_t picked : {point_t{10000, 10000}, {12000, 10000}}) {  // the pad, or its connection
    ASSERT_TRUE(route.startManRtp(picked, false));
    // The leg cannot get past 10150 and so ends inside the pad. The click keeps it while the route
    // lasts, but ending removes it and leaves no undo step.
    EXPECT_FALSE(click({14000, 10000}));
    EXPECT_NE(routingOf("A"), "");
    route.end();
    EXPECT_EQ(routingOf("A"), "");
    EXPECT_FALSE(workspace.undoStore.canUndo());
    expectTruePicture();
  }
}

TEST_F(ManualRoute, NecksWhereTheWideTrackStopsAndFitsItsCorner) {
  open(handJob() + PADS + padsOf("B", {{15000, 10500}, {17300, 12000}}));
  options.widthType = width_type_t::unnecked;
  options.angle = 90;
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  click({16000, 10000});
  // Past the pad at 15000 a wide track needs 300 + 100 + 150 = 550 from its centre and has only
  // 500, while a narrow one needs 450. So the route goes on narrow from 14400.
  EXPECT_EQ(routingOf("A"), "10000,10000-14400,10000 14400,10000-16000,10000");
  route.doManRtp({17000, 14000});
  // The cursor is at 17000, but a wide track must keep 550 from the pad at 17300. That is 16750,
  // or 16700 on the grid, so the corner moves back to fit.
  EXPECT_NE(routingOf("A").find("16700,10000-16700,14000"), std::string::npos) << routingOf("A");
  EXPECT_TRUE(isClear("A"));
}

TEST_F(ManualRoute, ViasNeedRoomAndTheGridAndGoWhenTheLayerIsChangedBack) {
  open(handJob() + PADS + padsOf("B", {{12000, 10500}}, "H"));
  design.rules.viaGrid = 200;
  ASSERT_TRUE(route.startManRtp({10000, 10000}, false));
  // At 12000 the via of radius 200 is 500 from the centre of a pad of radius 300 and would touch
  // it. 13100 is no multiple of the via grid of 200. In both cases the layer stays.
  for (const coord_t x : {12000, 13100}) {
    route.doManRtp({x, 10000});
    route.attemptLayerSwap(2);
    EXPECT_EQ(design.layers.current(), 1) << x;
  }
  route.doManRtp({14000, 10000});
  route.attemptLayerSwap(2);
  EXPECT_EQ(viasOf("A").size(), 1u);
  route.doManRtp({14100, 10000});
  // Only a tentative leg is on layer 2, so changing back leaves the via without use and it goes.
  route.attemptLayerSwap(1);
  EXPECT_EQ(viasOf("A").size(), 0u);
  setCurLayer(design, 2);
  route.doManRtp({15000, 10000});
  EXPECT_EQ(routingOf("A"), "10000,10000-14000,10000") << "no leg on a layer that its start lacks";
  options.vias = false;
  EXPECT_TRUE(route.swapLayerList().empty());
}

TEST_F(ManualRoute, AWideTrackGetsANarrowTipWhereAViaComesInPlaceOfNarrowTracks) {
  // The edge of the via will be at 15200 and that of the track of B is at 15250. The gap of 50
  // would be too small for 100, so that value is lowered to 10.
  open(changed(handJob(), "T-V 100", "T-V 10") + PADS +
       R"(.rou "A" 1 400 U 10000 10000 15000 10000 1 100 U 15000 10000 15000 14000
          .rou "B" 1 100 U 15300 8000 15300 12000)");
  ASSERT_TRUE(isClear("A"));
  ASSERT_TRUE(route.startManRtp({15000, 10000}, false));
  route.attemptLayerSwap(2);
  route.end();
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{15000, 10000}}));
  EXPECT_TRUE(isClear("A")) << routingOf("A");
}

// A fixed one keeps the via.
TEST_F(ManualRoute, AWideTrackGetsANarrowTipWhereItsViaIsNoLongerNeeded) {
  for (const auto& [letter, vias] : {std::pair("U", 0), {"F", 1}}) {
    workspace.job.closeJob();
    open(handJob() + PADS + R"(.via "A" "V" 14000 10000 1 2 U .rou "B" 1 100 U 14400 9000 14400 11000
         .rou "A" 1 600 )" +
         letter + " 10000 10000 14000 10000");
    ASSERT_TRUE(isClear("A"));
    setCurLayer(design, 2);
    ASSERT_TRUE(route.startManRtp({14000, 10000}, false));
    route.attemptLayerSwap(1);
    EXPECT_EQ(design.layers.current(), 1);
    route.end();
    EXPECT_EQ(viasOf("A").size(), static_cast<size_t>(vias));
    EXPECT_TRUE(isClear("A")) << routingOf("A");
  }
}

TEST_F(ManualRoute, StepsThroughASpiralOfViasAsFarAsThereIsRoom) {
  open(steppedViasJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}, "H") +
       padsOf("B", {{12600, 11000}}, "H"));
  ASSERT_TRUE(route.startManRtp({10500, 10000}, false));
  route.doManRtp({12000, 10000});
  EXPECT_EQ(route.swapLayerList(), (std::vector<layer_t>{2}));
  useSpiralVias();
  // A spiral takes one via for each layer. The third would be at 12600,10600, only 400 from the
  // pad of B where 200 + 100 + 300 = 600 are needed, so layer 4 is not offered here.
  EXPECT_EQ(route.swapLayerList(), (std::vector<layer_t>{2, 3}));
  route.doManRtp({15000, 10000});
  EXPECT_EQ(route.swapLayerList(), (std::vector<layer_t>{2, 3, 4}));
  route.attemptLayerSwap(4);
  EXPECT_EQ(design.layers.current(), 4);
  // Three vias lead from layer 1 to 4. Each step is 600 long and turned by 90 degrees from the
  // last: first along x, then along y.
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{15000, 10000}, {15600, 10000}, {15600, 10600}}));
  EXPECT_TRUE(click({20000, 10000}));
  route.end();
  EXPECT_TRUE(net("A").connections.empty() && isClear("A"));
}

// The way leads round to the pad from which the net comes.
TEST_F(ManualRoute, ASpiralOfViasBeginsAlsoWhereTheNetIsJoinedAlready) {
  open(steppedViasJob() + padsOf("A", {{12510, 10050}, {24000, 18300}, {11750, 22000}}, "H") +
       R"(.rou "A" 1 100 U 12510 10050 11750 19100 1 100 U 11750 19100 11750 18300)");
  options.angle = 90;
  useSpiralVias();
  ASSERT_TRUE(route.startManRtp({13000, 18300}, false));
  route.doManRtp({12510, 10050});
  route.attemptLayerSwap(3);
  EXPECT_EQ(design.layers.current(), 3);
  EXPECT_EQ(viasOf("A").size(), 2u);
}

TEST_F(ManualRoute, EndsWithAViaOnItsPlane) {
  open(planeJob() + PADS);
  ASSERT_EQ(net("A").connections.size(), 2u);
  for (const point_t pad : {point_t{10000, 10000}, point_t{20000, 10000}}) {
    ASSERT_TRUE(route.startManRtp(pad, false));
    route.doManRtp({pad.x, 12000});
    EXPECT_EQ(route.swapLayerList(), (std::vector<layer_t>{2, 3}));
    // Layer 2 is the plane, so the via is the end of the route: the commit says so, and the
    // current layer stays 1 instead of changing to the plane.
    route.attemptLayerSwap(2);
    EXPECT_TRUE(route.commitManualRoute());
    EXPECT_EQ(design.layers.current(), 1);
    route.end();
    expectTruePicture();
  }
  EXPECT_EQ(routingOf("A"), "10000,10000-10000,12000 20000,10000-20000,12000");
  EXPECT_EQ(net("A").connections.size(), 0u);
}

TEST_F(ManualRoute, IsNotFixedOnAPadThatHasNoRoomOnItsLayer) {
  open(crowdedInnerPadJob());
  setCurLayer(design, 2);
  options.widthType = width_type_t::unnecked;
  ASSERT_TRUE(route.startManRtp({20000, 10000}, false));
  // The track of B reaches to 10300, where a pad of radius 300 at 10000 would touch it, so the pad
  // cannot get its copper on this layer.
  const point_t pad{10000, 10000}, beyondIt{5000, 10000};
  for (const point_t to : {pad, beyondIt}) {
    route.doManRtp(to);
    EXPECT_EQ(tracks("A"), to == pad ? 1 : 2);
    // The legs are shown, but the click is refused and takes them away, also where they only pass
    // the pad on their way beyond it.
    EXPECT_FALSE(route.commitManualRoute());
    EXPECT_EQ(tracks("A"), 0);
  }
}

TEST_F(ManualRoute, AStartOnAnInactiveLayerFailsAndLeavesNothing) {
  open(handJob() + PADS);
  setLayerActive(design, 1, false);
  EXPECT_FALSE(route.startManRtp({11000, 10000}, false));
  EXPECT_EQ(messages, std::vector{9250050});
  EXPECT_TRUE(noSelection(design));
  EXPECT_FALSE(workspace.undoStore.canUndo());
}

struct SemiAutoRoute : hand_job_t {
  semi_auto_route_t& route = workspace.semiAutoRoute;
  // The box of the connection that is still to be routed. There must be one, as the call throws
  // once the net is complete.
  box_t rest() { return net("A").connections.at(0)->box; }
};

TEST_F(SemiAutoRoute, GoesOnFromACornerThatLiesInAPad) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) +
       R"(.rou "A" 1 100 U 10000 10000 10200 10000)");
  ASSERT_TRUE(route.startRtp({10500, 10000}, false));
  route.doRtp({15000, 12000});
  EXPECT_EQ(route.obstacle(), "");
  route.doRtp({20000, 10000});
  EXPECT_TRUE(route.fixRtp());
  EXPECT_TRUE(net("A").connections.empty());
}

TEST_F(SemiAutoRoute, LeavesTracksThatEndInTheOpenElsewhere) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) +
       R"(.rou "A" 1 100 U 10000 10000 10000 20000 .rou "A" 1 100 F 20000 10000 20000 9000)");
  ASSERT_TRUE(route.startRtp({10500, 10000}, false));
  route.doRtp({20000, 10000});
  EXPECT_TRUE(route.fixRtp());
  EXPECT_NE(routingOf("A").find("10000,10000-10000,20000"), std::string::npos) << routingOf("A");
}

TEST_F(SemiAutoRoute, EndsOnlyAtTheFarEndOfItsConnection) {
  // The picked connection joins the first two pads. The third pad and its track belong to the net
  // but not to this connection, so a click on them does not finish the route.
  for (const point_t end :
       {point_t{20000, 10000}, {11000, 20000}, {10000, 20000}}) {  // the last two beside it
    workspace.job.closeJob();
    open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}, {10000, 20000}}) +
         R"(.rou "A" 1 100 U 10000 20000 12000 20000)");
    const auto click = [&](point_t point) { return route.doRtp(point), route.fixRtp(); };
    ASSERT_TRUE(route.startRtp({10500, 10000}, false));
    for (const point_t point : {point_t{15000, 10000}, {15000, 12000}, {11000, 10000}})
      EXPECT_FALSE(click(point));
    EXPECT_EQ(click(end), end.x == 20000);
    route.endRtp();
    EXPECT_TRUE(netIsSound(design, net("A"))) << routingOf("A");
  }
}

TEST_F(SemiAutoRoute, TellsThatItsTargetIsOnAnotherLayer) {
  for (const coord_t end : {20000, 18000}) {  // a pad, or a track
    workspace.job.closeJob();
    open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) +
         (end == 20000 ? "" : R"(.rou "A" 1 100 U 18000 10000 20000 10000)"));
    ASSERT_TRUE(route.startRtp({10500, 10000}, false));
    setCurLayer(design, 2);
    route.doRtp({end, 10000});
    EXPECT_FALSE(route.fixRtp());
    EXPECT_EQ(route.obstacle(), "On another layer: [ or ] before it");
    setCurLayer(design, 1);
    route.doRtp({end, 10000});
    EXPECT_EQ(route.obstacle(), "");
    EXPECT_TRUE(route.fixRtp());
    EXPECT_TRUE(net("A").connections.empty());
  }
}

TEST_F(SemiAutoRoute, FollowsTheCursorKeepsWhatIsFixedAndJoinsAtTheFarEnd) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) + padsOf("B", {{13000, 10000}}, "H"));
  ASSERT_TRUE(route.startRtp({10500, 10000}, false));
  for (const point_t point : {point_t{12000, 14000}, point_t{16000, 10000}}) {
    route.doRtp(point);
    EXPECT_EQ(rest(), boxOfTwoPoints(point, {20000, 10000}));
    EXPECT_TRUE(isClear("A"));
    EXPECT_EQ(route.obstacle(), "");
  }
  const std::string fixed = routingOf("A");
  route.doRtp({13000, 10000});
  EXPECT_EQ(routingOf("A"), fixed) << "on a pad of another net";
  EXPECT_EQ(route.obstacle(), "No way to here");
  // False because the target is not reached, and yet this makes the way to 16000,10000 last: it is
  // still there after endRtp below, while the via on layer 2, which is not fixed, goes.
  EXPECT_FALSE(route.fixRtp());
  setCurLayer(design, 2);
  setLayerActive(design, 2, false);
  route.doRtp({17000, 15000});
  EXPECT_EQ(route.obstacle(), "No routing on layer 2: [ or ] changes it");
  setLayerActive(design, 2, true);
  route.doRtp({17000, 15000});
  EXPECT_EQ(viasOf("A").size(), 1u);
  route.endRtp();
  EXPECT_EQ(routingOf("A"), fixed);

  setCurLayer(design, 1);
  // A second start makes a step of its own, so the undo at the end takes back only this part.
  ASSERT_TRUE(route.startRtp({16500, 10000}, false));
  route.doRtp({20100, 10200});
  EXPECT_TRUE(route.fixRtp());
  route.endRtp();
  EXPECT_TRUE(net("A").connections.empty());
  EXPECT_TRUE(isClear("A"));
  workspace.undo.undo();
  EXPECT_EQ(routingOf("A"), fixed);
}

}  // namespace
}  // namespace kavit
