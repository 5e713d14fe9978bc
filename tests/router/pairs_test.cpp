/*
 * Routes pairs of nets on small boards and measures whether they run together, part or come back
 * together. Most tests pair four pads with pairUp(), finish the board and then either select nets
 * and run autoRouteSelected(), or call single steps such as bringPairsTogether(), for which they
 * fill pass.pairs by hand. whatIsWrong() then tells whether a net is joined as it should be, and
 * shareBeside() how much of it runs along the other.
 */
#include <gtest/gtest.h>

#include "checks/delay_fixture.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/loaded_design.h"
#include "geometry/nearest_point.h"
#include "push/push_engine.h"
#include "router/pairs/terminal_route.h"
#include "router/pairs/track_pieces.h"
#include "router/pairs/via_separation.h"
#include "router/passes/pair_routing.h"
#include "router/passes/parted_pairs.h"
#include "router/search/closed_sides.h"

#include "routed_board.h"

namespace kavit {
namespace {

// Adds a pair that the design owns. The pads go round it, as in {a1, a2, b2, b1}: start and end of
// the first net, then end and start of the second. With `valid` false the entry is there but not
// in force, which lets a test route the same nets alone.
void pairUp(design_t& design, const decltype(diff_pair_t::pads)& pads, bool valid = true) {
  diff_pair_t& pair = *design.diffPairs.emplace_back(std::make_unique<diff_pair_t>());
  pair.pads = pads;
  pair.valid = valid;
}

// Two nets from the left to the right, where they end farther up. Layer 1 is free for the ways along, layer 2
// for the way up in the middle.
struct pair_board_t : routed_board_t {
  net_t &a = net("A"), &b = net("B");
  pad_item_t &a1 = pad(a, {0, 0}), &a2 = pad(a, {18000, 8000});
  pad_item_t &b1 = pad(b, {0, 600}), &b2 = pad(b, {18000, 8600});

