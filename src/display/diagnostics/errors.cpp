/*
 * Turns a numbered error into one line on stderr: the code picks a message, the argument fills its
 * percent sign, and the tag follows in parentheses. Both forms of dspReportError end in the same
 * function, where one flag for the whole program can silence them.
 */
#include "display/diagnostics/errors.h"

#include <iterator>

#include "runtime/program/log.h"

namespace kavit::display {

namespace {

bool logging = true;

// By code, from 1. The argument stands in place of the percent sign.
constexpr const char* MESSAGES[] = {
    "Malloc failed",
    "Too many dspEnds",
    "Centre of arc not in range",
    "WARNING - Font does not exist",
    "Font not defined",
    "Font has been tidied",
    "Segment % not found",
    "Attempt to call a segment outside a segment",
    "Error writing to segment file",
    "Error reading from segment file",
    "Segment % does not exist",
    "WARNING - Segment not being defined",
    "Segment % already exists",
    "Unable to open segment output file %",
    "Unable to open segment input file %",
    "Label % does not exist",
    "Pad string - \"%\" is too long (MAX 16)",
    "FATAL ERROR - STDFONT does not exist",
    "Entry too large for pipeline buffer",
    "Assertion dspbotched -- %",
    "Assertion vpsbotched -- %",
    "Bad transformation case %",
    "dspSelVp not allowed inside dspBegin/dspEnd %",
    "Warning - bad font inter character gap %, set to 5.0",
    "Warning - bad font line spacing %, set to 5.0",
    "Warning - bad font bar offset %, set to 5.0",
    "Warning - bad colour %",
    "Warning - cannot call dspSLFont on STDFONT or HARDFONT",
};

// A double is shown with six decimals, so 5.5 becomes 5.500000. An argument that holds nothing
// gives an empty text.
std::string textOf(const error_argument_t& argument) {
  if (const auto* integer = std::get_if<int>(&argument)) return std::to_string(*integer);
  if (const auto* real = std::get_if<double>(&argument)) return std::to_string(*real);
  if (const auto* text = std::get_if<std::string>(&argument)) return *text;
  return {};
}

}  // namespace

void dspReportError(dsp_error_t code, const error_argument_t& argument, const char* tag) {
  if (!logging) return;
  // Code 7 gives index 6. Code 0 would wrap round to the largest size_t, so the one comparison
  // below catches numbers off either end.
  const size_t index = size_t(code) - 1;
  std::string message = index < std::size(MESSAGES) ? MESSAGES[index] : "Unknown error";
  // Only the first percent sign is replaced. The finished message is printed through %s, so a
  // percent sign within the argument stays plain text.
  if (const size_t place = message.find('%'); place != std::string::npos)
    message.replace(place, 1, textOf(argument));
  logFprintf(stderr, "DPX: %s (%s)\n", message.c_str(), tag);
}

void dspReportError(dsp_error_t code, const char* tag) {
  // The empty braces make an argument without a value, so a percent sign in the message simply
  // disappears.
  dspReportError(code, {}, tag);
}

void setErrorLogging(bool on) {
  logging = on;
}

}  // namespace kavit::display
