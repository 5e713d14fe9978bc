#include "uic/events/event_table.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>

namespace kavit::uic {

namespace {

constexpr event_parameter_t INT_KEY{type_t::integer, match_mode_t::key};
constexpr event_parameter_t TEXT_KEY{type_t::text, match_mode_t::key};
constexpr event_parameter_t DIALOGUE_KEY{type_t::dialogueId, match_mode_t::key};
constexpr event_parameter_t RESOURCE_KEY{type_t::resourceId, match_mode_t::key};
constexpr event_parameter_t INT{type_t::integer, match_mode_t::out};
constexpr event_parameter_t TEXT{type_t::text, match_mode_t::out};
constexpr event_parameter_t POINT{type_t::point, match_mode_t::out};
constexpr event_parameter_t BOOLEAN{type_t::boolean, match_mode_t::out};
constexpr event_parameter_t RESOURCE{type_t::resourceId, match_mode_t::out};
constexpr event_parameter_t POINTER{type_t::worldPoint, match_mode_t::dataOut};
constexpr event_parameter_t REGION_DATA{type_t::region, match_mode_t::dataOut};
constexpr event_parameter_t BOOLEAN_DATA{type_t::boolean, match_mode_t::dataOut};
constexpr event_parameter_t TEXT_DATA{type_t::text, match_mode_t::dataOut};
constexpr bool LOGGED = false;  // that is, not external

// From the code -1 downwards.
constexpr const char* SPECIAL_NAMES[] = {"CATCH_ALL",     "FOCUS",           "DEFOCUS",
                                         "GROUP_FOCUS",   "GROUP_DEFOCUS",   "STOP",
                                         "PROCESS_FOCUS", "PROCESS_DEFOCUS", "FLUSH_EVENT"};

// An event's place is its code.
const UICeventDef EVENTS[] = {
    {"FALSE", {}},
    {"TRUE", {}},
    {"update", {REGION_DATA, BOOLEAN_DATA}, LOGGED},
    {"arg", {INT_KEY, TEXT_DATA}, LOGGED},
    {"closeRarDialog", {}, LOGGED},
    {"case_of", {INT_KEY}},
    {"click", {POINTER}, LOGGED},
    {"double_click", {POINTER}, LOGGED},
    {"startDrag", {POINTER}, LOGGED},
    {"endDrag", {POINTER}, LOGGED},
    {"move", {POINTER}, LOGGED},
    {"showTyping", {TEXT_KEY}, LOGGED},
    {"menu", {RESOURCE_KEY}, LOGGED},
    {"icon", {RESOURCE_KEY}, LOGGED},
    {"dlg_select", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED, pre_handler_t::select},
    {"dlg_deselect", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED, pre_handler_t::deselect},
    {"dlg_open", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED},
    {"dlg_list_select", {DIALOGUE_KEY, RESOURCE}, LOGGED, pre_handler_t::select},
    {"dlg_list_deselect", {DIALOGUE_KEY, RESOURCE}, LOGGED, pre_handler_t::deselect},
    {"dlg_list_open", {DIALOGUE_KEY, RESOURCE}, LOGGED},
    {"shift_click", {POINTER}, LOGGED},
    {"shift_double_click", {POINTER}, LOGGED},
    {"shift_startDrag", {POINTER}, LOGGED},
    {"shift_endDrag", {POINTER}, LOGGED},
    {"shift_move", {POINTER}, LOGGED},
    {"cancel", {}, LOGGED},
    {"close_text", {}, LOGGED},
    {"dlg_radio_open", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED},
    {"dlg_radio_select", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED, pre_handler_t::select},
    {"dlg_radio_deselect", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED, pre_handler_t::deselect},
    {"dlg_close", {DIALOGUE_KEY}, LOGGED},
    {"dlg_edt", {DIALOGUE_KEY, RESOURCE}, LOGGED},
    {"dlg_close_but", {DIALOGUE_KEY}, LOGGED},
    {"dlg_edittext", {DIALOGUE_KEY, RESOURCE_KEY, TEXT}, LOGGED, pre_handler_t::setText},
    {"dlg_list_clear", {DIALOGUE_KEY, RESOURCE_KEY}, LOGGED, pre_handler_t::clearList},
    {"dbg", {TEXT_KEY}},
    {"msg", {TEXT_KEY}},
    {"CEDjobHasBeenLoaded", {TEXT}},
    {"CEDjobHasBeenSaved", {TEXT}},
    {"CEDjobHasBeenClosed", {}},
    {"remoteSelectEvent", {}, LOGGED},
    {"intrupt", {}, LOGGED},
    {"gl_closeJob", {TEXT}},
    {"gl_loadJob", {TEXT, TEXT}},
    {"gl_saveDesign", {TEXT, TEXT}},
    {"gl_fullMoveComponent", {TEXT, POINT, INT, INT, BOOLEAN, TEXT}},
    {"gl_reqObjectClip", {TEXT, TEXT}},
    {"gl_objectClip", {POINT, POINT}},
    {"gl_repaintClipGeneric", {POINT, POINT, POINT, POINT, TEXT, BOOLEAN, TEXT}},
    {"gl_worldView", {POINT, POINT, TEXT}},
    {"gl_repaintClip", {POINT, POINT, POINT, POINT, INT, BOOLEAN, TEXT}},
    {"gl_exposed", {POINT, POINT, TEXT}},
    {"gl_repaint", {POINT, POINT, TEXT}},
    {"gl_CUIquit", {TEXT}},
    {"gl_GotControl", {}},
    {"gl_fileAccessOK", {}},
    {"gl_fileAccessFail", {INT}},
    {"gl_XwindowId", {INT}},
    {"gl_pickupRoute", {INT, TEXT}},
    {"gl_QUIT", {}},
    {"gl_ITEMSELECTED", {TEXT, TEXT}},
    {"gl_SHOW_NET", {TEXT, TEXT, TEXT, TEXT, TEXT, TEXT}},
    {"gl_SHOW_VEC", {TEXT, TEXT, TEXT, TEXT, TEXT, TEXT}},
    {"gl_SHOW_PIN", {TEXT, TEXT, TEXT, TEXT, TEXT, TEXT, INT}},
    {"gl_SHOW_COMP", {TEXT, TEXT, TEXT, TEXT, TEXT, TEXT, TEXT, TEXT}},
    {"gl_SHOW_VIA", {TEXT, TEXT, TEXT, TEXT, TEXT, TEXT, INT, INT}},
    {"gl_SHOW_COPPER", {TEXT, TEXT, TEXT, TEXT, TEXT, INT, INT}},
    {"gl_SHOW_ROUTESEG", {TEXT, TEXT, TEXT, TEXT, TEXT, INT, INT, INT, INT, INT}},
    {"gl_SETPATH", {TEXT, TEXT}},
    {"gl_STARTGROUP", {}},
    {"gl_ENDGROUP", {}},
    {"gl_CHANGE_PROJECT", {TEXT, TEXT}},
    {"gl_OPEN", {}},
    {"gl_CREATE_DESIGN", {TEXT}},
    {"gl_CHANGE_DESIGN", {TEXT, TEXT, TEXT, TEXT}},
    {"gl_DESIGN_CHANGED", {TEXT}},
    {"gl_SELECTREQ", {TEXT, TEXT, TEXT}},
    {"gl_SelectionT", {}},
    {"gl_SelectionF", {}},
    {"gl_defineMacro", {TEXT, TEXT}},
    {"gl_executeMacro", {TEXT, TEXT}},
    {"gl_couldOpenMacro", {TEXT, TEXT}},
    {"gl_finishMacro", {TEXT}},
    {"gl_macroError", {INT, TEXT}},
    {"gl_macroOk", {TEXT}},
    {"gl_waitForControl", {}},
    {"gl_undoNextLevel", {INT, TEXT}},
    {"gl_undoThisLevel", {INT, TEXT}},
    {"gl_undoGetNextLevel", {TEXT}},
    {"gl_undoGetThisLevel", {TEXT}},
    {"gl_undo", {INT, TEXT}},
    {"gl_redo", {INT, TEXT}},
    {"gl_undoStart", {TEXT, INT, TEXT}},
    {"gl_undoEnd", {TEXT, INT, TEXT}},
    {"gl_undoLevel", {TEXT}},
    {"gl_undoSetLevel", {INT, TEXT}},
    {"gl_passPID", {INT, TEXT}},
    {"gl_textBoxStart", {POINT, POINT, TEXT}},
    {"gl_textBoxEnd", {TEXT}},
    {"gl_SYNC_REQUEST", {TEXT}},
    {"gl_SYNC_ACK", {TEXT}},
    {"gl_undoNames", {TEXT}},
    {"gl_undoSetNames", {TEXT, INT, TEXT, INT, TEXT}},
    {"gl_lockMacro", {}},
    {"gl_unlockMacro", {}},
    {"gl_switch", {}},
    {"gl_standaloneMacro", {}, LOGGED},
    {"gl_gainEventMacroControl", {}, LOGGED},
    {"gl_lockCombinedMacro", {}, LOGGED},
    {"gl_terminateMacro", {}},
    {"gl_startupMacro", {TEXT, TEXT}},
    {"gl_AckMessage", {INT_KEY}},
};
static_assert(std::size(EVENTS) == EVENT_COUNT);

std::unordered_map<std::string_view, int> codesByName() {
  std::unordered_map<std::string_view, int> codes;
  for (int code = FLUSH_EVENT; code < EVENT_COUNT; ++code) codes.emplace(UICeventName(code), code);
  return codes;
}

}  // namespace

std::optional<int> UICeventByName(std::string_view name) {
  static const std::unordered_map<std::string_view, int> codes = codesByName();
  const auto found = codes.find(name);
  if (found == codes.end()) return std::nullopt;
  return found->second;
}

const UICeventDef* UICeventByCode(int code) {
  return code >= 0 && code < EVENT_COUNT ? &EVENTS[code] : nullptr;
}

bool hasPoint(event_values_t values) {
  return std::ranges::any_of(values,
                             [](const value_t& value) { return std::holds_alternative<point_t>(value); });
}

const char* UICeventName(int code) {
  if (isSpecialEvent(code)) return SPECIAL_NAMES[CATCH_ALL - code];
  const UICeventDef* event = UICeventByCode(code);
  return event ? event->name : "Unknown ( NULL) event";
}

void application_events_t::setLastEvent(int code) {
  if (!base_) base_ = code;
}

int application_events_t::getEvent(int offset) const {
  return hasBase() ? *base_ + offset : -1;
}

int application_events_t::getEventOffset(int code) const {
  return hasBase() ? code - *base_ : -1;
}

bool application_events_t::hasBase() const {
  if (!base_) errors_.write("getEvent:app_last_event not initialiased\n");
  return base_.has_value();
}

}  // namespace kavit::uic
