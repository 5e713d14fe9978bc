// Who may read and write a file that takes another's place or lies beside it, and whom a name may be trusted
// to.
#pragma once

#include <string>
#include <sys/stat.h>

namespace kavit {

// Gives a new file the rights of the one whose place it is to take. False when that leaves somebody out;
// nobody gains any.
bool copyRights(const std::string& from, const struct stat& status, int to);

// Gives a new file to those who may use the model: each may read and write it as they may the model. Its
// owner may always write it.
void shareLike(const std::string& model, const struct stat& status, int to);

// Whether what belongs to the model may go into the file. One that somebody has put there who cannot change
// the model would show it to them, and they could take it away again.
bool isForSamePeople(const std::string& file, const std::string& model);
constexpr const char* STRANGERS_FILE = " is passed over: it belongs to somebody who cannot change the design";

// Whether people or groups have been named one by one.
bool hasAccessList(const std::string& path);

// Whether the user may remove the file, or put another into its place.
bool mayBeRemoved(const std::string& path);
// Who may, in words: "olga or root".
std::string whoMayRemove(const std::string& path);

// In a folder that everybody can write, a link of somebody else may be a trap. The system knows the same rule
// as fs.protected_symlinks.
bool mayFollowLink(const std::string& link);

}  // namespace kavit
