/*
 * Pushes tracks aside or widens them on boards made from seeds 0 to 299, up to 12 steps on each. A
 * step works on the board as earlier steps left it, so a failure may need the whole run of its
 * seed to come back. Boards with conflicts at the outset are skipped, since a step is judged by
 * the conflicts it leaves. Counters then show that both outcomes of a step really came up.
 */
#include <gtest/gtest.h>

#include "design/editing/edit_item.h"
#include "design/editing/unroute.h"

#include "crowded_board.h"

namespace kavit {
namespace {

constexpr unsigned BOARDS = 300;
constexpr int STEPS = 12;

// What a step did to a board on which all distances were kept before.
std::string damage(crowded_board_t& board, const std::set<std::set<std::string>>& joinedBefore) {
  // An empty text means no damage. Callers compare it with "" so that a failure prints the
  // reasons.
  std::string text = board.faults();
  if (board.joinedPads() != joinedBefore) text += "joins other pads than before\n";
  return text;
}

TEST(RandomPushes, LeaveNothingTooClose) {
  int cleared = 0, refused = 0;
  for (unsigned seed = 0; seed < BOARDS; ++seed) {
    crowded_board_t board(seed);
    if (!board.conflicts().empty()) continue;  // wide tracks that came together
    for (int step = 0; step < STEPS; ++step) {
      std::vector<item_t*> route = board.route(board.anyNet(), false);
      if (route.empty()) continue;
      SCOPED_TRACE("board " + std::to_string(seed) + ", step " + std::to_string(step));
      const auto before = board.conflicts();
      const auto joined = board.joinedPads();
      const auto copper = board.copper();

      // The log starts after the route is laid, so it hears of changes during the push alone. If
      // it stays empty the push counts as refused, and the copper must be as it was.
      change_log_t log(board.design);
      pushAroundRoute(board.push, route, nullptr, nullptr);
      ASSERT_EQ(damage(board, joined), "");
      if (log.nets.empty()) {
        ++refused;
        ASSERT_EQ(board.copper(), copper);
      }
      if (board.conflicts().empty()) {
        cleared += !before.empty();
        continue;
      }
      // Without the route, what made room for it keeps its distances.
      unrouteItems(board.design, route);
      for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
      ASSERT_EQ(board.faults(), "");
    }
  }
  if (!beginsAsAlways()) return;
  // Without these floors the loop could pass although hardly any push had cleared a conflict or
  // been refused.
  EXPECT_GT(cleared, 50);
  EXPECT_GT(refused, 50);
}

TEST(RandomPushes, WidenTracksWhereThereIsRoom) {
  int wide = 0, narrow = 0;
  for (unsigned seed = 0; seed < BOARDS; ++seed) {
    crowded_board_t board(seed);
    if (!board.conflicts().empty()) continue;
    tool_options_t& options = board.design.options;
    options.pushing = !board.oneOf(3);
    options.contour = board.oneOf(2);
    options.effort = board.number(0, 10);
    board.design.rules.fattenUnnecked = board.number(0, 2) * 200;
    for (int step = 0; step < STEPS; ++step) {
      constexpr coord_t OLD = board_fixture_t::WIDTH, NOW = 2 * OLD;
      // Tracks already widened are passed over, because widenWithPush is told OLD as the former
      // width.
      item_t* track = board.pick(board.anyNet(), [](const item_t& item) {
        return isTrack(item.kind) && !isFixedOrHeld(item) && asTrack(item).width == OLD;
      });
      if (!track) continue;
      SCOPED_TRACE("board " + std::to_string(seed) + ", step " + std::to_string(step));
      const auto joined = board.joinedPads();
      setTrackWidth(board.design, *track, NOW);
      // Taken after the new width is set and before the push, this tells whether the track fits
      // with nothing moved. Afterwards no conflict may remain in either case.
      const bool fits = board.conflicts().empty();
      widenWithPush(board.push, *track, OLD);
      ASSERT_EQ(damage(board, joined), "");
      for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
      (fits ? wide : narrow)++;
    }
  }
  if (!beginsAsAlways()) return;
  EXPECT_GT(wide, 50);
  EXPECT_GT(narrow, 50);
}

}  // namespace
}  // namespace kavit
