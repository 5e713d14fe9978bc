// Where an error arose in a text that includes files: its code, and the chain of files that led there.
// The programs here call nothing of this.
#pragma once

#include <string>
#include <vector>

namespace kavit {

struct mio_context_stack {
  static constexpr int OPEN = 4630000;  // no error yet

  int code = OPEN;
  // The place in the text itself, then one for each file: where it includes the next, or where the error is.
  std::vector<int> places;
  std::vector<std::string> files;
};

// The first error closes the stack: nothing changes it until it is taken.
void MIOsetContextCode(int code, int place);
// The text that is being read includes this file at this place.
void MIOpushContext(const std::string& file, int place);
void MIOpopContext();
// Hands it over and forgets it.
mio_context_stack MIOtakeContext();
// Shows, as numbered messages, the error, the files with line and column, and a mark under the text.
void MIOprintContext(const std::string& text, const mio_context_stack& stack);

}  // namespace kavit
