#include "runtime/text/natural_order.h"

#include <algorithm>

#include "runtime/text/characters.h"

namespace kavit {

namespace {

// Takes the run of digits off the front of the name. Without leading zeros, so that the longer run is the
// larger number, however long.
std::string_view takeNumber(std::string_view& name) {
  const auto end = std::find_if_not(name.begin(), name.end(), isDigit);
  std::string_view digits = name.substr(0, static_cast<size_t>(end - name.begin()));
  name.remove_prefix(digits.size());
  digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size()));
  return digits;
}

int compareNumbers(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  return a.compare(b);
}

int sign(int value) {
  return (value > 0) - (value < 0);
}

}  // namespace

int naturalCompare(std::string_view a, std::string_view b) {
  std::string_view restA = a, restB = b;
  while (!restA.empty() && !restB.empty()) {
    const bool numberA = isDigit(restA.front()), numberB = isDigit(restB.front());
    if (numberA != numberB) return numberA ? -1 : 1;
    int order;
    if (numberA) {
      const std::string_view first = takeNumber(restA);
      order = compareNumbers(first, takeNumber(restB));
    } else {
      order = static_cast<signed char>(restA.front()) - static_cast<signed char>(restB.front());
      restA.remove_prefix(1);
      restB.remove_prefix(1);
    }
    if (order != 0) return sign(order);
  }
  if (restA.empty() != restB.empty()) return restA.empty() ? -1 : 1;
  return sign(a.compare(b));  // they differ in leading zeros at most
}

}  // namespace kavit
