/*
 * Builds small nets by hand, tidies them and checks what is left: junctions without a purpose go,
 * tracks in one line are joined, and ways that run over each other are folded into one. Items are
 * first placed and then linked in chains, since tidying follows the links and not just the
 * positions. Afterwards the net must have no faults, and the tests compare its items in the order
 * of a walk or its tracks in sorted order. Several cases differ only in width or fix state, which
 * decide whether an item may be joined, shortened or removed.
 */
#include <gtest/gtest.h>

#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/routing_area.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

struct tidy_t : testing::Test {
  board_fixture_t board;
  design_t& design = board.design;
  net_t& net = board.net("A");

  // The centre lines of all tracks, from left to right and upwards, with their widths.
  struct seen_track_t {
    line_t line;
    coord_t width;
    // The width comes last, so tracks on the same line still have a definite order.
    auto operator<=>(const seen_track_t& other) const {
      return std::tuple(line.start.x, line.start.y, line.end.x, line.end.y, width) <=>
             std::tuple(other.line.start.x, other.line.start.y, other.line.end.x, other.line.end.y,
                        other.width);
    }
    // A comparison written by hand does not bring equality with it, and the vectors are compared
    // with ==.
    bool operator==(const seen_track_t&) const = default;
    // GoogleTest finds this by the type of its argument and prints readable tracks when a
    // comparison fails.
    friend void PrintTo(const seen_track_t& track, std::ostream* out) {
      *out << "(" << track.line.start.x << "," << track.line.start.y << ")-(" << track.line.end.x << ","
           << track.line.end.y << ") w" << track.width;
    }
  };
  std::vector<seen_track_t> tracks() const {
    std::vector<seen_track_t> found;
    for (const item_t* item : itemsOf(net))
      if (isTrack(item->kind)) found.push_back({itemEndPoints(*item), asTrack(*item).width});
    std::ranges::sort(found);
    return found;
  }
  int junctions() const {
    int found = 0;
    for (const item_t* item : itemsOf(net)) found += item->kind == item_kind_t::junction;
    return found;
  }
  // The work list has to be used up in the process, and the net must be sound afterwards. With
  // loneEnds, tracks that lead nowhere may go as well.
  void tidyAll(bool loneEnds = false) {
    std::vector<item_t*> work = itemsOf(net);
    tidyItems(design, work, loneEnds);
    EXPECT_TRUE(work.empty());
    EXPECT_EQ(netFaults(net), "");
  }
};

TEST_F(tidy_t, ClassifiesJunctionsByWhatIsAttached) {
  using enum junction_class_t;
  item_t& pad = board.pad(net, {0, 0});
  item_t& copper = board.copper(net, {{0, 0}, {100, 100}});
  const auto track = [&] { return &board.track(net, {0, 0}, {500, 0}); };
  const auto connection = [&] { return createConnectionItem(design, nullptr, nullptr); };
  // Connections alone leave a junction lone, but beside an area or between two tracks one is
  // enough to keep it. It does not matter whether a contact is above or below.
  const struct {
    std::vector<item_t*> above, below;
    junction_class_t expected;
  } cases[] = {
      {{}, {}, lone},
      {{connection()}, {connection()}, lone},
      {{&copper}, {}, onArea},
      {{&copper}, {connection()}, keep},
      {{track()}, {}, keep},
      {{track()}, {track()}, twoTracks},
      {{}, {track(), track()}, twoTracks},
      {{track()}, {track(), connection()}, keep},
      {{track()}, {track(), &pad}, onPointItem},
  };
  for (const auto& c : cases) {
    item_t& junction = board.junction(net, {0, 0});
    for (item_t* item : c.above) linkItems(*item, junction);
    for (item_t* item : c.below) linkItems(junction, *item);
    EXPECT_EQ(classifyJunction(junction), c.expected) << "case " << &c - cases;
    // A held junction has to stay whatever is attached to it.
    setObjectFixState(junction, fix_state_t::held);
    EXPECT_EQ(classifyJunction(junction), keep);
    // The pad and the copper occur in more than one case or outlive it, so their contacts must not
    // carry over to the next junction.
    detachAllContacts(junction);
  }
}

