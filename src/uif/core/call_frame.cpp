/*
 * Keeps the trace stream, the error handler and the count of running entries on which the call
 * frame relies. A traced entry first has its arguments turned into text by callText, then works
 * while a call_frame_t holds the depth above zero; a failure goes to UIFreportError once that
 * frame is gone. Printing a call and reporting an error both require depth zero, so entries called
 * from inside another stay silent. An application_scope_t sets the depth back to zero for as long
 * as it lives.
 */
#include "uif/core/call_frame.h"

#include <cstdarg>
#include <cstdint>
#include <utility>

#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "runtime/text/formatted.h"
#include "uif/uif.h"

namespace kavit {
namespace uif {
namespace {

// The position of a name is its error code, so a name put in the middle renumbers those behind it.
// UIF_NOT_IMPLEMENTED has no place here and is handled in UIFerrorStr.
constexpr std::string_view ERROR_NAMES[] = {
    "UIF_OK",
    "UIF_WINDOW_EXISTS",
    "UIF_OUT_OF_MEMORY",
    "UIF_WINDOW_NOT_FOUND",
    "UIF_UNKNOWN_RESOURCE_ID",
    "UIF_MENU_NOT_FOUND",
    "UIF_CANNOT_ALLOCATE",
    "UIF_FILE_NOT_FOUND",
    "UIF_INCORRECT_RESOURCE_TYPE",
    "UIF_INCORRECT_RESOURCE_VERSION",
    "UIF_BAD_RESOURCE_FILE",
    "UIF_MENU_EXISTS",
    "UIF_EMPTY_ACTION_STACK",
    "UIF_FAILED_TO_OPEN",
    "UIF_FAILED_TO_CREATE",
    "UIF_NOT_INITIALISED",
    "UIF_NOT_CREATED",
    "UIF_PANE_EXISTS",
    "UIF_PANE_NOT_FOUND",
    "UIF_PANE_OPENED",
    "UIF_UNKNOWN_ID",
    "UIF_WINDOW_NOT_SPLITABLE",
    "UIF_GRID_NOT_FOUND",
    "UIF_INVALID_REGION",
    "UIF_DIALOGUE_NOT_FOUND",
    "UIF_DIALOGUE_EXISTS",
    "UIF_INCORRECT_ITEM_TYPE",
    "UIF_DIALOGUE_DISPLAYED",
    "UIF_ALREADY_DISPLAYED",
    "UIF_BAD_WINDOW_OP",
    "UIF_BAD_OP",
    "UIF_NO_LIMITS",
    "UIF_NO_SCROLL_BAR",
    "UIF_NOT_OPENED",
    "UIF_NOT_FOUND",
    "UIF_ITEM_EXISTS",
    "UIF_DUPLICATE_ID",
    "UIF_OUT_OF_RANGE",
    "ETerr_noEndFtn",
    "ETerr_noSuchETRec",
    "ETerr_noMem",
    "ETerr_alreadyEditingWindow",
    "ETerr_notEditingWindow",
    "ETerr_notImplemented",
    "ETerr_maxLenBad",
    "ETerr_startCursorPosBad",
    "ETerr_endCursorPosBad",
    "ETerr_textBad",
    "ETerr_stringTooLong",
    "ETerr_multiLineBad",
    "ETerr_bopBadLine",
    "ETerr_noSuchLine",
    "ETerr_justificationBad",
    "ETerr_notEditingDialogue",
};

// A null stream means that the trace is off. The depth is zero while the application, not an
// entry, is in control.
struct {
  bool tracePermitted = true;
  std::FILE* stream = nullptr;
  int depth = 0;
  UIFerrorFtn_t errorHandler;
} calls;

int printInto(std::FILE* stream, const char* format, va_list arguments) {
  // The text is formatted first and passed on through %s, so percent signs in an argument are not
  // taken as a format again.
  return logFprintf(stream, "%s", formattedList(format, arguments).c_str());
}

int switchTrace(bool on, std::string_view name, const char* mode) {
  if (!calls.tracePermitted) return UIF_OK;
  // The standard streams belong to the whole process and must stay open; only a file opened here
  // is closed.
  if (calls.stream && calls.stream != stdout && calls.stream != stderr) std::fclose(calls.stream);
  // Cleared before the new name is tried, so switching off needs no more than this, and a failed
  // open leaves the trace off.
  calls.stream = nullptr;
  if (!on) return UIF_OK;
  if (name == "STDOUT" || name == "stdout")
    calls.stream = stdout;
  else if (name == "STDERR" || name == "stderr")
    calls.stream = stderr;
  else
    calls.stream = portFopen(std::string(name), mode);
  return calls.stream ? UIF_OK : UIF_FAILED_TO_OPEN;
}

std::string hexadecimal(const void* address) {
  char digits[16];
  std::snprintf(digits, sizeof digits, "0x%x", tracedAddress(address));
  return digits;
}

// The lines that give one argument its value.
struct assignment_t {
  std::string name;

