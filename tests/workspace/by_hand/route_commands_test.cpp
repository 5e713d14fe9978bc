/*
 * Writes small boards as job text, lets the routing tools loose on them and compares the tracks,
 * vias, open connections and messages that come out. A typical test appends pads and routes to the
 * text of handJob, opens it, selects nets and runs a tool as a step of the workspace. Then it
 * reads the route back as text or asks whether a net is clear. Design, options, messages and
 * workspace belong to the fixture and are shared within a test, so loops that open a new board
 * close the last job first. The last two tests turn to the locator, which steps through errors,
 * pads, pins and connections.
 */
#include "design/design_texts.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/records/pad_shapes.h"
#include "router/passes/autoroute.h"
#include "router/passes/memory_routing.h"
#include "router/passes/route_cleanup.h"
#include "router/search/closed_sides.h"
#include "tools/edit/mitre.h"
#include "tools/edit/selection_commands.h"
#include "tools/edit/unmitre.h"
#include "tools/fanout/fan_out.h"
#include "tools/river/river_route.h"
#include "tools/route/bus_route.h"
#include "tools/route/join_tracks.h"
#include "tools/route/shielding.h"
#include "workspace/by_hand/hand_job.h"

namespace kavit {
namespace {

struct RouteCommands : hand_job_t {
  // Runs a tool that takes the selected nets, as one step of the workspace, and drops its result.
  // An empty pattern leaves the selection alone, so a test can pick items one by one beforehand or
  // run again on the same nets.
  template <class Result>
  void run(Result (*command)(router_t&, const std::vector<net_t*>&), std::string_view selected = {}) {
    if (!selected.empty()) selectNets(design, selected);
    workspace.run("step", [&] { command(workspace.router, selectedNets(design)); });
  }
  // The result is carried out of the step, since tests ask it why nets were left and how many for
  // each reason.
  left_over_t routeBus() {
    left_over_t result;
    workspace.run("step", [&] { result = routeBusOfNets(workspace.router, selectedNets(design)); });
    return result;
  }
};

// A's tracks, drawn out, cross at 20000,10000; they lie on layers 1 and 2, so a via has to stand
// there. B has no tracks and goes straight, at whatever angle. On the straight way of C lies G's
// pad at 15000,40000, so C stays open.
TEST_F(RouteCommands, JoinDrawsTracksOutToTheirCrossingOrRunsStraightWhereThatIsClear) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 20000}}, "H") +
       padsOf("B", {{10000, 30000}, {20000, 31000}}) + padsOf("C", {{10000, 40000}, {20000, 40000}}) +
       padsOf("G", {{15000, 40000}}) +
       R"(.rou "A" 1 100 U 10000 10000 17000 10000 .rou "A" 2 100 U 20000 20000 20000 13000)");
  run(joinTracksOfNets, "*");
  EXPECT_EQ(routingOf("A"), "10000,10000-20000,10000 20000,10000-20000,20000");
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{20000, 10000}}));
  EXPECT_EQ(routingOf("B"), "10000,30000-20000,31000");
  EXPECT_EQ(routingOf("C"), "");
}

// Both tracks end at 15000,10000, one on layer 1 and one on layer 2. They need no lengthening,
// only the via between them.
TEST_F(RouteCommands, JoinPutsBackAViaThatWasTakenAway) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}, "H") +
       R"(.rou "A" 1 100 U 10000 10000 15000 10000 .rou "A" 2 100 U 15000 10000 20000 10000)");
  run(joinTracksOfNets, "*");
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{15000, 10000}}));
}

TEST_F(RouteCommands, JoinLeavesTracksOnLayersThatAreInactiveOrGone) {
  // Layer 2 is switched off below, and layer 3 is the one the board does not have. Either way the
  // tracks would cross at 20000,10000 if they were drawn out, so unchanged ends show that they
  // were left alone.
  for (const std::string layer : {"2", "3"}) {
    workspace.job.closeJob();
    open(handJob() + padsOf("A", {{10000, 10000}, {20000, 20000}}, "H") + ".rou \"A\" " + layer +
         " 100 U 10000 10000 17000 10000 " + layer + " 100 U 20000 20000 20000 13000");
    setLayerActive(design, 2, false);
    // Counted before the tool runs, as the number must stay the same. The name hides the fixture's
    // function open for the rest of the loop body.
    const size_t open = net("A").connections.size();
    run(joinTracksOfNets, "*");
    EXPECT_EQ(routingOf("A"), "10000,10000-17000,10000 20000,13000-20000,20000") << layer;
    EXPECT_EQ(net("A").connections.size(), open) << layer;
  }
}

TEST_F(RouteCommands, MemoryRoutingGivesInnerPadsTheirCopperWhereThereIsRoom) {
  for (const bool isCrowded : {true, false}) {
    workspace.job.closeJob();
    open(changed(crowdedInnerPadJob(), "1 X 2 Y 3 X", "1 Y 2 X 3 Y"));
    // Taking B out of the way is the only difference between the two cases.
    if (!isCrowded) unrouteItems(design, itemsOf(net("B")));
    selectNets(design, "A");
    workspace.run("route", [&] { memoryRouteSelected(workspace.router); });
    EXPECT_EQ(tracks("A"), isCrowded ? 0 : 1);
    // While B is in the way, both pads still need their part on layer 2 and no track is laid. With
    // B gone, one track is laid and the need has ended.
    for (const char* pad : {"A1", "A2"}) EXPECT_EQ(layerPartNeeded(design, padOf(pad), 2), isCrowded);
  }
}

// The second track rises by 1 in 10000, so drawn out it meets the height 10000 of the first one
// only at x -5960000, far outside the area of 0 to 49000. The gap is closed from end to end
// instead, 17000,10000 to 30000,10599.
TEST_F(RouteCommands, TracksThatWouldMeetOutsideTheRoutingAreaAreJoinedDirectly) {
  std::string text = handJob() + padsOf("A", {{10000, 10000}, {40000, 10600}}) +
                     R"(.rou "A" 1 100 U 10000 10000 17000 10000 1 100 U 40000 10600 30000 10599)";
  // The area has to come before the first net in the text.
  open(text.insert(
      text.find(".net"),
      R"(.rar "ALL" D 4 0 0 49000 0 0 49000 0 49000 49000 0 49000 49000 0 49000 0 0 49000 0 0 0 )"));
  // Without an area the test would say nothing about its border, so it stops here if the text was
  // not taken as one.
  ASSERT_TRUE(design.routingArea);
  run(joinTracksOfNets, "*");
  EXPECT_EQ(routingOf("A"), "10000,10000-17000,10000 17000,10000-30000,10599 30000,10599-40000,10600");
}