TEST_F(tidy_t, JoinsTwoTracksWhereTheyAreAlike) {
  using enum fix_state_t;
  // Equal widths are needed, and a fixed track joins only another fixed one. A preroute gives up
  // its state when it joins an unfixed track.
  const struct {
    coord_t secondWidth;
    fix_state_t first, second;
    int remaining;
    fix_state_t state;
  } cases[] = {{100, unfixed, unfixed, 1, unfixed},
               {200, unfixed, unfixed, 2, unfixed},
               {100, preroute, unfixed, 1, unfixed},
               {100, fixed, fixed, 1, fixed},
               {100, fixed, unfixed, 2, fixed}};
  for (const auto& c : cases) {
    board_fixture_t other;
    net_t& wires = other.net("A");
    item_t &left = other.pad(wires, {0, 0}), &right = other.pad(wires, {3000, 0});
    item_t& node = other.junction(wires, {1000, 0});
    item_t& first = other.track(wires, {0, 0}, {1000, 0});
    item_t& second = other.track(wires, {1000, 0}, {3000, 0}, 1, c.secondWidth);
    setObjectFixState(first, c.first);
    setObjectFixState(second, c.second);
    other.link({&left, &first, &node, &second, &right});
    // The junction goes even where the tracks stay apart; they are then linked to each other
    // directly.
    EXPECT_TRUE(tidyJunction(other.design, node, true));
    EXPECT_EQ(netFaults(wires), "");
    const std::vector<item_t*> items = itemsOf(wires);
    ASSERT_EQ(static_cast<int>(items.size()), 2 + c.remaining) << &c - cases;
    // The walk starts at the left pad, so place 1 is the track next to it.
    EXPECT_EQ(items[1]->fixState, c.state) << &c - cases;
    if (c.remaining == 1) {
      EXPECT_EQ(itemEndPoints(*items[1]), (line_t{{0, 0}, {3000, 0}}));
    }
  }
}

TEST_F(tidy_t, LeavesWhatIsOutsideTheRoutingArea) {
  // The second track ends at x = 3000, beyond the area's edge at 2000. Inside the area these two
  // would become one track.
  setRoutingArea(design, &board.area(item_kind_t::routing_area, *design.unassignedNet,
                                     {{-1000, -1000}, {2000, 1000}}, design.layers.range()));
  item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {3000, 0});
  item_t& node = board.junction(net, {1000, 0});
  board.link(
      {&left, &board.track(net, {0, 0}, {1000, 0}), &node, &board.track(net, {1000, 0}, {3000, 0}), &right});
  tidyJunction(design, node, true);
  EXPECT_EQ(netFaults(net), "");
  // Two pads and two tracks: the junction is gone, but the tracks are not joined.
  EXPECT_EQ(itemsOf(net).size(), 4u);
}

TEST_F(tidy_t, JoinsArcsAroundOneCentre) {
  constexpr int16_t QUARTER = FULL_CIRCLE / 4;
  for (const coord_t shift : {0, 90, 300}) {  // of the second centre
    board_fixture_t other;
    net_t& wires = other.net("A");
    item_t& node = other.junction(wires, {0, 10000});
    item_t& first = other.track(wires, {10000, 0}, {0, 10000}, 1, 100, QUARTER);
    // The second arc turns around (0, -shift) with a radius of 10000 + shift, so it still starts
    // exactly at the junction.
    item_t& second = other.track(wires, {0, 10000}, {-10000 - shift, -shift}, 1, 100, QUARTER);
    item_t &right = other.pad(wires, {10000, 0}), &left = other.pad(wires, {-10000 - shift, -shift});
    other.link({&right, &first, &node, &second, &left});
    tidyJunction(other.design, node, true);
    // Centres 90 apart still pass for one, and the arcs become a single track between the pads. At
    // 300 both arcs remain and only the junction goes.
    EXPECT_EQ(itemsOf(wires).size(), shift < 100 ? 3u : 4u) << shift;
    if (shift == 0) {
      EXPECT_EQ(asTrack(*itemsOf(wires)[1]).edge, (edge_t{{10000, 0}, {-10000, 0}, 2 * QUARTER}));
    }
  }
}

