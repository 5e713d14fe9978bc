#include "runtime/files/file_rights.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

constexpr mode_t GROUP = 070, OTHERS = 07;

bool isUserOrRoot(uid_t user) {
  return user == 0 || user == ::geteuid();
}

// AT_EACCESS asks for the effective ids, the same user that isUserOrRoot compares with; plain
// access() would ask for the real ones.
bool may(const std::string& path, int how) {
  return ::faccessat(AT_FDCWD, path.c_str(), how, AT_EACCESS) == 0;
}

bool isDesign(const std::string& path) {
  return path.ends_with(".rif") || path.ends_with(".pcb");
}

// People and groups that have been named one by one.
constexpr const char* ACCESS_LIST = "system.posix_acl_access";

// False when the list cannot go along.
bool copyAccessList(const std::string& from, int to) {
  std::array<char, 4096> list;
  const ssize_t size = ::getxattr(from.c_str(), ACCESS_LIST, list.data(), list.size());
  if (size >= 0) return ::fsetxattr(to, ACCESS_LIST, list.data(), static_cast<size_t>(size), 0) == 0;
  // ERANGE means that there is a list, but one longer than the 4096 bytes. Other errors count as
  // having no list.
  if (errno == ERANGE) return false;
  ::fremovexattr(to, ACCESS_LIST);  // the folder may have given it one
  return true;
}

// A user without a passwd entry, or with more than 1024 groups, counts as outside the group.
bool isInGroup(uid_t user, gid_t group) {
  const passwd* person = ::getpwuid(user);
  std::array<gid_t, 1024> groups;
  int count = groups.size();
  return person && ::getgrouplist(person->pw_name, person->pw_gid, groups.data(), &count) >= 0 &&
         std::find(groups.begin(), groups.begin() + count, group) != groups.begin() + count;
}

}  // namespace

bool isTrusted(const std::string& path) {
  struct stat home, link, file;
  const std::string homePath = environmentPath("HOME");
  const bool hasHome = homePath != "." && portStat(homePath, home) == 0;
  const auto isOurs = [&](uid_t user) { return isUserOrRoot(user) || (hasHome && user == home.st_uid); };
  // lstat looks at the link and portStat at what it leads to, so the owners of both must pass.
  return ::lstat(path.c_str(), &link) == 0 && portStat(path, file) == 0 && isOurs(link.st_uid) &&
         isOurs(file.st_uid) && (file.st_mode & S_IWOTH) == 0;
}

bool isStrangers(const std::string& path, const std::string& board) {
  constexpr mode_t OPEN_TO_ALL = S_ISVTX | S_IWOTH;
  struct stat file, folder, model;
  // Only a folder with both bits counts, such as one of mode 1777. Without a board the second
  // portStat fails, and then just the user and root are no strangers.
  return ::lstat(path.c_str(), &file) == 0 && portStat(directoryName(path), folder) == 0 &&
         (folder.st_mode & OPEN_TO_ALL) == OPEN_TO_ALL && !isUserOrRoot(file.st_uid) &&
         (portStat(board, model) != 0 || file.st_uid != model.st_uid);
}

bool mayReplace(const std::string& path, const std::string& board) {
  const std::string file = withoutLinks(path, board);
  struct stat status;
  // A refusal in which no system call fails still leaves a reason for the caller to report.
  errno = EACCES;
  if (isStrangers(file, board)) return false;
  if (portStat(file, status) != 0 || may(file, W_OK)) return true;
  // A colleague's notes of mode 0644 may be replaced in a folder that the user can write, but not
  // a .pcb, nor notes of mode 0444.
  return !isDesign(file) && (status.st_mode & S_IWUSR) != 0 && may(file, R_OK) && mayRemove(file);
}

bool mayRemove(const std::string& path) {
  const uid_t user = ::geteuid();
  const std::string place = directoryName(path);
  struct stat file, folder;
  // Deleting changes the folder, not the file, so the file's own mode does not matter. With the
  // sticky bit only root and the owners of the folder or the file may do it.
  return may(place, W_OK) && portStat(place, folder) == 0 && ::lstat(path.c_str(), &file) == 0 &&
         ((folder.st_mode & S_ISVTX) == 0 || user == 0 || user == folder.st_uid || user == file.st_uid);
}

bool copyRights(const std::string& model, const struct stat& status, mode_t mode, int to) {
  const bool keepsOwner = ::fchown(to, status.st_uid, status.st_gid) == 0;
  const bool keepsGroup = keepsOwner || ::fchown(to, static_cast<uid_t>(-1), status.st_gid) == 0;
  const bool keepsAll = keepsGroup && copyAccessList(model, to);
  // 0664 becomes 0644 and 0660 becomes 0600: the group keeps just what others have.
  if (!keepsAll) mode = (mode & ~GROUP) | (mode & OTHERS) << 3;  // another group is like anybody else
  ::fchmod(to, mode);
  if (keepsOwner || !keepsAll) return keepsAll;
  // The old owner is one of the group from now on, or like anybody else.
  const bool hasList = ::getxattr(model.c_str(), ACCESS_LIST, nullptr, 0) > 0;
  const mode_t owners = (mode >> 6) & OTHERS;
  // With 0640 an old owner in the group keeps 4 of his 6, so the result is false; with 0660 he
  // loses nothing.
  const mode_t left = isInGroup(status.st_uid, status.st_gid) ? mode >> 3 : mode;
  return !hasList && (owners & ~left) == 0;
}

}  // namespace kavit
