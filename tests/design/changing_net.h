// Changes the routing of one net at random, as routers and users do. Everything happens on few places, so
// that tracks overlap, run back and close circles all the time.
#pragma once

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "design/board_fixture.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/reroot.h"
#include "design/editing/dangling_routing.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/net_faults.h"
#include "support/test_seed.h"

namespace kavit {

// Owns a small board with one net and applies one random operation per call of change(). A test
// calls change(), then faults(), which must return an empty text, and may compare joinedPads()
// from before and after when the step says that groups are kept. The same seed repeats the same
// sequence.
class changing_net_t {
 public:
  explicit changing_net_t(unsigned seed) : random_(testSeed(seed)) {
    // Nine pads stand in a 3 by 3 grid, 2000 apart. Those with an odd index get an empty span,
    // which the board takes as all layers; the others have copper on layer 1 only. Pad 5, for
    // example, stands at (4000, 2000) on all layers.
    for (int i = 0; i < 9; ++i)
      pads_.push_back(&board_.pad(net_, {i % 3 * 2000, i / 3 * 2000}, i % 2 ? layer_span_t{} : spanOf(1, 1)));
    // The middle pad, number 4, stands over this area but on layer 1, so at the start no pad
    // touches it.
    board_.copper(net_, {{1000, 1000}, {3000, 3000}}, 2);
    board_.connect();
  }

  // Does something and says what, and whether the same pads must hang together afterwards.
  struct step_t {
    const char* what;
    // False for routing and unrouting, which may join or part pads. The other steps must leave the
    // result of joinedPads() as it was.
    bool keepsGroups = true;
  };
  step_t change() {
    // The first and the third pick are dereferenced at once, which relies on the pads staying on
    // the net; a track may be absent, so that one remains a pointer.
    item_t& item = *pick([](const item_t&) { return true; });
    item_t* track = pick([](const item_t& candidate) { return isTrack(candidate.kind); });
    item_t& node = *pick([](const item_t& candidate) { return isPointItem(candidate.kind); });
    const int choice = number(0, 15);
    // Five of the sixteen choices add routing, and so does every choice while there is no track.
    // Without that weight the steps that remove copper would soon leave little to work on.
    if (choice < 5 || !track) return route();
    switch (choice) {
      case 5:
        return unroute(*track);
      case 6:
        return unroute(node);
      case 7:
        return move(node);
      case 8:
        return split(*track);
      case 9:
        setTrackWidth(design_, *track, number(1, 3) * 100);
        return {"width"};
      case 10:
        setObjectFixState(*track, static_cast<fix_state_t>(number(0, 3)));
        return {"fix"};
      case 11:
        rerootAtItem(design_, node);
        return {"reroot"};
      case 12:
        stripDanglingRouting(design_, net_,
                             number(0, 1) ? dangling_mode_t::openEnds : dangling_mode_t::beforeConnections);
        return {"strip net"};
      case 13:
        stripDanglingInGroup(design_, *item.group);
        return {"strip group"};
      case 14:
        tidyAroundItem(design_, &item);
        return {"tidy around an item"};
      default:
        return tidy(item);
    }
  }

  // Empty when the net is sound, otherwise one line for each kind of damage found. The tree checks
  // itself first and reports in its own way.
  std::string faults() {
    board_.design.tree.check();
    std::string text = netFaults(net_);
    for (const item_t* item : itemsOf(net_)) {
      if (!isTrack(item->kind)) continue;
      const line_t line = itemCentreLine(*item);
      forEachContact(*item, [&](const item_t& other, contact_side_t side) {
        const line_t ends = itemEndPoints(other);
        // A contact must have one of its ends exactly at the track's end. A track that starts at
        // (0, 0) and lists a neighbour from (2000, 0) to (2000, 1000) there is reported.
        const point_t meeting = side == AT_START ? line.start : line.end;
        if (ends.start != meeting && ends.end != meeting) text += "a track does not meet its contact\n";
        return false;
      });
    }
    size_t groups = 0;
    for (const group_t* group = net_.groups; group; group = group->next) ++groups;
    // Connections must tie the groups together as a tree: three groups take exactly two. Fewer
    // leave a part without a connection, more close a circle.
    if (groups != net_.connections.size() + 1)
      text += std::to_string(groups) + " groups and " + std::to_string(net_.connections.size()) +
              " connections\n";
    return text;
  }

  design_t& design() { return design_; }
  const net_t& net() const { return net_; }

  // For each pad the first one that copper joins it to.
  std::vector<size_t> joinedPads() const {
    // If pads 0 and 2 hang together and 1 is alone, the list begins 0, 1, 0. The inner loop needs
    // no bound, because it stops at the pad itself at the latest. Comparing positions in pads_
    // instead of groups lets the result outlive a rebuilding of the groups.
    std::vector<size_t> joined;
    for (const item_t* pad : pads_) {
      size_t first = 0;
      while (pads_[first]->group != pad->group) ++first;
      joined.push_back(first);
    }
    return joined;
  }

