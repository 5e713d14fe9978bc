// The screen of an X server, with a window manager or without one.
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/cursorfont.h>
#include <cerrno>
#include <chrono>
#include <map>

#include "runtime/failures/failure.h"
#include "screen/backend.h"
#include "screen/font.h"
#include "screen/x11/x11_images.h"
#include "screen/x11/x11_keys.h"

namespace kavit::screen {

namespace {

constexpr long WANTED_EVENTS = KeyPressMask | KeyReleaseMask | ButtonPressMask | ButtonReleaseMask |
                               PointerMotionMask | EnterWindowMask | FocusChangeMask | ExposureMask |
                               StructureNotifyMask;

// The server answers late. What it says from before our last request is out of date.
struct native_state_t {
  // An adopted window is not destroyed on closing. mapped follows the server's events and not our
  // requests; wantsKeyboard is a wish that waits for the window to be mapped.
  bool adopted = false, mapped = false, wantsKeyboard = false;
  // Serial numbers of our latest requests. With placeRequest at 120, a ConfigureNotify of serial
  // 118 is ignored and one of 120 counts.
  unsigned long placeRequest = 0, visibilityRequest = 0;
};

class x11_backend_t : public backend_t {
 public:
  // The members are set up in the order of their declaration, so arrow_ must stay declared before
  // cursor_, which copies it.
  explicit x11_backend_t(Display* display)
      : display_(display),
        images_(display),
        protocols_(XInternAtom(display, "WM_PROTOCOLS", False)),
        deleteWindow_(XInternAtom(display, "WM_DELETE_WINDOW", False)),
        arrow_(XCreateFontCursor(display, XC_left_ptr)),
        watch_(XCreateFontCursor(display, XC_watch)),
        cursor_(arrow_) {
    // Left alone, the library would end the program without its clean-up.
    XSetIOErrorHandler([](Display*) { return 0; });
    // With this handler the failing Xlib call returns to us instead of ending the program. It
    // keeps the address of lost_, so the object must stay where it was made.
    XSetIOErrorExitHandler(
        display, [](Display*, void* lost) { *static_cast<bool*>(lost) = true; }, &lost_);
    // A held key then sends repeated presses without a release before each, so a release means
    // that the key is really up.
    XkbSetDetectableAutoRepeat(display, True, nullptr);
  }
  // The members are destroyed after this, with the connection already closed. The destructor of
  // images_ may therefore make no X calls; it only detaches memory.
  ~x11_backend_t() override { XCloseDisplay(display_); }

  pixel_box_t screenBox() const override {
    const int screen = DefaultScreen(display_);
    return {0, 0, DisplayWidth(display_, screen), DisplayHeight(display_, screen)};
  }

  // The window's entry already holds the wanted state, and place, open and retitle read it from
  // there.
  void carryOut(window_request_t request, window_t& window) override {
    const Window native = window.nativeNumber;
    switch (request) {
      case window_request_t::open:
        return open(window);
      case window_request_t::close:
        return close(native);
      case window_request_t::place:
        return place(window);
      case window_request_t::show:
      case window_request_t::hide:
      case window_request_t::iconify:
        return changeVisibility(request, native);
      case window_request_t::raise:
        XRaiseWindow(display_, native);
        return;
      case window_request_t::lower:
        XLowerWindow(display_, native);
        return;
      case window_request_t::take_keyboard:
        return takeKeyboard(native);
      case window_request_t::retitle:
        return nameWindow(native, window.options.title);
    }
  }

  bool adopt(window_t& window) override {
    XWindowAttributes attributes;
    // Fails for a number that is no window. Nothing has been changed by then, so the caller can
    // just drop its entry.
    if (!XGetWindowAttributes(display_, window.nativeNumber, &attributes)) return false;
    window.options.box = placeOnServer(window, attributes.width, attributes.height);
    window.shown = attributes.map_state == IsViewable;
    // The window may have been mapped long ago, and then no MapNotify will come to tell us, so the
    // state is taken from its attributes.
    natives_[window.nativeNumber] = {.adopted = true, .mapped = window.shown};
    // Only one program can have the buttons of a window, and asking for them may fail.
    XSelectInput(display_, window.nativeNumber, WANTED_EVENTS & ~ButtonPressMask);
    // If another program has the buttons, the server refuses this request as a whole and the mask
    // of the call before stays in force: keys, motion and exposures still arrive.
    XSelectInput(display_, window.nativeNumber, WANTED_EVENTS);
    return true;
  }

  void present(const window_t& window, const pixel_box_t& box) override {
    // Once the connection is lost there is nothing to send to; collectInput reports the loss.
    if (lost_) return;
    // The clipping keeps the sender from reading rows and columns that the surface does not have.
    images_.send(window.nativeNumber, window.surface, intersection(box, window.surface.box()), colourTable());
    XFlush(display_);
  }

