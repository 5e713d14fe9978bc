/*
 * Tests the tree against a plain list by applying the same random changes to both and comparing
 * what they find for random boxes. The records live outside the tree, which holds pointers to
 * them, so a record is changed in place and the tree is told afterwards. Random numbers come from
 * one seeded source per board, so a run can be repeated step by step and two boards with one seed
 * go through the same changes.
 */
#include "design/items/spatial_tree.h"

#include <algorithm>
#include <deque>
#include <gtest/gtest.h>
#include <random>

#include "support/test_seed.h"

namespace kavit {
namespace {

// A tree next to the plain list of what is in it.
class checked_tree_t {
 public:
  spatial_tree_t tree;

  explicit checked_tree_t(unsigned seed) : random_(testSeed(seed)) {}

  // Both ends are included, and from must not exceed to. The remainder gives the same numbers with
  // every standard library, which std::uniform_int_distribution does not promise.
  int number(int from, int to) {
    return from + static_cast<int>(random_() % static_cast<unsigned>(to - from + 1));
  }

  // Thin tracks, small pads on many layers, areas that cover everything.
  void shape(item_part_t& record) {
    const point_t at{number(-10000, 10000), number(-10000, 10000)};
    const int length = number(0, 4000), layer = number(1, 4);
    switch (number(0, 9)) {
      case 0:
        record.box = WHOLE_RANGE;
        break;
      case 1:
      case 2:
      case 3:
        record.box = {at, {at.x + length, at.y + 20}};
        break;
      case 4:
      case 5:
      case 6:
        record.box = {at, {at.x + 20, at.y + length}};
        break;
      default:
        record.box = {at, {at.x + 100, at.y + 100}};
    }
    // Three times out of four the record lies on one layer. Otherwise a second layer is drawn,
    // which may be above, below or the same.
    record.layers = spanOf(layer, number(0, 3) ? layer : number(1, 4));
  }
  void insert() {
    item_part_t& record = records_.emplace_back(item_kind_t::copper, true);
    shape(record);
    tree.insert(&record);
    inside_.push_back(&record);
  }
  // Needs at least one record inside, since the remainder by zero is undefined. The record itself
  // stays in records_, so the places of the others do not shift.
  void remove() {
    const size_t i = random_() % inside_.size();
    tree.remove(inside_[i]);
    inside_.erase(inside_.begin() + static_cast<ptrdiff_t>(i));
  }
  void change() {
    item_part_t& record = *inside_[random_() % inside_.size()];
    shape(record);
    // The old box is already overwritten here, so the tree has to find the record without it.
    tree.update(&record);
  }
  size_t size() const { return inside_.size(); }

  // What a query meets, in this order, as places in the list of all records.
  std::vector<size_t> visited(const box_t& box, layer_span_t layers) const {
    std::vector<size_t> found;
    // Places are compared instead of addresses, because two boards hold their records at different
    // addresses.
    tree.visit(box, layers, [&](item_part_t& part) {
      size_t i = 0;
      while (&records_[i] != &part) ++i;
      found.push_back(i);
      return false;
    });
    return found;
  }
  void expectQueriesRight() {
    tree.check();
    ASSERT_EQ(tree.count(), inside_.size());
    for (int query = 0; query < 3; ++query) {
      item_part_t asked(item_kind_t::copper, true);
      shape(asked);
      std::vector<const item_part_t*> found, expected;
      tree.visit(asked.box, asked.layers, [&](item_part_t& part) {
        found.push_back(&part);
        return false;
      });
      for (const item_part_t* part : inside_)
        if (boxesOverlap(part->box, asked.box) && part->layers.meets(asked.layers)) expected.push_back(part);
      // The tree promises no order that the list shares, so both are sorted. A part that was met
      // twice still makes them differ.
      std::ranges::sort(found);
      std::ranges::sort(expected);
      ASSERT_EQ(found, expected);
    }
  }

 private:
  std::mt19937 random_;
  // A deque keeps its elements where they are when it grows at the end; a vector would move them
  // and leave the pointers in the tree dangling.
  std::deque<item_part_t> records_;
  std::vector<item_part_t*> inside_;
};

// Grows and shrinks by turns, so that nodes are split and joined on all levels.
void change(checked_tree_t& board, int step) {
  // Of ten steps, six insert and two remove while growing, and the reverse while shrinking; two
  // change a record. A phase of 4000 steps thus adds or takes about 1600 records.
  const bool growing = step / 4000 % 2 == 0;
  const int what = board.number(0, 9);
  if (board.size() == 0 || what < (growing ? 6 : 2))
    board.insert();
  else if (what < 8)
    board.remove();
  else
    board.change();
}

TEST(SpatialTree, FindsExactlyWhatIsThereWhateverHappens) {
  checked_tree_t board(1);
  for (int step = 0; step < 32000; ++step) {
    change(board, step);
    // The tree goes through 500 more changes in its flattened state before it is rebuilt.
    if (step % 7000 == 3000) board.tree.flatten();
    if (step % 7000 == 3500) board.tree.rebuild();
    if (step % 20 == 0) board.expectQueriesRight();
    // A failed ASSERT leaves only the helper it stands in, so the loop has to stop by itself.
    if (testing::Test::HasFatalFailure()) FAIL() << "step " << step;
  }
  while (board.size() > 0) board.remove();
  board.expectQueriesRight();
}

TEST(SpatialTree, VisitsInAnOrderThatFollowsFromTheChangesAlone) {
  checked_tree_t first(5), second(5);
  for (int step = 0; step < 6000; ++step) {
    change(first, step);
    change(second, step);
  }
  EXPECT_EQ(first.visited(WHOLE_RANGE, {1, 4}), second.visited(WHOLE_RANGE, {1, 4}));
  first.tree.rebuild();
  second.tree.rebuild();
  EXPECT_EQ(first.visited(WHOLE_RANGE, {1, 4}), second.visited(WHOLE_RANGE, {1, 4}));
}

TEST(SpatialTree, StopsWhenTheVisitorHasSeenEnough) {
  checked_tree_t board(3);
  for (int i = 0; i < 200; ++i) board.insert();
  int seen = 0;
  EXPECT_TRUE(board.tree.visit(WHOLE_RANGE, {1, 4}, [&](item_part_t&) { return ++seen == 7; }));
  EXPECT_EQ(seen, 7);
}

TEST(SpatialTree, ExtentsLeaveOutSidesWithoutEnd) {
  std::deque<item_part_t> records(40, item_part_t(item_kind_t::copper, true));
  spatial_tree_t tree;
  EXPECT_EQ(tree.extents(), box_t{});
  for (int i = 0; i < 40; ++i) {
    records[static_cast<size_t>(i)].box = {{i * 10, 0}, {i * 10 + 5, 7}};
    records[static_cast<size_t>(i)].layers = {1, 1};
  }
  // Only the lower side at -50 and the right side at 100 are finite. The first widens the extents;
  // the second lies within the 395 of the last record.
  records[20].box = {{MINCOORD, -50}, {100, MAXCOORD}};
  for (item_part_t& record : records) tree.insert(&record);
  EXPECT_EQ(tree.extents(), (box_t{{0, -50}, {395, 7}}));
  tree.clear();
  EXPECT_EQ(tree.extents(), box_t{});
  EXPECT_EQ(records[20].node, nullptr);
}

}  // namespace
}  // namespace kavit
