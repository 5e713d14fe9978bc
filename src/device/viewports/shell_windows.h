// Terminal windows: the one that the program was started from, and new ones for an editor, a shell or a
// command.
// The programs here call next to nothing of this.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

// Hides the program's terminal or shows it again, if dpx_cloakshell names WINDOWID.
void vcloakShell(bool hide);

// Each starts a terminal and does not wait for it. VIEW_WRONG_KIND when no viewport has the name.
int vopenEditorWindow(std::string_view viewportName, const std::string& fileName);
int vopenShellWindow(std::string_view viewportName);
// The command is words with blanks between them, and ends before its first "-n". No shell reads it.
int vopenCommandWindow(std::string_view viewportName, std::string_view command);

}  // namespace kavit
