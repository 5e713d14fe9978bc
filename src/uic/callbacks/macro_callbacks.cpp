// How actions record and replay macros.
#include "uic/callbacks/own_callbacks.h"
#include "uic/macros/macro_files.h"
#include "uic/macros/macro_log.h"

namespace kavit::uic {

slice_t macroCallbacks() {
  return {
      {"setEventMacroLog",
       [](macro_log_t& log, std::string_view name, bool& ok) { ok = log.openEventMacroLog(name); }},
      {"closeEventMacroLog", [](macro_log_t& log) { log.stopEventMacroLog(); }},
      {"inMacroLog", method<&macro_log_t::inMacroLog>},
      {"execEventMacroLog",
       [](macro_player_t& player, std::string_view name) { player.runEventMacroFile(name); }},
      {"dropRecord", method<&macro_log_t::dropRecord>},
      {"recordMenu", [](macro_log_t& log, resource_id_t entry) { log.UIClogNamedEvent("menu", entry); }},
      {"pauseRecording", method<&macro_log_t::pauseRecording>},
      {"settle",
       [](macro_log_t& log, bool& on) {
         std::string outcome = on ? "on" : "off";
         log.settle(outcome);
         on = outcome == "on";
       }},
      {"UIClockMacro", method<&macro_player_t::UICincMacroLock>},
      {"UICunlockMacro", method<&macro_player_t::UICdecMacroLock>},
      {"UICstartEventLog", method<&macro_player_t::UICclearMacroLock>},
      {"UIXmacroFilename", UIXmacroFilename},
      {"UIXcouldOpenMacro", UIXcouldOpenMacro},
  };
}

}  // namespace kavit::uic
