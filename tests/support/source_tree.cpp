/*
 * Puts the directory that the build defines as a string literal before a path.
 */
#include "support/source_tree.h"

namespace kavit {

std::string inSourceTree(const std::string& path) {
  return KAVIT_SOURCE_DIR "/" + path;
}

}  // namespace kavit