TEST_F(tidy_t, KeepsAJunctionWhoseTracksLeadBackToOnePad) {
  item_t &pad = board.pad(net, {0, 0}), &node = board.junction(net, {1000, 1000});
  item_t &right = board.track(net, {0, 0}, {1000, 0}), &up = board.track(net, {1000, 0}, {1000, 1000});
  item_t &high = board.track(net, {0, 0}, {0, 1000}), &along = board.track(net, {0, 1000}, {1000, 1000});
  board.link({&pad, &right, &up, &node});
  board.link({&pad, &high, &along, &node});
  // Without the junction the two ways would form a ring that leaves the pad and comes back to it
  // with nothing in between to end it.
  EXPECT_FALSE(tidyJunction(design, node, true));
  EXPECT_EQ(itemsOf(net).size(), 6u);
}

TEST_F(tidy_t, TakesAwayTracksWithoutLength) {
  item_t &pad = board.pad(net, {0, 0}), &first = board.junction(net, {1000, 0});
  // The second track starts and ends at the place of the via, so once it and the junction are gone
  // the first track can be attached to the via itself.
  item_t &track = board.track(net, {0, 0}, {1000, 0}), &empty = board.track(net, {1000, 0}, {1000, 0});
  item_t &via = board.via(net, {1000, 0}), &below = board.track(net, {1000, 0}, {1000, 1000}, 2);
  item_t& end = board.pad(net, {1000, 1000});
  board.link({&pad, &track, &first, &empty, &via, &below, &end});
  tidyAll();
  const std::vector<item_t*> items = itemsOf(net);
  EXPECT_EQ(std::set<item_t*>(items.begin(), items.end()),
            (std::set<item_t*>{&pad, &track, &via, &below, &end}));
}

TEST_F(tidy_t, ATrackThatTurnsBackOverALongerOneRemainsOnce) {
  item_t &via = board.via(net, {0, 0}), &far = board.pad(net, {3000, 0}), &near = board.pad(net, {1000, 0});
  item_t &longer = board.track(net, {0, 0}, {3000, 0}), &shorter = board.track(net, {0, 0}, {1000, 0}, 1, 60);
  board.link({&via, &longer, &far});
  board.link({&via, &shorter, &near});
  tidyAll();
  // The wider track keeps the shared stretch up to x = 1000 and is divided there, where the near
  // pad is. The narrow copy is gone.
  EXPECT_EQ(tracks(), (std::vector<seen_track_t>{{{{0, 0}, {1000, 0}}, 100}, {{{1000, 0}, {3000, 0}}, 100}}));
  EXPECT_EQ(contactSide(near, longer), AT_END);
}

TEST_F(tidy_t, AWiderTrackThatTurnsBackLeavesNoSpur) {
  for (const coord_t rise : {0, 3000}) {
    board_fixture_t other;
    net_t& wires = other.net("A");
    // The corner lies on the way out: with a rise of 3000 the turn is at (3000, 3000) and the
    // corner at (1000, 1000).
    const point_t turn{3000, rise}, corner{1000, rise / 3};
    item_t &pad = other.pad(wires, {0, 0}), &end = other.pad(wires, {1000, -2000});
    item_t& there = other.track(wires, {0, 0}, turn, 1, 60);
    other.link(
        {&pad, &there, &other.track(wires, turn, corner), &other.track(wires, corner, {1000, -2000}), &end});
    tidyAroundItem(other.design, &there);
    EXPECT_EQ(netFaults(wires), "");
    // The stretch from the corner to the turn and back is dropped, although the way back is wider
    // than the way out.
    EXPECT_EQ(itemEndPoints(there), (line_t{{0, 0}, corner}));
    EXPECT_EQ(itemsOf(wires).size(), 4u);
  }
}

TEST_F(tidy_t, OfTwoTracksOnOneLineOneKeepsTheirEnd) {
  item_t &pad = board.pad(net, {0, -1000}), &fork = board.junction(net, {0, 0}),
         &end = board.junction(net, {3000, 0}), &first = board.track(net, {0, 0}, {3000, 0});
  board.link({&fork, &board.track(net, {0, 0}, {3000, 0}), &end});
  // Both ways join the same two junctions, so this is a ring, and the track without length hides
  // that the second way ends where the first does.
  board.link({&fork, &first, &board.track(net, {3000, 0}, {3000, 0}), &end});
  board.link({&fork, &board.track(net, {0, -1000}, {0, 0}), &pad});
  // Only one of the two copies is handed over; the other has to be found from it.
  std::vector<item_t*> work{&first};
  tidyItems(design, work);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(tracks(), (std::vector<seen_track_t>{{{{0, -1000}, {0, 0}}, 100}, {{{0, 0}, {3000, 0}}, 100}}));
  EXPECT_EQ(junctions(), 1);
}

