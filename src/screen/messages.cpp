/*
 * Holds the message queue of the screen layer and the waiting on it. Backends feed it through the
 * report functions, which add what a bare event lacks: changes of Control, characters and double
 * clicks. Posted messages are handed out first, then paints, then due timers, and dispatchMessage
 * passes each to the handler of its window. waitForMessage sleeps in the backend until a message,
 * a watched descriptor, a wake-up or the deadline ends it. openQueue must run before the first
 * wait, since it creates the wake-up descriptor.
 */
#include "screen/messages.h"

#include <cerrno>
#include <deque>
#include <map>
#include <sys/eventfd.h>
#include <unistd.h>
#include <utility>

#include "runtime/failures/signals.h"
#include "screen/backend.h"

namespace kavit::screen {

namespace {

constexpr int DOUBLE_CLICK_TIME = 500, HASTE = 250;  // milliseconds
constexpr int DOUBLE_CLICK_REACH = 4;                // pixels

struct running_timer_t {
  window_id_t window;
  int number, period;
  int64_t due;
};

// Paints and timers become messages only when they are looked at, so repeated paint requests merge
// and a slow program finds no pile of timer messages.
struct queue_t {
  std::deque<message_t> messages;
  std::vector<window_id_t> paints;
  std::vector<running_timer_t> timers;
  std::map<int, std::function<void()>> watches;

