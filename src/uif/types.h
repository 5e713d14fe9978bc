// The vocabulary of the user-interface framework: ids, rectangles, actions and what they are told.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <type_traits>
#include <utility>

#include "runtime/point.h"

namespace kavit {

using UIFwindowId_t = int32_t;  // of a window or a pane
using UIFdialogueId_t = int32_t;
using UIFresourceId_t = int32_t;
using UIFfontId_t = int32_t;
using UIFregion_t = int32_t;

// Stands for "none" among all ids.
inline constexpr int32_t UIF_NONE = -32767;

using UIFpoint_t = point_t;

// Both corners belong to the rectangle. In the world y points up, so topL has the larger y; on the screen it
// points down.
struct UIFrect_t {
  UIFpoint_t topL, botR;
  friend bool operator==(const UIFrect_t&, const UIFrect_t&) = default;
};

// Action types: one bit each, so that a mask names several. Behind each stands what a window's action is
// told.
inline constexpr int UIF_CLICK = 0x1;             // window, x, y, modifiers
inline constexpr int UIF_DOUBLE_CLICK = 0x2;      // window, x, y, modifiers
inline constexpr int UIF_START_DRAG = 0x4;        // window, x, y, modifiers
inline constexpr int UIF_END_DRAG = 0x8;          // window, x, y, modifiers
inline constexpr int UIF_MOVE = 0x10;             // window, x, y, modifiers
inline constexpr int UIF_ACTIVATE = 0x20;         // window, 1 entered or 0 left
inline constexpr int UIF_CLOSE = 0x40;            // window
inline constexpr int UIF_UPDATE = 0x80;           // window, damage region, 1 after a resize
inline constexpr int UIF_LATE_UPDATE = 0x100;     // the same, after the update actions; not while panning
inline constexpr int UIF_INPUT = 0x200;           // window, key code 0 to 255
inline constexpr int UIF_GENERAL = 0x400;         // window, x, y, modifiers
inline constexpr int UIF_MENU_SELECTION = 0x800;  // window, menu, item
inline constexpr int UIF_MOUSE_DOWN = 0x1000;     // window, x, y, modifiers
inline constexpr int UIF_CHOSEN = 0x2000;         // events only: a menu item; for a dialogue, "open"
inline constexpr int UIF_NOTIFIED = 0x4000;  // events only: an application event; for a dialogue, "close"
inline constexpr int UIF_HORIZONTAL_SCROLL = 0x8000;  // window, scroll code, value, size
inline constexpr int UIF_ABORT = 0x10000;             // window
inline constexpr int UIF_VERTICAL_SCROLL = 0x20000;   // window, scroll code, value, size
inline constexpr int UIF_ZOOM = 0x40000;              // window, zoom code
inline constexpr int UIF_CONTEXT = 0x80000;           // window: it became the active one

// Modifier bits.
inline constexpr int UIF_META_KEY = 1;
inline constexpr int UIF_CONTROL_KEY = 2;
inline constexpr int UIF_MIDDLE_BUTTON = 4;  // also the left button with Control

// Key codes beyond the characters. Function keys count down from 255.
inline constexpr int UIF_KEY_HELP = 187;
inline constexpr int UIF_KEY_ZOOM_OUT = 188;
inline constexpr int UIF_KEY_ZOOM_IN = 189;
inline constexpr int UIF_KEY_PAN_DOWN = 190;
inline constexpr int UIF_KEY_PAN_UP = 191;
inline constexpr int UIF_KEY_PAN_RIGHT = 192;
inline constexpr int UIF_KEY_PAN_LEFT = 193;

// Something to call when the user acts. It is made from any function that takes as many of the (up to four)
// numbers as it cares for, and answers non-zero or true when nobody else need be asked.
class UIFaction_t {
 public:
  UIFaction_t() = default;
  UIFaction_t(std::nullptr_t) {}
  template <class F>
  requires(!std::same_as<F, UIFaction_t> &&
           (std::invocable<F&, int, int, int, int> || std::invocable<F&, int, int, int> ||
            std::invocable<F&, int, int> || std::invocable<F&, int> || std::invocable<F&>))
      UIFaction_t(F function)
      : function_([function = std::move(function)](int a, int b, int c, int d) mutable {
          return callWithLeading(function, a, b, c, d);
        }) {}

  // For UIFaddScrollBars: the framework's own way to scroll or zoom.
  static UIFaction_t standard() {
    UIFaction_t action;
    action.standard_ = true;
    return action;
  }
  bool isStandard() const { return standard_; }

  explicit operator bool() const { return standard_ || function_; }
  // An empty action answers 0.
  int operator()(int a, int b = 0, int c = 0, int d = 0) const {
    return function_ ? function_(a, b, c, d) : 0;
  }

 private:
  template <class F>
  static int callWithLeading(F& function, int a, int b, int c, int d) {
    if constexpr (std::invocable<F&, int, int, int, int>)
      return function(a, b, c, d);
    else if constexpr (std::invocable<F&, int, int, int>)
      return function(a, b, c);
    else if constexpr (std::invocable<F&, int, int>)
      return function(a, b);
    else if constexpr (std::invocable<F&, int>)
      return function(a);
    else
      return function();
  }

  std::function<int(int, int, int, int)> function_;
  bool standard_ = false;
};

}  // namespace kavit
