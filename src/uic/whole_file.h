// Files of state machines and macros are small, and are read in one piece.
#pragma once

#include <optional>
#include <string>

namespace kavit::uic {

// Nothing when the file cannot be opened or read to its end.
std::optional<std::string> wholeFile(const std::string& path);

}  // namespace kavit::uic
