/*
 * Turns a form_template_t into a dialogue of the framework and wraps the calls that work on it.
 * form_builder_t computes the pixel rectangles and items; the constructor then puts the window
 * where it was last left, creates the dialogue and routes its events to one action. The destructor
 * stores the window's place and frees the dialogue. The other methods reach the dialogue through
 * its id, so the id must not be shared by two forms that live at once.
 */
#include "bulkrun/windows/form.h"

#include <cstdio>

#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "screen/windows.h"
#include "uif/dialogues/text_editing.h"

namespace kavit::bulkrun {

namespace {

constexpr const char* INI_SECTION = "Bulkrun";
// Rows belong to a column inside the list, whose id is the list's plus 500. Frame lines are
// numbered from 800. The ids in a template must keep clear of both.
constexpr UIFresourceId_t COLUMN_OFFSET = 500, FIRST_LINE = 800;
constexpr int CHARACTER_WIDTH = 8, FIELD_HEIGHT = 12;
constexpr int GROUP_COLOUR = 124;

// Pixels for a unit, chosen so that the longest label fits.
constexpr int across(int units) {
  // The product comes first because the division drops the rest: 7 units give 84 / 5 = 16 pixels,
  // while 12 / 5 taken first would give 14.
  return units * 12 / 5;
}
constexpr int down(int units) {
  return units * 2;
}

class form_builder_t {
 public:
  form_builder_t(const form_template_t& layout, const std::string& title)
      : height_(down(layout.place.height)) {
    const place_t& place = layout.place;
    const point_t corner{across(place.x), down(place.y)};
    form = {.id = form_t::WHOLE,
            .rect = {corner, {corner.x + across(place.width) - 1, corner.y + height_ - 1}},
            .label = title};
    for (const control_t& control : layout.controls) add(control);
  }

  UIFdlgRes_t form;

 private:
  // Templates count down from the top, items count up from the bottom, so y is turned over. Both
  // corners belong to the rectangle. In a window 200 pixels high, x 10, y 10, width 50 and height
  // 12 give (24, 179) to (143, 156), which is 120 by 24 pixels.
  UIFrect_t rectOf(const place_t& place) const {
    return {{across(place.x), height_ - 1 - down(place.y)},
            {across(place.x + place.width) - 1, height_ - down(place.y + place.height)}};
  }

  // The reference points into form.children, so use it before the next item is added.
  UIFdlgRes_t& addItem(UIFresourceId_t id, UIFitemType_t type, UIFrect_t rect, const char* text = "",
                       uint32_t flags = 0) {
    return form.children.emplace_back(UIFdlgRes_t{.id = id,
                                                  .type = type,
                                                  .rect = rect,
                                                  .label = text,
                                                  .colour = -1,
                                                  .flags = flags | UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE});
  }

  // The column is made by addItem to get the usual flags, then taken out of the form again, since
  // it has to be a child of the list.
  void addList(const control_t& control, UIFrect_t rect, uint32_t flags) {
    UIFdlgRes_t column = addItem(control.id + COLUMN_OFFSET, UIF_ITEM_LIST_COLUMN, rect);
    form.children.pop_back();
    addItem(control.id, UIF_ITEM_LIST, rect, "", flags).children.push_back(std::move(column));
  }

  // A frame whose upper side leaves a gap for its name.
  void addGroup(const control_t& control) {
    const auto [topL, botR] = rectOf(control.place);
    // The upper side runs 8 pixels below the top of the place, about level with the middle of the
    // name.
    const int top = topL.y - 8, nameStart = topL.x + 10;
    // The gap is reckoned at 8 pixels a character, so a name of six characters takes 48, with 4
    // more left free on either side.
    const int nameEnd = nameStart + CHARACTER_WIDTH * static_cast<int>(std::string_view(control.text).size());
    addItem(control.id, UIF_ITEM_TEXT, {{nameStart, topL.y}, {nameEnd, top - 5}}, control.text);
    // Six points make five lines: from the left end of the gap round the frame to its right end.
    const point_t corners[] = {{nameStart - 4, top}, {topL.x, top},     {topL.x, botR.y}, botR,
                               {botR.x, top},        {nameEnd + 4, top}};
    for (size_t i = 1; i < std::size(corners); ++i)
      addItem(nextLine_++, UIF_ITEM_LINE, {corners[i - 1], corners[i]}).colour = GROUP_COLOUR;
  }