 private:
  // Both ends are included: number(1, 3) adds a remainder of 0 to 2 to 1. `to` must not be below
  // `from`.
  int number(int from, int to) {
    return from + static_cast<int>(random_() % static_cast<unsigned>(to - from + 1));
  }
  point_t place() { return {number(0, 4) * 1000, number(0, 4) * 1000}; }
  // The nine points of the grid that lie in the copper area or on its border.
  point_t placeOnArea() { return {number(1, 3) * 1000, number(1, 3) * 1000}; }
  template <class Condition>
  item_t* pick(Condition suits) {
    // Null when nothing suits. No random number is used up in that case.
    std::vector<item_t*> items = itemsOf(net_);
    std::erase_if(items, [&](const item_t* item) { return !suits(*item); });
    return items.empty() ? nullptr : items[random_() % items.size()];
  }

  // From somewhere on the net to somewhere else, with a corner and maybe a via there.
  step_t route() {
    // Connections only stand for missing copper, so a path must not begin or end on one.
    const auto isCopper = [](const item_t& item) { return item.kind != item_kind_t::connection; };
    const auto placeOn = [this](const item_t& item) {
      if (isCopperArea(item.kind)) return placeOnArea();
      const line_t line = itemEndPoints(item);
      return number(0, 1) ? line.start : line.end;
    };
    item_t &a = *pick(isCopper), &b = *pick(isCopper);
    // The first leg runs along x and the second along y: from (0, 2000) to (4000, 0) the corner is
    // (4000, 2000).
    const point_t from = placeOn(a), to = placeOn(b), corner{to.x, from.y};
    if (&a == &b || from == to) return {"nothing"};
    // A via is needed only when the two layers differ. When the places share an x or a y one leg
    // has no length and is left out, and the via then stands at the start or the end.
    const int first = number(a.layers.low, a.layers.high), second = number(b.layers.low, b.layers.high);
    std::vector<item_t*> path;
    // One first leg in six is an arc, because number(0, 5) returns 0 that often.
    if (from != corner)
      path.push_back(&board_.track(net_, from, corner, first, 100, number(0, 5) ? 0 : 8000));
    if (first != second) path.push_back(&board_.via(net_, corner, spanOf(first, second)));
    if (corner != to) path.push_back(&board_.track(net_, corner, to, second));
    insertPathItems(design_, a, b, from, to, path);
    return {"route", false};
  }
  step_t unroute(item_t& item) {
    unrouteItem(design_, item);
    return {"unroute", false};
  }
  // With everything that stands at the same place. What is attached to the copper area stays on it.
  step_t move(item_t& node) {
    // The list grows while it is walked, so that nodes reached through other nodes come along too.
    // The index stays valid when push_back moves the elements, which an iterator would not.
    std::vector<item_t*> nodes{&node};
    for (size_t i = 0; i < nodes.size(); ++i)
      for (item_t* other : listContacts(*nodes[i]))
        if (isPointItem(other->kind) && std::ranges::find(nodes, other) == nodes.end())
          nodes.push_back(other);
    // One node on the area is enough to keep the whole stack there, as all of them go to the same
    // point.
    const bool onArea =
        std::ranges::any_of(nodes, [](const item_t* moved) { return countContacts(*moved).areas > 0; });
    const point_t to = onArea ? placeOnArea() : place();
    for (item_t* moved : nodes) moveItemToPoint(design_, *moved, to);
    // Tracks follow only after all nodes have arrived; otherwise a track could be snapped to a
    // node that is still to move.
    for (const item_t* moved : nodes)
      for (item_t* other : listContacts(*moved))
        if (isTrack(other->kind)) snapTrackToContacts(design_, *other);
    return {"move"};
  }
  step_t split(item_t& track) {
    const line_t line = itemEndPoints(track);
    const point_t middle = midPoint(line.start, line.end);
    // A track one unit long has its middle on an end and would give a piece without length. Arcs
    // are left alone, since the middle of the line between their ends is not on them.
    if (middle == line.start || middle == line.end || asTrack(track).edge.blg != 0) return {"nothing"};
    if (number(0, 1))
      splitTrackInTwo(design_, track, middle);
    else
      splitTrackAt(design_, track, middle);
    return {"split"};
  }
  step_t tidy(item_t& item) {
    std::vector<item_t*> work = itemsOf(net_);
    switch (number(0, 3)) {
      case 0: {
        // The guard lasts until the case returns and so covers both calls.
        const deferred_delete_t deferred(design_);
        tidyAroundHeldItem(design_, &item);
        tidyAroundItem(design_, &item);  // until it is let go, a corner may lie on a via
        return {"tidy around a held item"};
      }
      case 1:
        tidyNetJunctions(design_, *item.group);
        return {"tidy junctions"};
      case 2:
        tidyInsertedItem(design_, &item);
        return {"tidy after insertion"};
      default:
        tidyItems(design_, work, number(0, 1));
        return {"tidy everything"};
    }
  }

  std::mt19937 random_;
  // Must stand before design_ and net_, which refer into it: members are initialised in the order
  // of their declaration.
  board_fixture_t board_{"XYXY"};
  design_t& design_ = board_.design;
  net_t& net_ = board_.net("A");
  std::vector<const item_t*> pads_;
};

}  // namespace kavit