TEST_F(tidy_t, OfTwoTracksOnOneLineTheOneThatMustStayKeepsItsLength) {
  // The first of each pair is the stronger state: fixed comes before the other three, and held
  // before preroute.
  const std::pair<fix_state_t, fix_state_t> pairs[] = {{fix_state_t::fixed, fix_state_t::unfixed},
                                                       {fix_state_t::fixed, fix_state_t::held},
                                                       {fix_state_t::fixed, fix_state_t::preroute},
                                                       {fix_state_t::held, fix_state_t::preroute}};
  for (const auto& [strong, weak] : pairs)
    for (const coord_t length : {1000, 2000, 3000}) {
      board_fixture_t other;
      net_t& wires = other.net("A");
      item_t &pad = other.pad(wires, {0, 0}), &stays = other.track(wires, {0, 0}, {2000, 0});
      item_t& copy = other.track(wires, {0, 0}, {length, 0});
      setObjectFixState(stays, strong);
      setObjectFixState(copy, weak);
      other.link({&pad, &stays, &other.pad(wires, {2000, 0})});
      other.link({&pad, &copy, &other.pad(wires, {length, 0})});
      tidyAroundItem(other.design, &pad);
      // The pieces are added up because a pad in the middle may divide the track. A copy of 1000
      // puts its pad halfway, and the halves must still make 2000.
      double strongLength = 0;
      for (const item_t* item : itemsOf(wires))
        if (isTrack(item->kind) && item->fixState == strong) strongLength += itemLength(*item);
      EXPECT_EQ(strongLength, 2000) << length;
      EXPECT_EQ(netFaults(wires), "");
    }
}

TEST(Tidying, AFixedTrackDoesNotTakeThePlaceOfAWiderOne) {
  // The thin track is shorter than, as long as and longer than the wide one. Neither may give way:
  // one is fixed, and the other would lose width, so both stay with the pad and two junctions.
  for (const coord_t length : {1000, 3000, 5000}) {
    board_fixture_t board;
    net_t& net = board.net("A");
    item_t &pad = board.pad(net, {0, 0}), &thin = board.track(net, {0, 0}, {length, 0}),
           &wide = board.track(net, {0, 0}, {3000, 0}, 1, 300);
    setObjectFixState(thin, fix_state_t::fixed);
    board.link({&pad, &thin, &board.junction(net, {length, 0})});
    board.link({&pad, &wide, &board.junction(net, {3000, 0})});
    tidyAroundItem(board.design, &pad);
    EXPECT_EQ(itemsOf(net).size(), 5u) << length;
    EXPECT_EQ(asTrack(wide).width, 300) << length;
  }
  // Nor where the wide one turns back over it.
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t &thin = board.track(net, {0, 0}, {3000, 0}), &wide = board.track(net, {3000, 0}, {1000, 0}, 1, 300);
  setObjectFixState(thin, fix_state_t::fixed);
  board.link({&board.pad(net, {0, 0}), &thin, &wide, &board.junction(net, {1000, 0})});
  tidyAroundItem(board.design, &thin);
  EXPECT_EQ(itemsOf(net).size(), 4u);
}

// The shorter one ends on the other but for what its end was rounded by.
TEST_F(tidy_t, FoldsSlantedTracksOfWhichOneLiesOnTheOther) {
  board_fixture_t other;
  net_t& wires = other.net("A");
  item_t &pad = other.pad(wires, {0, 0}), &up = other.pad(wires, {-32497, 56288}),
         &beside = other.pad(wires, {-40000, 30311});
  item_t &whole = other.track(wires, {0, 0}, {-32497, 56288}),
         &part = other.track(wires, {0, 0}, {-17500, 30311}),
         &on = other.track(wires, {-17500, 30311}, {-40000, 30311});
  other.link({&pad, &whole, &up});
  other.link({&pad, &part, &on, &beside});
  tidyAroundItem(other.design, &pad);
  double length = 0;
  for (const item_t* item : itemsOf(wires))
    if (isTrack(item->kind)) length += itemLength(*item);
  // The 35000 of the shorter track are no longer counted twice; what remains is the long track and
  // the branch to the side. The tolerance covers coordinates rounded to whole units.
  EXPECT_NEAR(length, 64996 + 22500, 5);
  EXPECT_EQ(netFaults(wires), "");
}

