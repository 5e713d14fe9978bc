#include "uic/macros/macro_log.h"

#include "uic/events/event_text.h"
#include "uic/macros/macro_files.h"

namespace kavit::uic {

bool macro_log_t::openEventMacroLog(std::string_view name) {
  stopEventMacroLog();
  if (!name.empty()) file_ = output_t::file(UIXmacroFilename(name, MACRO_EXTENSION));
  return inMacroLog();
}

void macro_log_t::UIClogEvent(int code, event_values_t values) {
  const output_t& log = outputs_.stateLog;
  if (!file_) log.write("WARNING : No event macro log fptr defined\n");
  if (player_.UICinEventMacro()) log.write("WARNING : Still executing event macro\n");
  if (!file_ || player_.UICinEventMacro()) return;
  const UICeventDef* event = UICeventByCode(code);
  if (!event)
    log.write("Is not a normal event\n");
  else if (event->external)
    log.print("%s : Is not a loggable event\n", event->name);
  else
    file_.write(macroRecord(*event, values, forms_));
}

}  // namespace kavit::uic