  // The ends lie 8000 higher than the starts. Layer 1 is closed from y 1500 to 6500, and layer 2
  // is open between x 8000 and 10000 alone, so each net has to change layers to go up there and
  // change back after it: two vias for each.
  pair_board_t() {
    for (net_t* net : {&a, &b}) net->record->via.target = design.padDefinitions.front().get();
    keepOutOn(1, {{-30000, 1500}, {40000, 6500}});
    keepOutOn(2, {{-30000, -30000}, {8000, 40000}});
    keepOutOn(2, {{10000, -30000}, {40000, 40000}});
    pairUp(design, {&a1, &a2, &b2, &b1});
  }
  void keepOutOn(int layer, const box_t& box) {
    area(item_kind_t::no_track_area, *design.unassignedNet, box, spanOf(layer, layer));
  }
  void route(const char* nets = "*") {
    finish();
    clearSelection(design);
    selectNets(design, nets);
    autoRouteSelected(router);
  }
};

std::vector<item_t*> vias(pair_board_t& board, item_t& start, item_t& end) {
  // Takes the items on the way from start to end and keeps the vias. Callers compare those of two
  // nets by index, so both ways must begin on the same side.
  std::vector<item_t*> items = routeBetween(board.design, start, end);
  std::erase_if(items, [](const item_t* item) { return item->kind != item_kind_t::via; });
  return items;
}

TEST(Pairs, KeepTheirDistanceWithViasAndAll) {
  pair_board_t board;
  board.design.rules.viaGrid = board.GRID / 2;
  board.route();
  EXPECT_EQ(board.whatIsWrong(board.a) + board.whatIsWrong(board.b), "");
  EXPECT_EQ(board.router.pass.routed, 2);
  const std::vector<item_t*> first = vias(board, board.a1, board.a2),
                             second = vias(board, board.b1, board.b2);
  ASSERT_EQ(first.size(), 2u);
  ASSERT_EQ(second.size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_LE(itemSeparation(*first[i], *second[i]).distance, 500) << "as near as the pads, or nearly";
    EXPECT_EQ(second[i]->fixState, fix_state_t::preroute);
  }
}

// The solder of a pad may run off into a via that is too near, also within a net.
TEST(Pairs, TakeNoWayWithAViaRightBesideItsSurfacePad) {
  // With viasUnderSmd set each distance is accepted; without it 300 is far enough, and 230 and 200
  // are not.
  for (const bool mayLieUnder : {false, true})
    for (const auto& [x, isApart] : {std::pair(300, true), {200, false}, {230, false}}) {
      routed_board_t board;
      net_t& a = board.net("A");
      // The base class's pad() takes a layer span; on layer 1 alone this is a surface pad, while
      // the far end is made by the board's own pad().
      pad_item_t& start = board.router_fixture_t::pad(a, {0, 0}, spanOf(1, 1));
      pad_item_t& end = board.pad(a, {5000, 0});
      board.track(a, {0, 0}, {x, 0});
      board.via(a, {x, 0});
      board.track(a, {x, 0}, {5000, 0}, 2);
      board.finish();
      board.options.viasUnderSmd = mayLieUnder;
      EXPECT_EQ(terminal_route_t(board.design, start, end).isClear(board.design), isApart || mayLieUnder)
          << x;
    }
}

// Its open connection begins at the end of a narrow track, without which the wide ones come too close to C.
TEST(Pairs, TheSecondNetLeavesItsOlderWideTracksClear) {
  pair_board_t board;
  board.pad(board.b, {22000, 12000});
  board.pad(board.a, {-3000, 0});
  board.track(board.a, {-3000, 0}, {0, 0});
  // At width 400 the corner at (18000, 12000) reaches 200 to each side, and C's fixed track begins
  // 200 to the left of it and 200 above.
  board.track(board.b, {18000, 8600}, {18000, 12000}, 1, 400);
  board.track(board.b, {18000, 12000}, {22000, 12000}, 1, 400);
  board.track(board.b, {18000, 12000}, {10000, 12000});
  board.track(board.net("C"), {17800, 12200}, {17800, 13000}).fixState = fix_state_t::fixed;
  board.design.options.errors = false;
  board.route();
  EXPECT_EQ(vias(board, board.b1, board.b2).size(), 2u);
  EXPECT_EQ(board.whatIsWrong(board.b), "");
}

// How much of a net's tracks has one of the other net within a distance.
double shareBeside(const net_t& net, const net_t& other, coord_t distance) {
  // Weighs each track of `net` by its length and judges it by its middle point: one of 8000 beside
  // and one of 2000 apart give 0.8. A track that is near at its ends alone does not count. The
  // result can differ when the nets are exchanged, and without tracks it is 0 / 0, which fails a
  // comparison with >.
  double beside = 0, all = 0;
  for (const auto& track : routed_board_t::tracksOf(net)) {
    const double length = pointDistanceD(track.line.start, track.line.end);
    all += length;
    const point_t middle = midPoint(track.line.start, track.line.end);
    for (const auto& next : routed_board_t::tracksOf(other))
      if (next.layer == track.layer &&
          pointSegmentDistance(middle, next.line.start, next.line.end) <= distance) {
        beside += length;
        break;
      }
  }
  return beside / all;
}

// Both begin at neighbouring pins, at (0, 0) and (0, 400) or beside each other.
TEST(Pairs, RunSideBySideWhereTheirEndsAllowIt) {
  const struct {
    const char* what;
    point_t secondStart, firstEnd, secondEnd;
    // When false, the share is not checked at all, only that both nets end up routed.
    bool follows = false;  // else it is routed alone
  } cases[] = {
      {"a step, the second end behind the first", {0, 400}, {10000, 5000}, {10000, 5400}},
      {"round a corner", {0, 400}, {10000, 8000}, {9600, 8000}, true},
      {"round a corner, in the other order", {0, 400}, {10000, 8000}, {10400, 8000}},
      {"ends that change places", {0, 400}, {10000, 400}, {10000, 0}},
      {"ends farther apart", {0, 400}, {10000, 0}, {10000, 1300}, true},
      {"ends far apart on both sides", {0, 2000}, {30000, 0}, {30000, 2000}, true},
      {"pins behind each other", {400, 0}, {10000, 0}, {10400, 0}},
  };
  for (const auto& c : cases) {
    routed_board_t board("XY");
    net_t &a = board.net("A"), &b = board.net("B");
    pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, c.firstEnd), &board.pad(b, c.secondEnd),
                          &board.pad(b, c.secondStart)});
    board.finish();
    board.selectAll();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "") << c.what;
    EXPECT_TRUE(!c.follows || shareBeside(a, b, 400) > 0.8) << c.what;
    EXPECT_EQ(board.router.pass.routed, 2) << c.what;
  }
}

