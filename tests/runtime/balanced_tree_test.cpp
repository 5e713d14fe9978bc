/*
 * Checks a tree that holds pointers to entries and orders them by a comparison function: lookups
 * and ranges with closed or open bounds, the policies for equal entries, and the balance while
 * many entries come and go. The entries belong to the tests, and the tree only tells a callback
 * when it lets go of one. Since equal values are told apart by address, most checks compare
 * pointers, taken from the chain of leaves in order.
 */
#include "runtime/memory/balanced_tree.h"

#include <gtest/gtest.h>
#include <map>
#include <vector>

namespace kavit {
namespace {

// Below, equal and above give -1, 0 and 1; the last two come from the truth value of the
// comparison.
int byValue(const int& key, const int& entry) {
  return key < entry ? -1 : key > entry;
}

using tree_t = balanced_tree_t<int>;
constexpr auto CLOSED = tree_bounds_t::closed;
constexpr auto OPEN = tree_bounds_t::open;

// Follows the links between the leaves, so it shows the order within a run of equal values too.
std::vector<int*> chainOf(const tree_t& tree) {
  std::vector<int*> entries;
  for (auto* leaf = tree.firstLeaf(); leaf; leaf = leaf->next) entries.push_back(leaf->entry);
  return entries;
}

TEST(BalancedTree, FindsByKeyAndRange) {
  std::vector<int> values{10, 20, 30, 40, 50};
  tree_t tree(byValue);
  EXPECT_EQ(tree.findLeaf(1), nullptr);
  for (size_t i : {3, 0, 4, 1, 2}) EXPECT_EQ(tree.addEntry(&values[i]), OBBT_OK);
  int equal = 30;
  // Has another address but the same value, which is enough to be refused here.
  EXPECT_EQ(tree.addEntry(&equal), OBBT_DUPLICATE);
  EXPECT_EQ(tree.leafCount(), 5);

  // Finds the first entry that is not below the key, so 25 leads to 30. An open bound leaves out
  // the key itself, so 30 leads to 40.
  EXPECT_EQ(tree.findLeaf(25)->entry, &values[2]);
  EXPECT_EQ(tree.findLeaf(30)->entry, &values[2]);
  EXPECT_EQ(tree.findLeaf(30, OPEN)->entry, &values[3]);
  EXPECT_EQ(tree.findLeaf(51), nullptr);
  EXPECT_EQ(tree.findLeaf(50, OPEN), nullptr);
  EXPECT_EQ(tree.findEntry(25), nullptr);
  EXPECT_EQ(tree.findEntry(30), &values[2]);
  // Looks for this very address, so an equal value elsewhere does not count.
  EXPECT_EQ(tree.findLeafExact(&equal), nullptr);

  auto sumOf = [&](int low, int high, tree_bounds_t bounds) {
    int sum = 0;
    for (auto* leaf = tree.findRangeFirst(low, high, bounds); leaf;
         leaf = tree.findRangeNext(leaf, high, bounds))
      sum += *leaf->entry;
    return sum;
  };
  // Closed bounds give 20 + 30 + 40; open ones leave only the 30.
  EXPECT_EQ(sumOf(20, 40, CLOSED), 90);
  EXPECT_EQ(sumOf(20, 40, OPEN), 30);
  EXPECT_EQ(sumOf(30, 30, CLOSED), 30);
  EXPECT_EQ(sumOf(30, 30, OPEN), 0);
  EXPECT_EQ(sumOf(40, 20, CLOSED), 0);

  EXPECT_EQ(tree.deleteRange(values[1], values[3], CLOSED), OBBT_OK);
  EXPECT_EQ(tree.deleteRange(20, 40, CLOSED), OBBT_NOT_FOUND);
  EXPECT_EQ(chainOf(tree), (std::vector{&values[0], &values[4]}));
}

TEST(BalancedTree, KeepsDuplicatesByPolicy) {
  int a = 5, b = 5, c = 5, other = 7;
  std::map<int*, int> destroyed;
  auto count = [&](int* entry) { ++destroyed[entry]; };

  tree_t byValues(byValue, tree_duplicates_t::byValue, count);
  for (int* entry : {&a, &other, &b, &c}) EXPECT_EQ(byValues.addEntry(entry), OBBT_OK);
  EXPECT_EQ(byValues.addEntry(&b), OBBT_DUPLICATE);
  // A new equal entry goes right behind the first of its run: b follows a, then c comes between
  // them.
  EXPECT_EQ(chainOf(byValues), (std::vector{&a, &c, &b, &other}));
  EXPECT_EQ(byValues.deleteEntry(&a), OBBT_OK);  // the next of its run takes its place
  EXPECT_EQ(byValues.deleteEntry(&a), OBBT_NOT_FOUND);
  EXPECT_EQ(byValues.deleteEntry(&b), OBBT_OK);
  EXPECT_EQ(byValues.findEntry(5), &c);
  // The failed second removal of a has not called the callback again.
  EXPECT_EQ(destroyed, (std::map<int*, int>{{&a, 1}, {&b, 1}}));

  destroyed.clear();
  {
    tree_t byReference(byValue, tree_duplicates_t::byReference, count);
    for (int* entry : {&a, &a, &b, &a, &other, &other}) EXPECT_EQ(byReference.addEntry(entry), OBBT_OK);
    // Here one address may be held by several leaves, and equal entries stay in the order in which
    // they came.
    EXPECT_EQ(chainOf(byReference), (std::vector{&a, &a, &b, &a, &other, &other}));
    EXPECT_EQ(byReference.deleteLeaf(byReference.firstLeaf()), OBBT_OK);
    EXPECT_EQ(byReference.deleteLeaf(byReference.firstLeaf()), OBBT_OK);
    EXPECT_TRUE(destroyed.empty());  // a leaf behind b still holds a
    EXPECT_EQ(byReference.deleteAll(5), OBBT_OK);
    EXPECT_EQ(destroyed, (std::map<int*, int>{{&a, 1}, {&b, 1}}));
  }
  EXPECT_EQ(destroyed[&other], 1);
}

TEST(BalancedTree, StaysBalancedWhileEntriesComeAndGo) {
  constexpr int COUNT = 1000;
  std::vector<int> values(COUNT);
  // Counts taken before the tree exists, to show at the end that it has given back all leaves and
  // nodes.
  int64_t leaves = treeLeaves.inUse(), nodes = treeNodes.inUse();
  {
    tree_t tree(byValue);
    for (int i = 0; i < COUNT; ++i) values[i] = i;
    // 7 has no factor in common with 1000, so this meets each value once, in scattered order.
    for (int i = 0; i < COUNT; ++i) ASSERT_EQ(tree.addEntry(&values[i * 7 % COUNT]), OBBT_OK);
    EXPECT_EQ(tree.check(stdout), 0);
    for (int i = 0; i < COUNT; ++i) {
      if (i % 10 == 0) continue;
      // 3 meets each value once as well. The skipped steps leave the 100 multiples of ten, and 500
      // is one of them.
      ASSERT_EQ(tree.deleteEntry(&values[i * 3 % COUNT]), OBBT_OK);
      ASSERT_EQ(tree.check(stdout), 0);
    }
    EXPECT_EQ(tree.leafCount(), 100);
    EXPECT_EQ(tree.check(stdout), 0);
    values[500] = -1;  // an entry whose key changes behind the tree's back
    EXPECT_GT(tree.check(stdout), 0);
    // Put right before the range is deleted, since the tree finds its entries by comparing their
    // values.
    values[500] = 500;
    EXPECT_EQ(tree.deleteRange(0, COUNT, CLOSED), OBBT_OK);
    EXPECT_EQ(tree.addEntry(&values[0]), OBBT_OK);
    EXPECT_EQ(tree.leafCount(), 1);
  }
  EXPECT_EQ(treeLeaves.inUse(), leaves);
  EXPECT_EQ(treeNodes.inUse(), nodes);
}

}  // namespace
}  // namespace kavit
