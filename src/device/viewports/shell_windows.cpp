/*
 * Starts xterm windows for an editor, a command or a plain shell, and hides or shows the terminal
 * named by WINDOWID. The three opening calls differ only in the word list they hand to
 * startTerminal, which puts xterm in front and keeps the child process until a later start finds
 * it ended.
 */
#include "device/viewports/shell_windows.h"

#include <cerrno>
#include <cstdlib>
#include <iterator>
#include <sstream>
#include <utility>
#include <vector>

#include "device/viewports/driver_errors.h"
#include "device/viewports/viewport.h"
#include "runtime/system/child_process.h"
#include "runtime/system/environment.h"
#include "screen/windows.h"

namespace kavit {

namespace {

bool isShellCloaked = false;

// Splits at white space only. Quotes mean nothing: 'b c' in quotes becomes two words.
std::vector<std::string> wordsOf(std::string_view text) {
  std::istringstream words{std::string(text)};
  return {std::istream_iterator<std::string>(words), {}};
}

// An empty command leaves out -e, and xterm then runs a shell. Since -e takes the rest of the
// line, it must follow xterm's own options: vi x becomes xterm -geometry 80x30+200+200 -e vi x.
int startTerminal(std::string_view viewportName, std::vector<std::string> command) {
  if (!vfindViewportByName(viewportName)) return VIEW_WRONG_KIND;
  if (!command.empty()) command.insert(command.begin(), "-e");
  command.insert(command.begin(), {"xterm", "-geometry", "80x30+200+200"});

  // Nobody waits for a terminal, so those that have ended are collected here.
  static std::vector<child_process_t> terminals;
  std::erase_if(terminals, [](child_process_t terminal) { return terminal.poll().has_value(); });
  const std::optional<child_process_t> terminal = child_process_t::start(command);
  if (!terminal) {
    vddReportError(VDD_NO_CHILD_PROCESS, errno, "viewio/startTerminal");
    return VIEW_FAILED;
  }
  terminals.push_back(*terminal);
  return VIEW_OK;
}

}  // namespace

void vcloakShell(bool hide) {
  // Remembers the wish even if nothing is hidden below; repeating it does nothing.
  if (std::exchange(isShellCloaked, hide) == hide) return;
  // The added colons let one search find a whole word at either end of the list too.
  const std::string words = ':' + environmentVariable("dpx_cloakshell").value_or("") + ':';
  if (words.find(":WINDOWID:") == words.npos) return;
  const unsigned long terminal =
      std::strtoul(environmentVariable("WINDOWID").value_or("").c_str(), nullptr, 0);
  if (terminal != 0) screen::showForeignWindow(terminal, !hide);
}

int vopenEditorWindow(std::string_view viewportName, const std::string& fileName) {
  std::vector<std::string> command = wordsOf(environmentVariable("vmr_editor").value_or(""));
  if (command.empty()) command.push_back("vi");
  // An editor would take a leading - or + for an option, so -x is passed as ./-x.
  command.push_back(fileName.starts_with('-') || fileName.starts_with('+') ? "./" + fileName : fileName);
  return startTerminal(viewportName, command);
}

int vopenShellWindow(std::string_view viewportName) {
  return startTerminal(viewportName, {});
}

int vopenCommandWindow(std::string_view viewportName, std::string_view command) {
  // For "ls -l -n 5" the words are ls and -l; without "-n" the whole text counts.
  return startTerminal(viewportName, wordsOf(command.substr(0, command.find("-n"))));
}

}  // namespace kavit
