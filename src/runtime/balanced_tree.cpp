/*
 * Writes the text for an error code from 0 to 6 to stderr through logFprintf, after a name if one
 * is given.
 */
#include "runtime/balanced_tree.h"

#include <array>

namespace kavit {

void OBBTprintError(std::string_view name, int code) {
  static constexpr std::array<const char*, 7> TEXTS = {
      "No error",
      "no entry with the specified key can be found",
      "Insufficient dynamic memory",
      "Attempted to create a duplicate entry",
      "the specified tree is corrupt",
      "no tree has been supplied",
      "no tree leaf has been supplied",
  };
  if (name.empty())
    logFprintf(stderr, "\n");
  else
    logFprintf(stderr, "\n%.*s : ", static_cast<int>(name.size()), name.data());
  // The test for negative codes must come before the cast, which would turn them into huge
  // indices.
  if (code >= 0 && static_cast<size_t>(code) < TEXTS.size())
    logFprintf(stderr, "%s\n", TEXTS[static_cast<size_t>(code)]);
  else
    logFprintf(stderr, "unrecognised error code %d\n", code);
}

}  // namespace kavit
