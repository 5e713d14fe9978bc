#include "uif/input/event_loop.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <csignal>
#include <string_view>
#include <utility>
#include <vector>

#include "device/device.h"
#include "runtime/scoped_value.h"
#include "screen/messages.h"
#include "uif/core/call_frame.h"
#include "uif/core/id_pools.h"
#include "uif/input/focus.h"
#include "uif/input/internal_events.h"
#include "uif/input/keys.h"
#include "uif/input/pointer.h"
#include "uif/input/sequences.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"
#include "uif/windows/title_bars.h"

namespace kavit {
namespace uif {
namespace {

constexpr int TERMINATE_EVENT = -32743;
// The event ids that the framework keeps for itself.
constexpr int FIRST_OWN_EVENT = -32760, LAST_OWN_EVENT = -32000;
constexpr int NO_CURRENT_WINDOW_MODE = -1;

struct loop_t {
  int id;
  bool ended = false;
};

struct loops_t {
  std::vector<loop_t> running;  // innermost last
  std::vector<int> waits;       // of UIFwaitAction
  std::vector<int> flushes;     // of UIFflushEvents; one marker in the queue ends them all
  bool readsSelectively = false;
  bool ownsTerminateSignal = false;
  std::function<void()> idleAction;
} loops;

volatile std::sig_atomic_t terminateSignalled = 0;

// A failure passes through loops on its way up.
class running_loop_t {
 public:
  explicit running_loop_t(int id) { loops.running.push_back({id}); }
  running_loop_t(const running_loop_t&) = delete;
  running_loop_t& operator=(const running_loop_t&) = delete;
  ~running_loop_t() { loops.running.pop_back(); }
};

void sleepUntilNeeded() {
  if (const std::function<void()> idleAction = loops.idleAction) {
    idleAction();
    if (loops.running.back().ended || handleWaitingInput()) return;
  }
  dspFlush();
  screen::waitForMessage(timeToNextTimer());
}

// The id stays taken for as long as the loop runs, or a later loop could be mistaken for it.
void runLoopOfOwn(std::vector<int>& kind) {
  const int id = uifTakeId(id_pool_t::loops);
  kind.push_back(id);
  UIFrunLoop(id);
  uifReleaseId(id_pool_t::loops, id);
}

void flushMarkerReached(int) {
  for (const int id : std::exchange(loops.flushes, {})) UIFendLoop(id);
}

bool isViewKey(const input_t& input) {
  int number = -1;
  const char* end = input.text.data() + input.text.size();
  const bool isNumber = std::from_chars(input.text.data(), end, number).ptr == end;
  int code = 0;
  if (input.letter == 'k' && isNumber) code = functionKeyCode(number);
  if (input.letter == 'f') code = isNumber ? keypadCode(number) : namedKey(input.text[0]).value_or(0);
  return code >= UIF_KEY_ZOOM_OUT && code <= UIF_KEY_PAN_LEFT;
}

bool isButton(const input_t& input) {
  return input.letter == 'f' && !input.text.empty() &&
         std::string_view("lmrLMR").find(input.text[0]) != std::string_view::npos;
}

bool asksToClose(const input_t& input, view_id window) {
  const UIFvpRecord_t* top = topLevelRecord(window);
  return top && input.letter == 'c' && numberIn(input.text) == top->stream;
}

bool isUpdateNotice(const input_t& input) {
  return input.letter == 'v' || input.letter == 'w' || input.letter == 'r' || input.letter == 'R';
}

bool isOwnEvent(const input_t& input) {
  return input.letter == EVENT_LETTER && input.eventType >= FIRST_OWN_EVENT &&
         input.eventType <= LAST_OWN_EVENT &&
         input.eventType != static_cast<int>(internal_event_t::flushMarker);
}

// View keys go to the window under the pointer, so the pointer is followed, and afterwards put back for the
// input that has waited.
void flushNoticesAndKeys(bool updates, bool viewKeys) {
  const view_id focusBefore = currentFocus().stream;
  const int mode = uifCurrentWindowMode();
  if (viewKeys && mode == UIF_CURRENT_UNDER_POINTER) setCurrentWindowMode(NO_CURRENT_WINDOW_MODE);
  const auto choose = [&](const input_t& input) {
    if ((updates && isUpdateNotice(input)) || (viewKeys && isViewKey(input))) return choice_t::take;
    return viewKeys && input.letter == ENTRY_LETTER ? choice_t::takeAndLeave : choice_t::leave;
  };
  readSelectively(source_t::user, choose, carryOutInput);
  if (!viewKeys) return;
  if (currentFocus().stream != focusBefore) pointerEntered(focusBefore);
  setCurrentWindowMode(mode);
}

// A redraw may cause further notices, so these are taken too.
void flushOwnEvents() {
  const auto choose = [](const input_t& input) {
    return isOwnEvent(input) || isUpdateNotice(input) ? choice_t::take : choice_t::leave;
  };
  readSelectively(source_t::userAndQueue, choose, carryOutInput);
}

void onTerminateSignal(int) {
  terminateSignalled = 1;
  screen::wakeFromSignal();
}

// Unless the application has a handler of its own, the signal frees the user from a stuck interaction.
void uifInstallTermHandler() {
  struct sigaction before = {};
  sigaction(SIGTERM, nullptr, &before);
  if (before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN) return;
  std::signal(SIGTERM, onTerminateSignal);
  loops.ownsTerminateSignal = true;
  UIFsetEventAction(TERMINATE_EVENT, [] {
    pushStartUpStates();
    return 1;
  });
}

}  // namespace

bool handleWaitingInput() {
  if (terminateSignalled) {
    terminateSignalled = 0;
    dpxNotifyEvent(TERMINATE_EVENT, 0);
  }
  // Input comes before timers: a release that waits while the program was busy is no hold.
  const std::optional<input_t> input = takeInput();
  if (input) carryOutInput(*input);
  return input || runDueTimer();
}

// The pointer's way from pane to pane and the Control key are followed meanwhile.
held_input_t::held_input_t() : enteredBefore_(currentFocus().stream), modifiersBefore_(currentModifiers()) {
  const auto choose = [](const input_t& input) {
    const bool isFromUser =
        input.character || std::string_view("tefgkc").find(input.letter) != std::string_view::npos;
    return isFromUser ? choice_t::take : choice_t::leave;
  };
  readSelectively(source_t::user, choose, [&](const input_t& input) {
    held_.push_back(input);
    if (input.letter == ENTRY_LETTER || input.letter == CONTROL_LETTER) carryOutInput(input);
  });
}

held_input_t::~held_input_t() {
  if (held_.empty()) return;
  // The release of the last press may have come since.
  const auto button = std::ranges::find_if(held_.rbegin(), held_.rend(), isButton);
  if (button != held_.rend() && !button->text.ends_with('u'))
    held_.push_back({.letter = 'f', .text = {static_cast<char>(std::tolower(button->text[0])), 'u'}});
  held_.push_back({.letter = ENTRY_LETTER, .text = std::to_string(currentFocus().stream)});
  held_.push_back({.letter = CONTROL_LETTER, .text = currentModifiers() & UIF_CONTROL_KEY ? "0" : "0u"});
  pointerEntered(enteredBefore_);
  setModifier(UIF_CONTROL_KEY, modifiersBefore_ & UIF_CONTROL_KEY);
  putInputBack(held_);
}

bool takeCloseRequest(view_id window) {
  bool isTaken = false;
  const auto choose = [&](const input_t& input) {
    return asksToClose(input, window) ? choice_t::take : choice_t::leave;
  };
  readSelectively(source_t::user, choose, [&](const input_t&) { isTaken = true; });
  return isTaken;
}

void startEventLoops() {
  onInternalEvent(internal_event_t::flushMarker, flushMarkerReached);
  uifInstallTermHandler();
}

void resetEventLoops() {
  for (loop_t& loop : loops.running) loop.ended = true;
  loops.waits.clear();
  loops.flushes.clear();
  loops.idleAction = {};
  if (std::exchange(loops.ownsTerminateSignal, false)) std::signal(SIGTERM, SIG_DFL);
}

}  // namespace uif

using namespace uif;

void UIFrunLoop(int id) {
  const application_scope_t scope;
  const running_loop_t loop(id);
  const scoped_value_t<bool> readsEverything(loops.readsSelectively, false);
  while (!loops.running.back().ended)
    if (!handleWaitingInput() && !loops.running.back().ended) sleepUntilNeeded();
}

void UIFendLoop(int id) {
  const auto loop = std::find_if(loops.running.rbegin(), loops.running.rend(),
                                 [&](const loop_t& running) { return running.id == id; });
  if (loop != loops.running.rend()) loop->ended = true;
}

void UIFsetIdleAction(std::function<void()> action) {
  loops.idleAction = std::move(action);
}

int UIFwaitAction() {
  return traced("UIFwaitAction", {}, [] {
    runLoopOfOwn(loops.waits);
    return UIF_OK;
  });
}

int UIFexit() {
  return traced("UIFexit", {}, [] {
    if (loops.waits.empty()) return UIF_BAD_OP;
    UIFendLoop(loops.waits.back());
    loops.waits.pop_back();
    return UIF_OK;
  });
}

int UIFeventLoop(int id) {
  const auto print = [&] { trace("id = %d;\nUIFeventLoop(id);\n", id); };
  return tracedAs("UIFeventLoop", print, [&] {
    UIFrunLoop(id);
    return UIF_OK;
  });
}

int UIFexitEventLoop(int id) {
  const auto print = [&] { trace("id = %d;\nUIFexitEventLoop(id);\n", id); };
  return tracedAs("UIFexitEventLoop", print, [&] {
    UIFendLoop(id);
    return UIF_OK;
  });
}

int UIFflushEvents() {
  const auto print = [] { trace("\nUIFflushEvents();\n"); };
  return tracedAs("UIFflushEvents", print, [] {
    if (loops.flushes.empty()) postInternalEvent(internal_event_t::flushMarker, 0);
    runLoopOfOwn(loops.flushes);
    return UIF_OK;
  });
}

int UIFflush(int events) {
  return traced("UIFflush", {{"events", events}}, [&] {
    if (loops.readsSelectively) return UIF_BAD_OP;
    const scoped_value_t<bool> reading(loops.readsSelectively, true);
    const application_scope_t scope;
    flushNoticesAndKeys(events & UIF_FLUSH_UPDATES, events & UIF_FLUSH_VIEW_KEYS);
    if (events & UIF_FLUSH_UPDATES) flushOwnEvents();
    return UIF_OK;
  });
}

}  // namespace kavit