  void add(const control_t& control) {
    const UIFrect_t rect = rectOf(control.place);
    const place_t& place = control.place;
    switch (control.kind) {
      case control_kind_t::label:
        // As y grows upwards, adding 4 lifts the lower edge and makes the label 4 pixels shorter.
        addItem(control.id, UIF_ITEM_TEXT, {rect.topL, {rect.botR.x, rect.botR.y + 4}}, control.text);
        return;
      case control_kind_t::field:
        addItem(control.id, UIF_ITEM_TEXT, rect, "", UIF_FLAG_EDITABLE);
        return;
      case control_kind_t::list:
        return addList(control, rect, UIF_FLAG_SINGLE_SELECT);
      case control_kind_t::choice:
        // The place's own height is passed over; a closed choice is as high as a field.
        return addList(control, rectOf({place.x, place.y, place.width, FIELD_HEIGHT}), UIF_FLAG_OPTION_LIST);
      case control_kind_t::group:
        return addGroup(control);
      case control_kind_t::button:
        addItem(control.id, UIF_ITEM_PUSH_BUTTON, rect, control.text);
        return;
      case control_kind_t::default_button:
        addItem(control.id, UIF_ITEM_PUSH_BUTTON, rect, control.text, UIF_FLAG_DEFAULT);
        return;
      case control_kind_t::enter_key:
        // The flags are replaced, not added to, which takes UIF_FLAG_VISIBLE away: the button
        // answers the Enter key without being seen.
        addItem(control.id, UIF_ITEM_PUSH_BUTTON, rect, control.text).flags =
            UIF_FLAG_ENABLED | UIF_FLAG_DEFAULT;
        return;
    }
  }

  int height_;
  UIFresourceId_t nextLine_ = FIRST_LINE;
};

// Only the corner is restored, the size stays the template's: "40,60" moves (0, 0)-(239, 199) to
// (40, 60)-(279, 259). Text without two numbers leaves the rectangle as it was.
void restoreWindowPos(UIFrect_t& rect, const std::string& kept) {
  point_t corner;
  if (std::sscanf(kept.c_str(), "%5d,%5d", &corner.x, &corner.y) != 2) return;
  rect = {corner, {corner.x + rect.botR.x - rect.topL.x, corner.y + rect.botR.y - rect.topL.y}};
}

}  // namespace

// keptAs may be empty but not null, as its first character is read. The ini file is held by
// reference and has to outlive the form, whose destructor writes to it.
form_t::form_t(const form_template_t& layout, const std::string& title, const ini_file_t& ini,
               action_t action)
    : id_(layout.id), placeKey_(*layout.keptAs ? layout.keptAs + std::string("WindowPos") : ""), ini_(ini) {
  UIFdlgRes_t form = form_builder_t(layout, title).form;
  // The place has to be known before the dialogue is created from it.
  if (!placeKey_.empty()) restoreWindowPos(form.rect, ini.read(INI_SECTION, placeKey_));
  UIFcreateDialogueInst(id_, form);
  UIFsetDialogueItemAction(id_, WHOLE, [action](int, int item, int what) {
    action(item, what);
    return true;
  });
  UIFsetDialogueAction(id_, UIF_CLOSE, [action] {
    action(WHOLE, UIF_CLOSE);
    return true;
  });
}

form_t::~form_t() {
  // The dimensions must be read before the dialogue is freed.
  if (UIFrect_t rect; !placeKey_.empty() && UIFgetDialogueDimensions(id_, rect) == UIF_OK)
    ini_.write(INI_SECTION, placeKey_, std::to_string(rect.topL.x) + "," + std::to_string(rect.topL.y));
  UIFfreeDialogue(id_);
}

void form_t::display(bool modal) const {
  UIFdisplayDialogue(id_, modal, nullptr);
}

void form_t::close() const {
  UIFcloseDialogue(id_);
}

void form_t::focus(UIFresourceId_t field) const {
  const uif::dialogue_ptr_t dialogue = uif::UIFfindDialogue(id_);
  // A dialogue without a viewport has no window that could take the keyboard.
  if (!dialogue->viewport()) return;
  screen::giveKeyboardTo(vfindViewport(dialogue->viewport())->windowId);
  if (!hasCursorIn(field)) uif::uifFocusField(*dialogue, field, true);
  uif::uifSelectText(*dialogue);
}

bool form_t::hasCursorIn(UIFresourceId_t field) const {
  return uif::UIFfindDialogue(id_)->isEditing(field);
}

void form_t::dump(const std::string& file) const {
  dspFlush();
  vscreenDump(uif::UIFfindDialogue(id_)->viewport(), file);
}

std::string form_t::value(UIFresourceId_t item) const {
  std::string text;
  UIFgetItemValue(id_, item, text);
  return text;
}

void form_t::setValue(UIFresourceId_t item, const std::string& text) const {
  if (text != value(item)) UIFsetItemValue(id_, item, text);
}

void form_t::enable(UIFresourceId_t item, bool enabled) const {
  UIFsetItemEnabled(id_, item, enabled);
}

void form_t::addRow(UIFresourceId_t list, UIFresourceId_t row, const std::string& text) const {
  UIFaddItemToList(id_, list + COLUMN_OFFSET, row, text);
}

void form_t::removeRow(UIFresourceId_t list, UIFresourceId_t row) const {
  UIFdeleteItemFromList(id_, list + COLUMN_OFFSET, row);
}

void form_t::fill(UIFresourceId_t list, const lines_t& lines) const {
  UIFclearList(id_, list);
  for (UIFresourceId_t row = FIRST_ROW; const std::string& line : lines) addRow(list, row++, line);
}

void form_t::selectRow(UIFresourceId_t row) const {
  UIFsetItemSelected(id_, row, true);
}

void form_t::refresh(UIFresourceId_t list, UIFresourceId_t topRow) const {
  UIFrefreshList(id_, list);
  UIFsetListScrollPos(id_, topRow);
}

}  // namespace kavit::bulkrun
