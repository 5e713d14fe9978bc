/*
 * Searches for files of changes that are newer than a design. findLeftChanges looks in the
 * design's folder and among the temporary files, each with its own rule for names, and
 * collectNewer puts every hit through the same tests of time, owner and content.
 * keepNewerThanDesign sets the files to the current time, so that a later search still finds them.
 */
#include "design/job/left_changes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/system/environment.h"
#include "runtime/text/characters.h"

namespace kavit {

namespace {

namespace fs = std::filesystem;

// The results of batch runs end with .oif, too, but tell their version.
bool holdsChanges(const std::string& path) {
  std::error_code error;
  // Comes before the opening, because opening a pipe could block.
  if (!fs::is_regular_file(path, error)) return false;
  std::ifstream file(path);
  std::string keyword, next;
  return file >> keyword >> next && keyword == ".rif" && next.starts_with('.');
}

// b.oif, or where that is taken b-changes.oif, b-changes2.oif and so on.
bool isNamedFor(std::string_view design, std::string_view file) {
  if (!file.starts_with(design) || !file.ends_with(".oif")) return false;
  file.remove_prefix(design.size());
  file.remove_suffix(std::string_view(".oif").size());
  constexpr std::string_view BESIDE = "-changes";
  // For the design b, "b.oif" leaves nothing here and passes. "b-changes2.oif" leaves "-changes2",
  // of which the digit is tested below, and "b-old.oif" is refused.
  if (!file.starts_with(BESIDE)) return file.empty();
  return std::ranges::all_of(file.substr(BESIDE.size()), isDigit);
}

fs::path folderOf(const std::string& designPath) {
  return fs::path(designPath).parent_path();
}

template <class Condition>
void collectNewer(const std::string& designPath, const fs::path& folder, Condition isWanted,
                  std::vector<std::string>& found) {
  std::error_code error;
  const fs::file_time_type saved = fs::last_write_time(designPath, error);
  if (error) return;
  // A bare file name has an empty folder, which cannot be listed, so "." stands in for it. An
  // error while listing ends the loop without throwing, and what was found so far is kept.
  for (fs::directory_iterator at(folder.empty() ? "." : folder, error), end; !error && at != end;
       at.increment(error)) {
    const std::string name = at->path().filename().string(), path = (folder / name).string();
    if (!isWanted(name)) continue;
    // Has its own error code: a file that vanishes meanwhile is passed over, while an error in the
    // other one would end the loop.
    std::error_code gone;
    const fs::file_time_type written = fs::last_write_time(path, gone);
    // The file is opened last, once time and owner fit. A file exactly as old as the design does
    // not count.
    if (!gone && written > saved && !isStrangers(path, designPath) && holdsChanges(path))
      found.push_back(path);
  }
}

}  // namespace

std::vector<std::string> findLeftChanges(const std::string& designPath) {
  std::vector<std::string> found;
  const std::string design = baseName(withoutExtension(designPath)), ending = refugeEnding(designPath);
  const auto isBeside = [&](const std::string& name) { return isNamedFor(design, name); };
  const auto isRefuge = [&](const std::string& name) { return name.ends_with(ending); };
  collectNewer(designPath, folderOf(designPath), isBeside, found);
  collectNewer(designPath, temporaryDirectory(), isRefuge, found);
  std::ranges::sort(found);
  return found;
}

std::string refugeEnding(const std::string& designPath) {
  // The added "." turns an empty folder into the working directory. A design amp in a folder with
  // inode 77 gets the ending "-amp-77.oif".
  struct stat folder {};
  portStat(folderOf(designPath) / ".", folder);
  return '-' + baseName(withoutExtension(designPath)) + '-' + std::to_string(folder.st_ino) + ".oif";
}

void keepNewerThanDesign(const std::vector<std::string>& leftChanges) {
  std::error_code ignored;
  for (const std::string& path : leftChanges)
    fs::last_write_time(path, fs::file_time_type::clock::now(), ignored);
}

}  // namespace kavit