// Parts may be parked there, close to each other, too.
TEST_F(RouteCommands, NoToolJoinsPinsBesideTheBoard) {
  // The second pin lies 10000 away from the first one, then only 700.
  for (const coord_t x : {-10000, -19300}) {
    SCOPED_TRACE(x);
    workspace.job.closeJob();
    const point_t from{-20000, 10000}, to{x, 10000};
    open(handJob() + padsOf("A", {from, to}));
    options.errors = false;
    // The last two tools are driven as a user would, from start over the way and its fixing to the
    // end. An ASSERT in these functions leaves only the function itself; the loop goes on with the
    // next tool.
    const std::pair<const char*, std::function<void()>> tools[] = {
        {"join", [&] { joinTracksOfNets(workspace.router, selectedNets(design)); }},
        {"river", [&] { riverRouteNets(workspace.router, selectedNets(design)); }},
        {"memory", [&] { memoryRouteSelected(workspace.router); }},
        {"autoroute", [&] { autoRouteSelected(workspace.router); }},
        {"by hand",
         [&] {
           ASSERT_TRUE(workspace.manualRoute.startManRtp(from, false));
           workspace.manualRoute.doManRtp(to);
           workspace.manualRoute.commitManualRoute();
           workspace.manualRoute.end();
         }},
        {"semi-automatic",
         [&] {
           ASSERT_TRUE(workspace.semiAutoRoute.startRtp({from.x + 200, from.y}, false));
           workspace.semiAutoRoute.doRtp(to);
           workspace.semiAutoRoute.fixRtp();
           workspace.semiAutoRoute.endRtp();
         }},
    };
    // All tools work on the same board one after the other. That works only because none of them
    // may close the connection, which would leave the later ones nothing to do.
    for (const auto& [name, tool] : tools) {
      // Selected anew each time, so that no tool depends on what the one before left selected.
      selectNets(design, "*");
      workspace.run("step", tool);
      EXPECT_EQ(net("A").connections.size(), 1u) << name;
    }
  }
}

// Two ways to a via are tried: from the pad, as a footprint route of length 1000, and by a change
// of layer during manual routing from the free end of the track at -15000,10000.
TEST_F(RouteCommands, NoToolSetsViasBesideTheBoard) {
  open(steppedViasJob() + padsOf("A", {{-20000, 10000}, {-10000, 10000}}, "H") +
       R"(.rou "A" 1 100 U -20000 10000 -15000 10000)");
  selectNets(design, "A");
  workspace.footprints.length1 = 1000;
  workspace.run("step", [&] { routeFootprints(design, workspace.footprints); });
  EXPECT_EQ(viasOf("A"), points_t());
  useSpiralVias();
  for (const layer_t layer : {2, 3}) {
    // If routing did not start here, no change of layer would be tried and the missing via would
    // prove nothing.
    ASSERT_TRUE(workspace.manualRoute.startManRtp({-15000, 10000}, false));
    workspace.manualRoute.attemptLayerSwap(layer);
    workspace.manualRoute.end();
    EXPECT_EQ(viasOf("A"), points_t()) << int{layer};
  }
}

// The pins are as large as the way between them, and their centres lie beyond the edge.
TEST_F(RouteCommands, NoToolMovesARouteOffTheBoard) {
  struct case_t {
    const char *what, *route;
    std::function<void()> tool;
  };
  // In both cases the route climbs to 500, onto the board, and comes back down to the pins at
  // -400. Clean-up would find the straight way along -400 shorter, and the drag pulls the corner
  // at 11000,500 down to -1000.
  const case_t cases[] = {
      {"clean-up",
       R"(1 100 U 10000 -400 9900 -400 1 100 U 9900 -400 9900 500 1 100 U 9900 500 12000 500
          1 100 U 12000 500 12000 -400)",
       [&] { cleanUpRoutes(workspace.router, selectedNets(design)); }},
      {"by hand", "1 100 U 10000 -400 11000 500 1 100 U 11000 500 12000 -400",
       [&] {
         drag({11000, 500}, {11000, -1000});
       }},
  };
  // The pins are 2000 apart. Pads that reach 950 instead of 300 to each side leave 100 between
  // them.
  const std::string job = changed(handJob(), "1 -300 0 300", "1 -950 0 950");
  for (const auto& [what, route, tool] : cases) {
    SCOPED_TRACE(what);
    workspace.job.closeJob();
    open(job + padsOf("A", {{10000, -400}, {12000, -400}}) + ".rou \"A\" " + route);
    options.errors = false;
    options.angle = 0;
    selectNets(design, "*");
    // A fixed track would not move anyway. The edge of the board must be the only thing that keeps
    // the route in place.
    for (item_t* item : itemsOf(net("A")))
      if (isTrack(item->kind)) setObjectFixState(design, *item, fix_state_t::unfixed);
    const std::string before = routingOf("A");
    workspace.run("step", tool);
    EXPECT_EQ(routingOf("A"), before);
  }
}

// The guide A turns at 20000,10000. B lies 1000 outside it and turns at 21000,9000, G lies 2000
// outside and turns at 22000,8000, and C lies 1000 inside and turns at 19000,11000. So each keeps
// its distance from the guide on both legs.
TEST_F(RouteCommands, BusFollowsTheGuideOnBothSides) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 20000}}) +
       padsOf("B", {{10000, 9000}, {21000, 20000}}) + padsOf("C", {{10000, 11000}, {19000, 20000}}) +
       padsOf("G", {{10000, 8000}, {22000, 20000}}) +
       R"(.rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 20000)");
  for (const char* name : {"A1", "B1", "C1", "G1"}) selectItem(design, padOf(name), true);
  // Pads alone are no bus, as no track is selected to be the guide; a message says so.
  routeBus();
  EXPECT_EQ(messages, std::vector{9250064});
  selectItem(design, *soleAttachedTrack(padOf("A1")), true);
  // Now there is a guide, but its own pad is not among the selected ones, so the bus has no start.
  selectItem(design, padOf("A1"), false);
  EXPECT_EQ(routeBus(), why_left_t::noBusStart);
  EXPECT_EQ(routingOf("B"), "");
  selectItem(design, padOf("A1"), true);
  EXPECT_EQ(routeBus().count(why_left_t::noRoom), 0u);
  EXPECT_EQ(routingOf("B"), "10000,9000-21000,9000 21000,9000-21000,20000");
  EXPECT_EQ(routingOf("C"), "10000,11000-19000,11000 19000,11000-19000,20000");
  EXPECT_EQ(routingOf("G"), "10000,8000-22000,8000 22000,8000-22000,20000");
  EXPECT_TRUE(net("B").connections.empty());
}

