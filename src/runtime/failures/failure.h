// Every unrecoverable condition of the programs is one exception type that carries the program's error
// code. Whoever owns a file, a bracket or memory cleans up in destructors while it passes; the program's
// main catches it, reports it and runs the exit clean-up.
#pragma once

#include <exception>
#include <source_location>
#include <string>
#include <string_view>

namespace kavit {

// Codes of fatalError. File errors are a file's error base plus one of the file codes.
enum error_code_t : int {
  ERROR_READING_FILE = 1,
  ERROR_READING_TOKEN = 2,
  ERROR_OPENING_FILE = 3,
  ERROR_CREATING_FILE = 4,
  ERROR_CLOSING_FILE = 5,
  ERROR_WRITING_FILE = 6,
  VIRTUAL_MEMORY_EXHAUSTED = 100,
  INCOMPATIBLE_PROGRAM = 101,
  NO_LANGUAGE_CATALOG = 106,
  JOB_STOPPED = 997,      // a batch job that a terminate signal has ended
  PROGRAM_FAILURE = 998,  // a failed internal check
  QUIET_EXIT = 999,
};

class failure_t : public std::exception {
 public:
  failure_t(int code, std::string text) : code_(code), text_(std::move(text)) {}

  int code() const { return code_; }
  const std::string& text() const { return text_; }
  const char* what() const noexcept override { return text_.c_str(); }

 private:
  int code_;
  std::string text_;
};

// The text of a code with a file's error base (900, 906) taken off; empty for a code without a text.
std::string_view errorCodeText(int code);

[[noreturn]] void fatalError(int code);
// As fatalError, with a detail for the reader: a file name, the token that could not be read.
[[noreturn]] void fatalError(int code, std::string_view detail);
// For a file that the system has just refused: the detail is its name and the reason that errno holds.
[[noreturn]] void fatalFileError(int code, std::string_view path);
[[noreturn]] void programFailure();
[[noreturn]] void failAt(std::string_view source, int line);

// A consistency check that stays in every build.
inline void require(bool holds, std::source_location where = std::source_location::current()) {
  if (!holds) [[unlikely]]
    failAt(where.file_name(), static_cast<int>(where.line()));
}

// One line about a failure: on the program log, or in a batch run on the error stream and as an error record
// of the status file.
void failureMessage(std::string_view text);
// For the catch (...) of a program's main: reports the exception that is being handled and gives the status
// to end with, 0 for QUIET_EXIT alone.
int reportFailure() noexcept;

}  // namespace kavit
