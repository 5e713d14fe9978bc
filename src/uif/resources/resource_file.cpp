/*
 * Reads resource texts as words parted by white space and keeps one opened file for each kind. A
 * file enters its slot only after its header has matched; a section is then looked up by id, which
 * leaves the read position just behind that id for token, integer and character. A search reads on
 * from where the last one stopped and remembers the sections it passes. They are held as offsets,
 * not pointers, so a file can be moved into its slot.
 */
#include "uif/resources/resource_file.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "runtime/files/files.h"
#include "runtime/system/environment.h"
#include "runtime/text/characters.h"

namespace kavit::uif {
namespace {

constexpr size_t LONGEST_TOKEN = 512;

struct header_t {
  std::string_view marker, version;
};
// In the order of resource_kind_t.
constexpr std::array<header_t, 4> HEADERS = {{{"--DEDORAREDURUDIV--", "V1.0"},
                                              {"--VOMARUIFDIALOGUERES--", "V2.0"},
                                              {"--VOMARUIFMENURES--", "V1.0"},
                                              {"--VOMARUIFKEYDEFRES--", "V1.0"}}};

std::array<std::optional<resource_file_t>, HEADERS.size()> files;

}  // namespace

bool resource_file_t::skipSpace() {
  while (position_ < text_.size() && isSpace(text_[position_])) ++position_;
  return position_ < text_.size();
}

// Quotes may open and close inside a word and are not kept. An empty pair gives an empty word,
// which differs from none at the end of the file.
std::optional<std::string> resource_file_t::token() {
  if (!skipSpace()) return std::nullopt;
  std::string word;
  bool quoted = false;
  while (position_ < text_.size() && (quoted || !isSpace(text_[position_]))) {
    const char c = text_[position_++];
    if (c == '"')
      quoted = !quoted;
    else if (quoted && c == '\\' && position_ < text_.size())
      word += text_[position_++];
    else
      word += c;
  }
  // The rest of a long word is dropped, or it would be taken for the numbers that follow.
  word.resize(std::min(word.size(), LONGEST_TOKEN));
  return word;
}

std::optional<int> resource_file_t::integer() {
  if (!skipSpace()) return std::nullopt;
  // std::from_chars takes a minus but no plus, so a plus is stepped over here. A number too large
  // for int is an error and leaves position_ in front of it.
  const char* first = text_.data() + position_ + (text_[position_] == '+' ? 1 : 0);
  int value = 0;
  const auto [end, error] = std::from_chars(first, text_.data() + text_.size(), value);
  if (error != std::errc()) return std::nullopt;
  position_ = end - text_.data();
  return value;
}

std::optional<char> resource_file_t::character() {
  return skipSpace() ? std::optional(text_[position_++]) : std::nullopt;
}

int resource_file_t::checkHeader(resource_kind_t kind) {
  position_ = 0;
  const auto marker = token(), version = token();
  // Without a marker there is no version either, so this one test covers both before they are
  // dereferenced.
  if (!version) return UIF_BAD_RESOURCE_FILE;
  const header_t& header = HEADERS[static_cast<size_t>(kind)];
  if (*marker != header.marker) return UIF_INCORRECT_RESOURCE_TYPE;
  if (*version != header.version) return UIF_INCORRECT_RESOURCE_VERSION;
  // A second check must not take the search back over sections that are already indexed.
  unsearched_ = std::max(unsearched_, position_);
  return UIF_OK;
}

// Starts inside a section, so depth begins at 1: the words 5 [ 7 ] ] take it to 2, 1 and 0. Only a
// bracket that is a word by itself counts.
bool resource_file_t::skipSection() {
  for (int depth = 1; depth > 0;) {
    const bool quoted = skipSpace() && text_[position_] == '"';  // a label may be a bracket
    const auto word = token();
    if (!word) return false;
    if (!quoted) depth += (*word == "[") - (*word == "]");
  }
  return true;
}

int resource_file_t::findSection(int id) {
  while (!sections_.contains(id)) {
    if (broken_) return UIF_BAD_RESOURCE_FILE;
    position_ = unsearched_;
    const auto bracket = character();
    if (!bracket) return UIF_UNKNOWN_RESOURCE_ID;
    const auto found = *bracket == '[' ? integer() : std::nullopt;
    // emplace keeps the first of two sections with the same id. The id is stored before the end is
    // sought, so a section that is never closed is still found, while searches beyond it fail.
    if (found) sections_.emplace(*found, position_);
    broken_ = !found || !skipSection();
    unsearched_ = position_;
  }
  position_ = sections_[id];
  return UIF_OK;
}

std::string resourcePath(std::string_view name) {
  for (const std::string_view start : {"~", "/", "./", "../"})
    if (name.starts_with(start)) return std::string(name);
  const std::string programs = environmentPath("vmr_programs");
  return (programs.empty() ? "/vomar/programs" : programs) + "/resource/" + std::string(name);
}

int uifOpenResourceFile(std::string_view name, resource_kind_t kind) {
  resource_file_t file(wholeFile(resourcePath(name)).value_or(""));
  // An unreadable file has become an empty text, which fails here as well.
  if (file.checkHeader(kind) != UIF_OK) return UIF_FILE_NOT_FOUND;
  resourceFileSlot(kind) = std::move(file);
  return UIF_OK;
}

std::optional<resource_file_t>& resourceFileSlot(resource_kind_t kind) {
  return files[static_cast<size_t>(kind)];
}

resource_file_t* resourceFile(resource_kind_t kind) {
  std::optional<resource_file_t>& file = resourceFileSlot(kind);
  return file ? &*file : nullptr;
}

int uifFindResourceSection(resource_kind_t kind, int id) {
  resource_file_t* file = resourceFile(kind);
  return file ? file->findSection(id) : UIF_FILE_NOT_FOUND;
}

void closeResourceFiles() {
  files = {};
}

}  // namespace kavit::uif