// G's pad at 21000,15000 lies on the second leg that B would take from 21000,9000 to 21000,20000.
// B is left out entirely, without a first leg that leads nowhere, and C on the inner side is still
// routed.
TEST_F(RouteCommands, ABusLeavesOutWhatDoesNotFit) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 20000}}) +
       padsOf("B", {{10000, 9000}, {21000, 20000}}) + padsOf("C", {{10000, 11000}, {19000, 20000}}) +
       padsOf("G", {{21000, 15000}}) +
       R"(.rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 20000)");
  for (const char* name : {"A1", "B1", "C1"}) selectItem(design, padOf(name), true);
  selectItem(design, *soleAttachedTrack(padOf("A1")), true);
  EXPECT_EQ(routeBus().count(why_left_t::noRoom), 1u);
  EXPECT_EQ(routingOf("B"), "");
  EXPECT_EQ(net("B").connections.size(), 1u);
  EXPECT_TRUE(net("C").connections.empty());
}

// From one side of the board to the other, where a via joins only neighbouring layers and none may stand
// above another.
TEST_F(RouteCommands, AutorouteSetsViasInStepsBesideEachOther) {
  // Both pins lie at 10000,10000, one on layer 1 and the other on layer 4. The via spans are 1 to
  // 2, 2 to 3 and 3 to 4, so three vias are the least that joins them.
  open(boardText("1 X 2 Y 3 X 4 Y", "0 0 0 0 B A 1 2 2 3 3 4 N 1 100") +
       R"(.net "A" U S 100 V "V" .pad "V" 100 1 4 1 -200 0 200 0 32766 S 1 4 1 -200 0 200 0 32766
          .pad "P" 0 1 1 1 -300 0 300 0 32766 S 4 4 1 -300 0 300 0 32766
          .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
          .com "A1" "T" "a" 10000 10000 0 0 .com "A2" "T" "a" 10000 10000 0 1 .con "A" "A1" 1 "A2" 1 )");
  selectNets(design, "A");
  workspace.run("route", [&] { autoRouteSelected(workspace.router); });
  const std::vector<point_t> vias = viasOf("A");
  ASSERT_EQ(vias.size(), 3u);
  for (size_t i = 0; i < vias.size(); ++i) {
    EXPECT_LT(pointDistance(vias[i], {10000, 10000}), 3000);
    // A via pad reaches 200 to each side, so centres 400 apart are the closest at which two do not
    // overlap. The inner loop stops before i and thus sees each pair once.
    for (size_t j = 0; j < i; ++j) EXPECT_GE(pointDistance(vias[i], vias[j]), 400);
  }
}

// The round end of a wide track counts only as far as the narrow ones cover it that go on from there. That it
// is too close to something else does not matter. One that reaches out of the routing area stays as well.
TEST_F(RouteCommands, TheNarrowTracksAtTheEndOfAFixedWideOneStay) {
  const std::string AREA =
      ".rar \"ALL\" D 4 0 0 20200 0 0 20200 0 20200 49000 0 20200 49000 0 49000 0 0 49000 0 0 0 ";
  // In the first case the fixing is what keeps the wide track. In the second it is unfixed, but
  // its round end reaches x 20500, beyond the border of the area at 20200.
  for (const auto& [area, fix] : {std::pair<std::string, char>("", 'F'), {AREA, 'U'}}) {
    workspace.job.closeJob();
    // C's pads lie under the wide track and under the narrow one at height 4000, so A is in
    // conflict and there is something to reroute.
    std::string text = handJob() + padsOf("A", {{10000, 10000}, {12000, 2000}}) +
                       padsOf("B", {{20480, 20000}}) + padsOf("C", {{15000, 10000}, {16000, 4000}}) +
                       ".rou \"A\" 1 1000 " + fix +
                       R"( 10000 10000 20000 10000 1 100 U 20000 10000 20000 4000
              1 100 U 20000 4000 12000 4000 1 100 U 12000 4000 12000 2000
            .rou "B" 1 100 U 20480 20000 20480 10360)";
    open(text.insert(text.find(".net"), area));
    // B's end is 480 across and 360 up from the end of the wide track, so 600 away. Half widths of
    // 500 and 50 leave a gap of 50, less than the track distance of 100. B is clear only because a
    // narrow track goes on from there.
    ASSERT_TRUE(isClear("B"));
    selectNets(design, "A");
    options.errors = options.reroute = true;
    options.passes = 2;
    workspace.run("step", [&] { autoRouteSelected(workspace.router, false); });
    EXPECT_TRUE(isClear("B")) << fix << routingOf("A");
  }
}

// What the copper is stored as reaches beyond its border.
TEST_F(RouteCommands, ATrackIsNotDraggedOutOfRoundCopper) {
  std::string text = handJob() + padsOf("A", {{30000, 10000}});
  open(text.insert(text.find(".pad "), R"(.cop "A" 1 1 10000 10000 20000 10000 32766 )") +
       R"(.rou "A" 1 100 U 30000 10000 18000 10000)");
  // The copper is a circle round 15000,10000 with a radius of 5000. The first place is about 5021
  // from its centre, just outside, so the end must stay where it is; otherwise the second drag
  // would find nothing to grip at 18000,10000. The second place is about 4243 from the centre and
  // is taken.
  for (const point_t to : {point_t{18500, 13600}, point_t{18000, 13000}}) drag({18000, 10000}, to);
  EXPECT_EQ(routingOf("A"), "18000,13000-30000,10000");
}

// It crosses a track of another net and is routed anew.
TEST_F(RouteCommands, ATrackInConflictLeavesItsEndWhereAFixedWideOneNeedsIt) {
  // The narrow track of A comes down at x 20000 and crosses C's fixed one at 20000,6000. B ends
  // 600 from the end of the wide track, a gap of 50, so the new route must begin at that same end
  // or B is in conflict.
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 2000}}) + padsOf("B", {{20480, 20000}}) +
       padsOf("C", {{15000, 6000}, {25000, 6000}}) +
       R"(.rou "A" 1 1000 F 10000 10000 20000 10000 1 100 U 20000 10000 20000 2000
          .rou "B" 1 100 U 20480 20000 20480 10360 .rou "C" 1 100 F 15000 6000 25000 6000)");
  ASSERT_TRUE(isClear("B"));
  ASSERT_FALSE(isClear("C"));
  selectNets(design, "A");
  options.reroute = true;
  workspace.run("Autoroute", [&] { autoRouteSelected(workspace.router, false); });
  EXPECT_TRUE(isClear("B") && isClear("C")) << routingOf("A");
  // Taking the track away would clear C too, so the net must also be whole again.
  EXPECT_TRUE(net("A").connections.empty());
}

