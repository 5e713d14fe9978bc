// Every event that a transition can take: its code, its name and its parameters.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "uic/output.h"
#include "uic/values/value.h"

namespace kavit::uic {

enum event_code_t : int {
  // Special events have no parameters and go to one etn: they tell it of its place among the others.
  FLUSH_EVENT = -9,
  PROCESS_DEFOCUS,
  PROCESS_FOCUS,
  STOP,
  GROUP_DEFOCUS,
  GROUP_FOCUS,
  DEFOCUS,
  FOCUS,
  CATCH_ALL,  // never sent: in a transition it matches every event

  EVENT_FALSE = 0,
  EVENT_TRUE,
  EVENT_UPDATE,
  EVENT_ARG,
  EVENT_CLOSE_RAR_DIALOG,
  EVENT_CASE_OF,
  EVENT_CLICK,
  EVENT_DOUBLE_CLICK,
  EVENT_START_DRAG,
  EVENT_END_DRAG,
  EVENT_MOVE,
  EVENT_SHOW_TYPING,
  EVENT_MENU,
  EVENT_ICON,
  EVENT_DLG_SELECT,
  EVENT_DLG_DESELECT,
  EVENT_DLG_OPEN,
  EVENT_DLG_LIST_SELECT,
  EVENT_DLG_LIST_DESELECT,
  EVENT_DLG_LIST_OPEN,
  EVENT_SHIFT_CLICK,
  EVENT_SHIFT_DOUBLE_CLICK,
  EVENT_SHIFT_START_DRAG,
  EVENT_SHIFT_END_DRAG,
  EVENT_SHIFT_MOVE,
  EVENT_CANCEL,
  EVENT_CLOSE_TEXT,
  EVENT_DLG_RADIO_OPEN,
  EVENT_DLG_RADIO_SELECT,
  EVENT_DLG_RADIO_DESELECT,
  EVENT_DLG_CLOSE,
  EVENT_DLG_EDT,
  EVENT_DLG_CLOSE_BUT,
  EVENT_DLG_EDITTEXT,
  EVENT_DLG_LIST_CLEAR,
  EVENT_DBG,
  EVENT_MSG,
  EVENT_JOB_LOADED,
  EVENT_JOB_SAVED,
  EVENT_JOB_CLOSED,
  EVENT_REMOTE_SELECT,
  EVENT_INTERRUPT,
  FIRST_PEER_EVENT,  // the messages of peers follow, named "gl_..."
  EVENT_COUNT = 112,
};

constexpr bool isSpecialEvent(int code) {
  return code >= FLUSH_EVENT && code <= CATCH_ALL;
}
// These two are posted to the etn that is running, not to everybody.
constexpr bool isTruthEvent(int code) {
  return code == EVENT_FALSE || code == EVENT_TRUE;
}

// The bits of an offering's result.
enum offer_result_t : int {
  HANDLED = 1,
  NO_MORE_ATNS = 8,
  MACRO_LOCKED = 32,  // only from the feeder of macros
};

// A key must equal the transition's variable; the other two are copied into it.
enum class match_mode_t { key, out, dataOut };

struct event_parameter_t {
  type_t type;
  match_mode_t mode;
};

// What a replayed event does to its dialogue before the actions run, since no user has done it.
enum class pre_handler_t { none, select, deselect, setText, clearList };

struct UICeventDef {
  const char* name;
  std::vector<event_parameter_t> parameters;
  bool external = true;  // never written to the macro log
  pre_handler_t preHandler = pre_handler_t::none;
};

// One for each parameter. Posted events come without any.
using event_values_t = std::span<const value_t>;
// Whether the event tells where the pointer was.
bool hasPoint(event_values_t values);

// The code of a special or a named event.
std::optional<int> UICeventByName(std::string_view name);
// Null for a special or an unknown code.
const UICeventDef* UICeventByCode(int code);
const char* UICeventName(int code);

// The application numbers its own events from a base, which it sets once.
class application_events_t {
 public:
  explicit application_events_t(const output_t& errors) : errors_(errors) {}

  void setLastEvent(int code);
  // Both complain and give -1 while there is no base.
  int getEvent(int offset) const;
  int getEventOffset(int code) const;

 private:
  bool hasBase() const;

  const output_t& errors_;
  std::optional<int> base_;
};

}  // namespace kavit::uic
