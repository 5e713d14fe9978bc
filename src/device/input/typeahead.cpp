/*
 * Holds the input bytes and the program's own events until the framework reads them. Messages
 * taken by winPumpMessages are dispatched and push bytes into the ring, which vddGetInputChar and
 * vddReadInput empty from the front. vddgetc joins the two sides: on an empty ring it runs the
 * pump and, if it has to wait, announces queued events with a marker. The events themselves stay
 * in their queues until dpxGetEvent takes them. One record holds the ring and the queues.
 */
#include "device/input/typeahead.h"

#include <algorithm>
#include <cstdio>
#include <deque>
#include <functional>
#include <map>
#include <optional>

#include "device/input/graphics_input.h"
#include "device/input/key_table.h"
#include "device/input/pointer.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/streams.h"
#include "runtime/failures/failure.h"
#include "runtime/program/log.h"
#include "screen/messages.h"
#include "screen/windows.h"

namespace kavit {

namespace {

constexpr size_t RING_CAPACITY = 4095;
// More than any one message puts in.
constexpr size_t BYTES_KEPT_FREE = 1024;
constexpr int MOTION_RECORDS_KEPT_FREE = 8;
constexpr size_t MOST_PRIORITY_EVENTS = 63;
constexpr std::string_view EVENT_MARKER = "\033x\n";

struct waiting_event_t {
  int type = 0, value = 0;
};

struct typeahead_t {
  std::deque<char> ring;
  int givenBack = 0;  // so many bytes at its front have been read before
  std::deque<waiting_event_t> priorityEvents;
  // A multimap with the greater order puts the highest priority at begin(). Events with priorities
  // 5, 9 and 5 come out as the 9, then the first 5, then the second.
  std::multimap<int, waiting_event_t, std::greater<>>
      rangeEvents;  // equal priorities in their order of arrival
  std::deque<waiting_event_t> externalEvents;
  bool idleEscape = true;
} input;

// The byte that went over the limit is already in the ring, so the dump shows it too.
[[noreturn]] void reportOverrun() {
  std::string dump;
  for (const char byte : input.ring) dump += byte == ESCAPE ? "<esc>" : std::string(1, byte);
  input.ring.clear();  // the clean-up may have something to say
  logFprintf(stderr, "DPX : FATAL typeahead buffer overrun\n");
  logFprintf(stderr, "DPX : INFO -  typeahead buffer dump\n\n%s\n\n\n\n\n\n", dump.c_str());
  programFailure();
}

bool isStopKey(const screen::message_t& message) {
  return message.kind == screen::message_kind_t::character &&
         (message.value == CHARACTER_INTERRUPT || message.value == CHARACTER_QUIT_C ||
          message.value == CHARACTER_QUIT_Q);
}

// The test is made afresh for each message, because the one before may have filled the ring.
std::optional<screen::message_t> nextMessage() {
  return device::hasRoomForMessage() ? screen::takeMessage() : screen::takeMessageIf(isStopKey);
}

bool unannouncedEventWaits() {
  return !input.rangeEvents.empty() || !input.externalEvents.empty();
}

// dpxGetEvent removes from the queues in this same order. If the two orders differed, it would
// report one event and drop another.
std::optional<waiting_event_t> firstEvent() {
  if (!input.priorityEvents.empty()) return input.priorityEvents.front();
  if (!input.rangeEvents.empty()) return input.rangeEvents.begin()->second;
  if (!input.externalEvents.empty()) return input.externalEvents.front();
  return std::nullopt;
}

}  // namespace

void vddPushInput(std::string_view text) {
  for (const char byte : text) {
    input.ring.push_back(byte);
    if (input.ring.size() > RING_CAPACITY) reportOverrun();
  }
}

void vddPushItem(char letter, std::initializer_list<int> numbers) {
  std::string item{ESCAPE, letter};
  for (const int number : numbers) item += ' ' + std::to_string(number);
  vddPushInput(item + '\n');
}

int vddGetInputChar() {
  if (input.ring.empty()) return EOF;
  const unsigned char byte = input.ring.front();
  input.ring.pop_front();
  // Bytes that were put back were traced when first read; counting them keeps them from being
  // traced twice.
  if (input.givenBack > 0)
    --input.givenBack;
  else
    device::traceInput(byte);
  return byte;
}

void vddUngetInputChar(int character) {
  input.ring.push_front(static_cast<char>(character));
  ++input.givenBack;
}

std::string vddReadInput(size_t most) {
  const auto end = input.ring.begin() + std::min(most, input.ring.size());
  std::string bytes(input.ring.begin(), end);
  input.ring.erase(input.ring.begin(), end);
  // Bytes put back lie at the front and leave first: with 2 of them, reading 5 bytes leaves none,
  // hence the lower limit of 0.
  input.givenBack = std::max(input.givenBack - static_cast<int>(bytes.size()), 0);
  return bytes;
}

int vddgetc(bool wait) {
  if (!input.ring.empty()) return vddGetInputChar();

  vddSelectViewport(vddInputViewport());
  vddRestoreCursor();
  // Messages that already wait are handled first, so what the user did comes before range and
  // external events.
  winPumpMessages(false);
  while (wait && input.ring.empty()) {
    if (input.idleEscape && unannouncedEventWaits())
      vddPushInput(EVENT_MARKER);
    else if (screen::isScreenOpen())
      winPumpMessages(true);
    else
      break;  // nothing could ever come
  }
  return vddGetInputChar();
}

void winPumpMessages(bool wait) {
  if (!screen::isScreenOpen()) return;
  // Sleeping is skipped when a message is already there, since it might be the only one to come.
  if (wait && !screen::peekMessage()) screen::waitForMessage();
  while (const auto message = nextMessage()) screen::dispatchMessage(*message);
}

void dpxNotifyPriorityEvent(int type, int value) {
  // The event is dropped without a marker, so the ring does not announce an event that is not in
  // the queue.
  if (input.priorityEvents.size() == MOST_PRIORITY_EVENTS) {
    logFprintf(stderr, "DPX : FATAL Priority event buffer overrun\n");
    return;
  }
  input.priorityEvents.push_back({type, value});
  vddPushInput(EVENT_MARKER);
}

void dpxNotifyRangeEvent(int type, int value, int priority) {
  input.rangeEvents.emplace(priority, waiting_event_t{type, value});
}

void dpxNotifyEvent(int type, int value) {
  input.externalEvents.push_back({type, value});
}

bool dpxGetEvent(int& type, int& value) {
  if (!dpxPeekEvent(type, value)) {
    logFprintf(stderr, "DPX : WARNING External event buffer underrun\n");
    return false;
  }
  if (!input.priorityEvents.empty())
    input.priorityEvents.pop_front();
  else if (!input.rangeEvents.empty())
    input.rangeEvents.erase(input.rangeEvents.begin());
  else
    input.externalEvents.pop_front();
  return true;
}

bool dpxPeekEvent(int& type, int& value) {
  const std::optional<waiting_event_t> event = firstEvent();
  type = event ? event->type : 0;
  value = event ? event->value : 0;
  return event.has_value();
}

void vddSetIdleEscape(bool on) {
  input.idleEscape = on;
}

bool device::hasRoomForMessage() {
  // An empty ring always has room. Otherwise a reader waiting on it could be stuck behind a full
  // list of motion records, with only the stop keys getting through. With bytes in it, the ring
  // may hold up to 3071, which is 4095 less 1024.
  return input.ring.empty() || (RING_CAPACITY - input.ring.size() >= BYTES_KEPT_FREE &&
                                MOST_MOTION_RECORDS - ginMotionCount() >= MOTION_RECORDS_KEPT_FREE);
}

std::string device::pendingInput() {
  return {input.ring.begin(), input.ring.end()};
}

void device::resetTypeahead() {
  // Besides emptying the ring and the queues, this turns the idle escape on again.
  input = {};
}

}  // namespace kavit
