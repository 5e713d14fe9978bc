// Selecting a viewport costs orders, so the framework remembers what is selected and skips what is in force.
// UIFcacheSelVp and UIFselWindowVp are in uif/windows.h.
#pragma once

#include "uif/windows.h"

namespace kavit {

struct UIFwindow_t;

// Selects a window's viewport together with its duplicates. False, and nothing selected, when it has none.
bool UIFselRecordVp(const UIFwindow_t& window, bool force = false);
// After anything that selects behind the framework's back, such as making or closing a widget's pane.
void UIFinvalidateVpCache();

// The viewport whose world the pointer is read in.
void UIFcacheGinSetView(view_id stream, bool force = false);
view_id UIFgetCachedGinView();
void UIFforgetGinView(view_id stream);

// While these two bracket it, drawing reaches this viewport alone and not its duplicates.
void UIFbeginSingleVp(view_id viewport);
void UIFendSingleVp();

namespace uif {

class single_viewport_t {
 public:
  explicit single_viewport_t(view_id viewport) { UIFbeginSingleVp(viewport); }
  single_viewport_t(const single_viewport_t&) = delete;
  single_viewport_t& operator=(const single_viewport_t&) = delete;
  ~single_viewport_t() { UIFendSingleVp(); }
};

// A viewport closes.
void forgetSelection(view_id viewport);
void resetSelection();

}  // namespace uif
}  // namespace kavit
