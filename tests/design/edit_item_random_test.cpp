#include <gtest/gtest.h>

#include "changing_net.h"

namespace kavit {
namespace {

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

}  // namespace
}  // namespace kavit
