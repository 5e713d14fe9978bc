// How kavit tells the process that started it that it has ended (-r).
#pragma once

#include <string>

namespace kavit {

struct exit_notice_t {
  enum class mode_t { none = 0, write = 1, signal = 2 };

  mode_t mode = mode_t::none;
  // write: the two numbers of the record, and where it goes. signal: the signal, and the process that gets
  // it.
  int first = 0;
  int second = 0;
  int descriptor = -1;
};

// {int16 -1, int16 905, int16 length, text "first second"}, little-endian.
std::string exitRecord(const exit_notice_t& notice);
void sendExitStatus(const exit_notice_t& notice);

}  // namespace kavit
