/*
 * Plays both the display and its user in memory, so that windows can be driven without an X
 * server. The public calls mostly go through user_t, which holds stacking, keyboard, pointer and
 * clock and hands the actions to the report functions that fill the message queue. The screen
 * layer reaches the same state from the other side, through carryOut, pointerIn and sleep. Time is
 * simulated: sleep lets whenIdle act first and, if nothing has come, moves the clock on by the
 * whole time limit.
 */
#include "screen/memory_screen.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "runtime/failures/failure.h"
#include "screen/backend.h"
#include "screen/font.h"
#include "screen/painter.h"

namespace kavit::screen {

namespace {

constexpr pixel_box_t SCREEN{0, 0, 1280, 1024};
constexpr int MOST_IDLE_WAITS = 1000;
constexpr int WAIT_FOR_DESCRIPTORS = 10;  // real milliseconds: other processes know nothing of our clock
// BETWEEN_CLICKS must stay above the 500 milliseconds within which the queue takes two presses for
// a double click.
constexpr int BETWEEN_CLICKS = 1000, REACTION = 300;
constexpr colour_t FRAME_COLOUR = 110, TITLE_COLOUR = 108;

bool isNavigationKey(int key) {
  return (key >= KEY_PAGE_UP && key <= KEY_DOWN) || key == KEY_INSERT || key == KEY_DELETE;
}

// Shift matters for letters only: key 'A' gives 'a' or 'A', while KEY_PAD_0 + 7 gives '7' either
// way. 0 means that the key types nothing.
int characterOfKey(int key, bool shift) {
  if (key >= 'A' && key <= 'Z') return shift ? key : std::tolower(key);
  if (key >= KEY_PAD_0 && key <= KEY_PAD_0 + 9) return key - KEY_PAD_0 + '0';
  const bool typesItself = (key >= '0' && key <= '9') || key == KEY_SPACE || key == KEY_ENTER ||
                           key == KEY_TAB || key == KEY_BACKSPACE || key == KEY_ESCAPE;
  return typesItself ? key : 0;
}

// Both 'a' and 'A' lead to key 'A', and '\r' to KEY_ENTER, which has the same number. A sign such
// as '+' gets KEY_OTHER.
int keyOfCharacter(unsigned char character) {
  if (character < 0x80 && std::isalnum(character)) return std::toupper(character);
  return character <= ' ' && characterOfKey(character, false) ? int{character} : KEY_OTHER;
}

}  // namespace

// The user's hands, and the desktop in front of them.
struct memory_screen_t::user_t : backend_t {
  explicit user_t(memory_screen_t& screen) : owner(screen) {}

  pixel_box_t screenBox() const override { return SCREEN; }

  void carryOut(window_request_t request, window_t& window) override {
    using enum window_request_t;
    // Must be read before the stack changes: a window shown twice must not enter it again, nor a
    // hidden one by being lowered.
    const bool wasShown = std::ranges::find(stack, window.id) != stack.end();
    const bool appears = request == show && !wasShown;
    const bool vanishes = request == close || request == hide || request == iconify;
    if (request == open) window.nativeNumber = window.id;
    if (vanishes || request == lower) std::erase(stack, window.id);
    if (appears) stack.push_back(window.id);
    // The window and those it owns go to the top in their old order: with 3 owned by 1, raising 1
    // turns 1, 2, 3 into 2, 1, 3.
    if (request == raise)
      std::ranges::stable_partition(stack, [&](window_id_t id) { return !isIn(id, window.id); });
    if (request == lower && wasShown) stack.insert(stack.begin(), window.id);

    if (appears || request == take_keyboard) keyboard = window.id;
    if (vanishes && keyboard == window.id) keyboard = stack.empty() ? NO_WINDOW : stack.back();
    if (vanishes && grab == window.id) grab = NO_WINDOW;
    if (appears || (vanishes && wasShown)) noticeWindowUnderPointer();
  }

