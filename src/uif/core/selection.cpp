/*
 * Remembers which viewports are selected for output, so that the display package is called only
 * when something changes. Selecting a window also adds the viewports of its duplicates, and
 * drawing then reaches them all. Between UIFbeginSingleVp and UIFendSingleVp this fan-out is held
 * back. The view stream for graphic input is cached separately.
 */
#include "uif/core/selection.h"

#include <algorithm>
#include <vector>

#include "device/device.h"
#include "runtime/failures/failure.h"
#include "runtime/program/log.h"
#include "uif/core/viewport_records.h"
#include "uif/windows/entry.h"

namespace kavit {
namespace uif {
namespace {

struct selection_t {
  std::vector<view_id> viewports;  // the selected one, then its duplicates; empty when unknown
  bool hasAddedViewports = false;
  int singleDepth = 0;
  view_id ginView = 0;
} selection;

// Widgets select for themselves, so the display package has the last word.
bool cacheIsValid() {
  return !selection.viewports.empty() && selection.viewports.front() == dspInqVp();
}

bool isSelected(view_id viewport) {
  return cacheIsValid() && std::ranges::count(selection.viewports, viewport);
}

void selectAlone(view_id viewport) {
  if (!viewport) {
    logPrintf("dspSelVp(NULL)\n");
    programFailure();
  }
  // Only a change of viewport makes the display package forget the added ones.
  if (std::exchange(selection.hasAddedViewports, false) && dspInqVp() == viewport) dspSelVp(UIFinputVp());
  selection.viewports.assign(1, viewport);
  dspSelVp(viewport);
}

void UIFaddDuplicateVps(const UIFwindow_t& window) {
  for (const UIFwindow_t* duplicate : duplicatesOf(window)) {
    if (!duplicate->viewport) continue;
    // The window's own viewport is added once, ahead of the first duplicate that has a viewport;
    // without such a duplicate the plain selection stands.
    if (!std::exchange(selection.hasAddedViewports, true)) dspAddVp(window.viewport);
    dspAddVp(duplicate->viewport);
    selection.viewports.push_back(duplicate->viewport);
  }
}

}  // namespace

void forgetSelection(view_id viewport) {
  if (!std::ranges::count(selection.viewports, viewport)) return;
  // The added viewports are dropped from the display package first, since the emptied list no
  // longer tells of them.
  if (selection.hasAddedViewports) selectAlone(viewport);
  selection.viewports.clear();
}

void resetSelection() {
  selection = {};
}

}  // namespace uif

using namespace uif;

void UIFcacheSelVp(view_id viewport, bool force) {
  if (force || !isSelected(viewport)) selectAlone(viewport);
}

bool UIFselRecordVp(const UIFwindow_t& window, bool force) {
  if (!window.viewport) return false;
  const bool fansOut = selection.singleDepth == 0;
  if (force || !isSelected(window.viewport)) selectAlone(window.viewport);
  // A window that is already selected together with its duplicates is not added a second time.
  if (fansOut && !selection.hasAddedViewports) UIFaddDuplicateVps(window);
  return true;
}

void UIFselWindowVp(UIFwindowId_t windowId) {
  if (const UIFwindow_t* window = UIFfindWindow(windowId)) UIFselRecordVp(*window);
}

void UIFinvalidateVpCache() {
  // hasAddedViewports is left as it is, so the next selection still makes the display package
  // forget the added viewports.
  selection.viewports.clear();
}

void UIFbeginSingleVp(view_id viewport) {
  // Being among the selected is not enough here: with duplicates in the list, output would reach
  // them too.
  if (!isSelected(viewport) || selection.viewports.size() > 1) selectAlone(viewport);
  ++selection.singleDepth;
}

void UIFendSingleVp() {
  // Pairs may nest: at depth 2 the first end only lowers the count. A surplus end is ignored, and
  // nothing is restored if the display package has since selected something else.
  if (selection.singleDepth == 0 || --selection.singleDepth > 0 || !cacheIsValid()) return;
  const UIFvpRecord_t* record = UIFfindVpRecord(selection.viewports.front());
  if (!record || record->recordClass != UIFrecordClass::window) return;
  const UIFwindow_t* window = UIFfindWindow(record->value);
  // Only a window's main viewport gets its duplicates back, which works because the depth is zero
  // again by now.
  if (window && window->viewport == record->stream) UIFselRecordVp(*window);
}

// The call is skipped only when the request, the cached stream and the one that the device reports
// all agree. A null stream is logged and changes nothing.
void UIFcacheGinSetView(view_id stream, bool force) {
  if (!stream) {
    logFprintf(stderr, "Attempting to ginSetView(NULL)\n");
  } else if (force || stream != selection.ginView || stream != ginGetViewStream()) {
    selection.ginView = stream;
    ginSetView(stream);
  }
}

view_id UIFgetCachedGinView() {
  return selection.ginView;
}

void UIFforgetGinView(view_id stream) {
  // Otherwise the getter would go on returning a stream that is to be forgotten.
  if (selection.ginView == stream) selection.ginView = 0;
}

int UIFselVp(view_id vp) {
  const auto print = [&] { trace("\nvp = 0x%x;\nUIFselVp(vp);\n", static_cast<unsigned>(vp)); };
  return tracedAs("UIFselVp", print, [&] {
    // A zero viewport selects nothing and still answers UIF_OK, so it does not reach the program
    // failure in selectAlone.
    if (vp) UIFcacheSelVp(vp);
    return UIF_OK;
  });
}

int UIFgetVp(UIFwindowId_t windowId, view_id& vp) {
  return traced("UIFgetVp", {{"windowId", windowId}, out("&vp", vp)}, [&] {
    const UIFwindow_t* window = UIFfindWindow(windowId);
    // An unknown window is no error here: the caller has to test vp for zero.
    vp = window ? window->viewport : 0;
    return UIF_OK;
  });
}

int UIFselWin(UIFwindowId_t windowId) {
  const auto select = [](UIFwindow_t& window) { UIFselRecordVp(window); };
  return onWindow("UIFselWin", {{"windowId", windowId}}, windowId, select, UIF_NOT_FOUND);
}

}  // namespace kavit
