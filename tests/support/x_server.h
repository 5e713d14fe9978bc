// An X server of a test's own, on a free display, and a user in front of it.
#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace kavit {

class x_server_t {
 public:
  explicit x_server_t(const char* screen = "1280x1024x24") {
    int ends[2];
    if (::pipe(ends) != 0) throw std::runtime_error("no pipe");
    process_ = ::fork();
    if (process_ == 0) {
      ::prctl(PR_SET_PDEATHSIG, SIGTERM);
      if (std::freopen("/dev/null", "w", stderr))
        ::execlp("Xvfb", "Xvfb", "-displayfd", std::to_string(ends[1]).c_str(), "-screen", "0", screen,
                 "-nolisten", "tcp", "-noreset", nullptr);
      ::_exit(1);
    }
    ::close(ends[1]);
    // Xvfb writes its display number and a newline once it is ready, so that "7" makes the name
    // ":7". If the child exits first, the read meets the end of the pipe, since the parent has
    // closed its own writing end.
    for (char digit; ::read(ends[0], &digit, 1) == 1 && digit != '\n';) name_ += digit;
    ::close(ends[0]);
    if (name_ == ":") throw std::runtime_error("Xvfb did not start");
  }
  x_server_t(const x_server_t&) = delete;
  x_server_t& operator=(const x_server_t&) = delete;
  ~x_server_t() { end(); }

  const std::string& name() const { return name_; }

  // The words of xdotool.
  bool user(const std::string& words) const {
    return std::system(("DISPLAY=" + name_ + " xdotool " + words).c_str()) == 0;
  }

  void end() {
    // Zero after a first call, so that the destructor may follow an explicit end(). A failed fork
    // leaves -1, which kill would take as every process it may signal.
    if (process_ <= 0) return;
    ::kill(process_, SIGTERM);
    ::waitpid(process_, nullptr, 0);
    process_ = 0;
  }

 private:
  pid_t process_ = 0;
  std::string name_ = ":";
};

}  // namespace kavit
