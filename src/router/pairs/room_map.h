// Where tracks and vias of the search's current net have room around the way of another one: one look at the
// board, then one bit for each point of the grid.
#pragma once

#include <cstdint>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct search_t;
struct terminal_route_t;

class room_map_t {
 public:
  // The ends are pins of the net.
  room_map_t(const search_t& search, const terminal_route_t& guide, const pad_item_t& start,
             const pad_item_t& end);

  // A cell is a point on a layer. Those of one layer follow each other, row by row.
  size_t cells() const { return marks_.size(); }
  size_t cellsOfLayer() const { return static_cast<size_t>(width_) * static_cast<size_t>(height_); }
  int width() const { return width_; }
  coord_t step() const { return step_; }
  size_t cellAt(point_t at, size_t layerIndex) const;
  point_t pointOf(size_t cell) const;
  const std::vector<layer_t>& layers() const { return layers_; }
  layer_t layerOf(size_t cell) const { return layers_[cell / cellsOfLayer()]; }

  // Never on the border of the map, so that every cell with room has all its neighbours.
  bool hasRoom(size_t cell) const { return !(marks_[cell] & TAKEN) && marks_[cell % cellsOfLayer()] & NEAR; }
  bool takesVia(size_t cell) const { return !(marks_[cell % cellsOfLayer()] & NO_VIA); }
  bool isBesideGuide(size_t cell) const { return marks_[cell] & BESIDE; }

 private:
  // What holds for all layers is marked on the first one.
  enum mark_t : uint8_t { TAKEN = 1, BESIDE = 2, NEAR = 4, NO_VIA = 8 };

  coord_t ruleTo(const item_t& track) const;
  void markGuide(const terminal_route_t& guide);
  void markObstacle(item_t& item);
  template <class Visitor>
  void forEachPoint(const box_t& box, Visitor&& visit);

  const search_t& search_;
  const design_t& design_;
  const net_t& net_;
  std::vector<layer_t> layers_;  // that are routed
  coord_t step_;
  point_t origin_;
  int width_ = 0, height_ = 0;
  std::vector<uint8_t> marks_;
};

}  // namespace kavit