  pixel_t pointerIn(const window_t& window) override {
    return {pointer.x - window.clientBox().x, pointer.y - window.clientBox().y};
  }

  void warpPointer(const window_t& window, pixel_t position) override {
    pointer = {window.clientBox().x + position.x, window.clientBox().y + position.y};
    // The window counts as pointed at even when another covers the place, so a test can reach it
    // without raising it.
    pointed = window.id;
    reportPointer();
  }

  void setCursorShape(cursor_shape_t shape) override { cursor = shape; }
  int64_t now() const override { return clock; }

  int sleep(std::span<pollfd> descriptors, std::optional<int> milliseconds) override {
    // As a copy, for it may put another in its place.
    if (const std::function<void(bool)> play = owner.whenIdle) {
      // Only the first press, key or close request within the function takes reaction time, as
      // react clears this.
      isLooking = true;
      play(!milliseconds);
      isLooking = false;
    }
    // One descriptor is the queue's own wake-up, so only a further one can bring something from
    // another process. Otherwise poll just looks and returns at once.
    const bool waitsForOthers = !milliseconds && descriptors.size() > 1 && !isMessageQueued();
    const int ready =
        ::poll(descriptors.data(), descriptors.size(), waitsForOthers ? WAIT_FOR_DESCRIPTORS : 0);
    // A wait of 500 milliseconds in which nothing comes puts the clock on by 500 at once. Endless
    // waits are counted until something comes, and the thousandth throws.
    if (ready != 0 || isMessageQueued())
      idleWaits = 0;
    else if (milliseconds)
      clock += *milliseconds;
    else if (++idleWaits >= MOST_IDLE_WAITS)
      throw failure_t(PROGRAM_FAILURE, "The program waits for input that will never come");
    return ready;
  }

  // Whether it is that window, or moves with it because that one owns it.
  static bool isIn(window_id_t id, window_id_t family) {
    while (id != family && findWindow(id)) id = findWindow(id)->options.owner;
    return id == family;
  }

  void noticeWindowUnderPointer() {
    window_id_t under = NO_WINDOW;
    // From the bottom up, so the last hit is the topmost window. The stack must hold open windows
    // only, as the result of findWindow is used unchecked.
    for (const window_id_t id : stack)
      if (findWindow(id)->clientBox().contains(pointer)) under = id;
    if (std::exchange(pointed, under) != under && grab == NO_WINDOW) reportPointer();
  }

  // A pressed button ties the pointer to its window until a release, so positions may lie outside
  // the client area.
  window_t* pointerWindow() const { return findWindow(grab != NO_WINDOW ? grab : pointed); }

  void reportPointer() {
    if (const window_t* window = pointerWindow()) reportMove(window->id, pointerIn(*window), modifiers);
  }

  // Who answers what has come up has seen it first.
  void react() {
    if (std::exchange(isLooking, false)) clock += REACTION;
  }

  void useButton(message_kind_t kind, button_t button) {
    const window_t* window = pointerWindow();
    if (!window) return;
    const bool isPress = kind == message_kind_t::button_down;
    if (isPress) react();
    // The window was looked up above, so the release still goes to where the press was.
    grab = isPress ? window->id : NO_WINDOW;
    if (isPress) keyboard = window->id;
    reportButton({kind, window->id, pointerIn(*window), button, 0, false, modifiers},
                 clock + pausesBetweenClicks);
  }

  void useKey(message_kind_t kind, int key, int character) {
    react();
    if (key == KEY_SHIFT) modifiers.shift = kind == message_kind_t::key_down;
    if (key == KEY_CONTROL) modifiers.control = kind == message_kind_t::key_down;
    reportKey({kind, keyboard, {}, {}, key, isNavigationKey(key), modifiers}, character);
  }

