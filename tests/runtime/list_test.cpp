/*
 * Checks the order that the list sort gives to equal elements, and the list whose cells are
 * counted while it is changed. The sort is compared with a plain second version of its rule, so a
 * stable library sort could not replace it unnoticed. The list tests follow one sequence of
 * changes, each expectation building on the one before.
 */
#include "runtime/memory/list.h"

#include <gtest/gtest.h>
#include <string>

namespace kavit {
namespace {

struct named_t {
  int key;
  char name;
};

int byKey(const named_t& a, const named_t& b) {
  return a.key > b.key ? 1 : a.key < b.key ? -1 : 0;
}

// The rule written down once more the way it is told: split by alternating, sort both, merge.
std::vector<named_t> sortedByRule(const std::vector<named_t>& input) {
  if (input.size() < 2) return input;
  std::vector<named_t> halves[2], output;
  for (size_t i = 0; i < input.size(); ++i) halves[i % 2].push_back(input[i]);
  std::vector<named_t> a = sortedByRule(halves[0]), b = sortedByRule(halves[1]);
  size_t i = 0, j = 0;
  // The second half gives an element only when the comparison is exactly 1 or the first half is
  // used up, so ties go to the first half.
  while (i < a.size() || j < b.size())
    output.push_back(i == a.size() || (j < b.size() && byKey(a[i], b[j]) == 1) ? b[j++] : a[i++]);
  return output;
}

std::string namesOf(const std::vector<named_t>& elements) {
  std::string names;
  for (const named_t& each : elements) names += each.name;
  return names;
}

TEST(ListSort, OrdersEqualElementsByItsRule) {
  std::vector<named_t> equal;
  for (char c = 'a'; c <= 'g'; ++c) equal.push_back({0, c});
  listSort(equal, byKey);
  // Alternating splits abcdefg into aceg and bdf, then those into ae, cg and bf, d. With all keys
  // equal each merge just joins its halves: aecg, bfd, aecgbfd.
  EXPECT_EQ(namesOf(equal), "aecgbfd");

  for (int size = 0; size < 60; ++size) {
    std::vector<named_t> elements;
    // 7919 % 11 is 10, so the keys run 0, 10, 9 down to 1 and then repeat, giving ties from size
    // 12 on.
    for (int i = 0; i < size; ++i) elements.push_back({i * 7919 % 11, static_cast<char>('0' + i)});
    std::string expected = namesOf(sortedByRule(elements));
    listSort(elements, byKey);
    EXPECT_EQ(namesOf(elements), expected);
  }
}

TEST(ListSort, OnlyTheResultOneExchanges) {
  std::vector<int> elements{3, 1, 2};
  // A result of 2 means "greater" but does not exchange. The halves {3, 2} and {1} are therefore
  // only joined, and 3, 1, 2 becomes 3, 2, 1.
  listSort(elements, [](int a, int b) { return a > b ? 2 : -1; });
  EXPECT_EQ(elements, (std::vector{3, 2, 1}));
}

TEST(List, KeepsItsOrder) {
  int a = 1, b = 2, c = 3;
  using data_t = std::vector<int*>;
  auto dataOf = [](const list_t<int>& list) { return data_t(list.begin(), list.end()); };
  long before = listCellsInUse();
  {
    list_t<int> list;
    EXPECT_EQ(list.pop(), nullptr);
    for (int* each : {&b, &c, &a, &b, &a}) list.push(each);
    EXPECT_EQ(dataOf(list), (data_t{&a, &b, &a, &c, &b}));
    EXPECT_EQ(listCellsInUse(), before + 5);

    list_t<int> copy = list;
    // Of equal entries the last one stays: a b a c b becomes a c b. By contrast, remove takes out
    // only the first match.
    listUnique(copy);
    EXPECT_EQ(dataOf(copy), (data_t{&a, &c, &b}));
    list.remove(&a);
    list.remove(nullptr);
    EXPECT_EQ(dataOf(list), (data_t{&b, &a, &c, &b}));
    listSort(copy, [](const int* x, const int* y) { return *x > *y ? 1 : 0; });
    EXPECT_EQ(dataOf(copy), (data_t{&a, &b, &c}));
    copy.reverse();
    copy.append(nullptr);
    copy.concat(std::move(list));
    EXPECT_TRUE(list.empty());
    EXPECT_EQ(dataOf(copy), (data_t{&c, &b, &a, nullptr, &b, &a, &c, &b}));
    copy.compact();
    EXPECT_EQ(copy.length(), 7u);

    list_t<int> built;
    auto tail = built.insertAfter(built.end(), &a);
    built.insertAfter(tail, &b);
    EXPECT_EQ(dataOf(built), (data_t{&a, &b}));
  }
  EXPECT_EQ(listCellsInUse(), before);
}

TEST(List, DestroyEndsTheDataOnce) {
  list_t<int> list;
  list.push(new int(1));
  list.push(nullptr);
  list.push(new int(2));
  int sum = 0;
  // The callback dereferences its argument, so the null entry must not reach it.
  listDestroyWith(list, [&](int* each) {
    sum += *each;
    delete each;
  });
  EXPECT_EQ(sum, 3);
  EXPECT_TRUE(list.empty());
}

}  // namespace
}  // namespace kavit
