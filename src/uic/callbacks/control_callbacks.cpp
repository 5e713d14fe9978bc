// How actions steer the interpreter: they assign, start, run and stop other machines, and post events.
#include <cstdlib>

#include "uic/callbacks/call_check.h"
#include "uic/callbacks/own_callbacks.h"
#include "uic/interpreter.h"

namespace kavit::uic {

namespace {

// Variadic callbacks count their arguments here, when they run, because their signature sets no
// number. The caller must return on false before it reads an argument. More than the least number
// is accepted.
bool hasArguments(interpreter_t& interpreter, const call_t& call, size_t least, const char* callback) {
  if (call.size() < least)
    interpreter.outputs().errors.print("%s needs at least %zu parameters\n", callback, least);
  return call.size() >= least;
}

// The constants of a variadic call are read as texts, because only now is it known who takes them.
bool convertFor(interpreter_t& interpreter, uic_action_arg_t& argument, type_t type) {
  if (convertConstant(argument, type, interpreter.textForms())) return true;
  // The constant can be read as a string here, since convertConstant fails only on texts and
  // leaves them unchanged.
  interpreter.outputs().errors.print("Conversion of %s failed\n",
                                     held<std::string>(argument.constant).c_str());
  return false;
}

// The arguments of a call as those of an atn. A constant that does not convert is passed as zero.
std::vector<actual_t> actualsFor(interpreter_t& interpreter, std::string_view atnName, const call_t& call) {
  const atn_t* atn = interpreter.atns().UICatnFind(atnName);
  // The current etn must exist and already be owned by a shared pointer, or shared_from_this
  // cannot give another owner.
  const etn_ptr_t caller = interpreter.UICcurrentEtn()->shared_from_this();
  std::vector<actual_t> actuals;
  for (size_t index = 0; index < call.size(); ++index) {
    // The conversion works on a copy, so the call keeps its text. The same action may run again
    // and name another atn, whose parameters want other types.
    uic_action_arg_t argument = call.arguments[index];
    if (argument.variable) {
      value_t& variable = call.UICargValue(index);
      // This pointer shares the ownership of the caller but points at the variable. The caller
      // thus stays alive as long as anyone holds the pointer, even if it has been stopped
      // meanwhile.
      actuals.push_back({variable, std::shared_ptr<value_t>(caller, &variable)});
    } else {
      // A constant without a declaration stays a text. If the atn declares two parameters and the
      // call gives three constants, the third has index 2, which is not below 2, so it is passed
      // as text. The same goes for all constants when the atn is not found.
      const type_t type = atn && index < atn->parameterCount() ? atn->declarations[index].type : type_t::text;
      actuals.push_back({convertFor(interpreter, argument, type) ? argument.constant : UICtypeInit(type)});
    }
  }
  return actuals;
}

// ( UICrunEtn ATN ARGUMENT... )
void UICrunEtn(interpreter_t& interpreter, const call_t& call) {
  if (!hasArguments(interpreter, call, 1, "UICrunEtn")) return;
  const std::string atn = call.text(0);
  // The name is dropped from the call, so that index 0 of the rest meets the first declaration of
  // the atn.
  interpreter.UICrunEtn(atn, actualsFor(interpreter, atn, call.withoutFirst(1)));
}

// ( UICrunEtnInProcess PROCESS ATN ARGUMENT... )
void UICrunEtnInProcess(interpreter_t& interpreter, const call_t& call) {
  if (!hasArguments(interpreter, call, 2, "UICrunEtnInProcess")) return;
  const std::string process = call.text(0), atn = call.text(1);
  interpreter.UICrunEtnInProcess(process, atn, actualsFor(interpreter, atn, call.withoutFirst(2)));
}

// ( UICstartEtn PROCESS GROUP ATN ID ARGUMENT... )
void UICstartEtn(interpreter_t& interpreter, const call_t& call) {
  if (!hasArguments(interpreter, call, 4, "UICstartEtn")) return;
  const std::string process = call.text(0), group = call.text(1), atn = call.text(2);
  // The fourth argument is an output that takes the result of the start, so the arguments for the
  // atn begin only after it.
  call.UICargValue(3) =
      interpreter.UICstartEtnIn(process, group, atn, actualsFor(interpreter, atn, call.withoutFirst(4)));
}

// ( UICexec CALLBACK ARGUMENT... )
void UICexec(interpreter_t& interpreter, const call_t& call) {
  const output_t& errors = interpreter.outputs().errors;
  if (call.size() == 0) return errors.write("UICexec needs at least one parameter\n");
  const UICcallbackEntry* callback = interpreter.registry().UICfindCallback(call.text(0));
  if (!callback) return errors.print("UICexec: cannot find fn '%s' to exec\n", call.text(0).c_str());

  const std::span<const UICcallbackArg> wanted = callback->signature->arguments;
  // The copy leaves out the callback's name, so that its indices match the signature, and keeps
  // the conversions below away from the arguments of this call.
  std::vector<uic_action_arg_t> arguments(call.arguments.begin() + 1, call.arguments.end());
  // This call looks at the vector above, so what is converted later still reaches the callback.
  // The vector must not grow from here on.
  const call_t passedOn{call.context, call.frame, arguments};
  if (!hasArguments(interpreter, passedOn, wanted.size(), callback->name)) return;
  // One constant that does not convert cancels the whole call, whereas actualsFor puts a zero in
  // its place.
  for (size_t index = 0; index < wanted.size(); ++index)
    if (!convertFor(interpreter, arguments[index], wanted[index].type)) return;
  callback->UICcallCallback(passedOn);
}

// ( assign VARIABLE VALUE ). The reader has checked all this, unless the call comes through UICexec.
void assign(interpreter_t& interpreter, const call_t& call) {
  // The count must be tested first, because the conversion already reads both arguments. It
  // changes the argument in place; a constant that is no longer a text passes through unchanged
  // the next time.
  if (hasArguments(interpreter, call, 2, "assign") &&
      convertFor(interpreter, call.arguments[1], call.arguments[0].type))
    call.UICargValue(0) = call.UICargValue(1);
}

void pushCondEvent(interpreter_t& interpreter, bool condition, int ifTrue, int ifFalse) {
  interpreter.UICpostEvent(condition ? ifTrue : ifFalse);
}

// The source and the line go unused, but they must stay as parameters: the signature is made from
// them, and calls that give them would otherwise fail the check of the count.
void pushEventWithLineNo(interpreter_t& interpreter, int code, std::string_view /*source*/, int /*line*/) {
  interpreter.UICpostEvent(code);
}

void pushCondEventWithLineNo(interpreter_t& interpreter, bool condition, int ifTrue, int ifFalse,
                             std::string_view /*source*/, int /*line*/) {
  pushCondEvent(interpreter, condition, ifTrue, ifFalse);
}

// The process list comes from the context, so an action gives just two arguments: the name, and a
// variable that takes the answer.
void UICvalidEtnName(const process_list_t& processes, std::string_view name, bool& valid) {
  valid = processes.UICvalidEtnName(name);
}

void UIXsystem(const char* command) {
  // The interpreter stands still until the command returns, and the action learns nothing of its
  // status.
  [[maybe_unused]] const int status = std::system(command);
}

}  // namespace

slice_t controlCallbacks() {
  constexpr row_notes_t UNLOGGED{.logged = false};
  // The strings are the names that files call, so they must stay even when a function here is
  // renamed. The functions that take the whole call are variadic and get no check of count or
  // types from their signature: assign therefore brings a checker, and the others test their
  // arguments when they run.
  return {
      {"assign", assign, {.logAs = "UICassign", .alias = "UICassign", .checker = checkAssignment}},
      {"UICexec", UICexec},
      {"UICrunEtn", UICrunEtn, UNLOGGED},
      {"UICrunEtnInProcess", UICrunEtnInProcess, UNLOGGED},
      {"UICignoreWaitLoop", method<&interpreter_t::UICignoreWaitLoop>},
      {"UICstartEtn", UICstartEtn, UNLOGGED},
      {"UICstopEtn", [](interpreter_t& interpreter, etn_id_t id) { interpreter.UICkillEtn(id); }, UNLOGGED},
      {"UICvalidEtnName", UICvalidEtnName},
      {"UICdropEtn", method<&process_list_t::UICdropEtn>, UNLOGGED},
      {"UICetnGarbage", method<&process_list_t::UICetnGarbage>},
      {"UICpullUpGroup", method<&process_list_t::UICpullUpGroup>},
      {"UICpushDownGroup", method<&process_list_t::UICpushDownGroup>},
      {"UICgroupGarbage", method<&process_list_t::UICgroupGarbage>},
      {"pushEvent", method<&interpreter_t::UICpostEvent>, UNLOGGED},
      {"pushCondEvent", pushCondEvent, UNLOGGED},
      {"pushEventWithLineNo", pushEventWithLineNo, UNLOGGED},
      {"pushCondEventWithLineNo", pushCondEventWithLineNo, UNLOGGED},
      {"UIXsystem", UIXsystem},
      // Files may call these, and nothing comes of it.
      {"UICdisableEvents", [] {}},
      {"UICenableEvents", [] {}},
      {"UICsetValidate", [](bool) {}},
      {"xdbHook", [] {}},
  };
}

}  // namespace kavit::uic
