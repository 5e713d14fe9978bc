/*
 * Checks the numbered laws that the tree of a net has to keep. A sound net is damaged in one way
 * at a time and the set of broken laws is compared exactly, so a law too many fails as well as one
 * too few. Further tests cover the message to the user and long runs of random changes, after each
 * of which no law may be broken.
 */
#include "checks/net_laws.h"

#include <gtest/gtest.h>
#include <set>

#include "design/changing_net.h"
#include "runtime/program/user_interface.h"

namespace kavit {
namespace {

// A set, because one law may be reported for several items and only its number matters here.
std::set<int> brokenLaws(design_t& design, const net_t& net) {
  std::set<int> laws;
  checkNetLaws(design, net, [&](net_law_t law) { laws.insert(law); });
  return laws;
}

// Three tracks meet at a junction; one leads to a via. A pad is not routed yet.
struct branched_net_t : board_fixture_t {
  // Members are initialized in the order they are declared, so the net has to stay ahead of the
  // items that are made on it. The calls name board_fixture_t because members such as net and
  // track hide its functions of the same name.
  net_t& net = board_fixture_t::net("A");
  pad_item_t &root = pad(net, {0, 0}), &open = pad(net, {9000, 0});
  track_item_t& track = board_fixture_t::track(net, {0, 0}, {3000, 0});
  track_item_t& stub = board_fixture_t::track(net, {3000, 0}, {3000, -2000});
  track_item_t& last = board_fixture_t::track(net, {3000, 0}, {3000, 2000});
  pad_item_t& via = board_fixture_t::via(net, {3000, 2000});
  branched_net_t() {
    connect();
    // Fixes which end of each link is the parent; the damages below rely on the via being the
    // child of the last track.
    rerootAtItem(design, root);
  }
  // Valid only while the first track still leads to the junction.
  item_t& branch() { return *track.end.first(); }
  item_t& connection() { return *net.connections.front(); }
};

TEST(NetLaws, ShowWhatIsDamaged) {
  struct case_t {
    const char* damage;
    // Lambdas without captures convert to this plain pointer, so each damage gets its board as an
    // argument.
    void (*apply)(branched_net_t&);
    std::set<int> laws;
  };
  // One damage can break several laws. A track moved by 100 keeps its links and breaks only law 0;
  // a via hung from the junction 2000 away breaks law 0 as well as 11 and 15.
  const case_t cases[] = {
      {"nothing", [](branched_net_t&) {}, {}},
      {"a connection is lost", [](branched_net_t& b) { b.net.connections.clear(); }, {19}},
      {"a child forgets its parent", [](branched_net_t& b) { b.via.start.clear(); }, {6}},
      {"a child knows its parent twice", [](branched_net_t& b) { b.via.start.push(&b.last); }, {6}},
      {"a track lies elsewhere", [](branched_net_t& b) { translateItem(b.design, b.last, 0, 100); }, {0}},
      {"an item is in no group", [](branched_net_t& b) { b.via.group = nullptr; }, {5, 22}},
      {"a connection leads to no group", [](branched_net_t& b) { b.open.group = nullptr; }, {5, 16}},
      {"an item is in a foreign group", [](branched_net_t& b) { b.via.group = b.open.group; }, {5, 22}},
      {"a via hangs from a junction",
       [](branched_net_t& b) { b.last.end.clear(), b.via.start.clear(), linkItems(b.branch(), b.via); },
       {0, 11, 15}},
      {"the root hangs from something",
       [](branched_net_t& b) { linkItems(b.via, b.root); },
       {0, 2, 3, 5, 20}},
      {"a track is the root", [](branched_net_t& b) { rerootAtItem(b.design, b.last); }, {0, 12, 15}},
      {"copper hangs from an open connection",
       [](branched_net_t& b) { linkItems(b.connection(), b.via); },
       {15, 16, 21, 22}},
  };
  for (const case_t& test : cases) {
    // Each damage needs a fresh board, since none is undone.
    branched_net_t board;
    test.apply(board);
    EXPECT_EQ(brokenLaws(board.design, board.net), test.laws) << test.damage;
    EXPECT_EQ(netIsSound(board.design, board.net), test.laws.empty()) << test.damage;
  }
}

TEST(NetLaws, HoldWhereCopperTouchesOnALayerThatTheDesignLacks) {
  board_fixture_t board("XYX");
  board.design.layers[2].present = false;
  net_t& net = board.net("A");
  board.copper(net, {{-500, -500}, {500, 500}}, 2);
  item_t& track = board.track(net, {0, 0}, {3000, 0}, 2);
  board.connect();
  EXPECT_EQ(brokenLaws(board.design, net), std::set<int>());
  // The track now starts at y = 1000, beyond the copper that ends at 500, but its link to it
  // remains.
  translateItem(board.design, track, 0, 1000);
  EXPECT_EQ(brokenLaws(board.design, net), std::set{0});
}

TEST(NetLaws, AreToldToTheUserWithTheNet) {
  struct : user_interface_t {
    std::string text;
    void showMessage(message_kind_t, int number, std::string_view message) override {
      text += std::to_string(number) + " " + std::string(message) + "\n";
    }
  } messages;
  // Must be in place before validateAll() runs. It also catches whatever building the board might
  // say, which the exact comparison below would show.
  const user_interface_scope_t scope(messages);
  branched_net_t board;
  // A net without items must not add a message.
  board.board_fixture_t::net("EMPTY");
  board.net.connections.clear();
  validateAll(board.design);
  EXPECT_EQ(messages.text, "9250051 QVS LAW 19 violated on net A.\n");
}

TEST(NetLaws, HoldHoweverRoutingChanges) {
  for (unsigned seed = 100; seed < 130; ++seed) {
    changing_net_t net(seed);
    for (int count = 0; count < 200; ++count) {
      const char* what = net.change().what;
      // Stops at the first broken law, as later steps would build on a damaged net. The seed and
      // step lead back to the change that did it.
      ASSERT_EQ(brokenLaws(net.design(), net.net()), std::set<int>())
          << "seed " << seed << ", step " << count << ": " << what;
    }
  }
}

}  // namespace
}  // namespace kavit
