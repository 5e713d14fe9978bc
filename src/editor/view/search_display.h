// The router's search made visible, for whoever wants to know why it goes the way it does: the regions that
// it has explored, the points that it traces back, and its delay frames.
#pragma once

#include <optional>
#include <vector>

#include "design/interaction/overlay.h"
#include "router/passes/watching/debug_settings.h"
#include "router/passes/watching/route_followers.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

constexpr coord_t PATH_POINT_RADIUS = 6350, PATH_VIA_RADIUS = 25400;

struct shown_search_t {
  struct region_t {
    box_t box;
    int layer;
  };
  std::vector<region_t> regions;
  std::vector<path_point_t> path;
  int colourMap = 0;  // of the path's net
  std::optional<delay_frame_t> frames;
};

class search_display_t : route_progress_t {
 public:
  explicit search_display_t(editor_t& editor);

  const shown_search_t& shown() const { return shown_; }

 private:
  void regionExplored(const search_t&, const box_t& box, int layer) override;
  void delayFrameChanged(const search_t&, const delay_frame_t& frames) override;
  void pointsTraced(const search_t& search, const std::vector<path_point_t>& points) override;
  void searchEnds(const search_t&) override;

  void damagePath();
  void showNow();

  editor_t& editor_;
  const debug_settings_t& settings_;
  shown_search_t shown_;
  const following_t following_;
};

}  // namespace kavit::editor
