// What the program calls itself.
#pragma once

#include <string>

namespace kavit {

// Holds the program's name, version and years as constants and joins the version parts into one
// text, here "4.7 C".
constexpr const char* PRODUCT_NAME = "Trackwright";
constexpr int MAJOR_VERSION = 4, MINOR_VERSION = 7;
constexpr const char* VERSION_LETTER = "C";
constexpr int FIRST_YEAR = 1990, LAST_YEAR = 1994;

inline std::string programVersionText() {
  return std::to_string(MAJOR_VERSION) + "." + std::to_string(MINOR_VERSION) + " " + VERSION_LETTER;
}

}  // namespace kavit
