/*
 * Throws failures as exceptions and turns the one that ends a program into messages and an exit
 * status. The fatal functions print nothing themselves; they throw a failure_t with a code and a
 * text. reportFailure rethrows the exception in hand, sorts it by type and passes its details and
 * the text of its code to the message functions. It must be called while an exception is being
 * handled, since a bare throw without one terminates the program.
 */
#include "runtime/failures/failure.h"

#include <array>
#include <cerrno>
#include <cstring>
#include <new>
#include <string>

#include "runtime/files/file_names.h"
#include "runtime/program/log.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

constexpr std::string_view PROGRAM_FAILURE_TEXT = "*** Program failure ***";

struct code_text_t {
  int code;
  std::string_view text;
};

// Programs that read status files compare these texts, misspellings included.
constexpr std::array CODE_TEXTS = {
    code_text_t{ERROR_READING_FILE, "ERROR_READING_FILE"},
    code_text_t{ERROR_READING_TOKEN, "ERROR_READING_FILE"},
    code_text_t{ERROR_OPENING_FILE, "ERROR_OPENING_FILE"},
    code_text_t{ERROR_CREATING_FILE, "ERROR_CREATING_FILE"},
    code_text_t{ERROR_CLOSING_FILE, "ERROR_CLOSING_FILE"},
    code_text_t{ERROR_WRITING_FILE, "ERROR_WRITING_FILE"},
    code_text_t{INCOMPATIBLE_PROGRAM, "INCOMPATIBLE_PROGRAM"},
    code_text_t{VIRTUAL_MEMORY_EXHAUSTED, "VIRTUAL_MEMORY_EXHAUSTED"},
    code_text_t{NO_LANGUAGE_CATALOG, "NO_LANGUANGE_CATALOG"},
    code_text_t{JOB_STOPPED, "JOB_STOPPED"},
    code_text_t{PROGRAM_FAILURE, PROGRAM_FAILURE_TEXT},
};

// 903 and 909 both become 3, ERROR_OPENING_FILE; 900 itself and codes above 912 stay as they are.
int withoutErrorBase(int code) {
  if (code > 900 && code <= 906) return code - 900;
  if (code > 906 && code <= 912) return code - 906;
  return code;
}

// The details are for the person who started the program. What is wrong with a file is also for whoever reads
// the status file the next morning: it stands there in a record of its own.
void reportDetails(std::string_view details, bool isOfFile) {
  if (isOfFile || !programOptions().batch)
    failureMessage(details);
  else
    errorLine(details);
}

void reportFailureOf(const failure_t& failure) {
  const std::string_view text = errorCodeText(failure.code());
  // fatalError without a detail stores the code's own text, and this comparison keeps it from
  // being shown twice.
  if (!failure.text().empty() && failure.text() != text)
    reportDetails(failure.text(), withoutErrorBase(failure.code()) <= ERROR_WRITING_FILE);
  if (!text.empty()) failureMessage(text);
}

int reportHandledException() {
  // failure_t and std::bad_alloc derive from std::exception, so their handlers must stand before
  // the general one or they would not be reached.
  try {
    throw;
  } catch (const failure_t& failure) {
    if (failure.code() == QUIET_EXIT) return 0;
    reportFailureOf(failure);
  } catch (const std::bad_alloc&) {
    failureMessage(errorCodeText(VIRTUAL_MEMORY_EXHAUSTED));
  } catch (const std::exception& exception) {
    reportDetails(exception.what(), false);
    failureMessage(PROGRAM_FAILURE_TEXT);
  } catch (...) {
    failureMessage(PROGRAM_FAILURE_TEXT);
  }
  return 1;
}

}  // namespace

std::string_view errorCodeText(int code) {
  for (const code_text_t& row : CODE_TEXTS)
    if (row.code == withoutErrorBase(code)) return row.text;
  // For a code without a row reportFailureOf prints only the details, if there are any.
  return {};
}

void fatalError(int code) {
  throw failure_t(code, std::string(errorCodeText(code)));
}

void fatalError(int code, std::string_view detail) {
  throw failure_t(code, std::string(detail));
}

void fatalFileError(int code, std::string_view path) {
  // The reason is fetched before the message is built, because an allocation may change errno.
  const char* const reason = std::strerror(errno);
  fatalError(code, std::string(path) + ": " + reason);
}

void programFailure() {
  fatalError(PROGRAM_FAILURE);
}

// The directory and extension are dropped: src/a/b.cpp is reported as File: b.
void failAt(std::string_view source, int line) {
  throw failure_t(PROGRAM_FAILURE,
                  "File: " + withoutExtension(baseName(source)) + "\nLine: " + std::to_string(line));
}

void failureMessage(std::string_view text) {
  if (programOptions().batch) {
    errorLine(text);
    userInterface().showFailure(text);
  } else {
    // A string_view need not end in a zero byte, so its length goes with it.
    logPrintf("%.*s\n", static_cast<int>(text.size()), text.data());
  }
}

int reportFailure() noexcept {
  try {
    return reportHandledException();
  } catch (...) {
    return 1;  // reporting has failed too; the status still tells
  }
}

}  // namespace kavit
