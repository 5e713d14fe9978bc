#include "runtime/files/file_rights.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <endian.h>
#include <fcntl.h>
#include <grp.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <map>
#include <pwd.h>
#include <set>
#include <sys/xattr.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"

namespace kavit {

namespace {

constexpr mode_t GROUP = 070, OTHERS = 07;

// People and groups that have been named one by one.
constexpr const char* ACCESS_LIST = "system.posix_acl_access";

// False when the list cannot go along.
bool copyAccessList(const std::string& from, int to) {
  std::array<char, 4096> list;
  const ssize_t size = ::getxattr(from.c_str(), ACCESS_LIST, list.data(), list.size());
  if (size >= 0) return ::fsetxattr(to, ACCESS_LIST, list.data(), static_cast<size_t>(size), 0) == 0;
  if (errno == ERANGE) return false;
  ::fremovexattr(to, ACCESS_LIST);  // the folder may have given it one
  return true;
}

bool isInGroup(uid_t user, gid_t group) {
  const passwd* person = ::getpwuid(user);
  std::array<gid_t, 1024> groups;
  int count = groups.size();
  return person && ::getgrouplist(person->pw_name, person->pw_gid, groups.data(), &count) >= 0 &&
         std::find(groups.begin(), groups.begin() + count, group) != groups.begin() + count;
}

// Leaves people out rather than letting others in.
bool copyRightsAs(mode_t mode, const std::string& from, const struct stat& status, int to) {
  const bool keepsOwner = ::fchown(to, status.st_uid, status.st_gid) == 0;
  const bool keepsGroup = keepsOwner || ::fchown(to, static_cast<uid_t>(-1), status.st_gid) == 0;
  const bool keepsAll = keepsGroup && copyAccessList(from, to);
  if (!keepsAll) mode = (mode & ~GROUP) | (mode & OTHERS) << 3;  // another group is like anybody else
  ::fchmod(to, mode);
  if (keepsOwner) return keepsAll;
  // The old owner is one of the group from now on, or like anybody else.
  const mode_t owners = (mode >> 6) & OTHERS;
  const mode_t left = isInGroup(status.st_uid, status.st_gid) ? mode >> 3 : mode;
  return keepsAll && !hasAccessList(from) && (owners & ~left) == 0;
}

// --- Access lists ---

// By tag and id, which is also the order that the system wants.
using rights_t = std::map<std::pair<uint16_t, uint32_t>, uint16_t>;
constexpr uint32_t NO_ID = static_cast<uint32_t>(ACL_UNDEFINED_ID);
constexpr uint16_t READ_AND_WRITE = ACL_READ | ACL_WRITE;

// What each may do in the end, so without a mask.
rights_t rightsOf(const std::string& path, const struct stat& status) {
  const auto inMode = [&](int shift) { return uint16_t(status.st_mode >> shift & READ_AND_WRITE); };
  rights_t rights = {{{ACL_USER_OBJ, NO_ID}, inMode(6)},
                     {{ACL_GROUP_OBJ, NO_ID}, inMode(3)},
                     {{ACL_OTHER, NO_ID}, inMode(0)}};
  std::vector<char> list(65536);
  const ssize_t size = ::getxattr(path.c_str(), ACCESS_LIST, list.data(), list.size());
  const uint16_t mask = inMode(3);  // the mode has it in the group's place
  for (size_t at = sizeof(posix_acl_xattr_header); size > 0 && at < static_cast<size_t>(size);
       at += sizeof(posix_acl_xattr_entry)) {
    posix_acl_xattr_entry entry;
    std::memcpy(&entry, &list[at], sizeof entry);
    const uint16_t tag = le16toh(entry.e_tag);
    if (tag == ACL_USER || tag == ACL_GROUP || tag == ACL_GROUP_OBJ)
      rights[{tag, le32toh(entry.e_id)}] = le16toh(entry.e_perm) & mask;
  }
  return rights;
}

// The same for a file that has another owner, and perhaps another group.
rights_t asNamed(rights_t rights, const struct stat& model, const struct stat& made) {
  const std::pair<uint16_t, uint32_t> owner{ACL_USER_OBJ, NO_ID}, group{ACL_GROUP_OBJ, NO_ID};
  rights[{ACL_USER, model.st_uid}] = rights[owner];
  rights.erase({ACL_USER, made.st_uid});
  rights[owner] = READ_AND_WRITE;
  rights[{ACL_GROUP, model.st_gid}] = rights[group];
  const auto named = rights.find({ACL_GROUP, made.st_gid});
  rights[group] = named == rights.end() ? rights[{ACL_OTHER, NO_ID}] : named->second;
  // Without anybody who may more or less than all others no list is needed.
  const auto isNamed = [](const auto& entry) {
    return entry.first.first == ACL_USER || entry.first.first == ACL_GROUP;
  };
  const uint16_t others = rights[{ACL_OTHER, NO_ID}];
  if (std::ranges::all_of(rights,
                          [&](const auto& entry) { return !isNamed(entry) || entry.second == others; }))
    std::erase_if(rights, isNamed);
  else
    rights[{ACL_MASK, NO_ID}] = READ_AND_WRITE;
  return rights;
}

bool setAccessList(const rights_t& rights, int file) {
  const posix_acl_xattr_header header{.a_version = htole32(POSIX_ACL_XATTR_VERSION)};
  std::string list(reinterpret_cast<const char*>(&header), sizeof header);
  for (const auto& [who, may] : rights) {
    const posix_acl_xattr_entry entry{
        .e_tag = htole16(who.first), .e_perm = htole16(may), .e_id = htole32(who.second)};
    list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
  }
  return ::fsetxattr(file, ACCESS_LIST, list.data(), list.size(), 0) == 0;
}

bool mayChange(uid_t user, const std::string& path, const struct stat& status) {
  const rights_t rights = rightsOf(path, status);
  if (user == 0 || user == status.st_uid) return true;
  if (const auto named = rights.find({ACL_USER, user}); named != rights.end())
    return (named->second & ACL_WRITE) != 0;
  bool isMember = false;
  for (const auto& [who, may] : rights) {
    const bool isGroup = who.first == ACL_GROUP || who.first == ACL_GROUP_OBJ;
    if (!isGroup || !isInGroup(user, who.first == ACL_GROUP ? who.second : status.st_gid)) continue;
    if ((may & ACL_WRITE) != 0) return true;
    isMember = true;
  }
  return !isMember && (rights.at({ACL_OTHER, NO_ID}) & ACL_WRITE) != 0;
}

}  // namespace

bool isForSamePeople(const std::string& file, const std::string& model) {
  struct stat status, shared;
  if (portStat(file, status) != 0 || status.st_uid == ::geteuid()) return true;
  return status.st_uid == 0 || (portStat(model, shared) == 0 && mayChange(status.st_uid, model, shared));
}

bool hasAccessList(const std::string& path) {
  return ::getxattr(path.c_str(), ACCESS_LIST, nullptr, 0) > 0;
}

bool copyRights(const std::string& from, const struct stat& status, int to) {
  return copyRightsAs(status.st_mode & 07777, from, status, to);
}

void shareLike(const std::string& model, const struct stat& status, int to) {
  if (copyRightsAs((status.st_mode & 0666) | 0600, model, status, to)) return;
  struct stat made;
  if (::fstat(to, &made) == 0) setAccessList(asNamed(rightsOf(model, status), status, made), to);
}

bool mayBeRemoved(const std::string& path) {
  struct stat file, folder;
  const uid_t user = ::geteuid();
  if (::lstat(path.c_str(), &file) != 0 || portStat(directoryName(path), folder) != 0) return true;
  // With the sticky bit only the owners of file and folder may.
  return ::faccessat(AT_FDCWD, directoryName(path).c_str(), W_OK, AT_EACCESS) == 0 &&
         ((folder.st_mode & S_ISVTX) == 0 || user == 0 || user == file.st_uid || user == folder.st_uid);
}

std::string whoMayRemove(const std::string& path) {
  struct stat file, folder;
  if (::lstat(path.c_str(), &file) != 0 || portStat(directoryName(path), folder) != 0) return "root";
  std::string names;
  for (const uid_t user :
       std::set{(folder.st_mode & S_ISVTX) != 0 ? file.st_uid : folder.st_uid, folder.st_uid})
    if (const passwd* person = user == 0 ? nullptr : ::getpwuid(user))
      names += person->pw_name + std::string(" or ");
  return names + "root";
}

bool mayFollowLink(const std::string& link) {
  constexpr mode_t OPEN_TO_ALL = S_ISVTX | S_IWOTH;
  struct stat itself, folder;
  return ::lstat(link.c_str(), &itself) != 0 || portStat(directoryName(link), folder) != 0 ||
         (folder.st_mode & OPEN_TO_ALL) != OPEN_TO_ALL || itself.st_uid == ::geteuid() ||
         itself.st_uid == folder.st_uid;
}

}  // namespace kavit
