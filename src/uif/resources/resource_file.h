// The text files that hold icons, dialogues, menus and key definitions: finding one, checking its header,
// finding a section and reading its words. What the words mean is known to those who read them.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "uif/errors.h"

namespace kavit::uif {

enum class resource_kind_t { icons, dialogues, menus, keyDefinitions };

class resource_file_t {
 public:
  explicit resource_file_t(std::string text) : text_(std::move(text)) {}

  // Starts again and reads the marker and the version: UIF_OK, UIF_INCORRECT_RESOURCE_TYPE,
  // UIF_INCORRECT_RESOURCE_VERSION or UIF_BAD_RESOURCE_FILE.
  int checkHeader(resource_kind_t kind);
  // Goes to just behind the id of the section "[ id ... ]": UIF_OK, UIF_UNKNOWN_RESOURCE_ID, or
  // UIF_BAD_RESOURCE_FILE when the file is broken before it. The header must have been checked.
  int findSection(int id);

  // Each of these skips white space first, and gives none at the end of the file.
  // A word, in which quotes keep blanks and, inside quotes, a backslash keeps the next character.
  std::optional<std::string> token();
  // Digits with an optional sign; none, and nothing read, when something else stands there.
  std::optional<int> integer();
  std::optional<char> character();

 private:
  bool skipSpace();
  bool skipSection();

  std::string text_;
  size_t position_ = 0;
  size_t unsearched_ = 0;                     // behind the last section that a search has seen
  std::unordered_map<int, size_t> sections_;  // behind their ids
  bool broken_ = false;                       // at unsearched_
};

// A path that starts with ~, /, ./ or ../ as it stands; any other below the programs' resource folder.
std::string resourcePath(std::string_view name);
// Makes a file the one of its kind, just behind its header. UIF_FILE_NOT_FOUND when it cannot be read or its
// header is wrong; the file of before then stays.
int uifOpenResourceFile(std::string_view name, resource_kind_t kind);
// The file of a kind; null before one was opened. It may be replaced, and put back.
std::optional<resource_file_t>& resourceFileSlot(resource_kind_t kind);
resource_file_t* resourceFile(resource_kind_t kind);
// findSection in the file of a kind; UIF_FILE_NOT_FOUND without one.
int uifFindResourceSection(resource_kind_t kind, int id);
void closeResourceFiles();

}  // namespace kavit::uif
