/*
 * Copies events as raw bytes to one descriptor and takes them back from another; the two are
 * independent, and while one is unset its half does nothing.
 */
#include "device/input/event_recording.h"

#include <unistd.h>

#include "device/viewports/view_control.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

struct event_files_t {
  std::optional<int> recording, playback;
} files;

}  // namespace

void winRecordEventsTo(std::optional<int> descriptor) {
  files.recording = descriptor;
}

void winPlayEventsFrom(std::optional<int> descriptor) {
  files.playback = descriptor;
}

void winRecordEvent(const recorded_event_t& event) {
  if (!files.recording) return;
  if (::write(*files.recording, &event, sizeof event) == sizeof event)
    logFprintf(stderr, "DPX RECORDING - EVENT TYPE %d\n", event.type);
  else
    logFprintf(stderr, "DPX WARNING - FAILED TO RECORD EVENT\n");
}

std::optional<recorded_event_t> winNextEvent(uint32_t display) {
  if (!files.playback) return std::nullopt;
  recorded_event_t event;
  // A short read counts like a failed one. Dropping the descriptor makes later calls return at
  // once and lets winEventsPending answer false.
  if (::read(*files.playback, &event, sizeof event) != sizeof event) {
    files.playback.reset();
    logFprintf(stderr, "DPX WARNING - FAILED TO PLAYBACK EVENT\n");
    return std::nullopt;
  }
  logFprintf(stderr, "DPX PLAYING - EVENT TYPE %d\n", event.type);
  // The recorded display and window belong to the run that wrote them, so both are replaced before
  // the caller sees the event.
  event.display = display;
  event.window = static_cast<uint32_t>(winGetMainWindowHandle());
  return event;
}

bool winEventsPending(bool polling, int wanted) {
  return files.playback && !polling && wanted != 0;
}

void device::resetEventRecording() {
  files = {};
}

}  // namespace kavit
