/*
 * Reads a number with strtol, on a copy, since a string_view need not end in a null character.
 */
#include "runtime/text/text.h"

#include <cstdlib>
#include <string>

namespace kavit {

long parseLong(std::string_view text, size_t& end, int base) {
  end = 0;
  if (base < 0 || base == 1 || base > 36) return 0;
  std::string digits(text);
  char* behind = digits.data();
  const long value = std::strtol(digits.c_str(), &behind, base);
  end = behind - digits.data();
  return value;
}

}  // namespace kavit
