#include "runtime/failures/exit_cleanup.h"

#include <algorithm>
#include <exception>
#include <utility>
#include <vector>

#include "runtime/failures/emergency.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

struct entry_t {
  const clean_up_step_t* owner;
  clean_up_t when;
  std::function<void()> step;
  bool done = false;
};

std::vector<entry_t>& entries() {
  static std::vector<entry_t> all;
  return all;
}

bool deltaSaveEnabled = false;

// Marks the next step as done before it runs: one that fails or crashes is not tried again.
entry_t* takeNext(clean_up_t when) {
  for (entry_t& entry : entries())
    if (entry.when == when && !entry.done) {
      entry.done = true;
      return &entry;
    }
  return nullptr;
}

// With ABORT_REPORT set, a failing clean-up can be followed step by step.
void abortStepTrace(int number) {
  if (!environmentVariable("ABORT_REPORT").value_or("").empty()) logPrintf("< %04d s >\n", number);
}

template <typename run_t>
void runExitSteps(run_t run) {
  int number = 0;
  for (clean_up_t when : {clean_up_t::save_changes, clean_up_t::close_job, clean_up_t::tell_others}) {
    if (when == clean_up_t::save_changes && !deltaSaveEnabled) continue;
    while (const entry_t* entry = takeNext(when)) run(entry->step, ++number);
  }
}

void runAbsorbing(std::function<void()> step,
                  int number) noexcept {  // a copy: the step may end its own entry
  try {
    abortStepTrace(number);
    step();
  } catch (...) {
    // Something has gone wrong before; the steps that follow matter more than this one.
  }
}

}  // namespace

clean_up_step_t::clean_up_step_t(clean_up_t when, std::function<void()> step) {
  entries().push_back({this, when, std::move(step)});
}

clean_up_step_t::~clean_up_step_t() {
  std::erase_if(entries(), [this](const entry_t& entry) { return entry.owner == this; });
}

void runCleanUpSteps(clean_up_t when) {
  for (entry_t& entry : entries())
    if (entry.when == when) entry.done = false;
  std::exception_ptr first;
  while (const entry_t* entry = takeNext(when)) {
    try {
      std::function<void()>(entry->step)();
    } catch (...) {
      if (!first) first = std::current_exception();
    }
  }
  if (first) std::rethrow_exception(first);
}

void enableDeltaSave() {
  deltaSaveEnabled = true;
}

void disableDeltaSave() {
  deltaSaveEnabled = false;
}

void exitCleanup() noexcept {
  runExitSteps(runAbsorbing);
}

void emergencyCleanup() noexcept {
  runExitSteps(
      [](const std::function<void()>& step, int number) { runInCopy([&] { runAbsorbing(step, number); }); });
}

}  // namespace kavit
