// Records a macro: while the log is open, every event of the user that fires a transition becomes a line of
// it.
#pragma once

#include <array>
#include <cstdio>
#include <deque>
#include <memory>
#include <string>
#include <string_view>

#include "uic/events/event_table.h"
#include "uic/macros/macro_player.h"
#include "uic/values/native_types.h"
#include "uic/values/text_forms.h"

namespace kavit::uic {

// Those that the words behind an event tell.
std::deque<std::string> outcomesIn(std::string_view words);

class macro_log_t {
 public:
  macro_log_t(const application_t& application, macro_player_t& player, const text_forms_t& forms,
              const outputs_t& outputs)
      : application_(application), player_(player), forms_(forms), outputs_(outputs) {}

  // Closes the log and begins the macro of this name. The result is whether its file could be made. A macro
  // that has the name already stays until the new one is finished.
  bool openEventMacroLog(std::string_view name);
  // Finishes the macro. False: it is not whole, as on a full disk.
  bool stopEventMacroLog();
  bool inMacroLog() const { return static_cast<bool>(file_); }

  // Writes nothing while a macro executes, and never a special or an external event.
  void UIClogEvent(int code, event_values_t values);
  template <class... Values>
  void UIClogNamedEvent(std::string_view name, const Values&... values) {
    if (const std::optional<int> code = UICeventByName(name))
      UIClogEvent(*code, std::array<value_t, sizeof...(Values)>{toValue(values)...});
  }

  // For a command that is not to be part of a macro: what it has recorded goes, and nothing more is recorded
  // until it is over.
  void dropRecord();
  void pauseRecording(bool on) { isPaused_ = on; }

  // For an action whose effect depends on a state that may be another one when the macro is played, such as
  // a click on a switch. The outcome is recorded behind the event, and comes back from there.
  void settle(std::string& outcome);

 private:
  const application_t& application_;
  macro_player_t& player_;
  const text_forms_t& forms_;
  const outputs_t& outputs_;
  std::shared_ptr<std::FILE> file_;
  std::string macro_, recording_;  // the files of the finished macro and of the one that is being recorded
  std::string view_;               // as the last event that tells it has it
  bool afterCommand_ = false;      // there was more than the pointer since
  long lastCommand_ = 0;           // where the last one from a menu begins
  bool isPaused_ = false;
};

}  // namespace kavit::uic
