// The widgets that show a dialogue's items, and keeping them in line with the items. For a dialogue that is
// not on the screen all of this does nothing.
#pragma once

#include <optional>

#include "uif/dialogues/item.h"
#include "uif/drawing/attributes.h"
#include "uif/events.h"
#include "widgets/widgets.h"

namespace kavit::uif {

// Makes a dialogue's viewport the one that is drawn and picked in. False when it has none.
class canvas_t {
 public:
  explicit canvas_t(const dialogue_t& dialogue);
  explicit operator bool() const { return view != 0; }

  const view_id view;

 private:
  std::optional<widget_drawing_t> inWindow_;
};

// The frame and the widgets of all items, for a viewport that has none yet.
void uifBuildDialogue(dialogue_t& dialogue);
void uifRedrawDialogue(dialogue_t& dialogue);

// What lies under the pointer of an event.
std::optional<dtl_pick_t> pickInDialogue(const dialogue_t& dialogue, const UIFevent_t& event);

// Selected or pressed, or not.
void uifShowItemState(const UIFdlgItem_t& item, bool on);
void uifShowItemSensitivity(UIFdlgItem_t& item);
void uifShowItemVisibility(UIFdlgItem_t& item);
// After its text or its entries have changed.
void uifRebuildItem(UIFdlgItem_t& item);

// Where a text would lie in the font of dialogues, in the selected viewport.
box_t dialogueTextBox(point_t origin, std::string_view text);
point_t uifTextItemPosition(const UIFdlgItem_t& field);

// What the widgets ask when they draw.
wgt_label_t uifTextFieldQuery(view_id view, int resId);
wgt_icon_look_t uifIconColourQuery(view_id view, int resId);

}  // namespace kavit::uif
