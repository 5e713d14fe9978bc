#include "runtime/system/child_process.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace kavit {

namespace {

constexpr int ENDED_BY_SIGNAL = 128;

}  // namespace

std::optional<child_process_t> child_process_t::start(const std::vector<std::string>& words) {
  std::vector<std::string> owned = words;
  std::vector<char*> arguments;
  for (std::string& word : owned) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t id = 0;
  errno =
      words.empty() ? EINVAL : ::posix_spawnp(&id, arguments[0], nullptr, nullptr, arguments.data(), environ);
  if (errno != 0) return std::nullopt;
  return child_process_t(id);
}

std::optional<int> child_process_t::collect(int options) {
  if (status_) return status_;
  int status = 0;
  const pid_t ended = ::waitpid(id_, &status, options);
  if (ended == id_)
    status_ = WIFEXITED(status) ? WEXITSTATUS(status) : ENDED_BY_SIGNAL + WTERMSIG(status);
  else if (ended < 0 && errno != EINTR)
    status_ = 0;  // children are reaped unasked: it is gone, and how is not known
  return status_;
}

std::optional<int> child_process_t::poll() {
  return collect(WNOHANG);
}

int child_process_t::wait() {
  while (!collect(0)) continue;
  return *status_;
}

void child_process_t::signal(int number) const {
  if (!status_) ::kill(id_, number);
}

void tellReadyForInput() {
  const char* number = std::getenv(READY_DESCRIPTOR_VARIABLE);
  if (!number) return;
  const int descriptor = std::atoi(number);
  struct stat status;
  if (descriptor > STDERR_FILENO && ::fstat(descriptor, &status) == 0 && S_ISFIFO(status.st_mode))
    ::close(descriptor);
  ::unsetenv(READY_DESCRIPTOR_VARIABLE);
}

}  // namespace kavit
