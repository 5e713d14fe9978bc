// The cross-hair that follows the pointer over the input viewport. It is drawn with exclusive-or, so whoever
// draws or copies under it takes it away first.
#pragma once

#include "device/viewports/view_id.h"

namespace kavit {

struct viewport_t;

bool vddCrossHairShown();
// Only the input viewport can get it, and only the viewport that has it can lose it. Answers whether it was
// shown. The drawing target, its attributes and its clip stay as they are.
bool vddSetCrossHair(viewport_t& viewport, bool show);
// To where the pointer is now.
void vddMoveCrossHair();

// The cross-hair is away, from whatever viewport, for as long as this lives.
class cross_hair_hidden_t {
 public:
  cross_hair_hidden_t();
  cross_hair_hidden_t(const cross_hair_hidden_t&) = delete;
  cross_hair_hidden_t& operator=(const cross_hair_hidden_t&) = delete;
  ~cross_hair_hidden_t();

 private:
  view_id stream_ = NO_VIEW;
};

namespace device {

// The viewport that has it; null when it is not shown.
viewport_t* crossHairViewport();
void resetCrossHair();

}  // namespace device

}  // namespace kavit
