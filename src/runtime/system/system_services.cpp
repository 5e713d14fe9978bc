#include "runtime/system/system_services.h"

#include <chrono>
#include <cstdio>
#include <thread>
#include <unistd.h>

#include "runtime/system/environment.h"

namespace kavit {

void sleepSeconds(int seconds) {
  std::this_thread::sleep_for(std::chrono::seconds(seconds));
}

std::string userName() {
  return environmentVariable("USERNAME").value_or(environmentVariable("USER").value_or(""));
}

void beep() {
  if (::isatty(STDERR_FILENO)) std::fputc('\a', stderr);
}

}  // namespace kavit