// A wall keeps the second net away from the first, and it cannot turn in the middle either.
TEST(Pairs, LeaveNothingBehindWhereOneCannotFollow) {
  // Four lists in the end: A and B routed without a valid pair at 0 and 1, as a pair at 2 and 3.
  std::vector<std::vector<routed_board_t::seen_track_t>> tracks;
  for (const bool isPair : {false, true}) {
    routed_board_t board("XY");
    net_t &a = board.net("A"), &b = board.net("B");
    const std::vector<pad_item_t*> pads{&board.pad(a, {0, 0}), &board.pad(a, {10000, 0}),
                                        &board.pad(b, {0, 3000}), &board.pad(b, {10000, 9000})};
    board.keepOut({{-30000, 1000}, {40000, 1500}});
    board.keepOut({{4800, 5000}, {5200, 6000}});
    pairUp(board.design, pads, isPair);
    board.finish();
    board.selectAll();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
    EXPECT_EQ(board.router.pass.routed, 2);
    for (net_t* net : {&a, &b}) tracks.push_back(board.tracksOf(*net));
  }
  for (const size_t alone : {0, 1}) {
    // The pair's tracks are kept as preroutes and the others are not, so the state is made equal
    // first. The rest must match: a failed attempt to follow leaves the same copper as no attempt.
    for (auto& track : tracks[alone]) track.fixState = fix_state_t::preroute;  // as a pair stays
    EXPECT_EQ(tracks[alone], tracks[alone + 2]);
  }
}

// The second net's via comes to stand where a fixed track ends.
TEST(Pairs, LeaveNoRingBesideWhatHandsHaveBegun) {
  routed_board_t board("UU");
  net_t &a = board.net("A"), &b = board.net("B");
  for (net_t* net : {&a, &b}) net->record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100));
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {10000, 10000}), &board.pad(b, {9600, 10000}),
                        &board.pad(b, {0, 400})});
  // A goes right along layer 1, changes layers at (10000, 0) and goes up on layer 2. B has come
  // along y 3000 and down a fixed track that ends at (9600, 400), beside that via.
  board.track(a, {0, 0}, {10000, 0});
  board.via(a, {10000, 0});
  board.track(a, {10000, 0}, {10000, 10000}, 2);
  board.track(b, {0, 400}, {0, 3000});
  board.track(b, {0, 3000}, {9600, 3000});
  board.track(b, {9600, 3000}, {9600, 400}).fixState = fix_state_t::fixed;
  board.finish();
  // Needed here because cutPairRings() is called without the whole routing run around it.
  board.router.pass.pairs = diffPairsByNet(board.design);
  // B is not joined to its far pad yet, and its three tracks must outlive this call. A ring can
  // close only once routePartnerBeside() has added the way on, so the cut is repeated after it.
  cutPairRings(board.router, {&a, &b});
  EXPECT_EQ(board.tracksOf(b).size(), 3u) << "nothing goes while it is open";
  const net_pair_t pair = *findDiffPairOfNet(board.design, a);
  EXPECT_TRUE(routePartnerBeside(board.router, pair, HIGHEST_EFFORT_MODE, beside_t::followed));
  cutPairRings(board.router, {&a, &b});
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_EQ(board.tracksOf(b).size(), 4u) << "the three that were there, and the way on from them";
}

