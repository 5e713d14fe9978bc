// Numbered messages: the text that a program shows for a number comes from its message catalogue, so that it
// can be translated; callers pass the text to show when the catalogue has none.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "runtime/system/environment.h"

namespace kavit {

enum mio_result_t : int {
  MIO_OK = 0,
  MIO_MESSAGE_TOO_LONG = 5,
  MIO_NOT_FOUND = 7,
  MIO_NOT_INITIALISED = 8,
  MIO_BAD_APPLICATION = 9,
  MIO_CANNOT_OPEN = 11,
  MIO_UNKNOWN_SEVERITY = 15,
  MIO_ITEM_TOO_LONG = 17,
  MIO_OTHER_MACHINE = 19,
  MIO_NO_PROGRAM_DIRECTORY = 23,
  MIO_OLD_COMPILER = 24,
  MIO_NO_CATALOGUE = 27,
  MIO_NO_DIRECTORY = 29,
};

// Called once at start-up. The catalogue of application A is A.cat in the directory A of an entry of
// SCOPIA_SEARCHPATH, else in resource/A of the programs' directory; or in a subdirectory named like LANG.
// The result is MIO_NO_CATALOGUE when the directory is there but the file cannot be read.
mio_result_t MIOinit(const std::string& application, const std::string& programs = programsDirectory());
// Its two steps, for a program that goes over to the messages of another application or language.
mio_result_t MIOsetApplication(const std::string& name);
mio_result_t MIOlocateCatalogue();

// The catalogue's text, or the default text.
std::string MIOgetMessage(int number, std::string_view defaultText);

// A text item of at most size - 1 characters. When it cannot be had the text is a row of stars.
mio_result_t MIOreadItem(int number, std::string& text, size_t size = 1024);
// The text of an error message, with its conversions. Needs no MIOinit.
mio_result_t MIOreadErrorText(int number, std::string& text);
// What messages of a severity (0 to 6) begin with.
mio_result_t MIOseverityPrefix(int severity, std::string& text);

// The arguments of a message, for the %d, %s and %g of its text. A conversion without an argument of its kind
// is shown as it stands: the text is data and may not fit the program.
using mio_argument_t = std::variant<long, double, std::string>;
using mio_arguments_t = std::vector<mio_argument_t>;
std::string MIOplug(std::string_view text, const mio_arguments_t& arguments);

constexpr int MIO_VERBOSE = 5;  // shown only in verbose mode
constexpr int MIO_FATAL = 6;
mio_result_t MIOmessage(int number, int severity, const mio_arguments_t& arguments = {});
// Throws a failure_t with the number as its code.
[[noreturn]] void MIOfatal(int number, const mio_arguments_t& arguments = {});
// Runs the function. A failure with this code, or with any for -1, ends there: the result is its code, and
// the message its text. Else the result is 0.
int MIOprotect(int code, const std::function<void()>& function, std::string& message);

// Shows messages and the catalogue's own errors; the default prints them on the log. Returns the previous
// one.
using mio_error_callback_t = std::function<void(std::string_view text, int severity)>;
mio_error_callback_t MIOsetErrorCallback(mio_error_callback_t callback);
// What the catalogue itself has to say, through that callback.
void MIOreportError(std::string_view text, const mio_arguments_t& arguments = {});

// Hears the text of a fatal message that no MIOprotect is there to take.
void MIOsetFatalCallback(std::function<void(std::string_view text)> callback);

struct mio_modes_t {
  bool warn = false;  // tell of numbers that the catalogue lacks
  bool verbose = true;
};
mio_modes_t& MIOmodes();

// What MIOinit was given and found; empty before.
struct mio_names_t {
  std::string application, language, programs;
};
const mio_names_t& MIOnames();

}  // namespace kavit
