/*
 * Keeps one record for each viewport stream and one set of handlers for each record class, both in
 * the file-wide `records`. UIFregisterVp enters a record and takes its parent from the device; the
 * lookups then climb from parent to parent to find the window or owner that a viewport belongs to.
 * Visibility and redraw requests pass through flags in the record, so that repeated ones reach
 * neither the device nor the event queue. A record pointer holds until its stream is unregistered
 * or everything is reset.
 */
#include "uif/core/viewport_records.h"

#include <map>
#include <utility>

#include "device/device.h"
#include "uif/core/call_frame.h"
#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/input/internal_events.h"
#include "uif/windows/geometry.h"

namespace kavit {
namespace uif {
namespace {

constexpr const char* START_UP_VIEWPORT = "gra$graphics$init";

struct records_t {
  std::map<view_id, UIFvpRecord_t> byStream;  // handles count up, so the oldest comes first
  std::map<UIFrecordClass, viewport_class_t> classes;
  view_id startUpViewport = 0;
  bool applicationVisible = true;
} records;

// It is never shown. It gives the input a graphics stream before there is a window.
void openInitGraphicsViewport() {
  const pixel_size_t screen = screenSize();
  const UIFframeSizes_t& frame = uifFrameWidths();
  // The corners leave room for the frame and one pixel inside it. With a screen 1000 high, a title
  // bar of 20 and borders of 4, they are (0, 975) and (9, 1000).
  const pixel_box_t box = {{0, screen.height - 1 - frame.titleBar - frame.bottom},
                           {frame.left + frame.right + 1, screen.height}};
  const std::string name = START_UP_VIEWPORT;
  if (!vcfDefineViewport(name + "=graphics:" + cornersText(UIFpixelsToPercent(box, screen)) +
                         ":border=-1:colours=256:backgnd=0:highlight:track:unmapped:"))
    return;
  records.startUpViewport = vopen(name);
  if (records.startUpViewport)
    UIFregisterVp(records.startUpViewport, UIFrecordClass::none, UIF_NONE, UIF_NONE);
}

void setShown(UIFvpRecord_t& record, bool show) {
  if (std::exchange(record.shown, show) != show) vsetWindowHidden(record.stream, !show);
}

// Anything but a window counts as shown. A window that was hidden by itself stays hidden when the
// application comes back.
bool isMeantToBeShown(const UIFvpRecord_t& record) {
  const UIFwindow_t* window =
      record.recordClass == UIFrecordClass::window ? UIFfindWindow(record.value) : nullptr;
  return !window || window->visible;
}

}  // namespace

std::vector<view_id> registeredViewports() {
  std::vector<view_id> streams;
  for (const auto& [stream, record] : records.byStream) streams.push_back(stream);
  return streams;
}

UIFvpRecord_t* parentRecord(view_id stream) {
  const UIFvpRecord_t* record = UIFfindVpRecord(stream);
  return record ? UIFfindVpRecord(record->parentStream) : nullptr;
}

// A viewport whose parent has no record counts as the top itself. With 9 inside 7 inside 4, all
// registered, 9 leads to 4; without a record for 7 it leads to 9.
UIFvpRecord_t* topLevelRecord(view_id stream) {
  const UIFvpRecord_t* parent = parentRecord(stream);
  return parent ? topLevelRecord(parent->stream) : UIFfindVpRecord(stream);
}

UIFwindowId_t windowAround(view_id stream) {
  const UIFvpRecord_t* top = topLevelRecord(stream);
  return top && top->recordClass == UIFrecordClass::window ? top->value : UIF_NONE;
}

int ownerId(const UIFvpRecord_t& record) {
  if (record.recordClass != UIFrecordClass::scrollBar && record.recordClass != UIFrecordClass::titleBar)
    return record.value;
  const UIFvpRecord_t* parent = parentRecord(record.stream);
  return parent ? parent->value : UIF_NONE;
}

void defineViewportClass(UIFrecordClass recordClass, viewport_class_t handlers) {
  records.classes[recordClass] = std::move(handlers);
}

const viewport_class_t& viewportClass(UIFrecordClass recordClass) {
  // Indexing adds an empty entry for a class that was never defined, so callers need to test only
  // the member they want.
  return records.classes[recordClass];
}

coord_t uifWorldPerPixel(const UIFvpRecord_t& record) {
  const auto& worldPerPixel = viewportClass(record.recordClass).worldPerPixel;
  return worldPerPixel ? std::max<coord_t>(worldPerPixel(record), 1) : 1;
}

void resetViewportRecords() {
  if (records.startUpViewport) {
    vclose(records.startUpViewport);
    vcfDeleteViewport(START_UP_VIEWPORT);
  }
  // This also makes the application count as visible again. Other viewports are only forgotten
  // here, not closed.
  records = {};
}

}  // namespace uif

using namespace uif;

UIFvpRecord_t& UIFregisterVp(view_id stream, UIFrecordClass recordClass, int value, int argument) {
  using enum UIFrecordClass;
  UIFvpRecord_t& record = records.byStream[stream];
  record = {.stream = stream, .recordClass = recordClass, .value = value, .argument = argument};
  if (vgetPaneParent(stream, record.parentStream) != VIEW_OK) record.parentStream = 0;
  record.wantsDoubleClicks =
      recordClass == none || recordClass == dialogue || recordClass == window || recordClass == palette;
  record.releaseAnywhere = recordClass == menu || recordClass == optionMenu;
  // The drawing defaults below go to the selected viewport, so this has to come first.
  UIFcacheSelVp(stream);
  dspMode(DSP_BOTH);
  dspErase(false);
  dspSetRasterOp(DSP_COPY);
  return record;
}

UIFvpRecord_t* UIFfindVpRecord(view_id stream) {
  const auto found = records.byStream.find(stream);
  return found == records.byStream.end() ? nullptr : &found->second;
}

void UIFsetVpRecord(view_id stream, UIFrecordClass recordClass, int value, int argument) {
  UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (!record) return;
  record->recordClass = recordClass;
  record->value = value;
  record->argument = argument;
}

void UIFunregisterVp(view_id stream) {
  const UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (!record) return;
  // Read before the erase, which leaves `record` dangling. The hook runs last, when a lookup of
  // the stream already fails.
  const bool wasTopLevel = !record->parentStream;
  records.byStream.erase(stream);
  if (wasTopLevel) menuHooks().viewportGone(stream);
}

view_id UIFfirstVp() {
  return records.byStream.empty() ? 0 : records.byStream.begin()->first;
}

view_id UIFinputVp() {
  if (records.byStream.empty()) openInitGraphicsViewport();
  return UIFfirstVp();
}

void UIFshowVpWindow(UIFvpRecord_t& record, bool show) {
  // While the application is invisible the request is dropped, not queued.
  // UIFsetApplicationVisible later decides from the window's own `visible`, so that must be up to
  // date.
  if (records.applicationVisible) setShown(record, show);
}

void UIFrequestRedraw(view_id stream) {
  UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (record && !std::exchange(record->redrawQueued, true))
    postInternalEvent(internal_event_t::viewportRedraw, stream);
}

int UIFsetApplicationVisible(bool visible) {
  return traced("UIFsetApplicationVisible", {{"visible", visible}}, [&] {
    if (std::exchange(records.applicationVisible, visible) == visible) return UIF_OK;
    for (auto& [stream, record] : records.byStream)
      if (!record.parentStream && stream != records.startUpViewport)
        setShown(record, visible && isMeantToBeShown(record));
    return UIF_OK;
  });
}

}  // namespace kavit