  std::optional<message_t> firstClick;
  pixel_t firstClickPlace;  // on the screen
  int64_t firstClickTime = 0;
  bool controlReportedDown = false;
  int heldKey = KEY_NONE;
  int64_t heldSince = 0;
  // Counts handler calls, so that waitForMessage notices one that ran while it was looking for
  // input.
  int dispatched = 0;
} queue;

// Stays open for good, since a signal can come at any time.
int wakeDescriptor = -1;

running_timer_t* nextTimer() {
  const auto next = std::ranges::min_element(queue.timers, {}, &running_timer_t::due);
  return next == queue.timers.end() ? nullptr : &*next;
}

// Only looks. takeMessage removes by the same order of precedence, so the two must change
// together.
std::optional<message_t> nextMessage() {
  if (!queue.messages.empty()) return queue.messages.front();
  if (!queue.paints.empty()) return message_t{.kind = message_kind_t::paint, .window = queue.paints.front()};
  if (const running_timer_t* timer = nextTimer(); timer && timer->due <= screenTime())
    return message_t{.kind = message_kind_t::timer, .window = timer->window, .value = timer->number};
  return std::nullopt;
}

void lookForInput() {
  if (!isScreenOpen()) return;
  showChangesIfDue();
  backend().collectInput();
}

std::vector<pollfd> watchedDescriptors() {
  std::vector<pollfd> descriptors;
  for (const auto& [descriptor, whenReadable] : queue.watches) descriptors.push_back({descriptor, POLLIN, 0});
  return descriptors;
}

bool serve(std::span<const pollfd> descriptors) {
  bool served = false;
  for (const pollfd& descriptor : descriptors) {
    // Looked up afresh for each descriptor, because a function called before may have ended this
    // watch. The wake-up descriptor has no watch and is passed over.
    const auto watch = queue.watches.find(descriptor.fd);
    if (!descriptor.revents || watch == queue.watches.end()) continue;
    const std::function<void()> whenReadable = watch->second;  // it may end its own watch
    whenReadable();
    served = true;
  }
  return served;
}

// Until the deadline or the next timer.
std::optional<int> timeToSleep(std::optional<int64_t> deadline) {
  // With a deadline at 5000, a timer due at 1200 and the time 1000, the result is 200; what is
  // overdue gives 0.
  if (const running_timer_t* timer = nextTimer())
    deadline = std::min(deadline.value_or(timer->due), timer->due);
  if (!deadline) return std::nullopt;
  return static_cast<int>(std::max<int64_t>(*deadline - screenTime(), 0));
}

// Control may go down or up while another program has the keyboard; whoever reads must see both all the same.
void followControl(window_id_t window, modifiers_t modifiers) {
  // Called ahead of the report itself, so the change of Control stands in the queue before the
  // input that revealed it.
  if (modifiers.control == queue.controlReportedDown) return;
  queue.controlReportedDown = modifiers.control;
  postMessage({.kind = modifiers.control ? message_kind_t::key_down : message_kind_t::key_up,
               .window = window,
               .value = KEY_CONTROL,
               .modifiers = modifiers});
}

pixel_t onScreen(window_id_t id, pixel_t position) {
  const window_t* window = findWindow(id);
  const pixel_box_t client = window ? window->clientBox() : pixel_box_t{};
  return {client.x + position.x, client.y + position.y};
}

// The first may have closed its window, and a hasty second meets what was behind it.
bool isSecondClick(const message_t& press, int64_t time) {
  const std::optional<message_t>& first = queue.firstClick;
  const pixel_t at = onScreen(press.window, press.position), before = queue.firstClickPlace;
  const bool isSameWindow = first && first->window == press.window;
  // Two presses 3 pixels and 300 milliseconds apart make a double click in one window, but not
  // when the second meets the window behind, where 250 is the limit.
  return first && (isSameWindow || !isWindowShown(first->window)) && first->button == press.button &&
         time - queue.firstClickTime <= (isSameWindow ? DOUBLE_CLICK_TIME : HASTE) &&
         time >= queue.firstClickTime && std::abs(before.x - at.x) <= DOUBLE_CLICK_REACH &&
         std::abs(before.y - at.y) <= DOUBLE_CLICK_REACH;
}

// A key that is held goes down again and again. When Shift is let go before it, a sign may become a digit.
void followHeldKey(message_kind_t kind, int key) {
  if (kind == message_kind_t::key_up) {
    // A sign key may be KEY_OTHER when it goes down and a digit when it comes up, or the reverse,
    // so KEY_OTHER matches any key.
    if (queue.heldKey == key || queue.heldKey == KEY_OTHER || key == KEY_OTHER) queue.heldKey = KEY_NONE;
  } else if (key != KEY_SHIFT && std::exchange(queue.heldKey, key) != key) {
    // Reached only when the key is new; the repeats of a held key keep the first time.
    queue.heldSince = screenTime();
  }
}

int characterWithControl(int key) {
  if (key >= 'A' && key <= 'Z') return key - 'A' + 1;
  return key == KEY_ENTER ? '\n' : 0;
}

}  // namespace

// --- Taking messages ---

std::optional<message_t> peekMessage() {
  if (queue.messages.empty()) lookForInput();
  return nextMessage();
}

std::optional<message_t> takeMessage() {
  const std::optional<message_t> message = peekMessage();
  // A timer is set anew from the present time, so missed periods are not made up: with period 100,
  // due at 1000 and taken at 1350, it is due next at 1450.
  if (!queue.messages.empty())
    queue.messages.pop_front();
  else if (!queue.paints.empty())
    queue.paints.erase(queue.paints.begin());
  else if (message)
    nextTimer()->due = screenTime() + nextTimer()->period;
  return message;
}

std::optional<message_t> takeMessageIf(const std::function<bool(const message_t&)>& wanted) {
  lookForInput();
  // Searches posted messages only, so paints and timers are never found; those passed over keep
  // their order.
  const auto found = std::ranges::find_if(queue.messages, wanted);
  if (found == queue.messages.end()) return std::nullopt;
  const message_t message = *found;
  queue.messages.erase(found);
  return message;
}

void dispatchMessage(const message_t& message) {
  const window_t* window = findWindow(message.window);
  // Posted messages can outlive their window, as forgetMessagesOf leaves them in the queue; they
  // are dropped here.
  if (!window || !window->handler) return;
  ++queue.dispatched;
  const handler_t handler = window->handler;  // it may close its own window
  handler(message);
}

void dispatchWaitingMessages() {
  while (const std::optional<message_t> message = takeMessage()) dispatchMessage(*message);
}

void postMessage(const message_t& message) {
  queue.messages.push_back(message);
}

// --- Waiting ---

wait_result_t waitForMessage(std::optional<int> milliseconds) {
  std::optional<int64_t> deadline;
  if (milliseconds) deadline = screenTime() + *milliseconds;
  const int dispatchedBefore = queue.dispatched;
  // The deadline counts only after one sleep, so that even a wait of 0 that finds no message looks
  // at the descriptors and the wake-up once.
  for (bool slept = false;; slept = true) {
    if (peekMessage()) return wait_result_t::message;
    // A new size is handled as soon as it is seen. Whoever waits has something to do now.
    if (queue.dispatched != dispatchedBefore) return wait_result_t::woken;
    if (slept && deadline && screenTime() >= *deadline) return wait_result_t::timed_out;
    showChanges();

    std::vector<pollfd> descriptors = watchedDescriptors();
    descriptors.push_back({wakeDescriptor, POLLIN, 0});
    const bool interrupted = backend().sleep(descriptors, timeToSleep(deadline)) < 0 && errno == EINTR;
    if (serve(descriptors)) return wait_result_t::descriptor;
    eventfd_t wakeUps = 0;
    // Reading sets the count back to zero, so several wake-ups end one wait. The descriptor does
    // not block when there was none.
    if (::eventfd_read(wakeDescriptor, &wakeUps) == 0 || interrupted) return wait_result_t::woken;
  }
}

void wakeFromSignal() {
  // The code that the signal interrupted may be about to read errno.
  const int savedError = errno;
  ::eventfd_write(wakeDescriptor, 1);
  errno = savedError;
}

void watchDescriptor(int descriptor, std::function<void()> whenReadable) {
  queue.watches[descriptor] = std::move(whenReadable);
}

void unwatchDescriptor(int descriptor) {
  queue.watches.erase(descriptor);
}

bool pollDescriptors() {
  std::vector<pollfd> descriptors = watchedDescriptors();
  return !descriptors.empty() && ::poll(descriptors.data(), descriptors.size(), 0) > 0 && serve(descriptors);
}

void startTimer(window_id_t window, int number, int milliseconds) {
  stopTimer(window, number);
  // With a period of 0 a timer would be due again at once, and dispatchWaitingMessages would not
  // come to an end.
  const int period = std::max(milliseconds, 1);
  if (isWindowOpen(window)) queue.timers.push_back({window, number, period, screenTime() + period});
}

void stopTimer(window_id_t window, int number) {
  std::erase_if(queue.timers,
                [&](const auto& timer) { return timer.window == window && timer.number == number; });
}

int64_t screenTime() {
  return backend().now();
}

int64_t keyHeldSince() {
  // Without a held key this is the present time, so that the time held comes out as 0.
  return queue.heldKey == KEY_NONE ? screenTime() : queue.heldSince;
}

void registerMessage(const char* name) {
  backend().registerMessage(name);
}

// --- Input ---

void reportMove(window_id_t window, pixel_t position, modifiers_t modifiers) {
  followControl(window, modifiers);
  std::deque<message_t>& messages = queue.messages;
  // Only the last message is replaced; a move before a press or a change of Control stays, so the
  // order remains true.
  if (!messages.empty() && messages.back().kind == message_kind_t::move && messages.back().window == window)
    messages.pop_back();
  postMessage({.kind = message_kind_t::move, .window = window, .position = position, .modifiers = modifiers});
}

void reportButton(const message_t& downOrUp, int64_t time) {
  followControl(downOrUp.window, downOrUp.modifiers);
  postMessage(downOrUp);
  if (downOrUp.kind != message_kind_t::button_down) return;
  queue.heldKey = KEY_NONE;  // its release may have gone to another program
  if (isSecondClick(downOrUp, time)) {
    // The press posted above is still the last message, as isSecondClick posts nothing. Forgetting
    // the first click makes a third quick press a plain one again.
    queue.messages.back().kind = message_kind_t::double_click;
    queue.firstClick.reset();
  } else {
    queue.firstClick = downOrUp;
    queue.firstClickPlace = onScreen(downOrUp.window, downOrUp.position);
    queue.firstClickTime = time;
  }
}

void followWarp(window_id_t window, pixel_t position) {
  queue.firstClickPlace = onScreen(window, position);
}

void reportKey(const message_t& downOrUp, int character) {
  followControl(downOrUp.window, downOrUp.modifiers);
  // followControl has already posted any change of Control. F10 is not passed on.
  if (downOrUp.value == KEY_CONTROL || downOrUp.value == KEY_F10) return;
  followHeldKey(downOrUp.kind, downOrUp.value);
  postMessage(downOrUp);
  // Control replaces the character: with C it becomes 3, with a digit there is none.
  if (downOrUp.modifiers.control) character = characterWithControl(downOrUp.value);
  if (downOrUp.kind == message_kind_t::key_down && character != 0)
    postMessage({.kind = message_kind_t::character,
                 .window = downOrUp.window,
                 .value = character,
                 .modifiers = downOrUp.modifiers});
}

void reportFocusLost(window_id_t window) {
  followControl(window, {});
}

// --- Windows ---

void openQueue() {
  if (wakeDescriptor < 0) wakeDescriptor = ::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  callOnStopRequest(wakeFromSignal);
}

void closeQueue() {
  queue = {};
}

void requestPaint(window_id_t window) {
  if (std::ranges::find(queue.paints, window) == queue.paints.end()) queue.paints.push_back(window);
}

void forgetMessagesOf(window_id_t window) {
  std::erase(queue.paints, window);
  std::erase_if(queue.timers, [&](const running_timer_t& timer) { return timer.window == window; });
}

bool isMessageQueued() {
  // Does not ask the backend for new input, so a backend can call it from its own sleep.
  return nextMessage().has_value();
}

}  // namespace kavit::screen
