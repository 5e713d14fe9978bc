/*
 * Checks that a differential pair can be looked up from either of its nets, with the result turned
 * round to suit the net that asks. Pairs are put straight into the design, and the lookup by net
 * is then compared with the table of all nets.
 */
#include "checks/diff_pairs.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"

namespace kavit {
namespace {

TEST(DiffPairs, AreSeenFromBothNets) {
  board_fixture_t board;
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C");
  // A net listed twice gets two pads of its own.
  const auto pads = [&](std::initializer_list<net_t*> nets) {
    std::vector<pad_item_t*> made;
    for (net_t* net : nets) made.push_back(&board.pad(*net, {0, 0}));
    return made;
  };
  const auto add = [&](const char* name, const std::vector<pad_item_t*>& terminals, bool valid) {
    board.design.diffPairs.push_back(std::make_unique<diff_pair_t>(diff_pair_t{name, terminals, valid}));
  };
  // This pair comes first in the list and names both A and C, but must be passed over because it
  // is invalid.
  add("SHORT", pads({&a, &a, &c}), false);
  add("FIRST", pads({&a, &a, &b, &b}), true);
  add("SECOND", pads({&b, &b, &c, &c}), true);

  const std::vector<pad_item_t*>& terminals = board.design.diffPairs[1]->pads;
  // B belongs to FIRST and SECOND; the earlier one in the list wins.
  const auto seen = findDiffPairOfNet(board.design, b);
  ASSERT_TRUE(seen);
  EXPECT_EQ(seen->pair->name, "FIRST");
  EXPECT_EQ(seen->partner, &a);
  // B holds the last two pads of the pair, so they come first here.
  EXPECT_EQ((std::vector{seen->first, seen->second, seen->partnerFirst, seen->partnerSecond}),
            (std::vector{terminals[2], terminals[3], terminals[0], terminals[1]}));
  EXPECT_EQ(findDiffPairOfNet(board.design, c)->partner, &b);
  EXPECT_FALSE(findDiffPairOfNet(board.design, board.net("D")));
  for (const auto& [net, pair] : diffPairsByNet(board.design))
    EXPECT_EQ(pair.first, findDiffPairOfNet(board.design, *net)->first);
}

}  // namespace
}  // namespace kavit
