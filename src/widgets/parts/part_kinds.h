// The words that widgets and the framework share: the states of an item, and the kinds of parts that items
// are made of. A pick names a part by its item and its kind.
#pragma once

#include <cstdint>

namespace kavit {

enum class wgt_item_state_t { normal = 0, selected = 2, disabled = 4, disabledSelected = 6 };

constexpr wgt_item_state_t wgtItemState(bool enabled, bool selected) {
  return static_cast<wgt_item_state_t>((enabled ? 0 : 4) + (selected ? 2 : 0));
}
constexpr bool wgtIsSelected(wgt_item_state_t state) {
  return state == wgt_item_state_t::selected || state == wgt_item_state_t::disabledSelected;
}
constexpr bool wgtIsDisabled(wgt_item_state_t state) {
  return state == wgt_item_state_t::disabled || state == wgt_item_state_t::disabledSelected;
}

// One of the values below, or for a table's cell the cell's value.
using wgt_part_kind_t = int32_t;

namespace wgt_part {
enum : wgt_part_kind_t {
  defaultBackground = -11,  // of a default button, with its ring
  background = -10,         // erases an item; for buttons, icons and labels also what is picked
  table = -1,

  checkOff = 1,
  checkOn = 2,
  checkPick = 3,
  checkOffDisabled = 4,
  checkOnDisabled = 5,

  radioOff = 11,
  radioOn = 12,
  radioPick = 13,
  radioOffDisabled = 14,
  radioOnDisabled = 15,

  button = 21,  // also an entry of the top bar
  buttonPressed = 22,
  entryPick = 23,  // a row of a menu, an entry of the top bar
  buttonDisabled = 24,
  defaultButton = 25,
  defaultButtonDisabled = 26,
  defaultButtonPressed = 27,

  label = 33,
  labelDisabled = 35,

  // The pressed look of an arrow or an end mark is the kind after it.
  upArrow = 40,
  downArrow = 42,
  leftArrow = 44,
  rightArrow = 46,
  slider = 48,
  trough = 50,
  troughAbove = 51,
  troughBelow = 52,
  troughLeft = 53,
  troughRight = 54,
  endArea = 55,
  topEnd = 70,
  bottomEnd = 72,
  leftEnd = 74,
  rightEnd = 76,

  titleFrame = 59,
  title = 60,
  titleSelected = 61,
  titleLeftButton = 62,
  titleLeftButtonPressed = 63,
  titleLeftButtonPick = 64,
  titleRightButton = 66,
  titleRightButtonPressed = 67,
  titleRightButtonPick = 68,

  iconButton = 91,
  iconButtonPressed = 92,
  toggleOff = 95,
  toggleOffDisabled = 96,
  toggleOn = 97,
  toggleOnDisabled = 98,

  topBarBackground = 100,
  menu = 110,

  paletteIcon = 130,
  paletteIconDisabled = 131,
  paletteIconSelected = 132,
  paletteIconSelectedDisabled = 133,
};
}  // namespace wgt_part

}  // namespace kavit
