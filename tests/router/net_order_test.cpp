/*
 * Checks in which order a pass takes its nets, by sorting one list three times and comparing the
 * names. Each step changes a few flags or priorities and keeps the rest from the step before, so
 * the steps depend on their order.
 */
#include "router/passes/net_order.h"

#include <gtest/gtest.h>

#include "routed_board.h"

namespace kavit {
namespace {

TEST(NetOrder, PairsThenFailedThenPinOrderThenPriority) {
  routed_board_t board;
  router_t& router = board.router;
  const auto addNet = [&](const char* name, int pads) -> net_t& {
    net_t& net = board.net(name);
    // Each new net raises the count, so each has a row of its own.
    const auto y = static_cast<coord_t>(board.design.nets.size()) * 1000;
    for (int i = 0; i < pads; ++i) board.pad(net, {i * 1000, y});
    return net;
  };
  net_t &small = addNet("small", 2), &big = addNet("big", 5), &late = addNet("late", 2),
        &ordered = addNet("ordered", 2), &failed = addNet("failed", 2), &pair = addNet("pair", 2),
        &partner = addNet("partner", 2);
  board.finish();
  ordered.ordered = true;
  failed.failed = true;
  late.delayViolations = 3;
  router.costs.pinOrderWeight = 1;
  router.pass.pairs[&pair].partner = &partner;
  partner.handled = true;
  // `partner` is left out: it is reached through the entry of `pair`, and its flag has to be
  // cleared all the same.
  std::vector<net_t*> nets{&small, &big, &late, &ordered, &failed, &pair};

  const auto order = [&] {
    std::string text;
    orderNetsForPass(router, nets);
    for (const net_t* net : nets) text += net->name() + " ";
    return text;
  };
  router.pass.passNumber = 1;
  // `late` has 1 connection and 3 violations.
  EXPECT_EQ(order(), "pair failed ordered late big small ");
  EXPECT_FALSE(partner.handled);
  EXPECT_FALSE(failed.failed);
  EXPECT_EQ(big.priority, 0);

  router.pass.passNumber = 2;
  small.priority = INT32_MAX;
  small.delayViolations = 7;  // it cannot rise any more
  failed.priority = 10;
  // `small` stays ahead of the unpaired nets: had its priority wrapped to a negative number, it
  // would have dropped back. `ordered` falls from third to last, though its flag and the weight
  // are as in pass 1.
  EXPECT_EQ(order(), "pair small failed late big ordered ");

  // Whoever was crossed moves before the one that crossed it, once.
  late.delayViolations = small.delayViolations = 0;
  big.priority = 10;
  router.pass.crossed = {&ordered};
  EXPECT_EQ(order(), "pair ordered big failed small late ");
  EXPECT_TRUE(router.pass.crossed.empty());
}

}  // namespace
}  // namespace kavit
