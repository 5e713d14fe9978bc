// Steps that owners enter for the end of something: the end of a failing program, or the close of a design.
// Each step runs on its own, so a second failure skips only the step that it happens in.
#pragma once

#include <functional>

namespace kavit {

enum class clean_up_t {
  save_changes,   // failing program, first: what the user has not saved yet
  close_job,      // then: the lock of the open design
  tell_others,    // then: whoever waits for this program, and the user interface
  design_closes,  // a design is being closed; the program goes on
};

// A step that is entered for as long as its owner lives. Steps of one kind run in the order of their entry.
// After a crash the steps of a failing program run in copies of the process, so they must not rely on what an
// earlier step left in memory.
class clean_up_step_t {
 public:
  clean_up_step_t(clean_up_t when, std::function<void()> step);
  clean_up_step_t(const clean_up_step_t&) = delete;
  clean_up_step_t& operator=(const clean_up_step_t&) = delete;
  ~clean_up_step_t();
};

void runCleanUpSteps(clean_up_t when);

// The editor turns this on while it has a design open: only then do the steps of save_changes run.
void enableDeltaSave();
void disableDeltaSave();

// The steps of a failing program, in their order. Only the first call does anything.
void exitCleanup() noexcept;

}  // namespace kavit
