#include "uif/input/state_table.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace kavit::uif {
namespace {

struct slot_t {
  int action;
  state_handler_t state_handlers_t::*handler;
};
constexpr std::array<slot_t, 12> SLOTS = {{{UIF_CLICK, &state_handlers_t::click},
                                           {UIF_DOUBLE_CLICK, &state_handlers_t::doubleClick},
                                           {UIF_MOUSE_DOWN, &state_handlers_t::mouseDown},
                                           {UIF_MOVE, &state_handlers_t::move},
                                           {UIF_START_DRAG, &state_handlers_t::startDrag},
                                           {UIF_END_DRAG, &state_handlers_t::endDrag},
                                           {UIF_ACTIVATE, &state_handlers_t::activate},
                                           {UIF_UPDATE, &state_handlers_t::update},
                                           {UIF_CLOSE, &state_handlers_t::close},
                                           {UIF_INPUT, &state_handlers_t::input},
                                           {UIF_CHOSEN, &state_handlers_t::chosen},
                                           {UIF_ABORT, &state_handlers_t::abort}}};

// Both tables have a column for each slot:
//   click, double click, mouse down | move, start drag, end drag | activate, update, close | input, chosen,
//   abort

// H the state's handler   X swallows every event   c swallows those of the state's class   . lets them pass
struct state_row_t {
  std::string_view cells;
  UIFrecordClass ownClass = UIFrecordClass::none;
};
constexpr std::array<state_row_t, STATE_COUNT> STATES = {{
    {"HHH HHH HHH HHH"},                             // deliver
    {"... H.. H.. H.."},                             // windowBase
    {"HHH cHH HHH H.H", UIFrecordClass::dialogue},   // dialogue
    {"HHH ccH cH. ...", UIFrecordClass::palette},    // palette
    {"HHH cHH HH. ...", UIFrecordClass::scrollBar},  // scrollBars
    {"ccH Hcc HH. ...", UIFrecordClass::topBar},     // topBar
    {"ccH Hcc HH. H..", UIFrecordClass::menu},       // menuPanes
    {"HXH HXH ... ..H"},                             // listSliderDrag
    {"..H H.. HH. H.."},                             // optionMenuList
    {"HXX HXH H.. X.."},                             // buttonPress
    {"XXX HXH H.. X.."},                             // listArrowRepeat
    {"XXX HXH H.. ..."},                             // arrowRepeat
    {"HXH HXH ... ..H"},                             // sliderDrag
    {"ccH ccc cH. ...", UIFrecordClass::titleBar},   // titleBars
    {"HXH HXH ... ..H"},                             // sliderResize
    {"HHH HHH H.. H.H"},                             // modalDialogue
    {"... H.H H.. ..."},                             // listEntryDrag
    {"HXX HXH H.. X.."},                             // titleButtonPress
    {"HXX HXH H.. HHX"},                             // menuTracking
    {"HXX HXH H.. HXX"},                             // optionMenuTracking
}};

// While a menu is open: d is dropped   m closes the menus.   Always: p goes to the parent.   P both d and p.
constexpr std::array<std::string_view, 9> DISPOSITIONS = {
    "... ... ... ...",  // no class
    "..m ... ... m..",  // dialogue
    "ddd ddd ... P.p",  // scrollBar
    "ddd ddd ... d..",  // window
    "ddm ddd ... P.p",  // palette
    "... ... ... P.p",  // topBar
    "... ... ... ..p",  // menu
    "... ... ... P.p",  // titleBar
    "..m ... ... m.p",  // optionMenu
};

char cell(std::string_view row, int slot) {
  return row[slot + slot / 3];
}

}  // namespace

std::optional<int> slotOf(int action) {
  const auto slot = std::ranges::find(SLOTS, action, &slot_t::action);
  return slot == SLOTS.end() ? std::nullopt : std::optional(static_cast<int>(slot - SLOTS.begin()));
}

const state_handler_t& handlerIn(const state_handlers_t& handlers, int slot) {
  return handlers.*SLOTS[slot].handler;
}

bool swallows(state_t state, int slot, UIFrecordClass recordClass) {
  const state_row_t& row = STATES[static_cast<size_t>(state)];
  return cell(row.cells, slot) == 'X' || (cell(row.cells, slot) == 'c' && recordClass == row.ownClass);
}

disposition_t dispositionOf(UIFrecordClass recordClass, int slot) {
  const char c = cell(DISPOSITIONS[std::max(static_cast<int>(recordClass), 0)], slot);
  return {.droppedUnderMenus = c == 'd' || c == 'P',
          .closesMenus = c == 'm',
          .goesToParent = c == 'p' || c == 'P'};
}

}  // namespace kavit::uif
