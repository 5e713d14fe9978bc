// The framework's clock, and what happens after a while. The event loop sleeps until the next timer is due.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "uif/events.h"

namespace kavit {

// Routes the event again, about 30 times a second, for as long as the condition holds (an empty one always
// does). There is one repeater; a further call replaces its event and keeps its beat.
void UIFrepeatEvent(const UIFevent_t& event, std::function<bool()> condition);
void UIFstopRepeat();

namespace uif {

// Hundredths of a second since UIFinit.
int uifElapsed();

// Calls the function once, after so many hundredths of a second. There is one delayed call.
void uifStartDelay(int hundredths, std::function<void()> function);
void uifCancelDelay();

enum class timer_kind_t { hold, repeat, delay, autoScrollPause, cursorBlink };
inline constexpr int REPEAT_MILLISECONDS = 33;
void startTimer(timer_kind_t timer, int milliseconds, std::function<void()> function);
// Gives a running timer another function; false when it does not run.
bool runWhenOver(timer_kind_t timer, std::function<void()> function);
void stopTimer(timer_kind_t timer);
// Milliseconds until the next timer is due; none when no timer runs.
std::optional<int> timeToNextTimer();
// Runs one timer that is due; false when none is.
bool runDueTimer();
// Stops all timers and starts the clock.
void resetTimers();

}  // namespace uif
}  // namespace kavit
