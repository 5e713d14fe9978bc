// Other programs that this one starts. They get a list of words, never a shell's reading of one.
#pragma once

#include <optional>
#include <string>
#include <sys/types.h>
#include <vector>

namespace kavit {

// Its end leaves the process running.
class child_process_t {
 public:
  // The first word is the program: a path, or a name to look for on PATH. Nothing, with errno set, when it
  // cannot be started.
  static std::optional<child_process_t> start(const std::vector<std::string>& words);

  // Its exit status, or 128 and the number of the signal that ended it. Nothing while it runs.
  std::optional<int> poll();
  int wait();
  // Does nothing once it has been seen to end.
  void signal(int number) const;

 private:
  explicit child_process_t(pid_t id) : id_(id) {}
  std::optional<int> collect(int options);

  pid_t id_;
  std::optional<int> status_;
};

// A program that starts another can learn when that one is ready for its user: the descriptor that this
// variable names is closed then.
constexpr const char* READY_DESCRIPTOR_VARIABLE = "vmr_ready_fd";
// Called when the program first waits for input; later calls do nothing.
void tellReadyForInput();

}  // namespace kavit