TEST_F(tidy_t, FoldsATrackThatRunsBackOnlyWhereNothingIsFixed) {
  for (const fix_state_t state : {fix_state_t::unfixed, fix_state_t::fixed}) {
    board_fixture_t other;
    net_t& wires = other.net("A");
    item_t &left = other.pad(wires, {0, 0}), &down = other.pad(wires, {0, -1000});
    item_t &there = other.track(wires, {0, 0}, {2000, 0}), &back = other.track(wires, {2000, 0}, {0, 0});
    item_t &node = other.junction(wires, {0, 0}), &on = other.track(wires, {0, 0}, {0, -1000});
    setObjectFixState(there, state);
    other.link({&left, &there, &back, &node, &on, &down});
    std::vector<item_t*> work{&there};
    tidyItems(other.design, work);
    EXPECT_EQ(netFaults(wires), "");
    const std::vector<item_t*> items = itemsOf(wires);
    // Only the address is compared, since the track may no longer exist. If it is fixed it stays
    // and just the way back goes; otherwise both go.
    EXPECT_EQ(std::ranges::count(items, &there), state == fix_state_t::fixed);
    EXPECT_EQ(std::ranges::count(items, &on), 1);
    EXPECT_EQ(std::ranges::count_if(items, [](const item_t* item) { return isTrack(item->kind); }),
              state == fix_state_t::fixed ? 2 : 1);
  }
}

TEST_F(tidy_t, AFixedTrackThatRunsBackKeepsItsTurn) {
  for (const coord_t rise : {0, 1000})
    for (const fix_state_t state : {fix_state_t::unfixed, fix_state_t::fixed}) {
      board_fixture_t other;
      net_t& wires = other.net("A");
      // Half the way back lies on the same line, also when it slants: (1000, 500) on the way to
      // (2000, 1000).
      const point_t turn{2000, rise}, half{1000, rise / 2};
      item_t &pad = other.pad(wires, {0, 0}), &end = other.pad(wires, half),
             &node = other.junction(wires, turn);
      item_t &there = other.track(wires, {0, 0}, turn), &back = other.track(wires, turn, half);
      setObjectFixState(there, state);
      setObjectFixState(back, state);
      other.link({&pad, &there, &node, &back, &end});
      tidyJunction(other.design, node, true);
      EXPECT_EQ(netFaults(wires), "");
      // Tracks may have been divided or replaced, so the test looks for one that still covers the
      // turn instead of for a certain item.
      const bool turnRemains = std::ranges::any_of(itemsOf(wires), [&](const item_t* item) {
        return isTrack(item->kind) && pointInBox(turn, item->box);
      });
      EXPECT_EQ(turnRemains, state == fix_state_t::fixed) << rise;
    }
}

TEST_F(tidy_t, AJunctionThatARetracedWayLeavesAtAViaGoes) {
  item_t &via = board.via(net, {0, 0}), &node = board.junction(net, {2000, 0}),
         &end = board.junction(net, {0, 0});
  item_t &there = board.track(net, {0, 0}, {2000, 0}), &back = board.track(net, {2000, 0}, {0, 0});
  item_t &on = board.track(net, {0, 0}, {0, -1000}), &down = board.pad(net, {0, -1000});
  board.link({&via, &there, &node, &back, &end, &on, &down});
  tidyJunction(design, node, true);
  EXPECT_EQ(netFaults(net), "");
  // The way back ends where it began, at the via, so the last track is attached there and both
  // junctions go with the two tracks.
  EXPECT_EQ(itemsOf(net), (std::vector<item_t*>{&via, &on, &down}));
}

