// What the interpreter needs of the program that it runs in, which has the event loop and the windows.
// Everything has a default, so a program gives only what it has.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "uic/values/value.h"

namespace kavit::uic {

// The symbolic names that stand for the ids of dialogues, their items, icons and menu entries.
class resource_names_t {
 public:
  virtual ~resource_names_t() = default;
  virtual std::optional<int> idOfName(std::string_view) const { return std::nullopt; }
  virtual std::optional<std::string> nameOfId(int) const { return std::nullopt; }
};

// The classes of dialogue items that a replayed macro can change, by the framework's numbers.
enum class item_class_t : int {
  none = 0,
  checkBox = 4,
  radioButton = 6,
  textField = 7,
  list = 8,
  listColumn = 9,
  listCell = 10,
  table = 4096,
};

class dialogue_items_t {
 public:
  virtual ~dialogue_items_t() = default;
  virtual item_class_t itemClass(int /*dialogue*/, int /*item*/) { return item_class_t::none; }
  virtual std::optional<int> parentItem(int /*dialogue*/, int /*item*/) { return std::nullopt; }
  virtual std::vector<int> subItems(int /*dialogue*/, int /*item*/) { return {}; }
  virtual bool isItemSelected(int /*dialogue*/, int /*item*/) { return false; }
  virtual void setItemSelected(int /*dialogue*/, int /*item*/, bool) {}
  virtual void setItemText(int /*dialogue*/, int /*item*/, const std::string&) {}
};

enum class alert_t { error = 1, warning = 2, information = 3 };

// The id of the application's outermost loop, which ends with atn "main".
constexpr int MAIN_LOOP = -1;

class application_t : public resource_names_t, public dialogue_items_t {
 public:
  // Around a transition that has matched an event.
  virtual void preEvent(int /*code*/) {}
  virtual void postEvent(int /*code*/) {}
  // A callback of an action list has returned.
  virtual void afterCallback() {}

  // Runs a nested event loop until exitLoop is called with its id.
  virtual void runLoop(int /*id*/) {}
  virtual void exitLoop(int /*id*/) {}
  // Around a nested loop, but only while entries of a macro are queued. The macro goes on in that loop.
  virtual void beforeWait(int /*id*/) { requestMacroFeed(); }
  virtual void afterWait(int /*id*/) {}
  // Asks for a call of UICfeedEventMacroAsync on a later turn of the event loop, never from in here.
  virtual void requestMacroFeed() {}

  // What the user sees, as words, if it decides what an event means. A macro holds them behind the events
  // before which they changed, or may have.
  virtual std::string shownView() const { return {}; }
  // A macro is about to replay this event. Without words, what the last ones told still holds.
  virtual void beforeReplay(int /*code*/, std::span<const value_t>, std::string_view /*view*/) {}

  // The plain alert box, in every mode.
  virtual void alert(alert_t, const std::string&) {}
  // A message for the user, who may be a macro: then it is printed.
  virtual void showInformation(const std::string&) {}
};

}  // namespace kavit::uic
