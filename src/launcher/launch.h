// Starts the editor behind a splash, and leaves it running.
#pragma once

#include <string>
#include <vector>

namespace kavit::launcher {

// Starts kavit from the directory with these words, and returns when it is ready for input, has ended, or has
// had half a minute. The result is the status to end with.
int launchEditor(const std::string& programs, std::vector<std::string> words);

}  // namespace kavit::launcher
