/*
 * Keeps a record of what the running search has done and has the view paint it while the search
 * goes on. The callbacks change shown_, damage the places where the picture differs, and call
 * showNow, which draws at once. The end of the search empties the record and damages what it
 * covered, so that the next drawing shows the design without it.
 */
#include "editor/view/search_display.h"

#include "editor/editor.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"
#include "runtime/program/user_interface.h"
#include "runtime/system/system_services.h"
#include "workspace/workspace.h"

namespace kavit::editor {

search_display_t::search_display_t(editor_t& editor)
    : editor_(editor),
      settings_(editor.workspace->debug),
      following_(editor.workspace->router.followers, *this) {}

void search_display_t::regionExplored(const search_t&, const box_t& box, int layer) {
  if (!settings_.showFlood) return;
  shown_.regions.push_back({box, layer});
  editor_.view->damage(box);
  showNow();
  // Whoever asks to stop need not sit the pause out.
  for (int left = settings_.floodDelay; left > 0 && !checkInterrupt(); --left) sleepSeconds(1);
}

void search_display_t::delayFrameChanged(const search_t&, const delay_frame_t& frames) {
  if (!settings_.isActive() || !settings_.showFlood) return;
  shown_.frames = frames;
  showNow();
}

void search_display_t::pointsTraced(const search_t& search, const std::vector<path_point_t>& points) {
  if (!settings_.stopsInSearch()) return;
  // Damaged both before and after the change: the first call covers the old path, which would
  // otherwise stay on the screen, the second the new one.
  damagePath();
  shown_.path = points;
  shown_.colourMap = search.current.net ? search.current.net->colour : colour_maps_t::ALL_NETS;
  damagePath();
  showNow();
}

void search_display_t::searchEnds(const search_t&) {
  damagePath();
  for (const shown_search_t::region_t& region : shown_.regions) editor_.view->damage(region.box);
  shown_ = {};
}

void search_display_t::damagePath() {
  box_t box;
  for (const path_point_t& point : shown_.path) extendBoxByPoint(point.at, box);
  // The larger marker radius is added, since markers reach beyond the points.
  if (!shown_.path.empty()) editor_.view->damage(grownWithinRange(box, PATH_VIA_RADIUS));
}

void search_display_t::showNow() {
  editor_.view->drawChanges();
  flushDisplay();
}

}  // namespace kavit::editor
