/*
 * Drives changing_net_t through long runs of random changes, one run for each seed from 0 to 59.
 * The first test asks for faults after every change and, where the step says so, that the pads are
 * joined as before. The second takes a picture of the net as seen_item_t values, makes more
 * changes under a way_back_t, takes them back and expects the same picture, connections and number
 * of stored items.
 */
#include <gtest/gtest.h>

#include "design/editing/way_back.h"

#include "changing_net.h"

namespace kavit {
namespace {

// Every item with its contacts and its copper on all layers.
struct seen_item_t {
  explicit seen_item_t(const item_t& from)
      : item(&from),
        groupRoot(from.group->root),
        line(isArea(from.kind) ? line_t{from.box.ll, from.box.ur} : itemEndPoints(from)),
        width(isTrack(from.kind) ? asTrack(from).width : 0),
        fixState(from.fixState),
        parts(from.parts.size()),
        contacts(from.start.begin(), from.start.end()) {
    // The null marks where the start contacts stop. Without it, a contact that moved from one side
    // to the other could go unnoticed: a | b and a, b | nothing would both read a, b.
    contacts.push_back(nullptr);
    contacts.insert(contacts.end(), from.end.begin(), from.end.end());
  }
  bool operator==(const seen_item_t&) const = default;

  // Compared by address: an equal copy in place of the old item counts as a difference.
  const item_t *item, *groupRoot;
  line_t line;
  coord_t width;
  fix_state_t fixState;
  size_t parts;
  std::vector<const item_t*> contacts;
};

std::vector<seen_item_t> itemsIn(const net_t& net) {
  std::vector<seen_item_t> seen;
  for (const item_t* item : itemsOf(net)) seen.emplace_back(*item);
  return seen;
}

TEST(RoutingChanges, KeepContactsGroupsAndTheSpatialTreeSound) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    changing_net_t net(seed);
    ASSERT_EQ(net.faults(), "");
    for (int count = 0; count < 200; ++count) {
      const std::vector<size_t> before = net.joinedPads();
      const changing_net_t::step_t step = net.change();
      const std::string where =
          "seed " + std::to_string(seed) + ", step " + std::to_string(count) + ": " + step.what;
      ASSERT_EQ(net.faults(), "") << where;
      if (step.keepsGroups) {
        ASSERT_EQ(net.joinedPads(), before) << where;
      }
    }
  }
}

TEST(RoutingChanges, LeaveNoTraceWhenTheyAreTakenBack) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    changing_net_t net(seed);
    for (int count = 0; count < 20; ++count) {
      // These five stay, so each round starts from a net further away from the first one.
      for (int change = 0; change < 5; ++change) net.change();
      const std::vector<seen_item_t> before = itemsIn(net.net());
      const std::vector<item_t*> connections = net.net().connections;
      const size_t items = net.design().store.count();
      {
        way_back_t wayBack(net.design());
        wayBack.netChanging(*net.design().nets.front());
        // One change more in each round, from 1 up to 20, so short and long ways back are both
        // tried.
        for (int change = 0; change <= count; ++change) net.change();
        wayBack.take();
        ASSERT_EQ(net.faults(), "") << "seed " << seed << ", " << count;
      }
      ASSERT_TRUE(itemsIn(net.net()) == before && net.net().connections == connections)
          << "seed " << seed << ", " << count;
      ASSERT_EQ(net.design().store.count(), items);
    }
  }
}

}  // namespace
}  // namespace kavit
