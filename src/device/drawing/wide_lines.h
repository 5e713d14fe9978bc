// Lines and arcs wider than a pixel. The back end's pen is thin, so they are made of boxes, polygons and
// disks.
#pragma once

#include <optional>

#include "device/drawing/circles.h"

namespace kavit::device {

// A polyline in the viewport's width. Each segment draws the disk at its start, and the last one's end gets
// its disk when this object ends, so that every corner has exactly one.
class wide_line_t {
 public:
  explicit wide_line_t(draw_state_t& state) : state_(state) {}
  wide_line_t(const wide_line_t&) = delete;
  wide_line_t& operator=(const wide_line_t&) = delete;
  ~wide_line_t();

  void vpWideSegment(screen::pixel_t from, screen::pixel_t to);

 private:
  struct disk_t {
    screen::pixel_t centre;
    int radius;
    bool endsPolygon;

    void draw() const { endsPolygon ? vpEndDisk(centre, radius) : vpDisk(centre, radius, true); }
  };

  bool hasRoundEnds() const;
  void drawAlongAxis(screen::pixel_t from, screen::pixel_t to);
  void drawSlanted(screen::pixel_t from, screen::pixel_t to);
  void roundOff(screen::pixel_t from, screen::pixel_t to, int radius);

  draw_state_t& state_;
  std::optional<disk_t> deferredDisk_;
};

// With `alwaysFilled` off, narrow arcs are thin ones side by side, and tight ones a disk.
void vpWideArc(draw_state_t& state, const pixel_arc_t& arc, bool alwaysFilled);

}  // namespace kavit::device
