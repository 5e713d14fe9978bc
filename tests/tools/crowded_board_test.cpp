// What must hold on any board, whatever the tools do there.
#include "push/crowded_board.h"

#include <gtest/gtest.h>

#include "design/interaction/selection.h"
#include "router/router.h"
#include "tools/drag/corner_legs.h"
#include "tools/drag/drag_session.h"
#include "tools/edit/mitre.h"
#include "tools/edit/optimum_spacing.h"
#include "tools/edit/unmitre.h"
#include "tools/routing_text.h"
#include "undo/undo_brackets.h"

namespace kavit {
namespace {

constexpr unsigned BOARDS = 60;

// What was joined stays so, and nothing is too close that was not. Pads that a track only touched before may
// be joined now.
class soundness_t {
 public:
  // The joined pads and conflicts are copied here, so this has to be built before the command that
  // it judges. The board is only referred to, and faults() asks it again.
  explicit soundness_t(crowded_board_t& board)
      : board_(board), joined_(board.joinedPads()), conflicts_(board.conflicts()) {}

  std::string faults() {
    std::string text = board_.faults();
    const std::set<std::set<std::string>> joined = board_.joinedPads();
    // A group of pads may grow but not split: {A, B} is content with {A, B, C} now, but not with
    // {A} and {B, C}.
    for (const auto& pads : joined_)
      if (std::ranges::none_of(joined, [&](const auto& now) { return std::ranges::includes(now, pads); }))
        text += "parts " + *pads.begin() + " from others\n";
    // Conflicts are told apart by their pair of nets. A pair that was too close before may be so
    // in another place without a fault.
    for (const auto& [nets, example] : board_.conflicts())
      if (!conflicts_.contains(nets)) text += "now too close: " + example;
    return text;
  }

 private:
  crowded_board_t& board_;
  const std::set<std::set<std::string>> joined_;
  const std::map<std::pair<std::string, std::string>, std::string> conflicts_;
};

template <class Suits>
int countItems(const design_t& design, Suits suits) {
  int count = 0;
  for (const auto& net : design.nets)
    count +=
        static_cast<int>(std::ranges::count_if(itemsOf(*net), [&](const item_t* i) { return suits(*i); }));
  return count;
}
bool isHeld(const item_t& item) {
  return item.fixState == fix_state_t::held;
}
bool isSlanted(const item_t& item) {
  return item.kind == item_kind_t::angled_track || item.kind == item_kind_t::curved_track;
}
bool isCrooked(const item_t& item) {
  return item.kind == item_kind_t::angled_track && !isDiagonalTrack(item);
}

// Only a running command holds items.
void fixWhatIsHeld(design_t& design) {
  for (const auto& net : design.nets)
    for (item_t* item : itemsOf(*net))
      if (isHeld(*item)) setObjectFixState(*item, fix_state_t::fixed);
}

TEST(CrowdedBoards, StaySoundUnderCommands) {
  int mitred = 0, straightened = 0;
  for (unsigned seed = 0; seed < BOARDS; ++seed) {
    crowded_board_t board(seed);
    design_t& design = board.design;
    design.options.curvedRoutes = board.oneOf(3);
    design.options.pushing = board.oneOf(2);
    design.options.contour = board.oneOf(2);
    selectNets(design, "*");
    soundness_t before(board);
    fixWhatIsHeld(design);
    const int crooked = countItems(design, isCrooked);

    // Taking off the count before and adding the one after sums the change over all boards: 3
    // slanted tracks before and 8 after add 5.
    mitred -= countItems(design, isSlanted);
    mitreSelectedNets(design);
    mitred += countItems(design, isSlanted);
    // `before` is not renewed between the commands, so spacing is still judged against the board
    // as it was before mitring.
    EXPECT_EQ(before.faults(), "") << "mitring " << seed;
    EXPECT_LE(countItems(design, isCrooked), crooked) << seed;
    selectNets(design, "*");
    straightened += countItems(design, isSlanted);
    unmitreSelectedNets(design);
    straightened -= countItems(design, isSlanted);
    EXPECT_EQ(before.faults(), "") << "unmitring " << seed;
    EXPECT_EQ(countItems(design, isHeld), 0) << seed;
    optimumSpacePass(board.push, selectedNets(design));
    EXPECT_EQ(before.faults(), "") << "spacing " << seed;
  }
  if (!beginsAsAlways()) return;
  // The totals show that the commands did something; the checks above would also hold if nothing
  // changed.
  EXPECT_GT(mitred, 100);
  EXPECT_GT(straightened, 100);
}

// --- Drags ---

struct dragging_t {
  // The members refer to the ones above them, so their order matters. The board must be first, and
  // the router needs its tables from the constructor before the session is used.
  crowded_board_t board;
  design_t& design = board.design;
  router_t router{design, board.push};
  undo_store_t undo{design};
  undo_brackets_t brackets{undo};
  drag_session_t session{router, brackets};

