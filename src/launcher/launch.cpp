/*
 * Shows a splash, starts kavit as a child process and keeps the splash in front until the child is
 * ready. A pipe tells when: the child inherits the writing end, whose number stands in an
 * environment variable, and the reading end reports once the last copy is closed. So the pipe has
 * to exist before the start, and the launcher gives up its own writing end right after it.
 */
#include "launcher/launch.h"

#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "launcher/splash.h"
#include "runtime/program/log.h"
#include "runtime/system/child_process.h"

namespace kavit::launcher {

namespace {

constexpr std::chrono::seconds LONGEST_WAIT{30};
constexpr int LOOK_INTERVAL = 50;  // milliseconds

// The editor inherits the writing end and closes it when it is ready.
class ready_pipe_t {
 public:
  ready_pipe_t() {
    if (::pipe(ends_) != 0) return;
    ::fcntl(ends_[0], F_SETFD, FD_CLOEXEC);
    ::setenv(READY_DESCRIPTOR_VARIABLE, std::to_string(ends_[1]).c_str(), 1);
  }
  ready_pipe_t(const ready_pipe_t&) = delete;
  ready_pipe_t& operator=(const ready_pipe_t&) = delete;
  ~ready_pipe_t() {
    for (const int end : ends_) ::close(end);
    ::unsetenv(READY_DESCRIPTOR_VARIABLE);
  }

  void leaveToTheEditor() {
    ::close(ends_[1]);
    // Keeps the destructor from closing a number that may belong to another file by then.
    ends_[1] = -1;
  }
  // A hang-up counts as an event for poll even though only POLLIN is asked for. Without a pipe the
  // answer is true at once, so nobody waits for a sign that cannot come.
  bool closesWithin(int milliseconds) const {
    pollfd end{ends_[0], POLLIN, 0};
    return ends_[0] < 0 || ::poll(&end, 1, milliseconds) > 0;
  }

 private:
  int ends_[2] = {-1, -1};
};

void keepInFront(screen::window_id_t splash) {
  screen::raiseWindow(splash);
  screen::dispatchWaitingMessages();
  screen::showChanges();
}

}  // namespace

int launchEditor(const std::string& programs, std::vector<std::string> words) {
  const screen::window_id_t splash = screen::openScreen() ? showSplash() : screen::NO_WINDOW;
  ::setenv("vmr_programs", programs.c_str(), 1);
  words.insert(words.begin(), programs + "/kavit");

  ready_pipe_t ready;
  const bool started = child_process_t::start(words).has_value();
  if (!started) errorLine("launcher: cannot start " + words.front() + ": " + std::strerror(errno));
  ready.leaveToTheEditor();

  const auto deadline = std::chrono::steady_clock::now() + LONGEST_WAIT;
  while (!ready.closesWithin(LOOK_INTERVAL) && std::chrono::steady_clock::now() < deadline)
    keepInFront(splash);
  screen::closeScreen();
  return started ? 0 : 1;
}

}  // namespace kavit::launcher
