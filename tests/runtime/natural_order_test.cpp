/*
 * Checks an order in which runs of digits compare by value, so R2 comes before R10. Numbers of
 * equal value still differ when one has leading zeros, which goes first: 007 before 7.
 */
#include "runtime/text/natural_order.h"

#include <gtest/gtest.h>

namespace kavit {
namespace {

TEST(NaturalOrder, ComparesNumbersByValue) {
  const std::string_view ascending[] = {"",
                                        "007",
                                        "7",
                                        "7a",
                                        "R",
                                        "R01",
                                        "R1",
                                        "R1A",
                                        "R2",
                                        "R10",
                                        "RA",
                                        "U9",
                                        "U10",
                                        "U10A",
                                        "UA",
                                        "V4294967297",
                                        "V99999999999999999999"};
  // Each pair is compared in both directions and with itself, and the result must be exactly -1, 0
  // or 1. V4294967297 is 2 to the 32nd plus 1, so a 32-bit value would wrap to 1.
  for (size_t i = 0; i < std::size(ascending); ++i)
    for (size_t k = 0; k < std::size(ascending); ++k)
      EXPECT_EQ(naturalCompare(ascending[i], ascending[k]), (i > k) - (i < k))
          << ascending[i] << " " << ascending[k];
}

}  // namespace
}  // namespace kavit
