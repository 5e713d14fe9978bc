// What the search for one connection tells whoever plugs itself in, such as a display of what it explores.
#pragma once

#include <vector>

#include "design/interaction/overlay.h"

namespace kavit {

struct search_node_t;
struct search_t;

struct path_point_t {
  point_t at;
  layer_t layer = 0;
  friend bool operator==(const path_point_t&, const path_point_t&) = default;
};

class search_news_t {
 public:
  virtual ~search_news_t() = default;

  virtual void searchStarts(const search_t&) {}
  virtual void nodeExpands(const search_t&, const search_node_t&) {}  // just before
  virtual void regionExplored(const search_t&, const box_t&, int /*layer*/) {}
  virtual void delayFrameChanged(const search_t&, const delay_frame_t&) {}
  virtual void pointsTraced(const search_t&, const std::vector<path_point_t>&) {}
  virtual void searchEnds(const search_t&) {}  // its regions, frame and points are gone
};

}  // namespace kavit
