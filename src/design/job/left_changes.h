// The files of changes that an editor that failed has left beside a design, or among the temporary files
// where that was not possible. They count as lacking in it for as long as they are newer than the design. A
// stranger's file is none.
#pragma once

#include <string>
#include <vector>

namespace kavit {

std::vector<std::string> findLeftChanges(const std::string& designPath);

// How the name of such a temporary file ends. It tells designs of one name in different folders apart.
std::string refugeEnding(const std::string& designPath);

// After the design has been saved without them. Who may not touch a file cannot keep it newer.
void keepNewerThanDesign(const std::vector<std::string>& leftChanges);

}  // namespace kavit
