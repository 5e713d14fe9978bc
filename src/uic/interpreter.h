// The interaction interpreter: runs the state machines of a file, offers them events and calls the callbacks
// that their actions name. It has no event loop and no windows; those are the application's.
//
//   uic::interpreter_t interpreter("Name", application, {someCallbacks(), moreCallbacks()});
//   interpreter.context().provideAlways(editor);
//   interpreter.UICread("resource/kavit/kavit.atn");
//   interpreter.UICsendEvent(uic::EVENT_CLICK, point_t{1, 2});
//
// Every operation may be called from inside a callback. The bodies are in run/.
#pragma once

#include <array>

#include "uic/application.h"
#include "uic/callbacks/dialogue_mirror.h"
#include "uic/callbacks/printer.h"
#include "uic/callbacks/registry.h"
#include "uic/machines/coverage.h"
#include "uic/macros/macro_log.h"
#include "uic/macros/macro_player.h"
#include "uic/run/process_list.h"

namespace kavit::uic {

class interpreter_t {
 public:
  // Process "main" exists from here on.
  interpreter_t(std::string programName, application_t& application, registry_t registry = {});
  interpreter_t(const interpreter_t&) = delete;
  interpreter_t& operator=(const interpreter_t&) = delete;

  // Reads and checks a file and starts its atn "main", whose end ends the application's MAIN_LOOP. The
  // result is whether that runs.
  bool UICread(const std::string& fileName);
  // The same for the text of such a file.
  bool readText(std::string_view text);

  // Events. The results are bits of offer_result_t.

  int UICevent(int code, event_values_t values = {});
  template <class... Values>
  int UICsendEvent(int code, const Values&... values) {
    return UICevent(code, std::array<value_t, sizeof...(Values)>{toValue(values)...});
  }
  // Offers nothing while a macro executes.
  int UICsendUserEvent(int code, event_values_t values = {});
  int UICpushTextEvent(std::string_view text);
  // For an action: the event is offered, without values, when the transition is through. TRUE and FALSE go
  // to the action's own etn alone.
  void UICpostEvent(int code);

  // Etns.

  // An empty name means the current process, or its first group. The result is the new etn's id; 0 when
  // there is no such atn or it has ended already.
  int UICstartEtnIn(const std::string& process, const std::string& group, const std::string& atn,
                    std::span<const actual_t> arguments = {});
  void UICkillEtn(int id);
  void UICkillEtnsOf(const std::string& atn);  // the newest first
  // Null for one that has ended.
  etn_ptr_t findEtn(int id) const;
  // The one whose action list is running, or null.
  uic_etn_t* UICcurrentEtn() const { return currentEtn_; }
  // A line with its atn and its state.
  std::string UICdescribeEtn(const uic_etn_t* etn) const;

  // Modal runs. The other etns of the process see no events until the atn has ended, and only then does the
  // call return.

  void UICrunEtn(const std::string& atn, std::span<const actual_t> arguments);
  void UICrunEtnInProcess(const std::string& process, const std::string& atn,
                          std::span<const actual_t> arguments);
  // With the application's own values (native_types.h). Variables receive the atn's out parameters.
  template <class... Arguments>
  void UICdoModalArgs(const std::string& atn, Arguments&&... arguments) {
    UICrunEtnTyped("", atn, std::forward<Arguments>(arguments)...);
  }
  // The same in the process of that name, which is mostly "unique".
  template <class... Arguments>
  void UICrunEtnTyped(const std::string& process, const std::string& atn, Arguments&&... arguments);
  // For a modal atn that is starting: nobody is to wait for it.
  void UICignoreWaitLoop() { ignoreWaitLoop_ = true; }
  // How many modal runs are waiting in their loops.
  int waitingRuns() const { return waitingRuns_; }
  // Ids for loops, also for the application's own.
  int UICwaitLoopId() { return waitLoopIds_.take(); }
  void UICreleaseWaitLoopId(int id) { waitLoopIds_.giveBack(id); }

  // The reader tells its steps; CATCH_ALL tells what it throws away.
  void UICdebugMode(bool on) { debugReader_ = on; }
  void UICeventDescDebug(int on) { tellCatchAll_ = on; }

