#include "editor/peers/processes.h"

#include <algorithm>
#include <csignal>

#include "runtime/program/log.h"

namespace kavit::editor {

int processes_t::CEDprocessIndex(std::string_view name) {
  const auto found = std::ranges::find(NAMES, name);
  return found == NAMES.end() ? 0 : static_cast<int>(found - NAMES.begin());
}

void processes_t::CEDsetPeerPid(int index, int pid) {
  if (index < 0 || index >= std::ssize(pids_) || pid <= 1) return;
  if (pids_[index] == 0)
    pids_[index] = pid;
  else
    logFprintf(stderr, "INTERNAL ERROR:process %d already set\n", index);
}

void processes_t::CEDsignalPeer(std::string_view name, int signal) const {
  if (const int pid = pids_[CEDprocessIndex(name)]) ::kill(pid, signal);
}

}  // namespace kavit::editor
