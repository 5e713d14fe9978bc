/*
 * Decides from owners, mode bits, access lists and groups whether others could change a file
 * looked up by name, and finds files on that condition. The walk checks the starting folder, then
 * each part of the name as it is appended, and stops at the first that fails. A file that exists
 * but fails is reported once per path while the process runs.
 */
#include "runtime/files/trusted_file.h"

#include <filesystem>
#include <grp.h>
#include <pwd.h>
#include <set>
#include <unistd.h>

#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

namespace fs = std::filesystem;

bool isUserOrRoot(uid_t user) {
  return user == 0 || user == ::geteuid();
}

// The user's own group, and nobody else is in it.
bool isPrivateGroup(gid_t id) {
  bool isOwn = false, hasOthers = false;
  ::setpwent();
  while (const passwd* person = ::getpwent()) {
    if (person->pw_gid != id) continue;
    (isUserOrRoot(person->pw_uid) ? isOwn : hasOthers) = true;
  }
  ::endpwent();
  // The group entry lists supplementary members only. Those who have it as their primary group
  // were found in the loop above, so both passes are needed.
  const group* members = ::getgrgid(id);
  for (char** name = members ? members->gr_mem : nullptr; name && *name; ++name)
    if (const passwd* person = ::getpwnam(*name); person && !isUserOrRoot(person->pw_uid)) hasOthers = true;
  return isOwn && !hasOthers;
}

bool isWrittenByUserAlone(const std::string& path) {
  struct stat status;
  if (portStat(path, status) != 0 || !isUserOrRoot(status.st_uid) || (status.st_mode & S_IWOTH) != 0)
    return false;
  // With an access list the group bits no longer show what the group alone may do, so group
  // writing then counts as writing by others.
  return (status.st_mode & S_IWGRP) == 0 || (!hasAccessList(path) && isPrivateGroup(status.st_gid));
}

bool isTrustedPath(fs::path place, const fs::path& name) {
  if (!isWrittenByUserAlone(place)) return false;
  for (const fs::path& part : name) {
    place /= part;
    std::error_code error;
    if (fs::is_symlink(place, error)) {
      // Where it leads to, every folder counts.
      place = fs::canonical(place, error);
      // The target is checked from the root down, since the folders leading to it were not on the
      // way here.
      if (error || !isTrustedPath("/", place.relative_path())) return false;
    } else if (!isWrittenByUserAlone(place)) {
      return false;
    }
  }
  return true;
}

}  // namespace

bool isTrusted(const std::string& folder, const std::string& name) {
  return isTrustedPath(folder.empty() ? "." : folder, name);
}

bool keepsFiles(const std::string& folder) {
  struct stat status;
  return portStat(folder, status) == 0 && ((status.st_mode & S_ISVTX) != 0 || isTrusted(folder, {}));
}

std::string findTrustedFile(const std::string& folder, const std::string& name) {
  const std::string path = folder.empty() || folder == "." ? name : folder + "/" + name;
  if (!fileExists(path)) return {};
  if (isTrusted(folder, name)) return path;
  static std::set<std::string> told;
  if (told.insert(path).second) errorLine(path + PASSED_OVER);
  return {};
}

}  // namespace kavit
