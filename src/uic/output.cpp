/*
 * Builds the sinks behind an output, for a standard stream, a file or a string, and passes text to
 * them; without a sink the text is ignored.
 */
#include "uic/output.h"

#include <cstdarg>
#include <cstdio>
#include <memory>

#include "runtime/files/files.h"
#include "runtime/program/log.h"

namespace kavit::uic {

namespace {

output_t standardStream(std::FILE* stream) {
  return output_t([stream](std::string_view text) {
    // The precision bounds the view, which need not end in a zero, and a percent sign in the text
    // stays plain text.
    logFprintf(stream, "%.*s", static_cast<int>(text.size()), text.data());
  });
}

}  // namespace

output_t output_t::standardOutput() {
  return standardStream(stdout);
}

output_t output_t::standardError() {
  return standardStream(stderr);
}

output_t output_t::file(const std::string& path) {
  std::FILE* opened = portFopen(path, "we");
  if (!opened) return {};
  // Copies of the output share the stream, which is closed when the last of them goes.
  return output_t([stream = std::shared_ptr<std::FILE>(opened, std::fclose)](std::string_view text) {
    std::fwrite(text.data(), 1, text.size(), stream.get());
    std::fflush(stream.get());
  });
}

output_t output_t::named(const std::string& name) {
  return name == "stdout" ? standardOutput() : name == "stderr" ? standardError() : file(name);
}

output_t output_t::appendingTo(std::string& text) {
  // Holds a reference, so the string must outlive the output and its copies.
  return output_t([&text](std::string_view more) { text += more; });
}

void output_t::write(std::string_view text) const {
  if (sink_) sink_(text);
}

void output_t::print(const char* format, ...) const {
  if (!sink_) return;
  va_list arguments;
  va_start(arguments, format);
  const std::string text = formattedList(format, arguments);
  va_end(arguments);
  sink_(text);
}

}  // namespace kavit::uic