// A route begins where a narrow track ended that led nowhere. The pin there is on the board's other side.
TEST_F(RouteCommands, AWideRouteKeepsANarrowTipForATrackThatIsTidiedAway) {
  // B runs 250 to the left of A's first pin. A track 100 wide leaves 150 between them there, and a
  // wider one leaves less.
  std::string text = handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}, {20000, 12000}}) +
                     padsOf("B", {{9750, 5000}, {9750, 15000}}) +
                     R"(.rou "A" 1 100 U 10000 10000 10000 13000 .rou "B" 1 100 U 9750 5000 9750 15000)";
  // Only the first match is changed, which is the place of A1. If the text of the job changes and
  // the search fails, replace throws, so the test cannot go on with a board it was not written
  // for.
  text.replace(text.find("10000 10000 0 0"), 15, "10000 10000 0 1");
  open(text.replace(text.find("S 1 1 1 -300"), 5, "S 2 2"));
  ASSERT_TRUE(isClear("B"));
  selectNets(design, "A");
  options.vias = false;
  options.pushing = true;
  options.widthType = width_type_t::unnecked;
  workspace.run("Autoroute", [&] { autoRouteSelected(workspace.router, false); });
  // The first piece, 150 long, is the narrow tip; the wide route begins after it.
  EXPECT_EQ(routingOf("A"), "10000,10000-10150,10000 10150,10000-20000,10000 20000,10000-20000,12000");
  EXPECT_TRUE(isClear("B"));
}

// The narrow one at the end of the upper wide track keeps it clear of B.
TEST_F(RouteCommands, WorkByHandLeavesTheEndsOfFixedWideTracksCovered) {
  // Each piece of work could take the narrow track away from 20000,10000, where the fixed wide
  // track ends. B is 600 from that point, a gap of 50, and would then be in conflict. Unmitring,
  // for example, could put its corner at 17000,10000, on the wide track but short of its end.
  const struct {
    const char* what;
    std::string narrow;
    std::function<void()> work;
  } cases[] = {
      {"unmitring", "1 100 U 20000 10000 17000 7000 1 100 U 17000 7000 17000 4000",
       [&] { unmitreSelectedNets(design); }},
      {"tidying", "1 100 U 20000 10000 20000 9000 1 100 U 10000 10000 10000 4000",
       [&] { tidySelectedNets(design); }},
      {"a drag to the end of the wide track", "1 100 U 20000 10000 20000 9000",
       [&] {
         // Dragged back to its own beginning, the narrow track would have no length left.
         drag({20000, 9000}, {20000, 10000});
       }},
      {"a drag onto the wide track", "1 100 U 20000 10000 20000 9000",
       [&] {
         // From 19000,10000 the narrow track would still touch the wide one, but no longer its
         // end.
         drag({20000, 9000}, {19000, 10000});
       }},
      {"the end of a drag", "1 100 U 20000 10000 15000 10000 1 100 U 15000 10000 15000 4000",
       [&] {
         drag({20000, 9900}, {19000, 9900});
       }},
      {"another way", "1 100 U 20000 10000 20000 9000",
       [&] {
         // The new way joins the two wide tracks at 15000, which makes the old narrow one a dead
         // end that could be tidied away.
         ASSERT_TRUE(workspace.manualRoute.startManRtp({15000, 10000}, false));
         workspace.manualRoute.doManRtp({15000, 4000});
         workspace.manualRoute.commitManualRoute();
         workspace.manualRoute.end();
       }},
      {"a way of the router", "1 100 U 20000 10000 20000 11000",
       [&] {
         // The end points are taken before routing starts, since fixing the route may close this
         // connection.
         const line_t open = itemEndPoints(*net("A").connections.front());
         ASSERT_TRUE(workspace.semiAutoRoute.startRtp(open.start, false));
         workspace.semiAutoRoute.doRtp(open.end);
         EXPECT_TRUE(workspace.semiAutoRoute.fixRtp());
         workspace.semiAutoRoute.endRtp();
       }},
  };
  for (const auto& c : cases) {
    workspace.job.closeJob();
    open(handJob() + padsOf("A", {{10000, 10000}, {10000, 4000}}) + padsOf("B", {{20480, 20000}}) +
         R"(.rou "A" 1 1000 F 10000 10000 20000 10000 1 1000 F 10000 4000 20000 4000 )" + c.narrow +
         R"( .rou "B" 1 100 U 20480 20000 20480 10360)");
    selectNets(design, "A");
    workspace.run("step", c.work);
    EXPECT_TRUE(isClear("B")) << c.what << " " << routingOf("A");
    // A track held while the work goes on must not stay so afterwards.
    for (const item_t* item : itemsOf(net("A"))) EXPECT_NE(item->fixState, fix_state_t::held) << c.what;
  }
}

// The shield runs 200 from the signal: half widths of 50 and 50 and a distance of 100. So it lies
// at 9800 and 10200. It stops 400 before the centre of a pad, which gives the ends 10400 and 19600
// and, on the upper side, a gap from 14600 to 15400 for B's pad at 15000.
TEST_F(RouteCommands, ShieldLiesOnBothSidesOfATrackAndStopsShortOfPads) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) + padsOf("B", {{15000, 10500}}) +
       padsOf("G", {{10000, 30000}}) + R"(.rou "A" 1 100 U 10000 10000 20000 10000)");
  // A signal cannot be its own shield. The same message comes for a net that does not exist.
  options.shieldSignal = "A";
  run(shieldNets, "A");
  EXPECT_EQ(messages, std::vector{9250063});
  options.shieldSignal = "gone";
  run(shieldNets);
  EXPECT_EQ(messages.back(), 9250063);
  EXPECT_TRUE(lastText.ends_with("\"Shield net\" is gone.")) << lastText;
  options.shieldSignal = "G";
  run(shieldNets);
  for (const char* piece : {"10400,9800-19600,9800", "10400,10200-14600,10200", "15400,10200-19600,10200"})
    EXPECT_NE(routingOf("G").find(piece), std::string::npos) << routingOf("G");
  EXPECT_TRUE(isClear("G"));

  const std::string shield = routingOf("G");
  // A second pass finds the shield in place and adds nothing. Of the two nets, one is counted as
  // not shielded and the other, the shield net, under its own reason.
  const left_over_t left = shieldNets(workspace.router, {&net("A"), &net("G")});
  EXPECT_EQ(routingOf("G"), shield) << "it is there already";
  for (const why_left_t why : {why_left_t::notShielded, why_left_t::noShieldNet}) EXPECT_EQ(left.count(why), 1u);
  selectNets(design, "G");
  // The pieces of the shield end in the open, yet tidying must not take them for dead ends.
  tidySelectedNets(design);
  EXPECT_EQ(routingOf("G"), shield);
  workspace.run("route", [&] { autoRouteSelected(workspace.router); });
  // The router may join the pieces and divide them anew, so only their outer ends are looked for.
  for (const char* piece : {"10400,9800-", "-19600,9800", "-14600,10200", "15400,10200-"})
    EXPECT_NE(routingOf("G").find(piece), std::string::npos) << routingOf("G");
}

