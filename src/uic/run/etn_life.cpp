// An etn from its start through its states to its end.
#include <set>

#include "uic/interpreter.h"

namespace kavit::uic {

int interpreter_t::UICstartEtnIn(const std::string& process, const std::string& group, const std::string& atn,
                                 std::span<const actual_t> arguments) {
  // Looked up before the process and the group, so that an unknown atn leaves both lists
  // untouched.
  atn_t* machine = atns_.UICatnFind(atn);
  if (!machine) {
    outputs_.errors.print("UICstartEtn : Atn %s doesn't exist\n", atn.c_str());
    return 0;
  }
  const process_ptr_t home =
      process.empty() ? processes_.currentProcess() : processes_.UICsetProcess(process);
  const group_ptr_t chosen = group.empty() ? home->groups.front() : process_list_t::UICgroupIn(home, group);
  const etn_ptr_t etn = UICnewEtn(*machine, chosen, arguments);
  // The result is 0 as well for an etn that has already ended during its start.
  return etn ? etn->id : 0;
}

etn_ptr_t interpreter_t::UICnewEtn(atn_t& atn, const group_ptr_t& group,
                                   std::span<const actual_t> arguments) {
  // A wrong number is only reported; the start goes on with the frame that UICframeCreate can
  // fill.
  if (arguments.size() != atn.parameterCount())
    outputs_.errors.write(
        "UICframeCreate called with wrong number of arguments (check params to UICstartEtn)!!!!\n" +
        UICdescribeEtn(processes_.UICtopEtn().get()));
  // This pointer keeps the etn alive to the end of the start, even if its own prolog kills it and
  // it leaves etns_.
  const auto etn = std::make_shared<uic_etn_t>(++lastEtnId_, atn, UICframeCreate(atn, arguments));
  // Entered before the prolog runs, so that actions there can already find the etn by its id.
  etns_.emplace(etn->id, etn);
  // An etn whose start is its end joins no group: UICenterState below kills it at once.
  if (atn.start != atn.end) processes_.place(*etn, group);
  runAtnActions(*etn, atn.prolog, "prolog");
  UICenterState(*etn, atn.start);
  offerLocalEvents(*etn);
  if (!etn->dead) dispatchPostedEvents();
  return etn->dead ? nullptr : etn;
}

void interpreter_t::runAtnActions(uic_etn_t& etn, std::optional<uic_action_list_t>& actions,
                                  const char* kind) {
  const char* name = etn.atn.name.c_str();
  if (const process_ptr_t process = processOf(etn))
    outputs_.etnTrace.print("--> Into %s for process %s group %s etn %s\n", kind, process->name.c_str(),
                            etn.group.lock()->name.c_str(), name);
  else
    outputs_.etnTrace.print("---> Into %s for etn %s\n", kind, name);
  if (actions) UICexecActions(*actions, etn);
}

void interpreter_t::UICenterState(uic_etn_t& etn, int state) {
  const output_t& log = outputs_.stateLog;
  // A transition back to the same state runs neither the epilog nor the prolog of that state.
  if (state == etn.state) return log.write("Etn has not changed state\n");
  if (etn.state != NO_STATE) UICexecActions(etn.atn.states[etn.state].epilog, etn);
  // The epilog's actions may have killed the etn, and a dead one must not enter a state.
  if (etn.dead) return log.write("Etn has already died by its status\n");

  if (log)
    log.write("State change for " + etn.atn.name + " from " +
              (etn.state == NO_STATE ? "<unset>" : UICdescribeEtn(&etn)));
  // Set before the prolog, so that its actions already see the new state. The prolog of an end
  // state is not run, since the etn is killed first.
  etn.state = state;
  if (state == etn.atn.end) {
    log.write(" to end state ( killing it )\n");
    if (!etn.waitLoop) log.write("Did NOT decrement the loop\n");
    return kill(etn);
  }
  if (log) log.write(" to " + UICdescribeEtn(&etn) + "\n");
  UICexecActions(etn.atn.states[state].prolog, etn);
}

void interpreter_t::UICkillEtn(int id) {
  // The local pointer holds the etn while kill takes it out of etns_.
  if (const etn_ptr_t etn = findEtn(id)) kill(*etn);
}

void interpreter_t::UICkillEtnsOf(const std::string& atn) {
  // The ids are collected first because kill changes etns_. They run downwards, so the newest etn
  // goes first, and one that has died through an earlier kill is no longer found.
  std::set<int, std::greater<>> ids;
  for (const auto& [id, etn] : etns_)
    if (etn->atn.name == atn) ids.insert(id);
  for (const int id : ids) UICkillEtn(id);
}

void interpreter_t::kill(uic_etn_t& etn) {
  if (etn.stopping) return;
  // Set before any action runs: the epilog or the STOP event may lead here again, and that call
  // must return at once.
  etn.stopping = true;
  endWaitLoop(etn);
  runAtnActions(etn, etn.atn.epilog, "epilog");
  // Drops what the epilog may have left, so that no local event is offered ahead of STOP.
  etn.localEvents.clear();
  UICetnDoTry(etn, {STOP});
  processes_.remove(etn);
  // Waits for the epilog and STOP, whose actions may still change the out parameters.
  handBackOutParameters(etn.frame);
  outputs_.stateLog.print("Killed off etn %s\n", etn.atn.name.c_str());
  // Not sooner, because UICexecActions stops at a dead etn and would skip the epilog.
  etn.dead = true;
  etns_.erase(etn.id);
}

etn_ptr_t interpreter_t::findEtn(int id) const {
  const auto found = etns_.find(id);
  return found == etns_.end() ? nullptr : found->second;
}

std::string interpreter_t::UICdescribeEtn(const uic_etn_t* etn) const {
  if (!etn) return "Top etn is NULL\n";
  const std::string start = "Program " + programName_ + " : Atn ";
  // NO_STATE is no index into the states, so this case must be told apart first.
  if (etn->state == NO_STATE) return start + "'" + etn->atn.name + "' : Uninitialised state ( in prolog ) \n";
  return start + etn->atn.name + " : State : " + etn->atn.states[etn->state].name + "\n";
}

}  // namespace kavit::uic