  memory_screen_t& owner;
  std::vector<window_id_t> stack;  // the shown windows, the topmost last
  window_id_t keyboard = NO_WINDOW, pointed = NO_WINDOW, grab = NO_WINDOW;
  pixel_t pointer{-1, -1};
  modifiers_t modifiers;
  cursor_shape_t cursor = cursor_shape_t::arrow;
  // pausesBetweenClicks shifts the time of button reports alone; timers, which follow the clock,
  // notice nothing.
  int64_t clock = 0, pausesBetweenClicks = 0;
  int idleWaits = 0;
  bool isLooking = false;  // the program waits, and the user has done nothing since
};

memory_screen_t::memory_screen_t() : user_(std::make_unique<user_t>(*this)) {
  useBackend(user_.get());
}

memory_screen_t::~memory_screen_t() {
  // user_ is destroyed after this body, so the backend is withdrawn while it still exists.
  useBackend(nullptr);
}

void memory_screen_t::move(window_id_t id, pixel_t position) {
  if (const window_t* window = findWindow(id)) user_->warpPointer(*window, position);
}

void memory_screen_t::press(button_t button) {
  user_->useButton(message_kind_t::button_down, button);
}

void memory_screen_t::release(button_t button) {
  user_->useButton(message_kind_t::button_up, button);
}

void memory_screen_t::click(window_id_t window, pixel_t position, button_t button) {
  user_->pausesBetweenClicks += BETWEEN_CLICKS;
  move(window, position);
  press(button);
  release(button);
}

void memory_screen_t::doubleClick(window_id_t window, pixel_t position) {
  click(window, position);
  // Same place and same time as the first press, hence a double click.
  press();
  release();
}

void memory_screen_t::keyDown(int key) {
  user_->useKey(message_kind_t::key_down, key, characterOfKey(key, user_->modifiers.shift));
}

void memory_screen_t::keyUp(int key) {
  user_->useKey(message_kind_t::key_up, key, 0);
}

void memory_screen_t::tap(int key) {
  keyDown(key);
  keyUp(key);
}

void memory_screen_t::type(std::string_view text) {
  for (const unsigned char written : text) {
    const unsigned char character = written == '\n' ? '\r' : written;
    // The character goes along directly, as KEY_OTHER cannot tell '+' from '-', and a capital
    // needs no Shift.
    user_->useKey(message_kind_t::key_down, keyOfCharacter(character), character);
    keyUp(keyOfCharacter(character));
  }
}

void memory_screen_t::resize(window_id_t window, int width, int height) {
  resizeWindow(window, width, height);
}

void memory_screen_t::askToClose(window_id_t window) {
  user_->react();
  postMessage({.kind = message_kind_t::close, .window = window});
}

void memory_screen_t::sendRegistered(window_id_t window, int number) {
  postMessage({.kind = message_kind_t::registered, .window = window, .value = number});
}

void memory_screen_t::advanceClock(int milliseconds) {
  user_->clock += milliseconds;
}

std::vector<window_id_t> memory_screen_t::shownWindows() const {
  return user_->stack;
}

window_id_t memory_screen_t::windowTitled(std::string_view title) const {
  // Searches from the bottom, so the lowest of several windows with one title is found.
  const auto found = std::ranges::find(user_->stack, title, windowTitle);
  return found == user_->stack.end() ? NO_WINDOW : *found;
}

window_id_t memory_screen_t::keyboardWindow() const {
  return user_->keyboard;
}

cursor_shape_t memory_screen_t::cursorShape() const {
  return user_->cursor;
}

surface_t memory_screen_t::picture(colour_t desktop) const {
  surface_t picture(SCREEN.width, SCREEN.height, desktop);
  for (const window_id_t id : user_->stack) {
    const window_t& window = *findWindow(id);
    const pixel_box_t frame = frameBoxOf(id), client = window.clientBox();
    painter_t painter{.target = &picture, .clip = frame, .ink = FRAME_COLOUR};
    painter.fillBox(frame);
    painter.ink = TITLE_COLOUR;
    painter.drawText({client.x, frame.y + FRAME_WIDTH + FONT_ASCENT}, window.options.title);
    painter.copy(window.surface, window.surface.box(), {client.x, client.y});
  }
  return picture;
}

}  // namespace kavit::screen