// The second net can follow the first one for most of the way, but its end is walled in.
TEST(Pairs, LeaveNoPiecesThatNothingJoins) {
  routed_board_t board("XY");
  net_t &b = board.net("B"), &a = board.net("A");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 8000}), &board.pad(b, {18000, 8000}),
                        &board.pad(b, {0, 2000})});
  // Four walls close a box from (17000, 7000) to (19000, 9000) around B's end at (18000, 8000).
  for (const box_t& wall : {box_t{{17000, 7000}, {19000, 7100}},
                            {{17000, 8900}, {19000, 9000}},
                            {{17000, 7000}, {17100, 9000}},
                            {{18900, 7000}, {19000, 9000}}})
    board.keepOut(wall);
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a), "");
  EXPECT_EQ(b.connections.size(), 1u);
  // The stretch along A would be possible by itself, but with no way into the box it joins
  // nothing, so none of it may stay.
  EXPECT_TRUE(board.tracksOf(b).empty());
  EXPECT_EQ(board.router.pass.failed, 1);
}

// The pins of both ends stand across the way, and vias stand where it turns: the second net goes round on the
// side where it has room.
TEST(Pairs, RunSideBySideRoundTheirOwnPinsAndVias) {
  routed_board_t board("UU");
  net_t &a = board.net("A"), &b = board.net("B");
  for (net_t* net : {&a, &b}) net->record->via.target = const_cast<pad_definition_t*>(&board.roundPad(200));
  pairUp(board.design, {&board.pad(a, {0, 400}), &board.pad(a, {26000, 13400}), &board.pad(b, {26000, 13000}),
                        &board.pad(b, {0, 0})});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  // The distance is 1000 instead of the 400 between the pins, because the nets need more room
  // round pins and vias. Both directions are measured, since each net may run alone somewhere that
  // the other does not.
  EXPECT_GT(shareBeside(a, b, 1000), 0.8);
  EXPECT_GT(shareBeside(b, a, 1000), 0.8);
}

// A via stands beside the middle of a long track, and later a track crosses it.
TEST(Pairs, GiveWayOnlyBesideWhatIsTooClose) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  board.pad(a, {0, 0});
  board.pad(a, {20000, 0});
  item_t& track = board.track(a, {0, 0}, {20000, 0});
  item_t& via = board.via(b, {10000, 200});
  via.fixState = fix_state_t::fixed;
  board.finish();
  const auto lengthAtOldPlace = [&] {
    double length = 0;
    for (const auto& piece : board.tracksOf(a))
      if (piece.line.start.y == 0 && piece.line.end.y == 0)
        length += pointDistanceD(piece.line.start, piece.line.end);
    return length;
  };
  // Cuts out the stretch near the via first, so that pushing moves that piece and not the whole
  // 20000; more than 18000 has to stay in place.
  cutTracksBesideVias(board.design, {&track}, {&via});
  pushItemAside(board.router.push, via);
  EXPECT_EQ(board.whatIsWrong(a), "");
  EXPECT_GT(lengthAtOldPlace(), 18000);

  // B now crosses at x 15000. Of the pieces after the cut, those with a conflict must measure less
  // than 1000 together, and more than 0, or the crossing was not noticed.
  board.track(b, {15000, -3000}, {15000, 3000});
  double blocked = 0;
  cutTracksBesideConflicts(board.design, itemsOf(*a.groups));
  for (item_t* item : itemsOf(a))
    if (isTrack(item->kind) && !itemIsClear(board.design, *item)) blocked += itemLength(*item);
  EXPECT_GT(blocked, 0);
  EXPECT_LT(blocked, 1000);
}

// The second net was routed a long way round; the first one is still open.
TEST(Pairs, FollowAnewWhereRoutingMayChange) {
  // Both rounds start with the detour over y 9000. Without reroute it stays as it is; with it, B
  // is laid again along A, 400 away.
  for (const bool reroute : {false, true}) {
    routed_board_t board("U");
    net_t &a = board.net("A"), &b = board.net("B");
    pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 0}), &board.pad(b, {20000, 400}),
                          &board.pad(b, {0, 400})});
    board.track(b, {0, 400}, {0, 9000});
    board.track(b, {0, 9000}, {20000, 9000});
    board.track(b, {20000, 9000}, {20000, 400});
    board.finish();
    const auto before = board.tracksOf(b);
    board.options.reroute = reroute;
    board.selectAll();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
    EXPECT_EQ(board.tracksOf(b) == before, !reroute);
    EXPECT_EQ(shareBeside(b, a, 400) > 0.9, reroute);
  }
}

