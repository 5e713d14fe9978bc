// Replays macros: their lines wait in a queue and are offered as events, one on each turn of the
// application's event loop. An action can lock the macro until it is ready for the next.
#pragma once

#include <deque>
#include <functional>

#include "uic/application.h"
#include "uic/output.h"

namespace kavit::uic {

class macro_player_t {
 public:
  // Offers an event that is given as text; the result has the bits of offer_result_t.
  using offer_text_t = std::function<int(std::string_view)>;

  macro_player_t(application_t& application, const outputs_t& outputs, offer_text_t offer)
      : application_(application), outputs_(outputs), offer_(std::move(offer)) {}

  bool UICinEventMacro() const { return executing_; }
  // What actions had decided when the event was recorded that is being replayed. The first is the next.
  std::deque<std::string> outcomes;

  bool hasEntries() const { return !queue_.empty(); }
  std::string nextEntry() const { return queue_.empty() ? "" : queue_.front().text; }
  // How many entries were given up so far, because no etn would take them.
  int refusedEntries() const { return refused_; }

  // Starts the macro of this name, or with "@" all that the file lists, the last of them first. The user is
  // told of a file that cannot be read, and the result is false.
  bool runEventMacroFile(std::string_view name);
  // Starts a macro with these lines. They go ahead of all that is queued.
  void UICrunMacroStream(std::string_view lines);
  // Behind the entry that was queued last, or in front when that has been fed.
  void UICqueueEventText(std::string text);
  // Behind everything.
  void queueAtEnd(std::string text);
  // Ends the macro.
  void UICflushEventMacroQueue();
  std::string UICdumpMacroQueue() const;

  int UICmacroLockLevel() const { return lockLevel_; }
  // These two do nothing outside a macro.
  void UICincMacroLock();
  void UICdecMacroLock();
  void UICclearMacroLock();

  // Asks the application for a turn, if there is an entry that may be fed.
  void UICrequestMacroFeed();
  // Offers the first entry. With `retry`, one that nobody takes is tried again on later turns: 12 times in
  // all when it is alone, 60 times when others wait. HANDLED in the result also means that it will be.
  int UICfeedEventMacro(bool retry);
  // The application's answer to requestMacroFeed.
  void UICfeedEventMacroAsync() { UICfeedEventMacro(true); }

 private:
  struct event_macro_entry_t {
    std::string text;
    int hits = 0;
    int resubmissions = 0;
  };

  bool runFile(const std::string& path, int messageNumber, bool isList);
  int feedFirstEntry(bool retry);
  bool resubmit(event_macro_entry_t entry);

  application_t& application_;
  const outputs_t& outputs_;
  offer_text_t offer_;
  std::deque<event_macro_entry_t> queue_;
  size_t cursor_ = 0;  // how many entries stand before the place of the next new one
  int sharedRetries_ = 0;
  int refused_ = 0;
  int lockLevel_ = 0;
  bool executing_ = false;
};

}  // namespace kavit::uic
