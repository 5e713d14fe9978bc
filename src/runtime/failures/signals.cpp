/*
 * Turns signals into flags that the running job polls, or into an emergency clean-up that ends the
 * process. Terminate, interrupt and a first quit go through terminateSignalHandler, which notes
 * the request and wakes a sleeping program. Crashes and a quick second quit go through
 * fatalSignalHandler, which does its work in forked copies and does not return. The key functions
 * call the same handlers directly, so keys and signals share all the state.
 */
#include "runtime/failures/signals.h"

#include <array>
#include <csignal>
#include <ctime>
#include <string>
#include <unistd.h>

#include "runtime/failures/emergency.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

constexpr std::time_t SECOND_QUIT_SECONDS = 5;

struct fatal_signal_t {
  int number;
  const char* name;
};
constexpr std::array FATAL_SIGNALS = {
    fatal_signal_t{SIGILL, "illegal instruction"},
    fatal_signal_t{SIGFPE, "floating point exception"},
    fatal_signal_t{SIGSEGV, "segmentation violation"},
    fatal_signal_t{SIGBUS, "bus error"},
    fatal_signal_t{SIGABRT, "abort"},
};

// A request sets both requested and pending; only pending is cleared again, by takeStopRequest.
volatile std::sig_atomic_t requested = 0;
volatile std::sig_atomic_t pending = 0;
volatile std::sig_atomic_t lastSignal = 0;
volatile std::sig_atomic_t endAsked = 0;
volatile std::sig_atomic_t ending = 0;  // the signal that ends the program
volatile std::time_t lastQuit = 0;
void (*volatile wakeUpProgram)() = nullptr;

// A stack that has overflowed cannot run its own clean-up.
alignas(16) std::array<char, 1 << 20> emergencyStack;

void reportSignal(int signal) {
  if (signal == SIGQUIT) failureMessage("*** QUIT by user ***");
  for (const fatal_signal_t& row : FATAL_SIGNALS)
    if (row.number == signal)
      failureMessage("*** kavit:Signal \"" + std::string(row.name) + "\" received - program exiting ***");
}

void fatalSignalHandler(int signal) {
  if (ending) ::_exit(1);
  // Set before the copies are forked, so that they inherit it and endingByQuit can answer in a
  // clean-up step.
  ending = signal;
  runInCopy([signal] { reportSignal(signal); });
  emergencyCleanup();
  ::_exit(1);
}

void terminateSignalHandler(int signal) {
  // A key, which passes 0, does not hide the signal of a request that is still pending: after
  // SIGTERM and then askToStop, lastStopSignal still gives SIGTERM.
  if (signal != 0 || !pending) lastSignal = signal;
  if (signal == SIGINT || signal == SIGHUP) endAsked = 1;
  requested = 1;
  pending = 1;
  if (wakeUpProgram) wakeUpProgram();
}

void quitSignalHandler(int signal) {
  const std::time_t now = std::time(nullptr);
  // After a first quit at second 100, one at 105 ends the program here, while one at 106 counts as
  // a first quit again.
  if (lastQuit != 0 && now - lastQuit <= SECOND_QUIT_SECONDS) fatalSignalHandler(signal);
  lastQuit = now;
  terminateSignalHandler(signal);
}

void handle(int signal, void (*handler)(int)) {
  struct sigaction action = {};
  action.sa_handler = handler;
  action.sa_flags = SA_ONSTACK | SA_RESTART;
  sigfillset(&action.sa_mask);
  // Copies forked in a handler inherit its mask; were SIGALRM blocked, their alarm could not end a
  // step that hangs.
  sigdelset(&action.sa_mask, SIGALRM);  // the time limit of the clean-up steps
  ::sigaction(signal, &action, nullptr);
}

// Who starts a program in the background has its interrupt and quit signals ignored, and means it.
void handleUnlessIgnored(int signal, void (*handler)(int)) {
  struct sigaction present = {};
  ::sigaction(signal, nullptr, &present);
  if (present.sa_handler != SIG_IGN) handle(signal, handler);
}

}  // namespace

void installSignalHandlers() {
  // SA_ONSTACK has an effect only where such a stack is set, and sigaltstack sets it for the
  // calling thread alone.
  stack_t stack = {};
  stack.ss_sp = emergencyStack.data();
  stack.ss_size = emergencyStack.size();
  ::sigaltstack(&stack, nullptr);

  for (const fatal_signal_t& row : FATAL_SIGNALS) handle(row.number, fatalSignalHandler);
  handle(SIGTERM, terminateSignalHandler);
  handleUnlessIgnored(SIGINT, terminateSignalHandler);
  handleUnlessIgnored(SIGQUIT, quitSignalHandler);
  // A closed pipe and a file that may not grow are ordinary write errors.
  std::signal(SIGPIPE, SIG_IGN);
  std::signal(SIGXFSZ, SIG_IGN);
}

// The function may run inside a signal handler, so it must keep to async-signal-safe calls. A null
// pointer turns the wake-up off.
void callOnStopRequest(void (*wakeUp)()) {
  wakeUpProgram = wakeUp;
}

void askToStop() {
  terminateSignalHandler(0);
}

void askToQuit() {
  quitSignalHandler(SIGQUIT);
}

int lastStopSignal() {
  return lastSignal;
}

bool endRequested() {
  return endAsked != 0;
}

// installSignalHandlers leaves SIGHUP alone; if it was ignored at the start, it stays ignored here
// too.
void handleHangUp() {
  handleUnlessIgnored(SIGHUP, terminateSignalHandler);
}

bool endingByQuit() {
  return ending == SIGQUIT;
}

bool stopRequested() {
  return requested != 0;
}

// Several requests that arrive before this call count as one.
bool takeStopRequest() {
  if (!pending) return false;
  pending = 0;
  return true;
}

}  // namespace kavit
