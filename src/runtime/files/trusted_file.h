// Files that are found by a name alone and can make a program run something: state machines, strategies.
// Whoever starts a program in a folder of several people is not to run what one of them has put there.
#pragma once

#include <string>

namespace kavit {

// Whether nobody but root, the user and the user's private group can write the file, the folder or any folder
// between them. An empty folder is the working one.
bool isTrusted(const std::string& folder, const std::string& name);

// Whether the user's files in a folder stay what they are: others cannot write it, or it has the sticky bit.
bool keepsFiles(const std::string& folder);

// The path of the file below the folder; empty when there is none, or none to trust. The latter is named on
// the standard error, once for each.
std::string findTrustedFile(const std::string& folder, const std::string& name);
constexpr const char* PASSED_OVER = " is passed over: others can write it, or a folder on its way";

}  // namespace kavit