  explicit dragging_t(unsigned seed) : board(seed) {
    // Boards with an odd seed get mixed distances. This comes before the router's tables are set
    // up, so that those start from the new rules.
    if (seed % 2 == 1) mixRules();
    setUpRouterTables(router);
    fixWhatIsHeld(design);
    tool_options_t& options = design.options;
    options.angle = 45 * board.number(0, 2);
    options.pushing = board.oneOf(2);
    options.contour = board.oneOf(2);
    options.slide = board.oneOf(2);
    options.curvedRoutes = board.oneOf(4);
    options.effort = board.number(0, 10);
  }

  void mixRules() {
    for (rif_spacing_rec_t& rule : design.description.spacings) rule.value = 10 * board.number(2, 16);
    buildSpacingTables(design);
  }

  // On an end or in the middle of something.
  point_t anywhere() {
    const item_t* item = board.pick(
        board.anyNet(), [](const item_t& i) { return isTrack(i.kind) || i.kind == item_kind_t::via; });
    // A net without tracks and vias gives the origin, where a drag may find nothing to take.
    if (!item) return {};
    const line_t line = itemEndPoints(*item);
    return board.oneOf(3) ? line.start : board.oneOf(2) ? line.end : midPoint(line.start, line.end);
  }
  point_t near(point_t at) { return {at.x + 10 * board.number(-60, 60), at.y + 10 * board.number(-60, 60)}; }
  // Undoing builds nets anew, which takes tracks apart that lie on each other.
  void rebuildNets() {
    // All nets are announced and the operation is cancelled with no change made, so that the store
    // restores each of them. This repeats until a round leaves the text as it was.
    for (std::string before; before != routingOfAll();) {
      before = routingOfAll();
      undo.openUndoOperation();
      for (const auto& net : design.nets) undo.netChanging(*net);
      undo.cancelUndoOperation();
    }
  }
  std::string routingOfAll() const {
    std::string text;
    for (const auto& net : design.nets) text += net->name() + ": " + routing(*net) + "\n";
    return text;
  }
};

TEST(CrowdedBoards, StaySoundUnderDragsAndForgetThoseCancelled) {
  int changes = 0;
  for (unsigned seed = 0; seed < BOARDS; ++seed) {
    dragging_t drag(seed);
    for (int move = 0; move < 6; ++move) {
      const std::string where = "seed " + std::to_string(seed) + ", move " + std::to_string(move);
      const bool cancels = drag.board.oneOf(3);
      // A cancelled drag restores nets in the same way. Without this, tracks that the restoring
      // takes apart would look like a trace of the drag.
      if (cancels) drag.rebuildNets();
      const std::string before = drag.routingOfAll();
      // Taken anew for each move, since the moves of a seed follow one another on the same board.
      soundness_t soundness(drag.board);
      point_t cursor = drag.anywhere();
      if (drag.session.startMoveSegment(cursor, 100) != move_start_t::started) continue;
      for (int steps = drag.board.number(1, 5); steps > 0; --steps)
        drag.session.doMoveSegment(cursor = drag.near(cursor));
      ASSERT_EQ(drag.board.faults(), "") << where;
      cancels ? drag.session.cancel() : drag.session.end();
      ASSERT_EQ(soundness.faults(), "") << where;
      const std::string after = drag.routingOfAll();
      // A drag that was ended may change the routing; only a cancelled one must leave the same
      // text.
      ASSERT_TRUE(!cancels || after == before) << where << "\n" << before << after;
      changes += after != before;
    }
  }
  if (!beginsAsAlways()) return;
  EXPECT_GT(changes, 40);
}

}  // namespace
}  // namespace kavit