TEST_F(tidy_t, ConnectionsLeaveAStubOnlyWhenLoneEndsGo) {
  item_t &pad = board.pad(net, {0, 0}), &stub = board.track(net, {0, 0}, {1000, 0});
  item_t& end = board.junction(net, {1000, 0});
  board.link({&pad, &stub, &end});
  item_t& other = board.pad(net, {5000, 5000});
  // The far pad gets a group of its own, because a connection runs between two parts of the net
  // that are not yet joined.
  other.group = newGroup(net);
  other.group->root = &other;
  addItemToDesign(design, *createConnectionItem(design, &end, &other));
  tidyAll();
  // The pads, the stub, its junction and the connection all stay, for the connection starts at the
  // end of the stub.
  EXPECT_EQ(itemsOf(net).size(), 5u);
  tidyAll(true);
  const std::vector<item_t*> items = itemsOf(net);
  ASSERT_EQ(items.size(), 3u);
  // With the stub gone, the connection has moved back to the pad at its foot.
  EXPECT_EQ(itemEndPoints(*net.connections.at(0)), (line_t{{0, 0}, {5000, 5000}}));
}

TEST_F(tidy_t, ATrackThatHasShrunkToNothingGoesAlsoFromACircle) {
  item_t &pad = board.pad(net, {0, 0}), &node = board.junction(net, {1000, 0});
  item_t& other = board.track(net, {1000, 0}, {1000, 1000});
  // The track without length lies on a ring of two ways from the pad to the junction. Taking it
  // out must close the gap without breaking the ring.
  board.link({&pad, &board.track(net, {0, 0}, {1000, 0}), &board.track(net, {1000, 0}, {1000, 0}), &node});
  board.link({&pad, &board.track(net, {0, 0}, {1000, 1000}), &other, &node});
  // Tidying starts at a sound neighbour, so the empty track must be found from there.
  tidyAroundItem(design, &other);
  EXPECT_EQ(tracks().size(), 3u);
  EXPECT_EQ(netFaults(net), "");
}

TEST_F(tidy_t, AHeldItemIsNotMergedAway) {
  item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {3000, 0});
  item_t &first = board.track(net, {0, 0}, {1000, 0}), &second = board.track(net, {1000, 0}, {3000, 0});
  board.link({&left, &first, &second, &right});
  tidyAroundHeldItem(design, &second);
  EXPECT_EQ(tracks().size(), 2u);
  // The item is held only during the call and has its former state again afterwards, so the next
  // call can join it.
  EXPECT_EQ(second.fixState, fix_state_t::unfixed);
  tidyAroundItem(design, &second);
  EXPECT_EQ(tracks(), (std::vector<seen_track_t>{{{{0, 0}, {3000, 0}}, 100}}));
}

TEST_F(tidy_t, SplitsATrackWithoutAJunction) {
  item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {10000, 0});
  item_t& arc = board.track(net, {0, 0}, {10000, 0}, 1, 100, FULL_CIRCLE / 2);  // below the pads
  // The net is walked against the direction of the track.
  board.link({&right, &arc, &left});
  // Set before the split, so that the new piece has to take over the mark.
  setItemErrorMark(design, arc, true);
  item_t& rest = *splitTrackInTwo(design, arc, {5000, -5000});
  EXPECT_EQ(netFaults(net), "");
  // The track keeps its own first half and the new piece gets the second. As the walk comes from
  // the right, the new piece is met first.
  EXPECT_EQ(itemsOf(net), (std::vector<item_t*>{&right, &rest, &arc, &left}));
  EXPECT_EQ(itemEndPoints(arc), (line_t{{0, 0}, {5000, -5000}}));
  EXPECT_EQ(itemEndPoints(rest), (line_t{{5000, -5000}, {10000, 0}}));
  // Each piece takes half of the angle, give or take one unit of rounding.
  for (const item_t* piece : {&arc, &rest}) EXPECT_NEAR(asTrack(*piece).edge.blg, FULL_CIRCLE / 4, 1);
  EXPECT_TRUE(rest.errorMark && rest.indexed);
}

TEST_F(tidy_t, TracksThatShouldMeetAndDoNotAreAFailure) {
  item_t &first = board.track(net, {0, 0}, {1000, 0}), &second = board.track(net, {2000, 0}, {3000, 0});
  item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {3000, 0});
  // Linking accepts tracks whose ends are 1000 apart, so the contradiction between links and
  // positions comes to light only when the track is tidied.
  board.link({&left, &first, &second, &right});
  EXPECT_THROW(tidyTrack(design, first, second, nullptr), failure_t);
}

}  // namespace
}  // namespace kavit
