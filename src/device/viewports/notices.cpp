/*
 * Puts escape sequences into the input for what happens to a viewport, and keeps the rectangles
 * that belong to two of them. The askForRedraw functions choose the notices and vddNotify sends
 * them. A resize adds its rectangle to a queue that vddPopDamageRect empties in order; an exposure
 * sends the one rectangle that vddSetExposedRect stored last, so that call must come first.
 */
#include "device/viewports/notices.h"

#include <algorithm>
#include <deque>

#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

constexpr size_t MOST_DAMAGE_RECTANGLES = 511;

struct notices_t {
  bool on = false;
  std::deque<box_t> damage;
  box_t exposed{{}, {}};
} notices;

}  // namespace

void vddSetDamageNotify(bool on) {
  notices.on = on;
}

void vddPopDamageRect(point_t& lowerLeft, point_t& upperRight) {
  if (notices.damage.empty()) return;
  lowerLeft = notices.damage.front().ll;
  upperRight = notices.damage.front().ur;
  notices.damage.pop_front();
}

void vddNotify(const viewport_t* viewport, unsigned wanted) {
  // While notices are off, or without a viewport, only these two kinds pass; the leading 'v' is
  // dropped with the rest.
  if (!notices.on || !viewport) wanted &= NOTICE_EXPOSED | NOTICE_ENTERED;
  const view_id stream = viewport ? viewport->stream : NO_VIEW;
  const box_t exposed = notices.exposed;

  if (wanted & NOTICE_VIEWPORT) vddPushItem('v', {stream});
  // With the queue full, neither the rectangle nor the sequence is added, so the two stay paired.
  if (wanted & NOTICE_RESIZED && notices.damage.size() < MOST_DAMAGE_RECTANGLES) {
    notices.damage.push_back(vddShownWindow(viewport->state));
    vddPushItem('w');
  }
  if (wanted & NOTICE_EXPOSED) vddPushItem('R', {exposed.ll.x, exposed.ll.y, exposed.ur.x, exposed.ur.y});
  if (wanted & NOTICE_REDRAW) vddPushItem('r');
  if (wanted & NOTICE_ENTERED) vddPushItem('e', {stream});
}

void vddSetExposedRect(viewport_t& viewport, point_t lowerLeft, point_t upperRight) {
  const draw_state_t& state = viewport.state;
  // The two mapping sets may round a pixel apart.
  const int margin = state.lldActive && state.ndcWin == state.ndcLld ? 1 : 0;
  // Needed to turn y around: in a window 600 high from row 0, y 0 is row 599.
  const int lastRow = viewport.top->state.windowBox.bottom() - 1;
  notices.exposed = {winPointerToViewportOf(state, {lowerLeft.x - margin, lastRow - lowerLeft.y + margin}),
                     winPointerToViewportOf(state, {upperRight.x + margin, lastRow - upperRight.y - margin})};
}

void device::askForRedraw(const viewport_t& viewport, bool resized) {
  vddNotify(&viewport, NOTICE_VIEWPORT | NOTICE_REDRAW | (resized ? NOTICE_RESIZED : 0u));
}

void device::askForRedrawWithin(viewport_t& viewport, const box_t& box) {
  const box_t area = upwards(viewport, viewport.state.areaA);
  const box_t damaged{{std::max(box.ll.x, area.ll.x), std::max(box.ll.y, area.ll.y)},
                      {std::min(box.ur.x, area.ur.x), std::min(box.ur.y, area.ur.y)}};
  // A box that covers the whole area leads to an ordinary redraw, not an exposure.
  if (damaged == area) return askForRedraw(viewport);
  vddSetExposedRect(viewport, damaged.ll, damaged.ur);
  vddNotify(&viewport, NOTICE_VIEWPORT | NOTICE_EXPOSED);
}

void device::resetNotices() {
  notices = {};
}

}  // namespace kavit
