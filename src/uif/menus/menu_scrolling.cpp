/*
 * Moves the highlight of a menu pane with the pointer, and scrolls the pane by pointer or key. A
 * motion over a scroll arrow or its row scrolls by one entry and then has the event repeated, so
 * that scrolling goes on while the pointer rests.
 */
#include "uif/menus/menu_scrolling.h"

#include <cstdlib>
#include <optional>

#include "uif/input/editing_keys.h"
#include "uif/input/focus.h"
#include "uif/input/timers.h"
#include "uif/windows.h"
#include "widgets/widgets.h"

namespace kavit::uif {

namespace {

constexpr int SLOW_STEP_TIME = 21;  // hundredths of a second
constexpr int ENTRIES_IN_A_PAGE = 5;

struct slow_step_t {
  view_id pane;
  int time;
};
std::optional<slow_step_t> lastSlowStep;

// Beside the arrow a menu scrolls slowly enough to be read.
bool isSlowStepDue(view_id pane) {
  const int now = uifElapsed();
  // After a step at time 100 the next is refused up to 120 and allowed at 121. Another pane need
  // not wait.
  if (lastSlowStep && lastSlowStep->pane == pane && now - lastSlowStep->time < SLOW_STEP_TIME) return false;
  lastSlowStep = {pane, now};
  return true;
}

void uifScrollMenu(view_id pane, int entries) {
  UIFcacheSelVp(pane, true);
  // The widgets scroll one entry a call: -5 makes five calls back, and 0 makes none.
  for (int step = 0; step < std::abs(entries); ++step)
    (entries < 0 ? wgtScrollMenuBack : wgtScrollMenuForward)(pane);
}

}  // namespace

bool isScrollArrow(int hit) {
  using namespace wgt_menu_hit;
  return hit == backArrow || hit == forwardArrow || hit == backRow || hit == forwardRow;
}

int entriesScrolledBy(int key) {
  switch (key) {
    case UIF_KEY_PAN_UP:
      return -ENTRIES_IN_A_PAGE;
    case UIF_KEY_PAN_DOWN:
      return ENTRIES_IN_A_PAGE;
    case key::up:
      return -1;
    case key::down:
      return 1;
    default:
      return 0;
  }
}

void uifMenuMotion(const UIFevent_t& event) {
  using namespace wgt_menu_hit;
  const view_id pane = event.stream;
  UIFcacheSelVp(pane, true);
  const int hit = wgtTrackMenu(pane, {event.x, event.y});
  if (!isScrollArrow(hit)) return UIFstopRepeat();
  // When a slow step is not yet due nothing scrolls, but the event is still repeated below;
  // otherwise a resting pointer would never get its next step.
  if (hit == backArrow || hit == forwardArrow || isSlowStepDue(pane))
    uifScrollMenu(pane, hit == backArrow || hit == backRow ? -1 : 1);
  UIFrepeatEvent(event, [pane] { return currentFocus().stream == pane; });
}

void uifMenuScrollKeys(const UIFevent_t& event) {
  uifScrollMenu(event.stream, entriesScrolledBy(event.character));
}

void redrawMenuPane(const UIFevent_t& event) {
  UIFcacheSelVp(event.stream, true);
  wgtMenuExposed(event.stream);
}

}  // namespace kavit::uif
