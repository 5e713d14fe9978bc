/*
 * Writes an atn as text in nested brackets, and an event clause also by itself. UICatnWrite builds
 * one string from the declarations, the atn's own actions, start and end, and then the states with
 * their transitions. The records refer to variables and states by index, so the helpers that write
 * their names need the atn to which they belong. A variable appears as its bare name and a
 * constant in quotes.
 */
#include "uic/machines/dump.h"

namespace kavit::uic {

namespace {

const std::string ATN_CLAUSE(4, ' '), STATE_CLAUSE(8, ' '), TRANSITION_CLAUSE(12, ' ');

// The blank behind the closing quote parts the value from the next word or bracket.
std::string quotedValue(type_t type, const value_t& value, const text_forms_t& forms) {
  return '"' + forms.UICtypeToText(type, value) + "\" ";
}

std::string UICdeclsWrite(const atn_t& atn, const text_forms_t& forms) {
  constexpr const char* KEYWORDS[] = {"in", "out", "var", "const"};  // in the order of declared_as_t
  std::string text;
  for (const atn_decl_t& declaration : atn.declarations) {
    // The kind serves as an index, so a new one needs its keyword at the same place in the array.
    text += ATN_CLAUSE + formatted("( %s %s %s ", KEYWORDS[static_cast<int>(declaration.kind)],
                                   UICtypeName(declaration.type), declaration.name.c_str());
    if (declaration.value) text += quotedValue(declaration.type, *declaration.value, forms);
    text += ")\n";
  }
  return text;
}

// An empty list still gives its brackets. The atn's prolog and epilog are therefore written
// whenever they are present, while transitionText checks for an empty list first.
std::string UICactionsWrite(const char* keyword, const uic_action_list_t& actions, const std::string& indent,
                            const atn_t& atn, const text_forms_t& forms) {
  std::string text = indent + "( " + keyword + "\n";
  for (const uic_action_t& call : actions) {
    text += indent + "    ( " + call.callback->name + " ";
    for (const uic_action_arg_t& argument : call.arguments)
      text += argument.variable ? atn.declarations[*argument.variable].name + " "
                                : quotedValue(argument.type, argument.constant, forms);
    text += ")\n";
  }
  return text + indent + ")\n";
}

std::string transitionText(const atn_transition_t& transition, int state, const atn_t& atn,
                           const text_forms_t& forms) {
  std::string text = STATE_CLAUSE + "( transition \n";
  if (!transition.name.empty()) text += TRANSITION_CLAUSE + "( name " + transition.name + " )\n";
  for (const atn_event_match_t& match : transition.events)
    text += TRANSITION_CLAUSE + UICmatchWrite(match, atn);
  if (!transition.actions.empty())
    text += UICactionsWrite("action", transition.actions, TRANSITION_CLAUSE, atn, forms);
  // A transition that stays in its state gets no clause: in state 1, a newState of 1 writes
  // nothing and 2 writes the name of state 2. The second test keeps NO_STATE, which is -1, from
  // being used as an index.
  if (transition.newState != state && transition.newState != NO_STATE)
    text += TRANSITION_CLAUSE + "( newstate " + atn.states[transition.newState].name + " )\n";
  if (!transition.corners.empty()) {
    text += TRANSITION_CLAUSE + "( corners ";
    for (point_t corner : transition.corners) text += formatted("%d %d ", corner.x, corner.y);
    text += ")\n";
  }
  return text + STATE_CLAUSE + ")\n";
}

}  // namespace

std::string UICatnWrite(const atn_t& atn, const text_forms_t& forms) {
  std::string text = "( atn " + atn.name + " \n" + UICdeclsWrite(atn, forms);
  if (atn.prolog) text += UICactionsWrite("prolog", *atn.prolog, ATN_CLAUSE, atn, forms);
  if (atn.epilog) text += UICactionsWrite("epilog", *atn.epilog, ATN_CLAUSE, atn, forms);
  if (atn.start != NO_STATE) text += ATN_CLAUSE + "( start " + atn.states[atn.start].name + " )\n";
  if (atn.end != NO_STATE) text += ATN_CLAUSE + "( end   " + atn.states[atn.end].name + " )\n";
  for (int index = 0; index < std::ssize(atn.states); ++index) {
    const atn_state_t& state = atn.states[index];
    text += ATN_CLAUSE + "( state " + state.name + "\n";
    // A state that still has the default position gets no clause for it.
    if (state.position != point_t())
      text += STATE_CLAUSE + formatted("( at %d %d )\n", state.position.x, state.position.y);
    for (const atn_transition_t& transition : state.transitions)
      text += transitionText(transition, index, atn, forms);
    text += ATN_CLAUSE + ")\n";
  }
  return text + ")\n";
}

// The names follow in the order of the event's parameters: a click whose first variable is
// declared as pos gives "click pos".
std::string UICmatchText(const atn_event_match_t& match, const atn_t& atn) {
  std::string text = UICeventName(match.code);
  for (const atn_event_match_t::variable_t& variable : match.variables)
    text += " " + atn.declarations[variable.declaration].name;
  return text;
}

std::string UICmatchWrite(const atn_event_match_t& match, const atn_t& atn) {
  return "( event " + UICmatchText(match, atn) + " )";
}

}  // namespace kavit::uic