// B's tracks end exactly on the upper shield line, at 13000 and 16000. Each costs the shield 200
// to either side, half widths of 50 and 50 and a distance of 100, so the gaps run from 12800 to
// 13200 and from 15800 to 16200.
TEST_F(RouteCommands, AShieldHasAGapOnlyWhereATrackIsInItsWay) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) +
       R"(.rou "A" 1 100 U 10000 10000 20000 10000 .rou "B" 1 100 F 13000 10200 13000 20000
          .rou "B" 1 100 F 16000 10200 16000 20000)");
  options.shieldSignal = "G";
  run(shieldNets, "A");
  for (const char* piece : {"10400,10200-12800,10200", "13200,10200-15800,10200", "16200,10200-19600,10200"})
    EXPECT_NE(routingOf("G").find(piece), std::string::npos) << routingOf("G");
  EXPECT_TRUE(isClear("G"));
}

// B's tracks lie at 9800 and 10200, just where the shield of the level track would go, so that one
// is counted as without room. The upright track at x 20000 still gets its shield.
TEST_F(RouteCommands, SelectedTracksWithoutRoomForAShieldAreCounted) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 15000}}) +
       R"(.rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 15000
          .rou "B" 1 100 U 8000 9800 19700 9800 .rou "B" 1 100 U 8000 10200 19700 10200)");
  options.shieldSignal = "G";
  selectNets(design, "A");
  EXPECT_EQ(shieldNets(workspace.router, {&net("A")}), why_left_t::noRoom);
  EXPECT_GT(tracks("G"), 0) << "along the other one";
}

// The signal runs out on layer 1, up on layer 2 and back on layer 1, down to a pin just above its
// own beginning. The piece looked for lies 200 outside the upright part and ends 300 short of each
// via, at 10300 and 13700.
TEST_F(RouteCommands, AShieldGoesRoundASignalThatComesBackToItself) {
  open(handJob() + padsOf("A", {{10000, 10000}, {15000, 10600}}) +
       R"(.via "A" "V" 20000 10000 1 2 U .via "A" "V" 20000 14000 1 2 U
          .rou "A" 1 100 U 10000 10000 20000 10000 2 100 U 20000 10000 20000 14000
          1 100 U 20000 14000 15000 14000 1 100 U 15000 14000 15000 10600)");
  options.shieldSignal = "G";
  run(shieldNets, "A");
  EXPECT_NE(routingOf("G").find("20200,10300-20200,13700"), std::string::npos) << routingOf("G");
  EXPECT_TRUE(isClear("G"));
}

TEST_F(RouteCommands, PiecesOfAShieldDoNotPushEachOther) {
  std::string text = handJob();
  // Smaller pads make room near the pins. The loop ends because the new text does not contain the
  // old one.
  for (size_t at; (at = text.find("-300 0 300 0")) != std::string::npos;)
    text.replace(at, 12, "-160 0 160 0");
  // The signal steps down by 25 at its beginning, so short pieces of shield lie close together
  // there. The upper line would be at 10175, only 150 below B's track instead of 200, so something
  // has to be pushed, and it must not be another piece of the shield.
  open(text + padsOf("A", {{10000, 10000}, {20000, 9975}}) +
       R"(.rou "A" 1 100 U 10000 10000 10000 9975 1 100 U 10000 9975 20000 9975
          .rou "B" 1 100 U 8000 10325 12100 10325)");
  options.shieldSignal = "G";
  options.pushing = true;
  run(shieldNets, "A");
  EXPECT_GT(tracks("G"), 0);
  EXPECT_TRUE(isClear("G"));
}

TEST_F(RouteCommands, AShieldKeepsItsDistanceFromArcs) {
  for (const char* bulge : {"4250", "5500"}) {
    workspace.job.closeJob();
    // With a track distance of 20000 instead of 100, the shield lies far from the signal. The arc
    // merely moved sideways would not keep that distance all along, so the shield needs a curve of
    // its own.
    open(changed(handJob(), "T-T 100", "T-T 20000") + padsOf("A", {{1000000, 1000000}, {1560000, 1160000}}) +
         R"(.rou "A" 1 100 U 1000000 1000000 1560000 1160000 A )" + bulge);
    options.shieldSignal = "G";
    run(shieldNets, "A");
    EXPECT_GT(tracks("G"), 0);
    EXPECT_TRUE(isClear("A")) << bulge;
  }
}

TEST_F(RouteCommands, AShieldHasOneGapBesideASlantedTrackOnAFineGrid) {
  // B is 350 above A at x 12000 and 750 above it at 28000, and the distance grows steadily. So the
  // shield on that side becomes free once and needs a single gap.
  open(handJob() + padsOf("A", {{10000, 10000}, {30000, 14000}}) +
       R"(.rou "A" 1 100 U 10000 10000 30000 14000 .rou "B" 1 100 U 12000 10750 28000 14350)");
  design.rules.trackGrid = 1;
  options.shieldSignal = "G";
  run(shieldNets, "A");
  // The number is exact because a gap broken up by rounding on the grid of 1 would show as more
  // tracks, while isClear would still be content.
  EXPECT_EQ(tracks("G"), 9) << routingOf("G");
  EXPECT_TRUE(isClear("G"));
}

// One track of the signal lies outside. The other one has its ring partly there.
TEST_F(RouteCommands, AShieldEndsAtTheBorderOfTheRoutingArea) {
  std::string text = handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}, {20000, 30000}}) +
                     R"(.rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 30000)";
  // Above 10100 the area reaches only to x 15000. The level track lies inside it, but most of the
  // upright one at x 20000 does not. The upper shield line at 10200 is just above the step, so it
  // ends at 14900, while the lower one runs on to 19600.
  text.insert(text.find(".net"),
              R"(.rar "ALL" D 6 0 0 20100 0 0 20100 0 20100 10100 0 20100 10100 15000 10100 0
      15000 10100 15000 49000 0 15000 49000 0 49000 0 0 49000 0 0 0 )");
  for (const bool errors : {false, true}) {
    workspace.job.closeJob();
    open(text);
    options.errors = errors;
    options.shieldSignal = "G";
    // The second run must find the shield of the first and add nothing to it.
    for (int again = 0; again < 2; ++again) run(shieldNets, "A");
    EXPECT_EQ(routingOf("G"),
              "9500,9800-9500,10200 9500,9800-9600,9800 9500,10200-9600,10200 10400,9800-19600,9800 "
              "10400,10200-14900,10200")
        << errors;
  }
}

