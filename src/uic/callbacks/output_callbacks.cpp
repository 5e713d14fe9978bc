// What actions can print, and how they switch the traces and the coverage report.
#include "uic/callbacks/own_callbacks.h"
#include "uic/interpreter.h"
#include "uic/machines/dump.h"

namespace kavit::uic {

namespace {

// The only stream that a variable can get hold of. It is a handle, so it cannot outlive its file.
constexpr int STATE_LOG_HANDLE = 1;

template <output_t outputs_t::*Trace>
bool openTrace(outputs_t& outputs, const std::string& name) {
  outputs.*Trace = output_t::named(name);
  return static_cast<bool>(outputs.*Trace);
}

template <output_t outputs_t::*Trace>
void closeTrace(outputs_t& outputs) {
  outputs.*Trace = {};
}

void UICgetStateLog(const outputs_t& outputs, stream_id_t& stream) {
  stream = outputs.stateLog ? STATE_LOG_HANDLE : 0;
}

void UICetnPrint(interpreter_t& interpreter, stream_id_t stream, etn_id_t id) {
  const etn_ptr_t etn = interpreter.findEtn(id);
  if (stream != STATE_LOG_HANDLE || !etn) return;
  const group_ptr_t group = etn->group.lock();
  interpreter.outputs().stateLog.write("\n\n" + UICatnWrite(etn->atn, interpreter.textForms()) +
                                       interpreter.UICdescribeEtn(etn.get()) + "Group '" +
                                       (group ? group->name : "") + "'\n\n\n");
}

void UICsprintf(const call_t& call) {
  if (call.size() > 0) call.UICargValue(0) = formatArguments(call.withoutFirst(1));
}

}  // namespace

slice_t outputCallbacks() {
  return {
      {"UICprintf", method<&printer_t::UICprintf>},
      {"UICsprintf", UICsprintf},
      {"UICprintOn", method<&printer_t::UICprintOn>},
      {"UICprintOff", method<&printer_t::UICprintOff>},
      {"UICredirectOutput", method<&printer_t::UICredirectOutput>},
      {"UIXsetEtnTracing", openTrace<&outputs_t::etnTrace>},
      {"UIXcloseEtnTracing", closeTrace<&outputs_t::etnTrace>},
      {"UIXsetStateLog", openTrace<&outputs_t::stateLog>},
      {"UIXcloseStateLog", closeTrace<&outputs_t::stateLog>},
      {"UICgetStateLog", UICgetStateLog},
      {"UICetnPrint", UICetnPrint},
      {"UICdebugMode", method<&interpreter_t::UICdebugMode>},
      {"UICeventDescDebug", method<&interpreter_t::UICeventDescDebug>},
      {"UICsetCoverageReport", method<&coverage_t::UICsetCoverageReport>},
      {"UICcoverageReport", method<&coverage_t::UICcoverageReport>},
  };
}

}  // namespace kavit::uic
