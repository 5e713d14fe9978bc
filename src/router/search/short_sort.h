// Sorts lists that are nearly always short, and many of them: contacts along a side, nodes that wait to be
// merged.
#pragma once

#include <algorithm>
#include <vector>

namespace kavit {

// Equal elements stay in their order. A short list is sorted in place; a stable sort of the library would ask
// for memory.
template <class T, class Order>
void sortShortList(std::vector<T>& list, Order&& comesFirst) {
  constexpr size_t SHORT = 24;
  if (list.size() > SHORT) return std::stable_sort(list.begin(), list.end(), comesFirst);
  for (size_t i = 1; i < list.size(); ++i) {
    const T moved = list[i];
    size_t place = i;
    for (; place > 0 && comesFirst(moved, list[place - 1]); --place) list[place] = list[place - 1];
    list[place] = moved;
  }
}

}  // namespace kavit
