// Text from files as a terminal may get it.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

// Without control characters, which could change the terminal's title or what stands on it. Line ends and tabs
// stay.
std::string shownText(std::string_view text);

}  // namespace kavit
