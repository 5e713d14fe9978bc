/*
 * Tests whether files and directories can be used and makes directories that are lacking, for
 * paths that job_directory_t builds. Each search answers with a job_place_t, whose result tells
 * what went wrong and whose path may be filled in even then. The answers describe the moment of
 * the call, since nothing is held open or reserved.
 */
#include "design/job/job_files.h"

#include <algorithm>
#include <filesystem>
#include <string_view>
#include <unistd.h>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/text/characters.h"

namespace kavit {

namespace {

namespace fs = std::filesystem;
using enum job_dir_result_t;

bool isWritable(const std::string& path) {
  return portAccess(path, W_OK) == 0;
}

bool isReadableDirectory(const std::string& path) {
  return jobDirCheck(path, false, path_kind_t::directory);
}

// Letters, digits and a few signs. Nothing else may become part of a path.
bool jobDirValidName(std::string_view name) {
  // Slash and dot are allowed, so a whole path passes, while a name with a space does not. The
  // test for an empty name is needed because all_of accepts an empty range.
  return !name.empty() && std::ranges::all_of(name, [](char c) {
    return isLetter(c) || isDigit(c) || std::string_view("-./_~").find(c) != std::string_view::npos;
  });
}

}  // namespace

bool jobDirCheck(const std::string& path, bool needWrite, path_kind_t kind) {
  std::error_code error;
  const bool isDirectory = fs::is_directory(path, error);
  // The kind is compared with the opposite of what was found, so path_kind_t::either matches
  // neither and passes. A missing path counts as no directory and fails at the access test.
  if (portAccess(path, R_OK) != 0 || kind == (isDirectory ? path_kind_t::file : path_kind_t::directory))
    return false;
  return !needWrite || (isWritable(path) && (isDirectory || isWritable(directoryName(path))));
}

job_place_t jobDirFindDesign(const job_directory_t& directory, const std::string& name) {
  if (!jobDirValidName(name)) return {invalid_name};
  std::string path;
  // In flat mode only the folder around the design has to be readable. Whether the design itself
  // exists is not tested here.
  if (directory.isFlat())
    path = isReadableDirectory(directoryName(name)) ? withoutExtension(name) : "";
  else if (name.find('/') == std::string::npos)
    path = directory.findJob(name);
  else if (isReadableDirectory(name))
    path = name;
  return {path.empty() ? not_found : ok, path, isWritable(path)};
}

job_place_t jobDirLocate(const job_directory_t& directory, const std::string& base,
                         const std::string& argument, const std::string& key) {
  const std::string path = directory.path(base, argument, key);
  const bool isThere = fileExists(path);
  if (isThere && portAccess(path, R_OK) != 0) return {unreadable, path};
  // A file that is not there yet needs only a writable directory; one that is there must be
  // writable itself, too.
  return {ok, path, (!isThere || isWritable(path)) && isWritable(directoryName(path))};
}

job_place_t jobDirMakeFor(const job_directory_t& directory, const std::string& jobPath,
                          const std::string& argument, const std::string& key, const std::string& member) {
  const job_dir_entry_t* entry = directory.lookup(key);
  if (!entry) return {cannot_create};
  const std::string path = directory.path(jobPath, argument, key, member);
  if (jobDirCheck(path, false, path_kind_t::either)) return {exists, path, isWritable(path)};

  const std::string needed = entry->isDirectory ? path : directoryName(path);
  std::error_code error;
  // The job's own directory, or the design's folder in flat mode, must exist already. A mistyped
  // job name therefore does not create a new tree.
  if (isReadableDirectory(directory.isFlat() ? directoryName(jobPath) : jobPath))
    fs::create_directories(needed, error);
  // This test decides, not the error from above, which is left unread. It also covers directories
  // that were there before.
  const bool isReady = jobDirCheck(needed, true, path_kind_t::directory);
  return {isReady ? ok : cannot_create, path, isReady};
}

std::string freeNameBeside(const std::string& path, const std::string& word) {
  const std::string name = withoutExtension(path) + "-" + word,
                    extension = path.substr(withoutExtension(path).size());
  std::string beside = name + extension;
  for (int number = 2; fileExists(beside); ++number) beside = name + std::to_string(number) + extension;
  return beside;
}

}  // namespace kavit