// Alone, the second net would go round the other way.
TEST(Pairs, FollowAPartnerThatIsFixed) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 20000}), &board.pad(b, {20000, 20400}),
                        &board.pad(b, {0, 400})});
  for (const line_t& line : {line_t{{0, 0}, {20000, 0}}, {{20000, 0}, {20000, 20000}}})
    setObjectFixState(board.design, board.track(a, line.start, line.end), fix_state_t::fixed);
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_GT(shareBeside(b, a, 400), 0.8);
}

// Each net has another pin, far from that of the other net.
TEST(Pairs, RunSideBySidePastOtherPins) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 9000}), &board.pad(b, {19600, 9000}),
                        &board.pad(b, {0, 400})});
  // The extra pins lie on opposite sides of the common way, so each net has a branch that the
  // other does not share, and less than elsewhere is asked of the share.
  board.pad(a, {10000, -5000});
  board.pad(b, {6000, 6000});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_GT(shareBeside(a, b, 400), 0.7) << "all but the way to its other pin";
}

// The pins stand one behind the other in the direction of the way.
TEST(Pairs, BeginBesideTheirPins) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {-2500, 0}), &board.pad(a, {37500, -2000}),
                        &board.pad(b, {42500, -2000}), &board.pad(b, {2500, 0})});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  // From pin to pin it is 40000 across and 2000 down for each net, 42000 in all; under 1000 is
  // left for getting round the other's pins.
  for (const net_t* net : {&a, &b}) EXPECT_LT(netRouteStats(board.design, *net).total, 43000) << net->name();
}

// The first net goes straight past a wall, and the second one's pin stands behind that.
TEST(Pairs, TheFirstNetFollowsWhereItLeavesNoRoomForTheOther) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {-500, 0}), &board.pad(a, {2500, 8000}), &board.pad(b, {3000, 8000}),
                        &board.pad(b, {0, 0})});
  // The wall covers x -3000 to 2800, so the short way up passes its right end, where B has to pass
  // too.
  board.keepOut({{-3000, 1500}, {2800, 6000}});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_EQ(board.router.pass.routed, 2);
  const auto length = [&](const net_t& net) { return netRouteStats(board.design, net).total; };
  // Both have 3000 across and 8000 up between their pins, so ways that run together come out
  // nearly equal.
  EXPECT_NEAR(length(a), length(b), 1000);
}

// Conflicts that are settled have left the second net on a long way round.
TEST(Pairs, ComeTogetherAgainWhereThereIsRoom) {
  for (const bool hasRoom : {true, false}) {
    routed_board_t board("U");
    net_t &a = board.net("A"), &b = board.net("B");
    pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 0}), &board.pad(b, {20000, 400}),
                          &board.pad(b, {0, 400})});
    board.track(a, {0, 0}, {20000, 0});
    board.track(b, {0, 400}, {0, 13000});
    board.track(b, {0, 13000}, {20000, 13000});
    board.track(b, {20000, 13000}, {20000, 400});
    if (!hasRoom) {
      // The two areas leave a lane of 200 around A between x 2000 and 18000, enough for its own
      // track and for no second one.
      board.keepOut({{2000, 100}, {18000, 12000}});
      board.keepOut({{2000, -30000}, {18000, -100}});
    }
    board.finish();
    board.allowConflicts(1);
    board.selectAll();
    const auto before = board.tracksOf(b);
    board.router.pass.pairs = diffPairsByNet(board.design);
    bringPairsTogether(board.router, {&a, &b}, HIGHEST_EFFORT_MODE);
    EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
    // The two checks belong together: with room the detour over y 13000 is replaced, without it
    // not a single track may differ.
    EXPECT_EQ(board.tracksOf(b) == before, !hasRoom);
    EXPECT_EQ(shareBeside(b, a, 400) > 0.9, hasRoom);
  }
}