TEST_F(RouteCommands, AShieldKeepsToActiveLayersAndLaysViasOnlyWhereTheyAreAllowed) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) +
       R"(.via "A" "V" 15000 10000 1 2 U .rou "A" 1 100 U 10000 10000 15000 10000
          .rou "A" 2 100 U 15000 10000 20000 10000)");
  // A track lies on one layer, so its lowest layer tells where it is.
  const auto tracksOn = [&](int layer) {
    return count("G", [=](const item_t& item) { return isTrack(item.kind) && item.layers.low == layer; });
  };
  options.shieldSignal = "G";
  // The signal lies on both layers, yet with layer 2 inactive only its half on layer 1 may be
  // shielded.
  setLayerActive(design, 2, false);
  run(shieldNets, "A");
  EXPECT_GT(tracksOn(1), 0);
  EXPECT_EQ(tracksOn(2), 0);
  setLayerActive(design, 2, true);
  // The half on layer 2 is now shielded too, and its pieces stay unjoined rather than get a via.
  options.vias = false;
  run(shieldNets, "A");
  EXPECT_GT(tracksOn(2), 0);
  EXPECT_EQ(viasOf("G"), points_t());
}

TEST_F(RouteCommands, AShieldMayBelongToANetThatIsOnlyAPlane) {
  open(planeJob() + padsOf("B", {{10000, 10000}, {20000, 10000}}) +
       R"(.rou "B" 1 100 U 10000 10000 20000 10000)");
  options.shieldSignal = "A";
  run(shieldNets, "B");
  EXPECT_GT(tracks("A"), 0);
  EXPECT_TRUE(netIsSound(design, net("A")));
}

// B's pad is 100 above the straight way. Below it the route has to swerve by 400, to 9600; above
// it the same distance of 500 from the pad's centre would take 600. So the lower way is the
// shorter one.
TEST_F(RouteCommands, RiverTakesTheShorterWayAroundAndIsPulledTaut) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 10000}}) + padsOf("B", {{15000, 10100}}));
  run(riverRouteNets, "A");
  EXPECT_EQ(routingOf("A"),
            "10000,10000-14400,10000 14400,10000-14800,9600 14800,9600-15200,9600 15200,9600-15600,10000 "
            "15600,10000-20000,10000");
  options.smoothing = true;
  // This run starts from the route just laid and pulls it tighter, from five tracks to at most
  // three.
  run(riverRouteNets, "A");
  EXPECT_LE(tracks("A"), 3);
  EXPECT_TRUE(isClear("A"));
  EXPECT_TRUE(net("A").connections.empty());
}

// B is a track between two pads and has to be passed as a whole, not pad by pad. C has no way at
// all, since G's track cuts the board in two.
TEST_F(RouteCommands, RiverGoesAroundWholeRoutesAndLeavesWhatItCannotPass) {
  open(handJob() + padsOf("A", {{30000, 10000}, {40000, 10000}}) +
       padsOf("B", {{35000, 10200}, {37000, 14000}}) + padsOf("C", {{10000, 30000}, {20000, 30000}}) +
       padsOf("G", {{15000, 0}, {15000, 5000000}}) +
       R"(.rou "B" 1 100 U 35000 10200 37000 14000 .rou "G" 1 100 U 15000 0 15000 5000000)");
  run(riverRouteNets, "A");
  EXPECT_TRUE(net("A").connections.empty());
  clearSelection(design);
  run(riverRouteNets, "C");
  EXPECT_TRUE(isClear("A") && isClear("C"));
  EXPECT_EQ(routingOf("C"), "") << "the track runs from edge to edge";
  EXPECT_EQ(net("C").connections.size(), 1u);
  setLayerActive(design, 1, false);
  run(riverRouteNets, "C");
  // The inactive layer brings the only message of the whole test; the way that was not found a
  // moment ago brought none.
  EXPECT_EQ(messages, std::vector{9250054});
}

// The straight way from the first pin to the second runs over the third.
TEST_F(RouteCommands, StraightWaysLeaveNetsInTheirPinOrder) {
  const std::string pins = R"(
      .com "A1" "T" "a" 10000 10000 0 0 PIN 1 attr "pin_order" "1"
      .com "A2" "T" "a" 20000 10000 0 0 PIN 1 attr "pin_order" "2"
      .com "A3" "T" "a" 15000 10000 0 0 PIN 1 attr "pin_order" "3" .con "A" "A1" 1 "A2" 1 "A3" 1 )";
  // Gives memory routing the same form as the other two tools, although it takes the selection
  // from the design itself and has no result to hand back.
  const auto memoryRoute = [](router_t& router, const std::vector<net_t*>&) {
    memoryRouteSelected(router);
    return left_over_t();
  };
  // The plus turns the lambda into a function pointer, as the list can only hold elements of one
  // type.
  for (const auto tool : {&riverRouteNets, &joinTracksOfNets, +memoryRoute}) {
    for (const bool isOrdered : {false, true}) {
      workspace.job.closeJob();
      std::string rules = handJob();
      // Put before net B, the rule falls to net A. It is what makes the order of the pins binding.
      if (isOrdered) rules.insert(rules.find(".net \"B\""), "D MAXSTUB 0 ");
      open(rules + pins);
      run(tool, "A");
      // Without an order, A3 in the middle serves both halves and nothing stays open. In order, A1
      // must go to A2 and the way there runs over A3, so that connection stays open and only A2 to
      // A3 is drawn.
      EXPECT_EQ(net("A").connections.size(), isOrdered ? 1u : 0u);
      EXPECT_EQ(routingOf("A"),
                std::string(isOrdered ? "" : "10000,10000-15000,10000 ") + "15000,10000-20000,10000");
    }
  }
}

TEST_F(RouteCommands, JoiningLeavesPadsOnAnySide) {
  open(handJob() + R"(.com "U1" "R" "a" 10000 10000 0 0 .com "A1" "T" "a" 20000 10000 0 0
       .com "B1" "T" "a" 10000 20000 0 0 .con "A" "U1" 4 "A1" 1 .con "B" "U1" 1 "B1" 1)");
  run(joinTracksOfNets, "A");
  run(joinTracksOfNets, "B");
  // Joining goes straight to the right from this pin, whereas the river route in the next test has
  // to leave the same pin upwards.
  EXPECT_EQ(routingOf("A"), "13000,10000-20000,10000");
  EXPECT_EQ(routingOf("B"), "10000,10000-10000,20000");
}

// Pin 4 of U1 lies at 13000,10000 and its partner is to the upper right. Still the first piece
// goes straight up for 350 before the route may turn. The second run works on the route of the
// first and must keep that piece while it tightens the rest.
TEST_F(RouteCommands, RiverLeavesRestrictedPadsOnTheirSideAlsoWhenPulledTaut) {
  open(handJob() + R"(.com "U1" "R" "a" 10000 10000 0 0 .com "U2" "R" "a" 20000 15000 270 0
       .con "A" "U1" 4 "U2" 1)");
  for (const bool smoothing : {false, true}) {
    options.smoothing = smoothing;
    run(riverRouteNets, "A");
    const std::string routing = routingOf("A");
    EXPECT_TRUE(routing.starts_with("13000,10000-13000,10350 ")) << routing;
    EXPECT_NE(routing.find(" 20000,15000-20"), std::string::npos) << routing;
    // It is not used by name, but it has to live until the check after it, so that a route across
    // a closed side counts as a conflict.
    const closed_sides_t closed(design, net("A"));
    EXPECT_TRUE(isClear("A")) << routing;
  }
}

