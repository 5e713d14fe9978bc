// The process ids of the programs of a combined editor, for signals.
#pragma once

#include <array>
#include <string_view>

namespace kavit::editor {

class processes_t {
 public:
  // Each is set once. What cannot be the id of one ordinary process is not taken.
  void CEDsetPeerPid(int index, int pid);
  void storePID(int pid, std::string_view name) { CEDsetPeerPid(CEDprocessIndex(name), pid); }
  // Nothing happens while its id is not known.
  void CEDsignalPeer(std::string_view name, int signal) const;

 private:
  static constexpr std::array<std::string_view, 4> NAMES = {"quillan", "qvs_1", "zep", "kavit"};
  static int CEDprocessIndex(std::string_view name);  // 0 for any other name

  std::array<int, NAMES.size()> pids_{};  // 0: not known
};

}  // namespace kavit::editor
