// What the user sees of the board, as far as selecting, checking and tools depend on it. The editor puts its
// own into design_t::view; without a display everything on a displayed layer is in view.
#pragma once

#include "geometry/types.h"

namespace kavit {

struct design_t;
struct item_t;

class board_view_t {
 public:
  virtual ~board_view_t() = default;

  virtual box_t viewBox() const;
  // How far from the pointer an item may lie and still be picked.
  virtual coord_t pickTolerance(const design_t& design) const;
  // Whether a connection that ends there can be seen to end.
  virtual bool isInView(point_t point) const;
  // Whether the item has a colour on one of its layers, wherever it lies. Never asked for junctions.
  virtual bool isShown(const design_t& design, const item_t& item) const;
  // Brings the point into the middle of the view.
  virtual void centreOn(point_t) {}
  virtual void moveCursorTo(point_t) {}  // the view stays
  // The steps of pointer and cursor keys while a tool runs; 0 lets them move freely again.
  virtual void setCursorGrid(coord_t) {}
};

board_view_t& viewWithoutDisplay();

// Junctions never are. A connection needs an end in view, unless any place will do.
bool isObjectVisible(const design_t& design, const item_t& item, bool anyPlace = false);

}  // namespace kavit