// A1 is left upwards, where a via of the net has no copper on the inner layer, and no room for it.
TEST_F(RouteCommands, RiverTurnsOnNoViaWithoutRoomForItsCopper) {
  std::string text = handJob("1 X 2 Y 3 X", 3);
  text.replace(text.find("0 0 0 0 P"), 7, "0 0 1 1");
  text.replace(text.find(R"("Q" 15)"), 6, R"("Q" 8)");
  text += padsOf("A", {{10000, 10000}, {20000, 10000}}, "H") + R"(.via "A" "V" 10000 10350 1 3 U )";
  // B's track on layer 2 passes 250 above the via at 10000,10350 in the first case and more than
  // 10000 above it in the second.
  for (const std::string track : {"8000 10600 12000 10600", "8000 20600 12000 20600"}) {
    workspace.job.closeJob();
    open(text + R"(.rou "B" 2 100 U )" + track);
    // The route is wanted on the inner layer, where the via still lacks its copper.
    setCurLayer(design, 2);
    run(riverRouteNets, "A");
    EXPECT_TRUE(isClear("B")) << routingOf("A");
    // Near the via there must be no route at all; with B far away there must be one, so the rule
    // does not forbid too much.
    EXPECT_EQ(routingOf("A").empty(), track.starts_with("8000 10600"));
  }
}

// The route leaves the pad along a track that is not selected, which has a fixed copy in the second case.
TEST_F(RouteCommands, RiverLeavesTracksAsFixedAsTheyWere) {
  for (const std::string copy : {"", "1 100 F 13000 10000 13000 20000"}) {
    workspace.job.closeJob();
    open(handJob() + R"(.com "U1" "R" "a" 10000 10000 0 0 .com "T1" "T" "a" 20000 13000 0 0
         .con "A" "U1" 4 "T1" 1 .rou "A" 1 100 U 13000 10000 13000 20000 )" +
         copy);
    selectNets(design, "A");
    // All items of the net but its tracks are selected.
    for (item_t* item : itemsOf(net("A"))) selectItem(design, *item, !isTrack(item->kind));
    run(riverRouteNets);
    EXPECT_TRUE(net("A").connections.empty());
    // The new route may split a track where it leaves it, so the length of the fixed pieces is
    // added up instead of counting them. The fixed copy is 10000 long and has to keep that length,
    // and without it nothing may have become fixed.
    double fixedLength = 0;
    for (const item_t* item : itemsOf(net("A"))) {
      EXPECT_NE(item->fixState, fix_state_t::held) << routingOf("A");
      if (isTrack(item->kind) && item->fixState == fix_state_t::fixed) fixedLength += itemLength(*item);
    }
    EXPECT_EQ(fixedLength, copy.empty() ? 0 : 10000) << routingOf("A");
  }
}

TEST_F(RouteCommands, RiverGoesAroundPadsWhoseSidesAreClosedToIt) {
  // The parts stand at 0, 30, 90, 180 and 270 degrees or face plain pins, so that the closed sides
  // point in different directions. The last case has a third pin to reach.
  const struct {
    const char *parts, *pins;
  } cases[] = {
      {R"(.com "U1" "R" "a" 10000 10000 0 0 .com "T1" "T" "a" 10000 3000 0 0)", R"("U1" 1 "T1" 1)"},
      {R"(.com "U1" "R" "a" 10000 10000 0 0 .com "U2" "R" "a" 12000 3000 0 0)", R"("U1" 2 "U2" 3)"},
      {R"(.com "U1" "R" "a" 10000 10000 180 0 .com "U2" "R" "a" 10000 3000 0 0)", R"("U1" 2 "U2" 3)"},
      {R"(.com "U1" "R" "a" 10000 10000 30 0 .com "U2" "R" "a" 15000 3000 90 0)", R"("U1" 1 "U2" 4)"},
      {R"(.com "U1" "R" "a" 10000 10000 0 0 .com "T1" "T" "a" 11000 12000 0 0
          .com "T2" "T" "a" 11000 8000 0 0)",
       R"("U1" 2 "T1" 1 "T2" 1)"},
  };
  for (const auto& c : cases) {
    workspace.job.closeJob();
    open(handJob() + c.parts + " .con \"A\" " + c.pins);
    run(riverRouteNets, "A");
    EXPECT_TRUE(net("A").connections.empty()) << c.parts;
    // Checked twice: here for distances alone, and below with the closed sides in force.
    EXPECT_TRUE(isClear("A")) << c.parts;
    const closed_sides_t closed(design, net("A"));
    EXPECT_TRUE(isClear("A")) << routingOf("A");
  }
}

// The staircase is as long as a way with a single corner, 20000 in all, so length alone would not
// change it. Smoothing has to prefer fewer corners.
TEST_F(RouteCommands, RiverSmoothingMakesOneCornerOfAStaircase) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 20000}}) +
       R"(.rou "A" 1 100 U 10000 10000 15000 10000 1 100 U 15000 10000 15000 15000
                   1 100 U 15000 15000 20000 15000 1 100 U 20000 15000 20000 20000)");
  options.smoothing = true;
  options.angle = 90;
  run(riverRouteNets, "A");
  EXPECT_EQ(routingOf("A"), "10000,10000-20000,10000 20000,10000-20000,20000");
}

// Its round end would be too close to B without the track that goes on from there.
TEST_F(RouteCommands, RiverLeavesTheTrackThatAFixedWideOneNeeds) {
  // The fixed track from 10000,10000 to 10000,15000 joins the pins already. The two unfixed ones
  // are a loop that could go, were it not for the end of the wide track at 15000,10000.
  open(handJob() + padsOf("A", {{10000, 10000}, {10000, 15000}}) + padsOf("B", {{15500, 10000}}) +
       R"(.rou "A" 1 300 F 10000 10000 15000 10000 1 100 U 15000 10000 15000 15000
                   1 100 U 15000 15000 10000 15000 1 100 F 10000 10000 10000 15000)");
  run(riverRouteNets, "A");
  EXPECT_TRUE(isClear("A")) << routingOf("A");
}

// Its round end is too close to B then, which Check marks.
TEST_F(RouteCommands, UnroutingChangesNothingOfAWideTrackBesideIt) {
  open(handJob() + padsOf("A", {{10000, 10000}, {15000, 15000}}) + padsOf("B", {{15500, 10000}}) +
       R"(.rou "A" 1 300 U 10000 10000 15000 10000 1 100 U 15000 10000 15000 15000)");
  ASSERT_TRUE(isClear("A"));
  // Only the narrow track is selected, the one that ends at A2.
  selectItem(design, *soleAttachedTrack(padOf("A2")), true);
  unrouteSelection(design);
  EXPECT_EQ(routingOf("A"), "10000,10000-15000,10000");
  EXPECT_FALSE(isClear("A"));
}

