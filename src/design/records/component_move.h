// Moves, turns and flips placed components with everything that belongs to them.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "design/items/item.h"
#include "design/records/moving_items.h"

namespace kavit {

struct component_t;

// A component on its way. While this lasts its items are off the board, so that they can be checked against
// what is there; afterwards they are back.
class component_move_t {
 public:
  // withRouting: loose routing moves along, from the pads to the next via or junction. withBondPads: so do
  // those of no component that its wires end on.
  component_move_t(design_t& design, component_t& component, bool withRouting, bool withBondPads = true);
  component_move_t(const component_move_t&) = delete;
  component_move_t& operator=(const component_move_t&) = delete;
  ~component_move_t();

  void moveTo(point_t position);
  void turnTo(float angle);
  // With the alternate of its package that it has there. False, and nothing has changed, when a connected pad
  // or a wire bond cannot be on that side, or copper of the component belongs to a net.
  bool putOnSide(int side, const std::string& alternate);
  // After the component's record was replaced.
  void followRecord();

  const std::vector<item_t*>& items() const { return items_.list(); }
  const std::vector<item_t*>& wireBonds() const { return wireBonds_; }  // from its pads; they stretch
  box_t extent() const;

 private:
  void takeWireBonds(const item_t& pad, bool withBondPads);
  void takeRouting(const item_t& pad);
  bool replaceItems(bool mayLosePads);
  void replaceItem(item_t* old, item_t* replacement);
  point_t turnedPosition(const item_t& item, point_t centre, float angle) const;
  void turnCompanions(float angle);
  void keepOnCopper(item_t& junction);
  void arrive();
  bool wireBondsFit(int side) const;

  design_t& design_;
  component_t& component_;
  moving_items_t items_;
  std::vector<item_t*> wireBonds_;
};

// Whether a component is clear of the rest of the board. Without one it may lie anywhere.
using move_check_t = std::function<bool(const component_move_t&)>;

void moveComponentTo(design_t& design, component_t& component, point_t position);
// Both leave the component as it was, and return false, when the check fails or it cannot be on that side. Nor
// can it when its copper would belong to a net there.
bool rotateComponent(design_t& design, component_t& component, float angle, const move_check_t& isClear = {});
bool setComponentSide(design_t& design, component_t& component, int side, const move_check_t& isClear = {});
// Puts everything where the component's record says, after a delta has replaced it.
void applyComponentSide(design_t& design, component_t& component);
// The alternate of its package that a component has on a side; the one that it has now when there is no pair.
std::string alternateOnSide(const design_t& design, const component_t& component, int side);

}  // namespace kavit
