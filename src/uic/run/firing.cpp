// One etn and one event: which transition takes it, and what happens then.
#include <algorithm>

#include "runtime/scoped_value.h"
#include "uic/interpreter.h"
#include "uic/machines/dump.h"

namespace kavit::uic {

namespace {

void bindValues(const atn_event_match_t& clause, event_values_t values, uic_frame_t& frame) {
  // A special event leaves the variables as they are.
  if (isSpecialEvent(clause.code)) return;
  // Surplus values are ignored, and variables without a value keep what they had. A key is left
  // out because matches has already found it equal.
  for (size_t k = 0; k < clause.variables.size() && k < values.size(); ++k)
    if (clause.variables[k].mode != match_mode_t::key)
      frame.values[clause.variables[k].declaration] = values[k];
}

// For the trace. The group is the one in front, which need not be the etn's.
std::string whereIs(const atn_transition_t& transition, const atn_state_t& state, const uic_etn_t& etn) {
  const process_ptr_t process = processOf(etn);
  return formatted("process %s group %s atn %s State %s Transition %td", process ? process->name.c_str() : "",
                   process ? process->groups.front()->name.c_str() : "", etn.atn.name.c_str(),
                   state.name.c_str(), &transition - state.transitions.data());
}

}  // namespace

bool interpreter_t::UICetnTryEvent(uic_etn_t& etn, const offer_t& offer) {
  // During the prolog there is no state whose transitions could be searched.
  if (etn.state == NO_STATE) return false;
  // Waiting local events go first. They may move the etn to another state or kill it, which is why
  // its life and state are looked at only afterwards.
  if (!offer.local) offerLocalEvents(etn);
  // Serves just to get the local events delivered; no transition is searched for it.
  if (offer.code == FLUSH_EVENT) return true;
  if (etn.dead) return false;
  for (atn_transition_t& transition : etn.atn.states[etn.state].transitions) {
    const auto clause = std::ranges::find_if(
        transition.events, [&](const atn_event_match_t& one) { return matches(one, etn, offer); });
    // The first transition with a matching clause decides. Later ones are not tried, even if that
    // one is already firing and the result is false.
    if (clause == transition.events.end()) continue;
    if (!offer.local) application_.preEvent(offer.code);
    // An event that the transition's own actions have offered passes it by.
    const bool fires = !transition.firing;
    if (fires) fire(etn, transition, *clause, offer);
    if (!offer.local) {
      // Local events that the actions left are delivered before the application hears that the
      // event is over.
      offerLocalEvents(etn);
      application_.postEvent(offer.code);
    }
    return fires;
  }
  return false;
}

bool interpreter_t::matches(const atn_event_match_t& clause, const uic_etn_t& etn,
                            const offer_t& offer) const {
  if (clause.code == CATCH_ALL) {
    if (!tellCatchAll_) return true;
    if (isSpecialEvent(offer.code) || UICeventByCode(offer.code))
      outputs_.errors.print("Warning : CATCH_ALL matched & threw away event '%s'\n",
                            UICeventName(offer.code));
    else
      outputs_.errors.print("Warning : CATCH_ALL matched & threw away (unknown) event '%d'\n", offer.code);
    return true;
  }
  if (clause.code != offer.code) return false;
  for (size_t k = 0; k < clause.variables.size(); ++k) {
    const auto& [declaration, mode] = clause.variables[k];
    // A key must equal the event's value at the same position, and a missing value fails. With a
    // key that holds 3 and a second variable that is no key, the values 3, 8 match and 4, 8 do
    // not; bindValues then stores the 8.
    if (mode == match_mode_t::key &&
        (k >= offer.values.size() || etn.frame.values[declaration] != offer.values[k]))
      return false;
  }
  return true;
}

void interpreter_t::fire(uic_etn_t& etn, atn_transition_t& transition, const atn_event_match_t& clause,
                         const offer_t& offer) {
  const output_t& trace = outputs_.etnTrace;
  // Kept because the trace below compares it with the new state after the actions have run.
  const int from = etn.state;
  const atn_state_t& state = etn.atn.states[from];
  const bool movesFocus = !isSpecialEvent(offer.code);
  const bool replayed = UICinEventMacro();  // the macro may be over before the actions are
  {
    // Lasts to the end of this block, so an event offered by the state's epilog or the next prolog
    // can take this transition again.
    const scoped_value_t firing(transition.firing, true);
    if (trace)
      trace.write("----> " + UICmatchWrite(transition.events.front(), etn.atn) + " matched " +
                  whereIs(transition, state, etn) + "\n");
    // Logged before the actions run, because an outcome that they settle is recorded behind its
    // event.
    if (offer.logged)
      macroLog_.UIClogEvent(offer.code, offer.values);
    else
      outputs_.stateLog.print("Event %s : not logging\n", UICeventName(offer.code));
    // The process comes forward for a special event too; the etn itself does not.
    processes_.UICraiseProcess(processOf(etn));
    if (movesFocus) processes_.UICraiseEtn(etn);
    // Must precede the actions, which read the event's values from the frame.
    bindValues(clause, offer.values, etn.frame);
    if (const UICeventDef* event = UICeventByCode(clause.code))
      mirror_.preHandle(event->preHandler, offer.values);
    UICexecActions(transition.actions, etn, movesFocus);
    // Both ends are asked, since an action can start a macro as well as finish one.
    if (coverage_.requested() && (replayed || UICinEventMacro())) transition.covered = true;
    if (trace) {
      trace.write("<---- Finished event for " + whereIs(transition, state, etn));
      if (transition.newState != from)
        trace.print(" ( newstate will be %s )", etn.atn.states[transition.newState].name.c_str());
      trace.write("\n");
    }
  }
  // Also reached when the actions have killed the etn. Its epilog list then runs nothing, and
  // UICenterState returns without a change.
  UICenterState(etn, transition.newState);
}

// The list ends where its etn dies.
void interpreter_t::UICexecActions(uic_action_list_t& actions, uic_etn_t& etn, bool raise) {
  // Put back on return, so after a nested list the outer etn is the current one again.
  const scoped_value_t running(currentEtn_, &etn);
  for (uic_action_t& action : actions) {
    // Repeated before each action, as the one before may have brought another etn to the front. A
    // dead etn is no longer in the lists and must not be raised.
    if (raise && !etn.dead) processes_.UICraiseEtn(etn);
    if (etn.dead) return;
    action.callback->UICcallCallback({context_, etn.frame.values, action.arguments});
    application_.afterCallback();
  }
}

}  // namespace kavit::uic
