/*
 * Keeps at most one timer of each kind, with a due time in screen milliseconds and a function to
 * run. timeToNextTimer tells how long to wait, and runDueTimer runs one timer that is over.
 * Repeated events ride on the repeat timer, which sets itself anew at every beat until its
 * condition fails or UIFstopRepeat is called.
 */
#include "uif/input/timers.h"

#include <algorithm>
#include <map>
#include <utility>

#include "screen/messages.h"
#include "uif/core/call_frame.h"
#include "uif/input/event_routing.h"
#include "uif/input/internal_events.h"

namespace kavit {
namespace uif {
namespace {

constexpr int MILLISECONDS_PER_HUNDREDTH = 10;

struct running_timer_t {
  int64_t due;
  std::function<void()> function;
};

struct repeater_t {
  UIFevent_t event;
  std::function<bool()> condition;
};

struct timers_t {
  int64_t start = 0;
  std::map<timer_kind_t, running_timer_t> running;
  std::optional<repeater_t> repeater;
} timers;

auto nextTimer() {
  return std::ranges::min_element(timers.running, {}, [](const auto& timer) { return timer.second.due; });
}

// The next beat is set first: the event's handler may stop it. While updates are suspended the beats pass
// unused.
void repeat() {
  // A copy, since the condition or a handler may call UIFstopRepeat and destroy the original.
  const repeater_t repeater = *timers.repeater;
  if (repeater.condition && !repeater.condition()) return UIFstopRepeat();
  startTimer(timer_kind_t::repeat, REPEAT_MILLISECONDS, repeat);
  if (!updatesAreSuspended()) UIFrouteEvent(repeater.event);
}

}  // namespace

int uifElapsed() {
  // Counted from resetTimers and rounded down: 257 milliseconds are 25.
  return static_cast<int>((screen::screenTime() - timers.start) / MILLISECONDS_PER_HUNDREDTH);
}

void uifStartDelay(int hundredths, std::function<void()> function) {
  startTimer(timer_kind_t::delay, hundredths * MILLISECONDS_PER_HUNDREDTH, std::move(function));
}

void uifCancelDelay() {
  stopTimer(timer_kind_t::delay);
}

void startTimer(timer_kind_t timer, int milliseconds, std::function<void()> function) {
  timers.running[timer] = {screen::screenTime() + milliseconds, std::move(function)};
}

bool runWhenOver(timer_kind_t timer, std::function<void()> function) {
  const auto found = timers.running.find(timer);
  // The due time stays; only the function changes. False tells that no such timer runs.
  if (found != timers.running.end()) found->second.function = std::move(function);
  return found != timers.running.end();
}

void stopTimer(timer_kind_t timer) {
  timers.running.erase(timer);
}

std::optional<int> timeToNextTimer() {
  if (timers.running.empty()) return std::nullopt;
  // An overdue timer counts as 0: due at 5000 and asked at 5040, the -40 becomes 0, which
  // runDueTimer tests for.
  return static_cast<int>(std::max<int64_t>(nextTimer()->second.due - screen::screenTime(), 0));
}

bool runDueTimer() {
  if (timeToNextTimer() != 0) return false;
  // Taken out before it runs, so that the function can start its own kind again, as repeat does.
  timers.running.extract(nextTimer()).mapped().function();
  return true;
}

void resetTimers() {
  timers = {.start = screen::screenTime()};
}

}  // namespace uif

using namespace uif;

void UIFrepeatEvent(const UIFevent_t& event, std::function<bool()> condition) {
  // A beat under way keeps its rhythm when the event is exchanged.
  if (!timers.repeater) startTimer(timer_kind_t::repeat, REPEAT_MILLISECONDS, repeat);
  timers.repeater = {event, std::move(condition)};
}

void UIFstopRepeat() {
  timers.repeater.reset();
  stopTimer(timer_kind_t::repeat);
}

int UIFgetClock(int& time) {
  return traced("UIFgetClock", {out("&time", time)}, [&] {
    time = uifElapsed();
    return UIF_OK;
  });
}

}  // namespace kavit
