/*
 * Builds the record that tells a waiting process about the end, and delivers it through a
 * descriptor or sends a signal instead, as the notice's mode says; with mode none nothing happens.
 */
#include "kavit/exit_notice.h"

#include <cerrno>
#include <csignal>
#include <unistd.h>

namespace kavit {

namespace {

constexpr int EXIT_MESSAGE = 905;

// Low byte first, whatever the machine's own order: 905 is 0x0389 and becomes 89 03, and -1
// becomes ff ff.
void appendInt16(std::string& record, int value) {
  record += static_cast<char>(value & 0xff);
  record += static_cast<char>((value >> 8) & 0xff);
}

}  // namespace

std::string exitRecord(const exit_notice_t& notice) {
  const std::string text = std::to_string(notice.first) + " " + std::to_string(notice.second);
  std::string record;
  appendInt16(record, -1);
  appendInt16(record, EXIT_MESSAGE);
  appendInt16(record, static_cast<int>(text.size()));
  return record + text;
}

void sendExitStatus(const exit_notice_t& notice) {
  if (notice.mode == exit_notice_t::mode_t::write) {
    const std::string record = exitRecord(notice);
    // Tries again only when a signal interrupted the write before a byte went out.
    while (::write(notice.descriptor, record.data(), record.size()) < 0 && errno == EINTR) {
    }
  } else if (notice.mode == exit_notice_t::mode_t::signal) {
    ::kill(notice.second, notice.first);
  }
}

}  // namespace kavit
