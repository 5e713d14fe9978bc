// The cross-hair that follows the pointer over the input viewport. It is drawn with exclusive-or, so whoever
// draws or copies under it takes it away first.
#pragma once

namespace kavit {

struct viewport_t;

bool vddCrossHairShown();
// Only the input viewport can get it, and only the viewport that has it can lose it. Answers whether it was
// shown. The drawing target, its attributes and its clip stay as they are.
bool vddSetCrossHair(viewport_t& viewport, bool show);
// To where the pointer is now.
void vddMoveCrossHair();

namespace device {

// Between these the cross-hair is off the screen, but counts as shown. They nest.
void suspendCrossHair();
void resumeCrossHair();

void resetCrossHair();

}  // namespace device

// The cross-hair is away, from whatever viewport, for as long as this lives.
class cross_hair_hidden_t {
 public:
  cross_hair_hidden_t() { device::suspendCrossHair(); }
  cross_hair_hidden_t(const cross_hair_hidden_t&) = delete;
  cross_hair_hidden_t& operator=(const cross_hair_hidden_t&) = delete;
  ~cross_hair_hidden_t() { device::resumeCrossHair(); }
};

}  // namespace kavit
