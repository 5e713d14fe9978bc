// Events of the window system written to a file and read back, for whoever hunts a fault in the input.
// The programs here call nothing of this.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace kavit {

// As it lies in the file: an X event of a 32-bit system.
struct recorded_event_t {
  int32_t type = 0;
  uint32_t serial = 0, sent = 0, display = 0, window = 0;
  std::array<uint8_t, 76> details{};  // as the type says
};
static_assert(sizeof(recorded_event_t) == 96);

// The descriptors stay the caller's; nothing switches off.
void winRecordEventsTo(std::optional<int> descriptor);
void winPlayEventsFrom(std::optional<int> descriptor);

void winRecordEvent(const recorded_event_t& event);
// As if it had come on this display for the window that has the input. The end of the file ends the playback.
std::optional<recorded_event_t> winNextEvent(uint32_t display);
// A played event is always at hand, but only for a reader that wants some and is not merely polling.
bool winEventsPending(bool polling, int wanted);

namespace device {
void resetEventRecording();
}

}  // namespace kavit