  // False keeps the events that arrive meanwhile in the queue for collectInput.
  void sync() override { XSync(display_, False); }

  pixel_t pointerIn(const window_t& window) override {
    Window root, child;
    pixel_t onRoot, position;
    unsigned state;
    XQueryPointer(display_, window.nativeNumber, &root, &child, &onRoot.x, &onRoot.y, &position.x,
                  &position.y, &state);
    return position;
  }

  void warpPointer(const window_t& window, pixel_t position) override {
    // With None as the source the pointer moves wherever it was before, and the position counts
    // from the corner of the client area.
    XWarpPointer(display_, None, window.nativeNumber, 0, 0, 0, 0, position.x, position.y);
  }

  void setCursorShape(cursor_shape_t shape) override {
    const Cursor wanted = shape == cursor_shape_t::wait ? watch_ : arrow_;
    if (wanted == cursor_) return;
    // Windows opened later take their cursor from here.
    cursor_ = wanted;
    for (const auto& [native, state] : natives_) XDefineCursor(display_, native, cursor_);
    // Without this the request could lie in the output buffer for as long as the program works
    // without looking for events.
    XFlush(display_);
  }

  // A window manager gives a window its place on the root when it lets go of it, and takes it from there
  // again.
  void showForeignWindow(uint64_t nativeNumber, bool shown) override {
    if (shown)
      XMapWindow(display_, nativeNumber);
    else
      XWithdrawWindow(display_, nativeNumber, DefaultScreen(display_));
    XFlush(display_);
  }

  void ringBell() override { XBell(display_, 0); }

  void registerMessage(const char* name) override { registered_ = XInternAtom(display_, name, False); }

  int64_t now() const override {
    using namespace std::chrono;
    // A steady clock does not jump when the time of day is set. Its start is arbitrary, so only
    // differences mean something.
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
  }

  void collectInput() override {
    // XPending also sends what is buffered and reads from the connection, which is where a loss
    // may show. lost_ is therefore asked before each turn and once more after the loop.
    while (!lost_ && XPending(display_) > 0) {
      XEvent event;
      XNextEvent(display_, &event);
      if (event.type == MappingNotify)
        XRefreshKeyboardMapping(&event.xmapping);
      else if (window_t* window = findNativeWindow(event.xany.window))
        take(event, *window);
    }
    if (lost_) fatalError(ERROR_READING_FILE, "the connection to the display is lost");
  }

  int sleep(std::span<pollfd> descriptors, std::optional<int> milliseconds) override {
    // Xlib may have read events into its own queue already. poll would not see those and could
    // wait although there is input.
    if (lost_ || XPending(display_) > 0) return 0;
    std::vector<pollfd> all(descriptors.begin(), descriptors.end());
    // The connection goes last, so that the caller's descriptors keep their places and can be
    // copied back from the front. It counts in the result too: 1 may mean that just the display
    // has something. No time given becomes -1, which waits without limit.
    all.push_back({ConnectionNumber(display_), POLLIN, 0});
    const int ready = ::poll(all.data(), all.size(), milliseconds.value_or(-1));
    std::copy_n(all.begin(), descriptors.size(), descriptors.begin());
    return ready;
  }

 private:
  void open(window_t& window) {
    const window_options_t& options = window.options;
    const pixel_box_t box = window.clientBox();
    // The server itself fills uncovered parts with the background pixel. The gravity keeps the old
    // picture in the top left corner on a change of size, and override_redirect keeps the window
    // manager away from a borderless window.
    XSetWindowAttributes attributes{
        .background_pixel = images_.pixelValueOf(colourTable()[options.background]),
        .bit_gravity = NorthWestGravity,
        .event_mask = WANTED_EVENTS,
        .override_redirect = options.borderless,
        .cursor = cursor_};
    const Window native =
        XCreateWindow(display_, DefaultRootWindow(display_), box.x, box.y, box.width, box.height, 0,
                      CopyFromParent, InputOutput, nullptr,
                      CWBackPixel | CWBitGravity | CWEventMask | CWOverrideRedirect | CWCursor, &attributes);
    // hintPlace below needs this number, and so does collectInput to match events with the window.
    // The window is not mapped here, so it stays hidden.
    window.nativeNumber = native;
    natives_[native] = {};

    XClassHint names{program_invocation_short_name, program_invocation_short_name};
    XSetClassHint(display_, native, &names);
    XWMHints hints{.flags = InputHint, .input = True};
    XSetWMHints(display_, native, &hints);
    // With this protocol a click on the close button arrives as a message that the program can
    // answer in its own way, instead of the window manager cutting the connection.
    XSetWMProtocols(display_, native, &deleteWindow_, 1);
    nameWindow(native, options.title);
    // An owner that is no longer open is passed over, and the window stands on its own.
    if (const window_t* owner = findWindow(options.owner))
      XSetTransientForHint(display_, native, owner->nativeNumber);
    hintPlace(window);
  }

