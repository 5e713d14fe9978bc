// The clean-up of a program that has crashed. Its memory may be damaged and its heap in the middle of a
// change, so each step runs in a copy of the process, which may crash or hang without harm to the next one.
#pragma once

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace kavit {

constexpr unsigned EMERGENCY_STEP_SECONDS = 10;

template <typename work_t>
void runInCopy(work_t work) noexcept {
  const pid_t child = ::fork();
  if (child == 0) {
    std::signal(SIGALRM, SIG_DFL);
    ::alarm(EMERGENCY_STEP_SECONDS);
    work();
    ::_exit(0);
  }
  if (child > 0) ::waitpid(child, nullptr, 0);
}

// The steps of a failing program that have not run yet.
void emergencyCleanup() noexcept;

}  // namespace kavit
