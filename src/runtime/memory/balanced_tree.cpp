/*
 * Prints a result code of the tree as text, using the code as the index into a table, so the order
 * of the texts must follow the codes.
 */
#include "runtime/memory/balanced_tree.h"

#include <array>

namespace kavit {

void OBBTprintError(const char* name, int code) {
  static constexpr std::array TEXTS = {"No error",
                                       "no entry with the specified key can be found",
                                       "Insufficient dynamic memory",
                                       "Attempted to create a duplicate entry",
                                       "the specified tree is corrupt",
                                       "no tree has been supplied",
                                       "no tree leaf has been supplied"};
  logFprintf(stderr, "\n%s%s", name ? name : "", name ? " : " : "");
  // std::ssize is signed, so a negative code compares correctly: 0 to 6 have a text, while -1 and
  // 7 are printed as numbers.
  if (code >= 0 && code < std::ssize(TEXTS))
    logFprintf(stderr, "%s\n", TEXTS[code]);
  else
    logFprintf(stderr, "unrecognised error code %d\n", code);
}

}  // namespace kavit