  // The server takes this for Latin-1.
  void nameWindow(Window native, const std::string& title) {
    XStoreName(display_, native, inFontCodes(title).c_str());
  }

  // An adopted window belongs to another program, so we merely stop listening to it.
  void close(Window native) {
    if (natives_[native].adopted)
      XSelectInput(display_, native, NoEventMask);
    else
      XDestroyWindow(display_, native);
    natives_.erase(native);
    XFlush(display_);
  }

  // Static gravity: the client area is what stays in place, whatever frame is put around it. Menus and a text
  // behind them need some width.
  void hintPlace(const window_t& window) {
    constexpr int LEAST_WIDTH = 500;
    const pixel_box_t box = window.clientBox();
    const bool isFixed = window.options.fixedSize;
    // A width of 800 may shrink to 500, while one of 300 may not shrink at all. For a fixed size,
    // least and largest are both the present size; otherwise the largest is filled in but not
    // flagged, and so has no effect.
    XSizeHints hints{.flags = USPosition | USSize | PWinGravity | PMinSize | (isFixed ? PMaxSize : 0),
                     .x = box.x,
                     .y = box.y,
                     .width = box.width,
                     .height = box.height,
                     .min_width = isFixed ? box.width : std::min(box.width, LEAST_WIDTH),
                     .min_height = isFixed ? box.height : 1,
                     .max_width = box.width,
                     .max_height = box.height,
                     .win_gravity = StaticGravity};
    XSetWMNormalHints(display_, window.nativeNumber, &hints);
  }

  void place(const window_t& window) {
    const pixel_box_t box = window.clientBox();
    // The new limits go first, or a window manager could hold a window of fixed size to its old
    // ones.
    hintPlace(window);
    // Must stand directly before the move: any request in between would take this number.
    natives_[window.nativeNumber].placeRequest = NextRequest(display_);
    XMoveResizeWindow(display_, window.nativeNumber, box.x, box.y, box.width, box.height);
  }

  // A window manager may put the window inside a frame of its own, so coordinates relative to the
  // parent are of no use. The corner is translated to the root, and the client offset is taken off
  // again: a client area at 110 with an offset of 4 gives 106.
  pixel_box_t placeOnServer(const window_t& window, int width, int height) {
    pixel_t corner;
    Window child;
    XTranslateCoordinates(display_, window.nativeNumber, DefaultRootWindow(display_), 0, 0, &corner.x,
                          &corner.y, &child);
    return {corner.x - window.clientOffset().x, corner.y - window.clientOffset().y, width, height};
  }

  void changeVisibility(window_request_t request, Window native) {
    // For iconify this is the number of the first request made there, so the events of those that
    // follow count as well.
    natives_[native].visibilityRequest = NextRequest(display_);
    if (request == window_request_t::show)
      XMapWindow(display_, native);
    else if (request == window_request_t::hide)
      XWithdrawWindow(display_, native, DefaultScreen(display_));
    else
      iconify(native);
  }

  // Without a window manager there is no icon to bring it back by, so it comes back at once.
  void iconify(Window native) {
    // Zeroed, so that a failed query reads as no window manager.
    XWindowAttributes root{};
    XGetWindowAttributes(display_, DefaultRootWindow(display_), &root);
    // Only one program at a time can select this mask on the root, and a window manager has to.
    // Finding it set shows that one is running.
    if (root.all_event_masks & SubstructureRedirectMask) {
      XIconifyWindow(display_, native, DefaultScreen(display_));
    } else {
      XUnmapWindow(display_, native);
      XMapWindow(display_, native);
    }
  }

  // Only a window that is on the screen can have it.
  void takeKeyboard(Window native) {
    native_state_t& state = natives_[native];
    // The server refuses the focus for a window that is not on the screen. The wish is kept
    // instead, and takeVisibility calls here again after the MapNotify, which also clears it.
    state.wantsKeyboard = !state.mapped;
    if (state.mapped) XSetInputFocus(display_, native, RevertToPointerRoot, CurrentTime);
  }