// The detour is of the same kind as in the test before, but here the whole run starts with it in
// place, so it counts as existing work that autoRouteSelected() must leave.
TEST(Pairs, StayAsHandsHaveShapedThem) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 0}), &board.pad(b, {20000, 400}),
                        &board.pad(b, {0, 400})});
  board.track(a, {0, 0}, {20000, 0});
  board.track(b, {0, 400}, {0, 5000});
  board.track(b, {0, 5000}, {20000, 5000});
  board.track(b, {20000, 5000}, {20000, 400});
  board.finish();
  board.allowConflicts(1);
  board.selectAll();
  const auto before = board.tracksOf(b);
  autoRouteSelected(board.router);
  EXPECT_EQ(board.tracksOf(b), before);
}

// What they went round together is gone.
TEST(Pairs, TakeAShorterWayTogetherWhereThereIsOne) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 0}), &board.pad(b, {19600, 0}),
                        &board.pad(b, {400, 0})});
  // Two nested detours, 400 apart: 9000 + 20000 + 9000 = 38000 for A and 8600 + 19200 + 8600 =
  // 36400 for B. They run side by side already, so only the length can call for a change.
  for (const auto& [net, x, y] : {std::tuple(&a, 0, 9000), std::tuple(&b, 400, 8600)}) {
    board.track(*net, {x, 0}, {x, y});
    board.track(*net, {x, y}, {20000 - x, y});
    board.track(*net, {20000 - x, y}, {20000 - x, 0});
  }
  board.finish();
  board.allowConflicts(1);
  board.selectAll();
  board.router.pass.pairs = diffPairsByNet(board.design);
  bringPairsTogether(board.router, {&a, &b}, HIGHEST_EFFORT_MODE);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_GT(shareBeside(b, a, 400), 0.8);
  // The straight ways are 20000 and 19200, so 22000 leaves some room for A to pass B's pins, which
  // stand between its own.
  for (const net_t* net : {&a, &b}) EXPECT_LT(netRouteStats(board.design, *net).total, 22000);
}

// They would meet for a third of the way, and one would be that much longer.
TEST(Pairs, StayOnShortWaysThatHardlyMeet) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {8000, 0}), &board.pad(b, {8000, 1700}),
                        &board.pad(b, {0, 1700})});
  board.track(a, {0, 0}, {8000, 0});
  board.track(b, {0, 1700}, {8000, 1700});
  // Parts the nets from x 3000 on, so that they could meet only on the first 3000 of the 8000; the
  // next area keeps B from going higher.
  board.keepOut({{3000, 150}, {9000, 1500}});
  board.keepOut({{-1000, 1900}, {9000, 4000}});
  board.finish();
  board.allowConflicts(1);
  board.selectAll();
  board.router.pass.pairs = diffPairsByNet(board.design);
  bringPairsTogether(board.router, {&a, &b}, HIGHEST_EFFORT_MODE);
  EXPECT_EQ(board.tracksOf(a).size() + board.tracksOf(b).size(), 2u);
}

// What stands beside the first net cannot move, and leaves no side of it free all along.
TEST(Pairs, KeepNearEachOtherRoundWhatStandsBetween) {
  for (const int angle : {45, 90}) {
    routed_board_t board("U");
    net_t &a = board.net("A"), &b = board.net("B");
    pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 0}), &board.pad(b, {20000, 430}),
                          &board.pad(b, {0, 430})});
    board.track(a, {0, 0}, {20000, 0});
    // The blocks at x 4000, 9000 and 14000 stand above, below and above A, each 150 from its line,
    // so B cannot keep close on one side without going round them.
    board.keepOut({{4000, 150}, {5000, 1500}});
    board.keepOut({{9000, -1500}, {10000, -150}});
    board.keepOut({{14000, 150}, {15000, 1500}});
    board.finish();
    board.options.angle = angle;
    const net_pair_t pair = *findDiffPairOfNet(board.design, a);
    EXPECT_TRUE(routePartnerBeside(board.router, pair, HIGHEST_EFFORT_MODE, beside_t::searched));
    EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
    EXPECT_EQ(board.tracksOf(a).size(), 1u) << "the first net stays where it is";
    EXPECT_GT(shareBeside(b, a, 800), 0.6) << angle;
  }
}