  std::string operator()(int64_t number) const { return name + " = " + std::to_string(number) + ";\n"; }
  std::string operator()(double number) const { return name + " = " + std::to_string(number) + ";\n"; }
  std::string operator()(std::optional<std::string_view> text) const {
    // An absent text is written as a bare NULL, which keeps it apart from an empty one, written as
    // two quotes.
    return name + " = " + (text ? '"' + std::string(*text) + '"' : "NULL") + ";\n";
  }
  std::string operator()(UIFpoint_t point) const {
    return assignment_t{name + ".x"}(int64_t{point.x}) + assignment_t{name + ".y"}(int64_t{point.y});
  }
  std::string operator()(UIFrect_t rect) const {
    return assignment_t{name + ".topL"}(rect.topL) + assignment_t{name + ".botR"}(rect.botR);
  }
  std::string operator()(argument_t::result_t result) const {
    const std::string address =
        result.decimal ? std::to_string(tracedAddress(result.address)) : hexadecimal(result.address);
    return "/* " + name + " = " + address + " */\n";
  }
  std::string operator()(argument_t::callback_t function) const {
    return name + " = (" + std::string(function.type) + ")" + hexadecimal(function.address) + ";\n";
  }
};

}  // namespace

bool traceIsOn() {
  return calls.stream != nullptr;
}

bool tracesCalls() {
  return calls.stream && calls.depth == 0;
}

void trace(const char* format, ...) {
  if (!calls.stream) return;
  va_list arguments;
  va_start(arguments, format);
  printInto(calls.stream, format, arguments);
  va_end(arguments);
}

unsigned tracedAddress(const void* address) {
  // Keeps only the low bits that fit an unsigned, so two different 64-bit addresses can print
  // alike.
  return static_cast<unsigned>(reinterpret_cast<uintptr_t>(address));
}

std::string argumentLines(arguments_t arguments) {
  std::string lines = arguments.size() ? "\n" : "";
  for (const argument_t& argument : arguments) {
    // An assignment needs the plain variable name, so the & goes here, while callText keeps it in
    // the call.
    const std::string_view name = argument.name.substr(argument.name.starts_with('&') ? 1 : 0);
    lines += std::visit(assignment_t{std::string(name)}, argument.value);
  }
  return lines;
}

// For UIFhideWindow with a windowId of 5 the result is an empty line, "windowId = 5;" and
// "UIFhideWindow(windowId);". Without arguments only the statement is left.
std::string callText(std::string_view name, arguments_t arguments) {
  std::string names;
  bool hasFunction = false;
  for (const argument_t& argument : arguments) {
    names.append(names.empty() ? "" : ", ").append(argument.name);
    hasFunction |= std::holds_alternative<argument_t::callback_t>(argument.value);
  }
  const std::string statement = std::string(name) + "(" + names + ");";
  return argumentLines(arguments) + (hasFunction ? "/* " + statement + " */" : statement) + "\n";
}

call_frame_t::call_frame_t() {
  ++calls.depth;
}

call_frame_t::~call_frame_t() {
  --calls.depth;
}

// The depth is put aside and restored by the destructor, so scopes and frames have to end in the
// reverse order of their start, as local objects do.
application_scope_t::application_scope_t() : savedDepth_(std::exchange(calls.depth, 0)) {}

application_scope_t::~application_scope_t() {
  calls.depth = savedDepth_;
}

void UIFreportError(int ftnCode, int errorCode) {
  // framed calls this after its own frame has ended, so any depth left belongs to an outer entry.
  if (calls.depth != 0) return;
  trace("/* ERROR %d */\n", errorCode);
  // The handler is copied before the call, so it may replace itself through UIFsetErrorHandler
  // while it runs. It runs at depth zero: entries that it calls are traced and report their own
  // failures.
  if (const UIFerrorFtn_t handler = calls.errorHandler) handler(ftnCode, errorCode);
}

void startTraceFromEnvironment() {
  const std::string name = environmentVariable("vmr_uiftrace").value_or("");
  const bool forbidden = name == "OFF" || name == "off";
  // Must come before the permission is withdrawn, because switchTrace does nothing without it and
  // an open stream would stay in use.
  if (forbidden) switchTrace(false, "", "w");
  calls.tracePermitted = !forbidden;
  // Mode "w" starts the file afresh, where UIFopenTrace appends. For OFF this call changes nothing
  // and answers UIF_OK.
  if (!name.empty()) framed("UIFtrace", [&] { return switchTrace(true, name, "w"); });
}

}  // namespace uif

using namespace uif;

int tracePrintf(std::FILE* stream, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int count = printInto(stream, format, arguments);
  va_end(arguments);
  return count;
}

std::FILE* UIFtraceStream() {
  return calls.stream;
}

int UIFopenTrace(bool on, std::string_view name) {
  // Framed but not traced: a failed open is reported, yet the call itself is not printed.
  return framed("UIFtrace", [&] { return switchTrace(on, name, "a"); });
}

int UIFsetErrorHandler(UIFerrorFtn_t ftn) {
  return traced("UIFsetErrorHandler", {callback("ftn", ftn)}, [&] {
    calls.errorHandler = std::move(ftn);
    return UIF_OK;
  });
}

int UIFerrorStr(int errorCode, std::string& str) {
  return traced("UIFerrorStr", {{"errorCode", errorCode}, out("&str", str)}, [&] {
    if (errorCode < UIF_NOT_IMPLEMENTED || errorCode >= std::ssize(ERROR_NAMES)) return UIF_UNKNOWN_ID;
    str = errorCode == UIF_NOT_IMPLEMENTED ? "UIF_NOT_IMPLEMENTED" : ERROR_NAMES[errorCode];
    return UIF_OK;
  });
}

int UIFftnStr(int ftnCode, std::string& str) {
  return traced("UIFftnStr", {{"ftnCode", ftnCode}, out("&str", str)}, [&] {
    if (ftnCode < 0 || ftnCode >= std::ssize(CALL_NAMES)) return UIF_UNKNOWN_ID;
    str = CALL_NAMES[ftnCode];
    // The entry UNUSED in the table is no call and gets no parentheses.
    if (str != "UNUSED") str += "()";
    return UIF_OK;
  });
}

}  // namespace kavit
