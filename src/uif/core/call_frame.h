// The frame in which every entry of the framework runs: it prints the call while the trace is on, and tells
// the error handler of a failure. Both happen only for calls that the application made.
//
//   int UIFhideWindow(UIFwindowId_t windowId) {
//     return traced("UIFhideWindow", {{"windowId", windowId}}, [&] { ...; return UIF_OK; });
//   }
#pragma once

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "uif/core/call_names.h"
#include "uif/errors.h"
#include "uif/types.h"

namespace kavit::uif {

// An entry's name with its number. A name that the table lacks does not compile.
struct call_name_t {
  consteval call_name_t(const char* text)
      : number(static_cast<int>(std::ranges::find(CALL_NAMES, std::string_view(text)) - CALL_NAMES.begin())),
        name(CALL_NAMES.at(static_cast<size_t>(number))) {}
  int number;
  std::string_view name;
};

// One argument of a traced call: {"windowId", windowId}. Nothing is formatted while the trace is off.
struct argument_t {
  struct result_t {
    const void* address;
    bool decimal = false;
  };
  struct callback_t {
    std::string_view type;
    const void* address;
  };
  using value_t = std::variant<int64_t, double, std::optional<std::string_view>, UIFpoint_t, UIFrect_t,
                               result_t, callback_t>;

  template <class T>
  requires std::is_integral_v<T> || std::is_enum_v<T> argument_t(std::string_view label, T number)
      : name(label), value(static_cast<int64_t>(number)) {}
  argument_t(std::string_view label, value_t other) : name(label), value(other) {}
  argument_t(std::string_view label, std::string_view text) : name(label), value(std::optional(text)) {}
  argument_t(std::string_view label, const std::string& text) : argument_t(label, std::string_view(text)) {}
  argument_t(std::string_view label, std::optional<std::string_view> text) : name(label), value(text) {}

  std::string_view name;  // with a leading & where the entry writes to it
  value_t value;
};
using arguments_t = std::initializer_list<argument_t>;

// A result: out("&rect", rect) prints its address as a comment.
template <class T>
argument_t out(std::string_view name, const T& result) {
  return {name, argument_t::result_t{&result}};
}
// A few entries print it in decimal.
template <class T>
argument_t outInDecimal(std::string_view name, const T& result) {
  return {name, argument_t::result_t{&result, true}};
}
// A function. A call that has one is printed as a comment, so that a trace read back as a program skips it.
template <class T>
argument_t callback(std::string_view name, const T& function, std::string_view type = "UIFaction_t") {
  return {name, argument_t::callback_t{type, function ? &function : nullptr}};
}

// Whether the trace is on; and whether it is on and no entry is running, so that a call would be printed.
bool traceIsOn();
bool tracesCalls();
// Prints into the trace when that is on.
void trace(const char* format, ...) __attribute__((format(printf, 1, 2)));
// The assignments of the arguments, as the trace has them; and those followed by the call statement.
std::string argumentLines(arguments_t arguments);
std::string callText(std::string_view name, arguments_t arguments);
// An address as the trace prints it with %x.
unsigned tracedAddress(const void* address);

// Counts an entry as running, so that the entries that it calls neither trace nor report.
class call_frame_t {
 public:
  call_frame_t();
  call_frame_t(const call_frame_t&) = delete;
  call_frame_t& operator=(const call_frame_t&) = delete;
  ~call_frame_t();
};

// While this lives no entry counts as running: what the application's actions call is traced and reported.
class application_scope_t {
 public:
  application_scope_t();
  application_scope_t(const application_scope_t&) = delete;
  application_scope_t& operator=(const application_scope_t&) = delete;
  ~application_scope_t();

 private:
  int savedDepth_;
};

// Does nothing while an entry is running.
void UIFreportError(int ftnCode, int errorCode);

inline void traceCall(std::string_view name, arguments_t arguments) {
  if (tracesCalls()) trace("%s", callText(name, arguments).c_str());
}

// Runs an entry's work in its frame, without a trace.
template <class Work>
int framed(call_name_t call, Work&& work) {
  const int result = [&] {
    const call_frame_t frame;
    return work();
  }();
  if (result != UIF_OK) UIFreportError(call.number, result);
  return result;
}

// Prints the call and runs the work in its frame.
template <class Work>
int traced(call_name_t call, arguments_t arguments, Work&& work) {
  traceCall(call.name, arguments);
  return framed(call, work);
}

// For an entry whose trace has a form of its own: `print` is called when the call is to be printed.
template <class Print, class Work>
int tracedAs(call_name_t call, Print&& print, Work&& work) {
  if (tracesCalls()) print();
  return framed(call, work);
}

// Switches the trace as the variable vmr_uiftrace says.
void startTraceFromEnvironment();

}  // namespace kavit::uif
