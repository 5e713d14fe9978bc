// Shows a help file in a read-only text window. The editor's help command uses it.
#pragma once

#include <string>

namespace kavit {

// The file is plain text that begins with its index, where the window opens; there is one window, which is
// used again. A file that cannot be read is an alert, and the result is false.
bool showHelpFile(const std::string& path, const std::string& title);
// Nothing happens when it is not open.
void closeHelpViewer();

}  // namespace kavit
