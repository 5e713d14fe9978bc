/*
 * Checks whether the signal passes the pins of a net in their given order, and whether pins beside
 * its way hang on stubs that are too long. Each test places pins, joins them with tracks or copper
 * areas, calls connect() and then sets the stub limit and asks for errors. The searches return
 * errors and also leave marks on pads and tracks, which some tests read afterwards. The short way
 * through touching copper counts, not the order in which tracks were drawn.
 */
#include "checks/pin_order.h"

#include <algorithm>
#include <gtest/gtest.h>

#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/ratsnest/connections.h"

#include "delay_fixture.h"

namespace kavit {
namespace {

// Files keep the marks of tracks, not those of pads.
bool hasMarkedTracks(const net_t& net) {
  return std::ranges::any_of(itemsOf(net),
                             [](const item_t* item) { return isTrack(item->kind) && item->errorMark; });
}

// A pin with an empty branch belongs to none.
struct placed_pin_t {
  const char *order, *branch;
  point_t at;
};

TEST(PinOrder, HoldsAlongEveryBranch) {
  // Orders compare as numbers: 1, 2, 10 is right, while in 1, 10, 2 the last pin is at fault. A
  // number may occur twice if its pins are on different branches, as 2 does on a and b with the
  // source between them.
  struct case_t {
    std::vector<placed_pin_t> pins;
    const char* errors;
  };
  // The pins are joined one after the other; SRC is the source.
  const case_t cases[] = {
      {{{"1", "", {0, 0}}, {"2", "", {1000, 0}}, {"10", "", {2000, 0}}}, ""},
      {{{"1", "", {0, 0}}, {"10", "", {1000, 0}}, {"2", "", {2000, 0}}}, "2: Pin is out of order\n"},
      {{{"2", "", {0, -1000}}, {"1", "", {0, 0}}, {"3", "", {5000, 0}}}, "2: Pin is on wrong branch\n"},
      {{{"2", "a", {0, -1000}}, {"SRC", "", {0, 0}}, {"2", "b", {0, 1000}}, {"3", "b", {0, 2000}}}, ""},
      {{{"SRC", "a", {0, 0}}, {"2", "a", {1000, 0}}, {"3", "", {2000, 0}}},
       "3: Pin has no branch\nSRC: Source pin is on a branch\n"},
  };
  for (const auto& [pins, expected] : cases) {
    delay_fixture_t board;
    board.setRules();
    for (size_t i = 0; i < pins.size(); ++i) {
      board.infoOf(board.pin(pins[i].order, pins[i].at)).branch = pins[i].branch;
      // The first pin has no predecessor to be joined to.
      if (i > 0) board.track(board.clock, pins[i - 1].at, pins[i].at);
    }
    board.connect();
    std::string text;
    int count = 0;
    for (const pin_order_error_t& error : findPinOrderErrors(board.design, {&board.clock})) {
      // The mark is set by the search itself.
      EXPECT_TRUE(error.pad->errorMark);
      text += board.infoOf(*error.pad).order + ": " + std::string(pinOrderFaultText(error.fault)) + "\n";
      ++count;
    }
    EXPECT_EQ(text, expected);
    // Only the texts "Pin is out of order" and "Pin is on wrong branch" contain this with a
    // capital P. The faults about missing or unwanted branches concern the pin alone and mark no
    // track.
    EXPECT_EQ(hasMarkedTracks(board.clock), text.find("Pin is") != std::string::npos);
    // The search also stores its count in the net; the next line counts anew and must agree.
    EXPECT_EQ(board.clock.delayViolations, count);
    EXPECT_EQ(countOrderErrors(board.design, board.clock), count);
    board.clock.record->ordered = false;
    EXPECT_TRUE(findPinOrderErrors(board.design, {&board.clock}).empty());
  }
}

TEST(PinOrder, StubsHaveALimit) {
  delay_fixture_t board;
  board.setRules();
  board.pin("1", {0, 0});
  board.pin("3", {9000, 0});
  pad_item_t& beside = board.pin("2", {4000, 900});
  const track_item_t& along = board.track(board.clock, {0, 0}, {4000, 0});
  board.track(board.clock, {4000, 0}, {9000, 0});
  const track_item_t& stub = board.track(board.clock, {4000, 0}, {4000, 900});
  board.connect();
  // -1 means no limit, and a stub exactly as long as the limit is still allowed.
  for (const coord_t limit : {-1, 900}) {
    board.clock.maxStub = limit;
    EXPECT_TRUE(findStubErrors(board.design, {&board.clock}).empty()) << limit;
  }
  board.clock.maxStub = 899;
  const std::vector<stub_error_t> errors = findStubErrors(board.design, {&board.clock});
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(errors[0].pad, &beside);
  EXPECT_EQ(errors[0].length, 900);
  EXPECT_EQ(countOrderErrors(board.design, board.clock), 1);
  board.clock.record->netClass.target = nullptr;
  EXPECT_EQ(countOrderErrors(board.design, board.clock), 1) << "the limit is the net's own";
  // Of the tracks only the stub is marked, not the one that the signal runs along.
  EXPECT_TRUE(beside.errorMark && stub.errorMark && !along.errorMark);
  board.clock.maxStub = 0;
  EXPECT_EQ(countPassedPins(board.design, board.clock), 1u) << "no copper meets beside the contacts";
}

// Where copper of the net meets beside its contacts, the signal takes the short way.
TEST(PinOrder, HoldsForTheCopperToo) {
  // Gives the way as drawn and the two counts expected for it: pins on stubs when the limit is 0,
  // and pins out of order when there is no limit.
  struct case_t {
    const char* what;
    std::vector<point_t> pins, way;  // the way leads from the first pin to the last
    size_t longStubs, outOfOrder;    // without a limit only the order counts
    std::vector<line_t> stubs = {};
  };
  // A stub that leaves between its neighbours keeps the order: in the last case pin 2 hangs off
  // the way from 1 to 3 and only the limit objects. Where the way returns over the first pin, pin
  // 2 lies beyond pin 1 and breaks the order too. Going back and forth 90 apart, tracks 100 wide
  // overlap, so the signal runs straight up and meets the pins as 1, 3, 2, 4: no stub, but one pin
  // out of order.
  const case_t cases[] = {
      {"in order", {{0, 0}, {9000, 0}, {9000, 9000}}, {{0, 0}, {9000, 0}, {9000, 9000}}, 0, 0},
      {"over the first pin",
       {{0, 0}, {9000, 0}, {-9000, 0}},
       {{0, 0}, {0, 5000}, {9000, 5000}, {9000, 0}, {-9000, 0}},
       1,
       1},
      {"past the edge of the first pin",
       {{0, 0}, {9000, 0}, {-9000, -70}},
       {{0, 0}, {0, 5000}, {9000, 5000}, {9000, 0}, {9000, -70}, {-9000, -70}},
       1,
       1},
      {"over the last pin",
       {{0, 0}, {9000, 0}, {5000, 0}},
       {{0, 0}, {9000, 0}, {9000, 5000}, {5000, 5000}, {5000, 0}},
       1,
       1},
      {"across itself",
       {{0, 0}, {9000, 0}, {9000, 9000}, {5000, -5000}},
       {{0, 0}, {9000, 0}, {9000, 9000}, {5000, 9000}, {5000, -5000}},
       2,
       1},
      {"across itself right beside a pin",
       {{0, 0}, {9000, -270}, {8730, 5000}},
       {{0, 0}, {9000, 0}, {9000, -270}, {8730, -270}, {8730, 5000}},
       1,
       0},
      {"across itself before two pins with a stub each",
       {{0, 0}, {5140, -1000}, {4860, -1150}, {3000, 5000}},
       {{0, 0}, {5000, 0}, {5000, -1000}, {5000, -1150}, {5000, -3000}, {3000, -3000}, {3000, 5000}},
       2,
       1,
       {{{5000, -1000}, {5140, -1000}}, {{5000, -1150}, {4860, -1150}}}},
      {"back and forth beside itself",
       {{0, -3000}, {0, 9000}, {90, 0}, {180, 12000}},
       {{0, -3000}, {0, 9000}, {90, 9000}, {90, 0}, {180, 0}, {180, 12000}},
       0,
       1},
      {"back beside itself",
       {{0, 0}, {9000, 0}, {0, 5000}},
       {{0, 0}, {9000, 0}, {9000, 50}, {5000, 50}, {5000, 5000}, {0, 5000}},
       1,
       0},
  };
  for (const case_t& test : cases) {
    SCOPED_TRACE(test.what);
    delay_fixture_t board;
    board.setRules();
    for (size_t i = 0; i < test.pins.size(); ++i) board.pin(std::to_string(i + 1), test.pins[i]);
    for (size_t i = 1; i < test.way.size(); ++i) board.track(board.clock, test.way[i - 1], test.way[i]);
    for (const line_t& stub : test.stubs) board.track(board.clock, stub.start, stub.end);
    board.connect();
    // With a limit of 0 each pin that the signal does not pass is on a stub that is too long.
    board.clock.maxStub = 0;
    EXPECT_EQ(findStubErrors(board.design, {&board.clock}).size(), test.longStubs);
    // A pin on a long stub is not reported again for its order. Two stubs and one pin out of order
    // make max(2, 1) = 2 errors, which leaves 2 - 2 = 0 for the order search.
    const size_t errors = std::max(test.longStubs, test.outOfOrder);  // one for each pin
    EXPECT_EQ(findPinOrderErrors(board.design, {&board.clock}).size(), errors - test.longStubs);
    EXPECT_EQ(countPassedPins(board.design, board.clock), errors);
    EXPECT_EQ(hasMarkedTracks(board.clock), errors > 0);
    board.clock.maxStub = -1;
    EXPECT_EQ(findPinOrderErrors(board.design, {&board.clock}).size(), test.outOfOrder);
    // Counting passed pins works from the net alone, but the search for order errors reports
    // nothing without a class.
    board.clock.record->netClass.target = nullptr;
    EXPECT_EQ(countPassedPins(board.design, board.clock), test.outOfOrder) << "without a class, too";
    EXPECT_EQ(findPinOrderErrors(board.design, {&board.clock}).size(), 0u);
  }
}

TEST(PinOrder, CopperAreasJoinAllTheirPinsAlike) {
  struct case_t {
    std::vector<point_t> pins, way;
  };
  // The area covers the first three pins, and the fourth hangs on a track from the second or the
  // third. Where that track leaves must not matter, since the area joins the three directly.
  const case_t cases[] = {
      {{{0, 0}, {2000, 0}, {4000, 0}, {2000, 9000}}, {{2000, 0}, {2000, 9000}}},
      {{{0, 0}, {2000, 0}, {4000, 0}, {4000, 9000}}, {{4000, 0}, {4000, 9000}}},
  };
  for (const case_t& test : cases) {
    delay_fixture_t board;
    board.setRules();
    for (size_t i = 0; i < test.pins.size(); ++i) board.pin(std::to_string(i + 1), test.pins[i]);
    for (size_t i = 1; i < test.way.size(); ++i) board.track(board.clock, test.way[i - 1], test.way[i]);
    board.copper(board.clock, {{-500, -500}, {6000, 500}});
    board.connect();
    board.clock.maxStub = -1;
    // The message is the index of the case, which works because test is a reference into the
    // array.
    EXPECT_EQ(findPinOrderErrors(board.design, {&board.clock}).size(), 0u) << &test - cases;
  }
}

// They move with what they end on, and may end elsewhere the next time.
TEST(PinOrder, OpenConnectionsAreNoStubs) {
  delay_fixture_t board;
  board.setRules();
  board.pin("1", {14000, 0});
  board.pin("2", {0, 0});
  board.pin("3", {5000, 0});
  // The way crosses its own first leg at (10000, 0), so the signal skips the corner at 9000. Pin 2
  // at (0, 0) is reached by no track.
  const std::vector<point_t> loop = {{14000, 0},     {9000, 0},     {9000, 2000}, {10000, 2000},
                                     {10000, -2000}, {5000, -2000}, {5000, 0}};
  for (size_t i = 1; i < loop.size(); ++i) board.track(board.clock, loop[i - 1], loop[i]);
  board.connect();
  refreshNetConnections(board.design, board.clock);
  board.clock.maxStub = 0;
  // Makes sure that pin 2 really hangs on an open connection; otherwise the count of 0 below would
  // prove nothing about it.
  ASSERT_EQ(board.clock.connections.size(), 1u);
  EXPECT_EQ(countPassedPins(board.design, board.clock), 0u);
}

// The signal takes the short way round, wherever the net's tree is cut.
TEST(PinOrder, RingsCountFromAnyRoot) {
  delay_fixture_t board;
  board.setRules();
  std::vector<pad_item_t*> pins;
  // The size is read before the pin is added, so the pins are named 1, 2 and 3.
  for (const coord_t x : {0, 4000, 9000}) pins.push_back(&board.pin(std::to_string(pins.size() + 1), {x, 0}));
  // From pin 1 to pin 3 it is 9000 past pin 2, but 5000 + 9000 + 5000 = 19000 round the other
  // side.
  const std::vector<point_t> ring = {{0, 0}, {4000, 0}, {9000, 0}, {9000, 5000}, {0, 5000}, {0, 0}};
  for (size_t i = 1; i < ring.size(); ++i) board.track(board.clock, ring[i - 1], ring[i]);
  board.connect();
  board.clock.maxStub = 0;
  for (pad_item_t* root : pins) {
    // Moves the place where the ring is cut, which must not change the result.
    rerootAtItem(board.design, *root);
    EXPECT_EQ(countOrderErrors(board.design, board.clock), 0) << root->position.x;
  }
}

TEST(PinOrder, WhatTouchesAPinPassesItWithoutAStub) {
  // The track reaches 50 to the side and the pad 100, so they touch up to 150. At 140 the signal
  // passes the pin although a track of its own leads there; at 160 that track is a stub.
  for (const coord_t away : {140, 160}) {
    delay_fixture_t board;
    board.setRules();
    board.pin("1", {0, 0});
    board.pin("2", {4000, away});
    board.pin("3", {9000, 0});
    board.track(board.clock, {0, 0}, {4000, 0});
    board.track(board.clock, {4000, 0}, {9000, 0});
    board.track(board.clock, {4000, 0}, {4000, away});
    board.connect();
    board.clock.maxStub = 0;
    EXPECT_EQ(countOrderErrors(board.design, board.clock), away > 150) << away;
  }
}

// Their chain runs between the two that are farthest apart, whichever comes first.
TEST(PinOrder, PinsWithoutAnOrderHangBesideTheLongestChain) {
  delay_fixture_t board;
  board.setRules();
  // The first pin made lies inside the chain, so starting from it would not find the ends.
  for (const coord_t x : {3000, 0, 9000, 5000, 7000}) board.pin("", {x, 0});
  pad_item_t& beside = board.pin("", {5000, 2000});
  // Joins 0, 3000, 5000, 7000 and 9000 in a row. The chain of 9000 is longer than any way to the
  // pin beside it, at most 5000 + 2000 = 7000, so that pin hangs on a stub of 2000.
  for (const coord_t x : {0, 3000, 5000, 7000})
    board.track(board.clock, {x, 0}, {x == 0 ? 3000 : x + 2000, 0});
  board.track(board.clock, {5000, 0}, beside.position);
  board.connect();
  board.clock.maxStub = 1999;
  EXPECT_TRUE(findPinOrderErrors(board.design, {&board.clock}).empty());
  const std::vector<stub_error_t> errors = findStubErrors(board.design, {&board.clock});
  ASSERT_EQ(errors.size(), 1);
  EXPECT_EQ(errors.front().pad, &beside);
}

// The way turns within the second pin, and crosses itself before it gets there.
TEST(PinOrder, AStubWithinItsPinHidesNoLongerOne) {
  // The first way crosses itself at (5000, 60), which leaves pin 2 on a stub of about 4000. The
  // second is a small turn inside the pad of that pin, and its short length must not be taken for
  // that of the stub.
  const std::vector<point_t> ways[] = {
      {{0, 0}, {0, 60}, {9000, 60}, {9000, 500}, {5000, 500}, {5000, -5000}},
      {{9000, 60}, {9060, 60}, {9060, 0}, {9000, 0}},
  };
  delay_fixture_t board;
  board.setRules();
  board.pin("1", {0, 0});
  const pad_item_t& passed = board.pin("2", {9000, 0});
  board.pin("3", {5000, -5000});
  for (const auto& way : ways)
    for (size_t i = 1; i < way.size(); ++i) board.track(board.clock, way[i - 1], way[i]);
  board.connect();
  board.clock.maxStub = 0;
  const std::vector<stub_error_t> errors = findStubErrors(board.design, {&board.clock});
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(errors[0].pad, &passed);
}

}  // namespace
}  // namespace kavit