  const std::string& UICprogramName() const { return programName_; }
  bool UICinEventMacro() const { return macros_.UICinEventMacro(); }
  const registry_t& registry() const { return registry_; }
  const atn_list_t& atns() const { return atns_; }
  const text_forms_t& textForms() const { return forms_; }
  context_t& context() { return context_; }
  outputs_t& outputs() { return outputs_; }
  process_list_t& processes() { return processes_; }
  macro_player_t& macros() { return macros_; }
  macro_log_t& macroLog() { return macroLog_; }
  dialogue_mirror_t& dialogueMirror() { return mirror_; }
  application_events_t& applicationEvents() { return applicationEvents_; }

 private:
  // One event on its way to an etn.
  struct offer_t {
    int code;
    event_values_t values;
    bool logged = false;  // goes to the macro log when it is taken
    bool local = false;   // the etn has posted it to itself
  };

  bool startMain();

  // run/offering.cpp
  bool UICdispatchEvent(const offer_t& offer);
  void dispatchPostedEvents();
  bool UICetnDoTry(uic_etn_t& etn, const offer_t& offer);
  void offerPostedEvents(uic_etn_t& etn);
  void offerLocalEvents(uic_etn_t& etn);
  void warnOfLocalEvent(const uic_etn_t& etn, int code) const;
  void logResult(int code, int result) const;

  // run/firing.cpp
  bool UICetnTryEvent(uic_etn_t& etn, const offer_t& offer);
  bool matches(const atn_event_match_t& clause, const uic_etn_t& etn, const offer_t& offer) const;
  void fire(uic_etn_t& etn, atn_transition_t& transition, const atn_event_match_t& clause,
            const offer_t& offer);
  void UICexecActions(uic_action_list_t& actions, uic_etn_t& etn, bool raise = false);

  // run/etn_life.cpp
  etn_ptr_t UICnewEtn(atn_t& atn, const group_ptr_t& group, std::span<const actual_t> arguments);
  void UICenterState(uic_etn_t& etn, int state);
  void kill(uic_etn_t& etn);
  void runAtnActions(uic_etn_t& etn, std::optional<uic_action_list_t>& actions, const char* kind);

  // run/modal_runs.cpp
  void UICdoModal(const std::string& process, const std::string& atn, std::span<value_t> holder);
  void waitFor(uic_etn_t& etn);
  void endWaitLoop(uic_etn_t& etn);

  std::string programName_;
  application_t& application_;
  registry_t registry_;
  context_t context_;
  outputs_t outputs_;
  text_forms_t forms_{application_, outputs_.errors};
  application_events_t applicationEvents_{outputs_.errors};
  atn_list_t atns_;
  coverage_t coverage_{atns_};
  printer_t printer_;
  process_list_t processes_;
  macro_player_t macros_;
  macro_log_t macroLog_{application_, macros_, forms_, outputs_};
  dialogue_mirror_t mirror_{application_, macros_};

  std::unordered_map<int, etn_ptr_t> etns_;  // all that live, by their ids
  int lastEtnId_ = 0;
  uic_etn_t* currentEtn_ = nullptr;
  std::deque<int> postedEvents_;
  int offeringDepth_ = 0;
  number_pool_t waitLoopIds_;
  int waitingRuns_ = 0;
  bool ignoreWaitLoop_ = false;
  bool debugReader_ = false;
  bool tellCatchAll_ = false;
};

template <class... Arguments>
void interpreter_t::UICrunEtnTyped(const std::string& process, const std::string& atn,
                                   Arguments&&... arguments) {
  const std::array<value_t, sizeof...(Arguments)> given{toValue(arguments)...};
  auto holder = given;
  UICdoModal(process, atn, holder);
  size_t index = 0;
  [[maybe_unused]] const auto handBack = [&]<class T>(T& argument) {
    // Only what owns its value can receive one.
    if constexpr (!std::is_const_v<T> && !std::is_pointer_v<T> && !std::is_same_v<T, std::string_view>)
      if (holder[index] != given[index]) argument = fromValue<T>(holder[index]);
    ++index;
  };
  (handBack(arguments), ...);
}

}  // namespace kavit::uic