  // A handler that runs at once may close the window: such a report comes last.
  void take(XEvent& event, window_t& window) {
    switch (event.type) {
      case MotionNotify:
        return reportMove(window.id, {event.xmotion.x, event.xmotion.y}, modifiersOf(event.xmotion.state));
      case EnterNotify:
        // A window manager that watches the buttons lets the pointer "enter" before each press.
        if (event.xcrossing.mode == NotifyNormal)
          reportMove(window.id, {event.xcrossing.x, event.xcrossing.y}, modifiersOf(event.xcrossing.state));
        return;
      case ButtonPress:
      case ButtonRelease:
        return takeButton(event.xbutton, window.id);
      case KeyPress:
      case KeyRelease:
        return takeKey(event.xkey, window.id);
      case FocusOut:
        return reportFocusLost(window.id);
      case Expose:
        // The surface still has the picture, so no handler has to paint; the next showChanges
        // sends the box again.
        return window.surface.markChanged(
            {event.xexpose.x, event.xexpose.y, event.xexpose.width, event.xexpose.height});
      case ConfigureNotify:
        // After two quick moves the answer to the first would otherwise put the old place back
        // into the entry.
        if (event.xany.serial >= natives_[window.nativeNumber].placeRequest)
          reportPlace(window, placeOnServer(window, event.xconfigure.width, event.xconfigure.height));
        return;
      case MapNotify:
      case UnmapNotify:
        return takeVisibility(event, window);
      case DestroyNotify:
        // By another program. Its surface is still being painted into, so ours must close it in its own time.
        return postMessage({.kind = message_kind_t::close, .window = window.id});
      case ClientMessage:
        return takeClientMessage(event.xclient, window.id);
    }
  }

  void takeButton(const XButtonEvent& event, window_id_t window) {
    // Button1 to Button3 become 0 to 2. Higher numbers, such as those of the wheel, are left out.
    if (event.button > Button3) return;
    reportButton({.kind = event.type == ButtonPress ? message_kind_t::button_down : message_kind_t::button_up,
                  .window = window,
                  .position = {event.x, event.y},
                  .button = static_cast<button_t>(event.button - Button1),
                  .modifiers = modifiersOf(event.state)},
                 static_cast<int64_t>(event.time));
  }

  void takeKey(XKeyEvent& event, window_id_t window) {
    const pressed_key_t key = keys_.read(event);
    if (key.number == KEY_NONE) return;
    // The event tells how things stood before it.
    const bool isDown = event.type == KeyPress;
    modifiers_t modifiers = modifiersOf(event.state);
    // Pressing Shift arrives with a state that lacks Shift, and releasing it with one that still
    // has it. Both are set right here, so that the message tells how things stand after the event.
    if (key.number == KEY_SHIFT) modifiers.shift = isDown;
    if (key.number == KEY_CONTROL) modifiers.control = isDown;
    reportKey({.kind = isDown ? message_kind_t::key_down : message_kind_t::key_up,
               .window = window,
               .value = key.number,
               .extended = key.extended,
               .modifiers = modifiers},
              key.character);
  }

  void takeVisibility(const XEvent& event, window_t& window) {
    native_state_t& state = natives_[window.nativeNumber];
    // Even an outdated event sets this, as it does tell what the server did; only the report below
    // depends on the serial. If a window is hidden and shown again with request 200, an
    // UnmapNotify of serial 198 is not reported.
    state.mapped = event.type == MapNotify;
    // Before the report, whose handler may close the window and with it remove this state.
    if (state.mapped && state.wantsKeyboard) takeKeyboard(window.nativeNumber);
    if (event.xany.serial >= state.visibilityRequest) reportShown(window, state.mapped);
  }

  void takeClientMessage(const XClientMessageEvent& event, window_id_t window) {
    // Posted and not carried out: the window stays open until the program closes it.
    if (event.message_type == protocols_ && static_cast<Atom>(event.data.l[0]) == deleteWindow_)
      postMessage({.kind = message_kind_t::close, .window = window});
    else if (event.message_type == registered_)
      postMessage(
          {.kind = message_kind_t::registered, .window = window, .value = static_cast<int>(event.data.l[0])});
  }

  Display* display_;
  image_sender_t images_;
  key_reader_t keys_;
  Atom protocols_, deleteWindow_, registered_ = None;
  Cursor arrow_, watch_, cursor_;
  // Has an entry for each window opened or adopted here, until close erases it.
  std::map<Window, native_state_t> natives_;
  bool lost_ = false;
};

}  // namespace

std::unique_ptr<backend_t> connectToXServer(const std::string& displayName) {
  Display* display = XOpenDisplay(displayName.empty() ? nullptr : displayName.c_str());
  if (!display) return nullptr;
  // Set before the backend is made, because its image sender counts errors to find out whether
  // shared memory works. Xlib's own handler would end the program at the first one.
  XSetErrorHandler(countXError);
  return std::make_unique<x11_backend_t>(display);
}

}  // namespace kavit::screen