// Only the first pin can be reached from the third one, which comes after the second.
TEST_F(RouteCommands, NoRouteEndsAtATurnedPinWhoseTurnInTheOrderIsOver) {
  std::string text = changed(handJob(), "0 0 0 0 P", "0 0 1 1 P");
  text = changed(text, R"(100 U 300 V "V")", R"(100 V "V" D MAXSTUB 0)");
  text.insert(text.find(".pad "), ".trn 1 1 1 28000 10000 32000 10000 32766 ");
  for (const char* pin : {R"("A1" "H" "a" 20000 10000 30 0 PIN 1 attr "pin_order" "1")",
                          R"("A2" "T" "a" 10000 10000 0 0 PIN 1 attr "pin_order" "2")",
                          R"("A3" "H" "a" 30000 10000 0 0 PIN 1 attr "pin_order" "3")"})
    text += std::string(" .com ") + pin;
  open(text + R"( .con "A" "A1" 1 "A2" 1 "A3" 1)");
  // Without vias the route cannot change layers to get past A1.
  options.vias = false;
  selectNets(design, "A");
  workspace.run("Autoroute", [&] { autoRouteSelected(workspace.router); });
  EXPECT_EQ(net("A").connections.size(), 1u) << routingOf("A");
}

// Around the corner the signal takes 200, across it 141.
TEST_F(RouteCommands, MitringKeepsDelays) {
  const std::string plain = R"(.net "A" U S 100 U 300 V "V")";
  const std::string timed = R"(.cla "HS" -1 SPO "1" DL 1 0.01 2 0.01 .net "A" U S 100 V "V" C "HS" D)";
  // The two legs are 20000 long and take 0.01 each unit, so 200; the slanted way is 14142 long and
  // takes 141. A least delay of 190 would be broken by mitring, so both tracks stay. With 140 the
  // slanted way is enough. With 210 the delay is too short already, so mitring breaks nothing and
  // leaves one track.
  for (const auto& [least, count] : {std::pair("\"190\"", 2), {"\"140\"", 1}, {"\"210\"", 1}}) {
    workspace.job.closeJob();
    open(changed(handJob(), plain, timed) +
         R"(.com "A1" "T" "a" 10000 10000 0 0 PIN 1 attr "pin_order" "1"
            .com "A2" "T" "a" 20000 20000 0 0 PIN 1 attr "pin_order" "2" attr "pin_min_delay" )" +
         least + R"( .con "A" "A1" 1 "A2" 1
            .rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 20000)");
    selectNets(design, "A");
    workspace.run("Mitre", [&] { mitreSelectedNets(design); });
    EXPECT_EQ(tracks("A"), count) << least;
  }
}

TEST_F(RouteCommands, ErrorsAndPairsAreLocated) {
  const auto pin = [](const std::string& name, int x, const std::string& pair) {
    return ".com \"" + name + R"(" "T" "a" )" + std::to_string(x) +
           R"( 10000 0 0 PIN 1 attr "pin_diff_pair" ")" + pair + "\" ";
  };
  open(handJob() + pin("A1", 10000, "D") + pin("A2", 20000, "D") + pin("B1", 10600, "D") +
       pin("B2", 22000, "D") + pin("C1", 30000, "odd") +
       R"(.con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 .con "C" "C1" 1)");
  // The case of the name counts.
  EXPECT_FALSE(locatePair(design, "d"));
  // A pair with a single pin is no success, yet that pin is selected.
  EXPECT_FALSE(locatePair(design, "odd"));
  EXPECT_TRUE(padOf("C1").selected);
  EXPECT_TRUE(locatePair(design, "D"));
  EXPECT_TRUE(allSelected({&padOf("A1"), &padOf("A2"), &padOf("B1"), &padOf("B2")}));

  workspace.markers.checkTree();
  workspace.locator.locateErrorSetup();
  ASSERT_TRUE(workspace.locator.find(locate_sort_t::error));
  // A1 and B1 are 600 apart and each pad reaches 300, so they touch halfway, at 10300.
  EXPECT_LE(pointDistance(centre, {10300, 10000}), 300);
  EXPECT_TRUE(design.errorMarkers.at(0)->selected);
  EXPECT_FALSE(workspace.locator.find(locate_sort_t::error));

  workspace.markers.doClearErrs();
  // Now no marker is left, only the mark on the item itself, and the locator has to find that as
  // well.
  setItemErrorMark(design, padOf("A2"), true);
  ASSERT_TRUE(workspace.locator.find(locate_sort_t::error)) << "as the online check leaves it";
  EXPECT_TRUE(padOf("A2").selected);
}

TEST_F(RouteCommands, LocatingStepsThroughWhatIsStillThereAndBeginsAgain) {
  open(handJob() + padsOf("A", {{10000, 10000}, {20000, 20000}}) +
       padsOf("B", {{10000, 30000}, {20000, 30000}}) + padsOf("C", {{10000, 40000}}, "H") +
       R"(.rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 20000)");
  locator_t& locator = workspace.locator;
  // Relies on find giving false once after the last place; the next call then starts over from the
  // first.
  const auto found = [&](locate_sort_t sort) {
    std::vector<point_t> places;
    while (locator.find(sort)) places.push_back(centre);
    return places;
  };
  const std::vector<point_t> padsOfB{{10000, 30000}, {20000, 30000}};
  locator.locateSMDSetup();
  // A's pads have their tracks and C's is of the other sort, so B's two are left.
  EXPECT_EQ(found(locate_sort_t::smd), padsOfB);
  EXPECT_FALSE(padOf("B1").selected);
  EXPECT_TRUE(padOf("B2").selected) << "the last one stays selected";
  EXPECT_EQ(found(locate_sort_t::smd), padsOfB);
  locator.pinPatterns = {"B*", "1", ""};
  locator.locatePinSetup();
  EXPECT_EQ(found(locate_sort_t::pin), padsOfB);
  locator.pinPatterns.number = "2";
  // B's parts have no pin 2, and changed patterns take effect through a new setup.
  locator.locatePinSetup();
  EXPECT_FALSE(locator.find(locate_sort_t::pin));
  locator.locateWrongSetup();
  // The upright track of A on layer 1 is the only one against the direction of its layer; the
  // place is its middle.
  EXPECT_EQ(found(locate_sort_t::wrongWay), (std::vector<point_t>{{20000, 15000}}));
  locator.locateConnSetup();
  EXPECT_EQ(found(locate_sort_t::connection).size(), 1u);
  run(joinTracksOfNets, "B");
  // There was no new setup after the join. The connection found before is gone, and the locator
  // must pass over it.
  EXPECT_FALSE(locator.find(locate_sort_t::connection));
}

}  // namespace
}  // namespace kavit
