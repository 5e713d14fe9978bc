/*
 * Keeps the table of open windows and stands between a program that names them by id and the
 * backend that works on the display. A call looks up the id, brings the entry up to date and lets
 * the backend read the change from there, so the entry must be right first. News from the display
 * comes back through reportPlace and reportShown, which send a message only when size or
 * visibility differs. Painting goes into a window's surface, and showChanges passes the changed
 * boxes on. A screen must be open before a window is opened or adopted.
 */
#include "screen/windows.h"

#include <map>

#include "runtime/failures/failure.h"
#include "screen/backend.h"

namespace kavit::screen {

namespace {

constexpr int SHOW_INTERVAL = 30;  // milliseconds
constexpr int LARGEST_SIDE = 16384;

// The display is owned, the replacement is borrowed and must outlive its use. A map leaves its
// entries where they are while others come and go, so a pointer to a window holds until that
// window is erased.
struct {
  std::unique_ptr<backend_t> display;
  backend_t* replacement = nullptr;
  std::map<window_id_t, window_t> windows;
  window_id_t lastId = NO_WINDOW;
  colour_table_t colours{};
  int64_t lastShown = 0;
} state;

// X refuses a window without width or height, so 0 becomes 1; 20000 becomes 16384.
pixel_box_t withPossibleSize(const pixel_box_t& box) {
  return {box.x, box.y, std::clamp(box.width, 1, LARGEST_SIDE), std::clamp(box.height, 1, LARGEST_SIDE)};
}

// The options must hold the final size by now, because the surface is made from them. closeScreen
// does not reset lastId, so an old id does not come to mean a newer window.
window_id_t enter(window_t window) {
  window.id = ++state.lastId;
  window.surface = surface_t(window.options.box.width, window.options.box.height, window.options.background);
  state.windows.emplace(state.lastId, std::move(window));
  return state.lastId;
}

void request(window_request_t what, window_id_t id) {
  if (window_t* window = findWindow(id)) backend().carryOut(what, *window);
}

// Reported at once, without waiting for the display to confirm it. The report may run a handler
// that closes the window, so it comes last.
void changeVisibility(window_request_t what, window_id_t id) {
  window_t* window = findWindow(id);
  if (!window) return;
  backend().carryOut(what, *window);
  reportShown(*window, what == window_request_t::show);
}

}  // namespace

// --- The screen ---

bool openScreen(const std::string& displayName) {
  if (isScreenOpen()) return true;
  state.display = connectToXServer(displayName);
  if (state.display) openQueue();
  return isScreenOpen();
}

// The windows go first, newest to oldest, because closing them still needs the backend.
void closeScreen() {
  while (!state.windows.empty()) {
    const auto newest = std::prev(state.windows.end());
    backend().carryOut(window_request_t::close, newest->second);
    state.windows.erase(newest);
  }
  state.display.reset();
  state.lastShown = 0;
  closeQueue();
}

bool isScreenOpen() {
  return state.replacement || state.display;
}

backend_t& backend() {
  require(isScreenOpen());
  return state.replacement ? *state.replacement : *state.display;
}

// closeScreen must run before the switch, so that the old backend closes the windows it made.
void useBackend(backend_t* replacement) {
  closeScreen();
  state.replacement = replacement;
  if (replacement) openQueue();
}

pixel_box_t screenBox() {
  return backend().screenBox();
}

// Surfaces hold indices, so nobody has to paint again: marking them whole makes the next
// showChanges send them in the new colours.
void setColourTable(const colour_table_t& table) {
  if (table == state.colours) return;
  state.colours = table;
  for (auto& [id, window] : state.windows) window.surface.markChanged(window.surface.box());
}

const colour_table_t& colourTable() {
  return state.colours;
}

// The changed box is taken from hidden windows too, but not sent; reportShown asks for a paint
// when they appear.
void showChanges() {
  if (!isScreenOpen()) return;
  for (auto& [id, window] : state.windows)
    if (const pixel_box_t changed = window.surface.takeChanged(); window.shown && !changed.empty())
      backend().present(window, changed);
  state.lastShown = screenTime();
}

void showChangesIfDue() {
  if (isScreenOpen() && screenTime() - state.lastShown >= SHOW_INTERVAL) showChanges();
}

void syncScreen() {
  showChanges();
  if (isScreenOpen()) backend().sync();
}

// --- Windows ---

window_t* findWindow(window_id_t id) {
  const auto found = state.windows.find(id);
  return found == state.windows.end() ? nullptr : &found->second;
}

window_t* findNativeWindow(uint64_t nativeNumber) {
  for (auto& [id, window] : state.windows)
    if (window.nativeNumber == nativeNumber) return &window;
  return nullptr;
}

window_id_t openWindow(const window_options_t& options, handler_t handler) {
  window_t window{.options = options, .handler = std::move(handler)};
  window.options.box = withPossibleSize(options.box);
  const window_id_t id = enter(std::move(window));
  request(window_request_t::open, id);
  return id;
}

// The backend fills in box and visibility, from which enter then makes the surface. A window that
// is already in the table is not adopted twice.
window_id_t adoptWindow(uint64_t nativeNumber, handler_t handler) {
  window_t window{.handler = std::move(handler), .nativeNumber = nativeNumber};
  if (findNativeWindow(nativeNumber) || !backend().adopt(window)) return NO_WINDOW;
  const window_id_t id = enter(std::move(window));
  requestPaint(id);
  return id;
}

// The handler is moved out first, since it must outlive the entry. When it hears of the end, the
// id is no longer open and its waiting messages are forgotten.
void closeWindow(window_id_t id) {
  window_t* window = findWindow(id);
  if (!window) return;
  const handler_t handler = std::move(window->handler);
  backend().carryOut(window_request_t::close, *window);
  state.windows.erase(id);
  forgetMessagesOf(id);
  if (handler) handler({.kind = message_kind_t::destroy, .window = id});
}

bool isWindowOpen(window_id_t id) {
  return findWindow(id) != nullptr;
}

uint64_t nativeNumberOf(window_id_t id) {
  const window_t* window = findWindow(id);
  return window ? window->nativeNumber : 0;
}

surface_t* surfaceOf(window_id_t id) {
  window_t* window = findWindow(id);
  return window ? &window->surface : nullptr;
}

pixel_box_t placeOf(window_id_t id) {
  const window_t* window = findWindow(id);
  return window ? window->options.box : pixel_box_t{};
}

// A client area of 100 by 50 gives 100 + 8 - 1 = 107 by 50 + 19 + 8 - 1 - 1 = 75.
pixel_box_t frameBoxOf(window_id_t id) {
  const window_t* window = findWindow(id);
  if (!window || window->options.borderless) return placeOf(id);
  const pixel_box_t& box = window->options.box;
  return {box.x, box.y, box.width + 2 * FRAME_WIDTH - 1,
          box.height + CAPTION_HEIGHT + 2 * FRAME_WIDTH - BORDER_HEIGHT - 1};
}

// The size is compared with the surface, not with the old box, because placeWindow has already
// stored the new one. Only growth of a shown window needs a paint. The message comes last, as its
// handler may close the window.
void reportPlace(window_t& window, const pixel_box_t& box) {
  window.options.box = box;
  surface_t& surface = window.surface;
  if (box.width == surface.width() && box.height == surface.height()) return;
  if (window.shown && (box.width > surface.width() || box.height > surface.height())) requestPaint(window.id);
  surface.resize(box.width, box.height, window.options.background);
  dispatchMessage({.kind = message_kind_t::size, .window = window.id});
}

void placeWindow(window_id_t id, const pixel_box_t& box) {
  window_t* window = findWindow(id);
  if (!window) return;
  window->options.box = withPossibleSize(box);
  backend().carryOut(window_request_t::place, *window);
  reportPlace(*window, window->options.box);
}

void resizeWindow(window_id_t id, int width, int height) {
  placeWindow(id, {placeOf(id).x, placeOf(id).y, width, height});
}

void reportShown(window_t& window, bool shown) {
  if (window.shown == shown) return;
  window.shown = shown;
  if (shown) requestPaint(window.id);
  dispatchMessage({.kind = message_kind_t::show, .window = window.id, .value = shown});
}

void showWindow(window_id_t id) {
  changeVisibility(window_request_t::show, id);
}

void hideWindow(window_id_t id) {
  changeVisibility(window_request_t::hide, id);
}

void iconifyWindow(window_id_t id) {
  changeVisibility(window_request_t::iconify, id);
}

bool isWindowShown(window_id_t id) {
  const window_t* window = findWindow(id);
  return window && window->shown;
}

void raiseWindow(window_id_t id) {
  request(window_request_t::raise, id);
}

void lowerWindow(window_id_t id) {
  request(window_request_t::lower, id);
}

void giveKeyboardTo(window_id_t id) {
  request(window_request_t::take_keyboard, id);
}

void setWindowTitle(window_id_t id, const std::string& title) {
  if (window_t* window = findWindow(id)) window->options.title = title;
  request(window_request_t::retitle, id);
}

std::string windowTitle(window_id_t id) {
  const window_t* window = findWindow(id);
  return window ? window->options.title : std::string();
}

// --- The pointer ---

pixel_t pointerIn(window_id_t id) {
  const window_t* window = findWindow(id);
  return window ? backend().pointerIn(*window) : pixel_t{};
}

void warpPointer(window_id_t id, pixel_t position) {
  const window_t* window = findWindow(id);
  if (!window) return;
  backend().warpPointer(*window, position);
  followWarp(id, position);
}

void showForeignWindow(uint64_t nativeNumber, bool shown) {
  if (isScreenOpen()) backend().showForeignWindow(nativeNumber, shown);
}

void ringBell() {
  if (isScreenOpen()) backend().ringBell();
}

void setCursorShape(cursor_shape_t shape) {
  if (isScreenOpen()) backend().setCursorShape(shape);
}

}  // namespace kavit::screen
