/*
 * Keeps one trace state for the whole program. Each traced_call_t raises the shared depth when it
 * is built and lowers it when it is destroyed, so the depth follows the nesting of the calls. A
 * line is printed only while the depth is below the level and a stream is set.
 */
#include "display/diagnostics/call_trace.h"

#include <cstdarg>
#include <cstdio>
#include <utility>

#include "display/calls/control.h"
#include "display/diagnostics/open_file.h"
#include "runtime/program/log.h"
#include "runtime/text/formatted.h"

namespace kavit::display {

namespace {

constexpr int INDENT = 4;

struct trace_t {
  int level = 0;
  int depth = 0;  // of the calls now running
  std::FILE* stream = nullptr;
  open_file_t ownFile;
};
trace_t trace;

}  // namespace

traced_call_t::traced_call_t(const char* format, ...) {
  if (tracingNextCall()) {
    va_list arguments;
    va_start(arguments, format);
    // The empty string is padded to the indent: at depth 2 the width is 8, so eight spaces come
    // first.
    logFprintf(trace.stream, "%*s%s", INDENT * trace.depth, "", formattedList(format, arguments).c_str());
    va_end(arguments);
    std::fflush(trace.stream);  // the last lines matter most when the program crashes
  }
  ++trace.depth;
}

traced_call_t::~traced_call_t() {
  // dspSetCallTrace sets the depth back to zero, so a call that was already running may find
  // nothing left to subtract.
  if (trace.depth > 0) --trace.depth;
}

bool tracingNextCall() {
  return trace.depth < trace.level && trace.stream;
}

std::string tracedText(std::string_view text) {
  std::string shown;
  if (!tracingNextCall()) return shown;
  for (const char& character : text) shown += character == '\n' ? "\\n" : std::string_view(&character, 1);
  return shown;
}

}  // namespace kavit::display

void kavit::dspSetCallTrace(int level, std::FILE* stream) {
  display::open_file_t ownFile = level != 0 && !stream ? display::openFile("wcalls", "a") : nullptr;
  // The members are initialised in this order, so the stream is read from ownFile before the move
  // empties it.
  display::trace = {
      .level = level, .stream = ownFile ? ownFile.get() : stream, .ownFile = std::move(ownFile)};
}