// The first net runs straight up, and the second one may not leave its pin that way.
TEST(Pairs, LeavePinsThroughOpenSidesOnly) {
  routed_board_t board("U");
  net_t &b = board.net("B"), &a = board.net("A");
  pad_item_t& start = board.pad(b, {-400, 0});
  // With the top closed B cannot go straight up beside A from the start, but has to leave sideways
  // first.
  start.sides = LEFT | RIGHT;
  pairUp(board.design,
         {&board.pad(a, {0, 0}), &board.pad(a, {0, 9200}), &board.pad(b, {-400, 10000}), &start});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  const closed_sides_t closed(board.design, b);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
}

// The second net's pins stand where components are parked.
TEST(Pairs, JoinNothingBesideTheBoard) {
  // Written as design text because the pins must belong to components. B's stand at y -800 and A's
  // at 1300; just A is joined, and B keeps its one connection.
  const auto design = loadText(".rif 5" + boardText().substr(6) + R"(
    .net "B" U S 100 V "P" .net "A" U S 100 V "P" .pad "P" 0 1 1 1 -100 0 100 0 32766 S 2 2 1 -100 0 100 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
    .com "B1" "T" "a" 10000 -800 0 0 .com "B2" "T" "a" 10300 -800 0 0
    .com "A1" "T" "a" 10000 1300 0 0 .com "A2" "T" "a" 10300 1300 0 0
    .con "B" "B1" 1 PAIR "D" "B2" 1 PAIR "D" .con "A" "A1" 1 PAIR "D" "A2" 1 PAIR "D")");
  // No board fixture sets things up here: the router takes the push engine, and its tables must be
  // filled before anything is routed.
  push_engine_t push(*design);
  router_t router(*design, push);
  setUpRouterTables(router);
  selectNets(*design, "*");
  autoRouteSelected(router);
  EXPECT_EQ(findNet(*design, "A")->connections.size(), 0u);
  EXPECT_EQ(findNet(*design, "B")->connections.size(), 1u);
}

// As when the wrong nets were named a pair: the way would lead to the other one and back.
TEST(Pairs, GoTheirOwnWaysFarFromEachOther) {
  routed_board_t board;
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {1000, 0}), &board.pad(b, {20000, -1000}),
                        &board.pad(b, {20000, -2000})});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  for (const net_t* net : {&a, &b}) {
    // The pins of a net are 1000 apart and its partner is about 20000 away, so anything over 1000
    // means that a net was drawn toward the other.
    double length = 0;
    for (const item_t* item : itemsOf(*net))
      if (isTrack(item->kind)) length += itemLength(*item);
    EXPECT_EQ(length, 1000) << net->name();
  }
}

// The second net pushes a neighbour aside before it comes to a gap that only the first one fits through.
TEST(Pairs, MoveNothingWhereOneCannotFollow) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B"), &other = board.net("C");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 10000}), &board.pad(b, {19600, 10000}),
                        &board.pad(b, {0, 400})});
  board.track(other, {3000, -300}, {10000, -300}, 1);
  // Between the two walls a gap of 200 is left at x 20000, right below A's end, while B's end is
  // at x 19600.
  board.keepOut({{-30000, 5000}, {19900, 5100}});
  board.keepOut({{20100, 5000}, {40000, 5100}});
  board.finish();
  // Taken before pushing is allowed. B gives up at the gap, and whatever it moved of C on the way
  // there has to be back in place.
  const auto before = board.tracksOf(other);
  board.options.pushing = true;
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a), "");
  EXPECT_EQ(b.connections.size(), 1u);
  EXPECT_EQ(board.tracksOf(other), before);
}

// The second net would push the near leg of a loop onto the far one.
TEST(Pairs, TakeNoTimeFromTheSignalsBesideThem) {
  delay_board_t<routed_board_t> board("U");
  board.setRules();
  // The clock goes right along y 300 and comes back along y 480, just 180 above, so even a small
  // push upward brings the legs too near each other.
  const std::vector<point_t> way{{5000, 3000}, {5000, 300}, {12000, 300},
                                 {12000, 480}, {6000, 480}, {6000, 3000}};
  board.pin("SRC", way.front());
  board.pin("END", way.back());
  for (size_t i = 1; i < way.size(); ++i) board.track(board.clock, way[i - 1], way[i]);
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {20000, 0}), &board.pad(b, {20000, 300}),
                        &board.pad(b, {0, 300})});
  // Stands just below A, so the pair has no room to move down out of the clock's way.
  board.keepOut({{-30000, -200}, {40000, -60}});
  board.finish();
  board.options.pushing = true;
  // The clock itself is not selected; it can change just by being pushed.
  for (const char* net : {"A", "B"}) selectNets(board.design, net);
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_TRUE(buildDelayCheck(board.design, board.clock).shortCuts.empty());
}

