/*
 * Passes the device's notices on to the class of the viewport they concern. setNoticeTarget comes
 * first and keeps the viewport in target; the resize and expose notices look it up anew, so they
 * do nothing once it is gone. Redraws queued as internal events come in through redrawViewport.
 */
#include "uif/input/notices.h"

#include "uif/core/selection.h"
#include "uif/input/event_routing.h"
#include "uif/input/internal_events.h"

namespace kavit::uif {
namespace {

view_id target = 0;

void redrawViewport(view_id stream) {
  UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (!record) return;
  // Cleared before routing: the record may be gone once the handlers have run.
  record->redrawQueued = false;
  UIFrouteEvent(eventFor(*record, UIF_UPDATE));
}

}  // namespace

void setNoticeTarget(view_id stream) {
  const UIFvpRecord_t* record = UIFfindVpRecord(stream);
  target = record && record->recordClass != UIFrecordClass::none ? stream : 0;
  if (!target) return;
  if (const auto& aboutToChange = viewportClass(record->recordClass).aboutToChange)
    aboutToChange(UIFvpRecord_t(*record));
  else
    UIFcacheSelVp(stream, true);
}

void noticeResized() {
  const UIFvpRecord_t* record = UIFfindVpRecord(target);
  if (!record) return;
  const auto& resized = viewportClass(record->recordClass).resized;
  // A class that answers false ends the target, so an expose notice that follows is ignored.
  if (resized && !resized(UIFvpRecord_t(*record))) target = 0;
}

void noticeExposed(std::optional<UIFrect_t> rect) {
  const UIFvpRecord_t* record = UIFfindVpRecord(target);
  if (!record) return;
  if (const auto& exposed = viewportClass(record->recordClass).exposed)
    exposed(UIFvpRecord_t(*record), rect);
  else
    UIFrequestRedraw(target);
}

void startNotices() {
  target = 0;
  onInternalEvent(internal_event_t::viewportRedraw, redrawViewport);
}

}  // namespace kavit::uif
