// How an event travels: past the etns in their order, with the events that actions have posted in between.
#include "runtime/scoped_value.h"
#include "uic/events/event_text.h"
#include "uic/interpreter.h"

namespace kavit::uic {

namespace {

int takeFirst(std::deque<int>& codes) {
  const int code = codes.front();
  codes.pop_front();
  return code;
}

}  // namespace

int interpreter_t::UICevent(int code, event_values_t values) {
  int result = 0;
  {
    const scoped_value_t deeper(offeringDepth_, offeringDepth_ + 1);
    outputs_.stateLog.print("\nNext %s event to be tried '%s'(%d)\n",
                            UICinEventMacro() ? "event macro" : "external", UICeventName(code), code);
    const UICeventDef* event = UICeventByCode(code);
    dispatchPostedEvents();
    if (UICdispatchEvent({code, values, event && !event->external})) result |= HANDLED;
    dispatchPostedEvents();
    if (processes_.empty()) result |= NO_MORE_ATNS;
    if (outputs_.stateLog) logResult(code, result);
  }
  // This is what makes a macro go on.
  if (macros_.UICmacroLockLevel() == 0 && (offeringDepth_ == 0 || !(result & HANDLED)))
    macros_.UICdecMacroLock();
  return result;
}

int interpreter_t::UICsendUserEvent(int code, event_values_t values) {
  return UICinEventMacro() ? 0 : UICevent(code, values);
}

int interpreter_t::UICpushTextEvent(std::string_view text) {
  const std::optional<decoded_event_t> event = UICdecodeTextEvent(text, forms_, outputs_.errors);
  if (!event) return 0;
  if (UICinEventMacro()) application_.beforeReplay(event->code, event->values, event->rest);
  // They also hold for what an action goes on to do once this event has ended its dialogue.
  macros_.outcomes = outcomesIn(event->rest);
  return UICevent(event->code, event->values);
}

void interpreter_t::UICpostEvent(int code) {
  if (!isTruthEvent(code)) {
    if (UICeventByCode(code)) postedEvents_.push_back(code);
  } else if (uic_etn_t* etn = currentEtn_ ? currentEtn_ : processes_.UICtopEtn().get()) {
    etn->localEvents.push_back(code);
  }
}

bool interpreter_t::UICdispatchEvent(const offer_t& offer) {
  return processes_.offerInOrder([this, &offer](uic_etn_t& etn) { return UICetnDoTry(etn, offer); });
}

void interpreter_t::dispatchPostedEvents() {
  while (!postedEvents_.empty()) UICdispatchEvent({takeFirst(postedEvents_)});
}

bool interpreter_t::UICetnDoTry(uic_etn_t& etn, const offer_t& offer) {
  outputs_.etnTrace.print("UICetnDoTry : Trying special event ... %d ( %s )\n", offer.code,
                          UICeventName(offer.code));
  if (etn.state == etn.atn.end) return false;
  if (isSpecialEvent(offer.code)) return UICetnTryEvent(etn, offer);
  offerLocalEvents(etn);
  offerPostedEvents(etn);
  const bool handled = UICetnTryEvent(etn, offer);
  if (handled) offerPostedEvents(etn);
  return handled;
}

// The first that the etn does not take is lost.
void interpreter_t::offerPostedEvents(uic_etn_t& etn) {
  while (!etn.dead && !postedEvents_.empty())
    if (!UICetnTryEvent(etn, {takeFirst(postedEvents_)})) return;
}

void interpreter_t::offerLocalEvents(uic_etn_t& etn) {
  while (!etn.dead && !etn.localEvents.empty()) {
    const int code = takeFirst(etn.localEvents);
    if (UICetnTryEvent(etn, {.code = code, .local = true})) continue;
    warnOfLocalEvent(etn, code);
    etn.localEvents.clear();
  }
}

void interpreter_t::warnOfLocalEvent(const uic_etn_t& etn, int code) const {
  const process_ptr_t process = processOf(etn);
  const std::string what =
      formatted("Warning : Program %s, Process %s, local popped event '%s'", programName_.c_str(),
                process ? process->name.c_str() : "", UICeventName(code));
  const std::string why = formatted("(%d) cannot be handled\n", code) + UICdescribeEtn(&etn);
  outputs_.stateLog.write("!!! " + what + why);
  if (process) outputs_.errors.write("*** " + what + " " + why);
}

void interpreter_t::logResult(int code, int result) const {
  std::string line = formatted("\nReturn status for event '%s'(%d) : ", UICeventName(code), code);
  line += result & HANDLED ? " HANDLED" : " DID NOT HANDLE";
  if (result & NO_MORE_ATNS)
    line += ", NO MORE ATNS";
  else if (result & HANDLED)
    line += " by process '" + processes_.topProcess()->name + "' group '" + processes_.topGroup()->name +
            "' " + UICdescribeEtn(processes_.UICtopEtn().get());
  outputs_.stateLog.write(line + "\n");
}

}  // namespace kavit::uic
