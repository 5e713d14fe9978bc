// An atn is a state machine as the file defines it; an etn (run/etn.h) is one that runs. The reader builds
// these records and they stay for the life of the interpreter.
#pragma once

#include <list>
#include <unordered_map>

#include "uic/callbacks/callback.h"
#include "uic/events/event_table.h"

namespace kavit::uic {

constexpr int NO_STATE = -1;
constexpr std::string_view MAIN_NAME = "main";  // of the first atn, the first process and its first group

struct uic_action_t {
  const UICcallbackEntry* callback;
  std::vector<uic_action_arg_t> arguments;
};
using uic_action_list_t = std::vector<uic_action_t>;

enum class declared_as_t { in, out, variable, constant };

struct atn_decl_t {
  std::string name;
  type_t type;
  declared_as_t kind;
  std::optional<value_t> value;  // of a constant, or the first of a variable

  bool isParameter() const { return kind == declared_as_t::in || kind == declared_as_t::out; }
};

// One event clause of a transition.
struct atn_event_match_t {
  struct variable_t {
    size_t declaration;
    match_mode_t mode;  // the event's own, or that of a cast; beyond its parameters never a key
  };
  int code;
  std::vector<variable_t> variables;  // for the event's first parameters
};

struct atn_transition_t {
  std::string name;
  std::vector<atn_event_match_t> events;  // it takes any of them
  uic_action_list_t actions;
  int newState = NO_STATE;
  std::vector<point_t> corners;  // like a state's position, for whoever draws the machine
  bool coverable = true;
  bool covered = false;
  bool firing = false;
};

struct atn_state_t {
  std::string name;
  std::vector<atn_transition_t> transitions;  // the first that matches fires
  point_t position;
  uic_action_list_t prolog, epilog;
};

struct atn_t {
  std::string name;
  std::vector<atn_decl_t> declarations;  // the parameters come first
  std::optional<uic_action_list_t> prolog, epilog;
  int start = NO_STATE, end = NO_STATE;
  std::vector<atn_state_t> states;

  size_t parameterCount() const;
  std::optional<size_t> UICdeclFind(std::string_view declared) const;
  int UICatnFindState(std::string_view state) const;
  int UICatnAddState(std::string state);
  // The transitions that lead to it go with it.
  void UICatnDeleteState(int state);
  void UICatnDeleteTransition(int state, int index);
};

// Before the corner `at`, or last when there is no such corner.
void UICatnInsertCorner(atn_transition_t& transition, point_t corner, int at);

// The atn that was read last comes first, and wins over its namesakes.
class atn_list_t {
 public:
  atn_t& UICatnCreate(std::string name);
  atn_t* UICatnFind(std::string_view name) const;
  // No etn may be running it.
  void UICatnFree(const atn_t& atn);

  bool empty() const { return atns_.empty(); }
  auto begin() { return atns_.begin(); }
  auto end() { return atns_.end(); }
  auto begin() const { return atns_.begin(); }
  auto end() const { return atns_.end(); }

 private:
  std::list<atn_t> atns_;
  std::unordered_map<std::string_view, atn_t*> byName_;
};

}  // namespace kavit::uic