// The second net turns off from an old track that is not selected, and too close to something.
TEST(Pairs, LeaveCopperThatIsNotSelected) {
  routed_board_t board("U");
  net_t &a = board.net("A"), &b = board.net("B");
  pairUp(board.design, {&board.pad(a, {0, 400}), &board.pad(a, {9600, 12000}), &board.pad(b, {10000, 12000}),
                        &board.pad(b, {0, 0})});
  item_t& old = board.track(a, {0, 400}, {9800, 400});
  board.track(board.net("C"), {900, 520}, {1100, 520});
  board.finish();
  for (net_t* net : {&a, &b}) selectNets(board.design, net->name());
  // Comes after the nets are selected, so that this one track is taken out of the selection again.
  selectItem(board.design, old, false);
  autoRouteSelected(board.router);
  // Adds up what lies on y 400, so the old track may be split but not shortened.
  double length = 0;
  for (const auto& track : board.tracksOf(a))
    if (track.line.start.y == 400 && track.line.end.y == 400)
      length += pointDistanceD(track.line.start, track.line.end);
  EXPECT_GE(length, 9800);
}

// Only the second net has an end outside.
TEST(Pairs, StayWithinTheRoutingArea) {
  routed_board_t board("U");
  net_t &b = board.net("B"), &a = board.net("A");
  pairUp(board.design, {&board.pad(a, {0, 0}), &board.pad(a, {14000, 9000}), &board.pad(b, {14000, 12000}),
                        &board.pad(b, {0, 400})});
  // The area ends at y 10000: B's far pad at 12000 is outside, A's at 9000 inside.
  board.confineTo({{-9000, -9000}, {20000, 10000}});
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(b.connections.size(), 1u);
  EXPECT_TRUE(board.tracksOf(b).empty());
}

// A via makes room for that of the other net, but has an edge beside it. Beyond that no later pass may move
// it.
TEST(Pairs, MoveNoViaOutOfTheRoutingArea) {
  routed_board_t board("UU");
  net_t &a = board.net("A"), &b = board.net("B");
  // Made before the pads, so that it is the first definition, which the next line uses for the
  // vias.
  board.roundPad(150);
  for (net_t* net : {&a, &b}) net->record->via.target = board.design.padDefinitions.front().get();
  // Makes pads on a single layer: both nets start on layer 2 and end on layer 1, so each needs a
  // via.
  const auto pad = [&](net_t& net, point_t at, int layer) {
    pad_item_t& made = board.router_fixture_t::pad(net, at, spanOf(layer, layer));
    made.sides = ALL_SIDES;
    return &made;
  };
  pairUp(board.design,
         {pad(a, {0, 0}, 2), pad(a, {3500, -1500}, 1), pad(b, {4500, -1500}, 1), pad(b, {1000, 1000}, 2)});
  // The right edge at 4700 is 200 from the middle of B's end pad at 4500, which leaves little room
  // for vias to shift that way.
  board.confineTo({{-9000, -9000}, {4700, 10000}});
  board.finish();
  board.selectAll();
  board.allowConflicts(1);
  autoRouteSelected(board.router);
  for (net_t* net : {&a, &b})
    for (item_t* item : itemsOf(*net))
      EXPECT_TRUE(itemWithinArea(board.design, *item)) << itemKindName(item->kind) << " of " << net->name();
}

TEST(Pairs, DoNotRouteANetThatWasNotChosen) {
  pair_board_t board;
  // The pair's second net is not selected, and being a partner must not get it routed.
  board.route("A");
  EXPECT_EQ(board.whatIsWrong(board.a), "");
  EXPECT_TRUE(board.tracksOf(board.b).empty());
}

}  // namespace
}  // namespace kavit
