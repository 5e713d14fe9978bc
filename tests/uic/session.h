// An interpreter in a plain event loop without a window, and a few callbacks that tell what has happened.
#pragma once

#include <gtest/gtest.h>
#include <set>
#include <utility>

#include "uic/interpreter.h"

namespace kavit::uic {

struct notebook_t {
  std::string text;
};

inline slice_t notebookCallbacks() {
  return {
      {"note", [](notebook_t& notes, const call_t& call) { notes.text += formatArguments(call) + ";"; }},
      {"send",
       [](interpreter_t& interpreter, std::string_view event) { interpreter.UICpushTextEvent(event); }},
  };
}

class session_t : public application_t {
 public:
  explicit session_t(const slice_t& more = {}) : interpreter("Test", *this, {notebookCallbacks(), more}) {
    interpreter.context().provideAlways(notebook_);
    interpreter.outputs().errors = output_t::appendingTo(errors);
  }

  void start(const std::string& machines) { ASSERT_TRUE(interpreter.readText(machines)) << errors; }
  // What was noted since the last look.
  std::string notes() { return std::exchange(notebook_.text, ""); }
  // The user gives these events, each on a turn of whatever loop is running by then.
  std::string give(std::initializer_list<const char*> events) {
    input_.assign(events.begin(), events.end());
    while (turn()) continue;
    return notes();
  }

  void runLoop(int id) override {
    loops.push_back(id);
    while (!ended.contains(id) && turn()) {
      if (readsAhead && ended.contains(id)) turn();
    }
    if (ended.erase(id) == 0) notebook_.text += "stuck;";
  }
  void exitLoop(int id) override { ended.insert(id); }
  void requestMacroFeed() override { feedWanted_ = true; }
  void showInformation(const std::string& text) override { notebook_.text += text + ";"; }
  std::optional<int> idOfName(std::string_view name) const override {
    return name == "OK_BUTTON" ? std::optional(77) : std::nullopt;
  }
  std::optional<std::string> nameOfId(int id) const override {
    return id == 77 ? std::optional("OK_BUTTON") : std::nullopt;
  }

  std::string errors;
  std::vector<int> loops;  // the ids of all that were run
  std::set<int> ended;
  bool readsAhead = false;  // a loop that is told to end still delivers one more event
  interpreter_t interpreter;

 private:
  bool turn() {
    if (std::exchange(feedWanted_, false)) {
      interpreter.macros().UICfeedEventMacroAsync();
      return true;
    }
    if (input_.empty()) return false;
    const std::string event = input_.front();
    input_.pop_front();
    if (!interpreter.UICinEventMacro()) interpreter.UICpushTextEvent(event);
    return true;
  }

  notebook_t notebook_;
  std::deque<std::string> input_;
  bool feedWanted_ = false;
};

// An atn that begins in state S, which has these clauses, and ends in E.
inline std::string atn(const std::string& name, const std::string& head, const std::string& stateClauses) {
  return "( atn " + name + " " + head + " ( start S ) ( end E ) ( state S " + stateClauses + " ) )\n";
}

inline std::string on(const std::string& event, const std::string& calls, const std::string& newState = "S") {
  return "( transition ( event " + event + " ) ( action " + calls + " ) ( newstate " + newState + " ) )";
}

inline std::string note(const std::string& format, const std::string& variables = "") {
  return "( note \"" + format + "\" " + variables + " )";
}

}  // namespace kavit::uic
