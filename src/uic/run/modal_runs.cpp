// An atn that runs on a level of its own while its caller waits in a nested event loop.
#include "runtime/scoped_value.h"
#include "uic/interpreter.h"

namespace kavit::uic {

void interpreter_t::UICrunEtn(const std::string& atn, std::span<const actual_t> arguments) {
  const output_t& log = outputs_.stateLog;
  const char* name = atn.c_str();
  outputs_.etnTrace.print("... in UICrunEtn %s\n", name);
  atn_t* machine = atns_.UICatnFind(atn);
  if (!machine) return outputs_.errors.print("ERROR >>> UICrunEtn : Atn %s does not exist\n", name);

  // The wish of an inner run is not that of the run in whose start it is made.
  const scoped_value_t waits(ignoreWaitLoop_, false);
  const process_ptr_t process = processes_.currentProcess();
  const group_ptr_t group = process->groups.front();
  const process_list_t::depths_t depths = processes_.UICraiseLevels(*process);
  log.print("*** Running etn %s ...\n", name);
  const etn_ptr_t etn = UICnewEtn(*machine, group, arguments);
  log.print("... created the running etn ( %s )\n", name);
  if (!etn)
    log.print("... etn %s has already terminated\n", name);
  else if (group->current().empty())
    log.print("Count in group is zero ! ( no wait for %s )\n", name);
  else if (ignoreWaitLoop_)
    log.write("Ignoring the wait loop ( users request )\n");
  else
    waitFor(*etn);
  processes_.UIClowerLevels(*process, depths);
  if (!process->groups.empty()) processes_.UICtidyGroup(group_ptr_t(process->groups.front()));
}

void interpreter_t::UICrunEtnInProcess(const std::string& process, const std::string& atn,
                                       std::span<const actual_t> arguments) {
  outputs_.etnTrace.print("Starting UICrunEtnInProcess for process %s\n", process.c_str());
  // A process that is made for nothing would stay in front for good.
  if (atns_.UICatnFind(atn)) processes_.UICsetProcess(process);
  UICrunEtn(atn, arguments);
}

void interpreter_t::UICdoModal(const std::string& process, const std::string& atn,
                               std::span<value_t> holder) {
  const auto duringTheRun = std::make_shared<bool>();  // an etn that outlives it hands nothing back
  std::vector<actual_t> arguments;
  for (value_t& value : holder) arguments.push_back({value, std::shared_ptr<value_t>(duringTheRun, &value)});
  process.empty() ? UICrunEtn(atn, arguments) : UICrunEtnInProcess(process, atn, arguments);
  outputs_.stateLog.print(">>> Finished UICdoModal for %s\n", atn.c_str());
}

void interpreter_t::waitFor(uic_etn_t& etn) {
  const scoped_value_t waiting(waitingRuns_, waitingRuns_ + 1);
  outputs_.stateLog.print("Entering a wait loop ( %s )...\n", etn.atn.name.c_str());
  const int id = UICwaitLoopId();
  etn.waitLoop = id;
  if (macros_.hasEntries())
    application_.beforeWait(id);
  else
    macros_.UICflushEventMacroQueue();  // only the user can end this run, and is not heard during a macro
  application_.runLoop(id);
  if (macros_.hasEntries()) application_.afterWait(id);
  // Not sooner: a run that starts while this loop is winding up must not get its id.
  etn.waitLoop.reset();
  UICreleaseWaitLoopId(id);
  outputs_.stateLog.print("Exitting a wait loop ( %s )...\n", etn.atn.name.c_str());
}

void interpreter_t::endWaitLoop(uic_etn_t& etn) {
  if (!etn.waitLoop) return;
  outputs_.stateLog.write("Calling (new) exit function\n");
  application_.exitLoop(*etn.waitLoop);
  etn.waitLoop.reset();
  outputs_.stateLog.print("Decremented the loop for %s\n", etn.atn.name.c_str());
}

}  // namespace kavit::uic
