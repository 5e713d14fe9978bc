/*
 * Records the chain of files being read in one process-wide stack and prints it once an error has
 * closed it. Readers push a file on entering it and pop it on leaving; the first error code
 * freezes the chain, which is then taken, leaving an empty stack, and handed to the printing
 * function.
 */
#include "runtime/catalogue/message_context.h"

#include <fstream>
#include <utility>

#include "runtime/catalogue/message_catalogue.h"

namespace kavit {

namespace {

enum context_message_t {
  HEADING = 4630015,
  FILE_PLACE = 4630016,
  INCLUDED_FROM = 4630017,
  INCLUDED_FROM_TEXT = 4630018,
  THE_TEXT = 4630019,
  THE_MARK = 4630020,
  BEFORE_THE_MARK = 4630021,
};
constexpr int HEADING_SEVERITY = 2;

mio_context_stack context;

// Places do not count comment lines; line numbers do.
mio_arguments_t placeInFile(const std::string& file, long place) {
  std::ifstream input(file);
  long number = 1;
  for (std::string line; std::getline(input, line); ++number) {
    if (line.starts_with('#')) continue;
    if (place <= std::ssize(line)) break;
    place -= std::ssize(line) + 1;
  }
  return {file, number, place + 1};
}

}  // namespace

void MIOsetContextCode(int code, int place) {
  if (context.code != mio_context_stack::OPEN || code == mio_context_stack::OPEN) return;
  context.code = code;
  // The error's own place makes places one longer than files, so printing can pair files[i] with
  // places[i + 1].
  context.places.push_back(place);
}

void MIOpushContext(const std::string& file, int place) {
  if (context.code != mio_context_stack::OPEN) return;
  context.files.push_back(file);
  context.places.push_back(place);
}

void MIOpopContext() {
  // After an error pops are ignored, so a reader can unwind without losing the chain.
  if (context.code != mio_context_stack::OPEN || context.files.empty()) return;
  context.files.pop_back();
  context.places.pop_back();
}

mio_context_stack MIOtakeContext() {
  return std::exchange(context, {});
}

void MIOprintContext(const std::string& text, const mio_context_stack& stack) {
  if (stack.code == mio_context_stack::OPEN) return;
  MIOmessage(HEADING, HEADING_SEVERITY);
  MIOmessage(stack.code, MIO_VERBOSE);
  for (size_t i = stack.files.size(); i-- > 0;) {
    MIOmessage(FILE_PLACE, MIO_VERBOSE, placeInFile(stack.files[i], stack.places[i + 1]));
    MIOmessage(i > 0 ? INCLUDED_FROM : INCLUDED_FROM_TEXT, MIO_VERBOSE);
  }
  MIOmessage(THE_TEXT, MIO_VERBOSE, {text});
  for (int i = 0; i < stack.places.front(); ++i) MIOmessage(BEFORE_THE_MARK, MIO_VERBOSE);
  MIOmessage(THE_MARK, MIO_VERBOSE);
}

}  // namespace kavit
