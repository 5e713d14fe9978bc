/*
 * Feeds recorded lines back to the interpreter as events. UICrunMacroStream cuts a macro's text
 * into lines and inserts them ahead of what is queued; then the player asks the application for a
 * turn, and an unlocked turn offers the front line through offer_ and asks for the next. A lock
 * taken by an action stops the asking, and giving it up starts it again. An offer can re-enter the
 * player, so queue_ and cursor_ must agree before offer_ is called.
 */
#include "uic/macros/macro_player.h"

#include "runtime/catalogue/message_catalogue.h"
#include "runtime/files/files.h"
#include "runtime/text/line_tokens.h"
#include "uic/events/event_table.h"
#include "uic/macros/macro_files.h"

namespace kavit::uic {

namespace {

constexpr int ATTEMPTS = 2;         // the hits after which an entry must be submitted anew
constexpr int RESUBMISSIONS = 3;    // how often it may be
constexpr int RETRIES_PER_HIT = 7;  // while other entries wait

constexpr int MACRO_NOT_FOUND = 9250034;
constexpr int LISTED_MACRO_NOT_FOUND = 9250035;

}  // namespace

bool macro_player_t::runEventMacroFile(std::string_view name) {
  bool isList = false;
  const std::string path = UIXmacroListName(name, isList, MACRO_EXTENSION);
  return !path.empty() && runFile(path, MACRO_NOT_FOUND, isList);
}

bool macro_player_t::runFile(const std::string& path, int messageNumber, bool isList) {
  const std::optional<std::string> content = wholeFile(path);
  if (!content) {
    application_.showInformation(MIOgetMessage(messageNumber, "File not found.") + "\n" + path);
    return false;
  }
  if (!isList) {
    UICrunMacroStream(*content);
    return true;
  }
  std::string_view names = *content;
  // Each name gets its own call of UICrunMacroStream, which puts its lines before those of the
  // names read earlier. The first file that cannot be read ends the loop with false, but what was
  // queued before it stays queued.
  while (const std::optional<std::string> name = uifReadWord(names, std::string::npos))
    if (!runFile(UIXmacroFilename(*name, MACRO_EXTENSION), LISTED_MACRO_NOT_FOUND, false)) return false;
  return true;
}

void macro_player_t::UICrunMacroStream(std::string_view lines) {
  // Starting from 0 keeps the lines in their own order: with X queued, the lines A and B make the
  // queue A, B, X and leave the cursor at 2.
  cursor_ = 0;
  while (std::optional<std::string> line = uifReadLine(lines))
    if (uifHasMoreTokens(*line)) UICqueueEventText(std::move(*line));
  // An empty macro would never be fed, so it would never end and the user would not be heard again.
  executing_ = executing_ || hasEntries();
  // Comes last because it also requests the first turn, and a request made with an empty queue is
  // dropped.
  UICclearMacroLock();
}

void macro_player_t::UICqueueEventText(std::string text) {
  queue_.insert(queue_.begin() + static_cast<ptrdiff_t>(cursor_++), {std::move(text)});
}

void macro_player_t::queueAtEnd(std::string text) {
  queue_.push_back({std::move(text)});
}

void macro_player_t::UICflushEventMacroQueue() {
  executing_ = false;
  queue_.clear();
  cursor_ = 0;
}

std::string macro_player_t::UICdumpMacroQueue() const {
  std::string dump = formatted("There are %zu entries in the macro\n", queue_.size());
  for (size_t index = 0; index < queue_.size(); ++index)
    dump +=
        formatted("Entry %zu = '%s' ( Hit %d )\n", index + 1, queue_[index].text.c_str(), queue_[index].hits);
  // This is the entry just before the cursor, behind which UICqueueEventText puts the next one,
  // and not the end of the queue.
  return dump + "\nLast entry on list = " + (cursor_ == 0 ? "NULL" : "'" + queue_[cursor_ - 1].text + "'") +
         "\n\n";
}

void macro_player_t::UICincMacroLock() {
  if (!executing_) return outputs_.stateLog.write("*** Macro lock NOT changed ( lock ) : not in a macro\n");
  ++lockLevel_;
  outputs_.stateLog.print("*** Macro locked from level %d to level %d\n", lockLevel_ - 1, lockLevel_);
}

void macro_player_t::UICdecMacroLock() {
  if (!executing_) return outputs_.stateLog.write("*** Macro lock NOT changed ( unlock ) : not in a macro\n");
  if (lockLevel_ > 0) --lockLevel_;
  outputs_.stateLog.print("*** Macro unlocked from level %d to level %d\n", lockLevel_ + 1, lockLevel_);
  UICrequestMacroFeed();
}

void macro_player_t::UICclearMacroLock() {
  outputs_.stateLog.write("*** Unlocking event macro TOTALLY\n");
  lockLevel_ = 0;
  UICrequestMacroFeed();
}

void macro_player_t::UICrequestMacroFeed() {
  if (hasEntries() && lockLevel_ == 0) application_.requestMacroFeed();
}

int macro_player_t::UICfeedEventMacro(bool retry) {
  int result = 0;
  // Under a lock nothing is offered and the turn counts as handled, so the front entry keeps its
  // place and its tries.
  if (hasEntries()) result = lockLevel_ > 0 ? HANDLED | MACRO_LOCKED : feedFirstEntry(retry);
  if (outputs_.etnTrace) outputs_.etnTrace.write("Event log after execution\n" + UICdumpMacroQueue());
  if (queue_.empty() || (queue_.size() == 1 && !(result & HANDLED))) UICflushEventMacroQueue();
  UICrequestMacroFeed();
  return result;
}

// The entry is out of the queue while it is offered: a modal run that it starts is fed the next ones.
int macro_player_t::feedFirstEntry(bool retry) {
  event_macro_entry_t entry = std::move(queue_.front());
  queue_.pop_front();
  if (cursor_ > 0) --cursor_;
  int result = offer_(entry.text);
  // Read after the offer, because the action may have changed the lock.
  if (lockLevel_ > 0) result |= MACRO_LOCKED;
  if (!retry || result & HANDLED)
    outputs_.etnTrace.write("**EM**> Killing deferred event maybe ? ...\n");
  else if (resubmit(std::move(entry)))
    result |= HANDLED | MACRO_LOCKED;
  // An entry that was put back has HANDLED set by now, so only one that is gone for good is
  // counted.
  if (!(result & HANDLED)) ++refused_;
  return result;
}

// Puts it back in front, unless it has had all its tries.
bool macro_player_t::resubmit(event_macro_entry_t entry) {
  const output_t& trace = outputs_.etnTrace;
  if (entry.hits < ATTEMPTS) {
    trace.write("**EM**> Resubmitting ( not hit too many times ) ...\n");
    // The counter belongs to the player, not to the entry. While others wait, a hit is added once
    // in 7 refusals.
    if (hasEntries()) sharedRetries_ = (sharedRetries_ + 1) % RETRIES_PER_HIT;
    if (!hasEntries() || sharedRetries_ == 0) ++entry.hits;
  } else {
    trace.write("**EM**> Resubmitting ...\n");
    // For a lone entry, two refusals bring the hits to 2 and the third starts a new round. The
    // fourth round ends here with resubmissions at 3, after 4 x 3 = 12 offers. With others waiting
    // a round takes 7 + 7 + 1 = 15, so 60 in all.
    if (entry.resubmissions++ == RESUBMISSIONS) {
      trace.write("**EM**> Killing ...\n");
      return false;
    }
    entry.hits = 0;
  }
  // The entry returns in front of those the cursor counts: with B, C queued and the cursor at 1,
  // putting A back gives 2, and a new line still lands behind B.
  if (cursor_ > 0 || queue_.empty()) ++cursor_;
  queue_.push_front(std::move(entry));
  return true;
}

}  // namespace kavit::uic
