// Clips a filled shape whose edges are lines and arcs. Each contour runs through four half planes in turn,
// edge by edge, so a shape may begin in one flush and end in another.
#pragma once

#include <array>
#include <optional>

#include "display/clipping/clip_output.h"

namespace kavit::display {

class shape_clipper_t {
 public:
  explicit shape_clipper_t(clip_output_t& output) : output_(output) {}

  // Begins a contour, after closing the one before. Nothing is written until it gets an edge.
  void startAt(point_t start);
  void lineTo(point_t end);
  void arcTo(point_t end, point_t centre, length_t radius, bool clockwise);
  // A contour of its own.
  void addDisc(point_t centre, length_t radius);
  void closeContour();
  // Ends the shape, if anything of it could be seen.
  void finish();

 private:
  static constexpr int PLANES = 4;

  struct plane_t {
    std::optional<point_t> first;  // that it has passed on
    point_t last;                  // that it has been given
  };

  void open();
  // The plane of this number gets a vertex or an edge; behind the last plane it is written.
  void begin(int plane, point_t start);
  void line(int plane, point_t end);
  void arc(int plane, const circle_arc_t& edge);
  // The plane passes on the point at which the contour comes into it.
  void enter(int plane, point_t entry);
  void addDiscPieces(const std::vector<circle_piece_t>& pieces);

  clip_output_t& output_;
  std::array<plane_t, PLANES> planes_;
  point_t start_;
  bool opened_ = false;
  bool written_ = false;
};

}  // namespace kavit::display
