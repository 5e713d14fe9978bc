// The frame of an entry that works on one window.
#pragma once

#include <type_traits>

#include "uif/core/call_frame.h"
#include "uif/windows/window.h"

namespace kavit::uif {

// Runs the work on the record of the id. Work without a result has succeeded.
template <class Work>
int withWindow(UIFwindowId_t id, Work&& work, int whenMissing = UIF_WINDOW_NOT_FOUND) {
  UIFwindow_t* window = UIFfindWindow(id);
  if (!window) return whenMissing;
  if constexpr (std::is_void_v<decltype(work(*window))>) {
    work(*window);
    return UIF_OK;
  } else {
    return work(*window);
  }
}

// The same as a traced entry.
template <class Work>
int onWindow(call_name_t call, arguments_t arguments, UIFwindowId_t id, Work&& work,
             int whenMissing = UIF_WINDOW_NOT_FOUND) {
  return traced(call, arguments, [&] { return withWindow(id, work, whenMissing); });
}

// The same, for work that needs the window to be open.
template <class Work>
int withOpenWindow(UIFwindowId_t id, Work&& work) {
  return withWindow(
      id, [&](UIFwindow_t& window) { return window.opened ? withWindow(id, work) : UIF_NOT_OPENED; });
}

template <class Work>
int onOpenWindow(call_name_t call, arguments_t arguments, UIFwindowId_t id, Work&& work) {
  return traced(call, arguments, [&] { return withOpenWindow(id, work); });
}

}  // namespace kavit::uif
