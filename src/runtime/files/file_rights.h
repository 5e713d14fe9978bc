// Whose files are taken, whose may be replaced, and who may use what takes their place.
#pragma once

#include <string>
#include <sys/stat.h>

namespace kavit {

// For a file that is found by its name alone and can make a program run something: whether it belongs to the
// user, to root or to the owner of HOME, and not everybody can write it.
bool isTrusted(const std::string& path);
constexpr const char* PASSED_OVER = " is passed over: it belongs to somebody else, or everybody can write it";

// In a folder that is open to all, a file or link may be a trap unless it belongs to the user, to root or to
// the board's owner.
bool isStrangers(const std::string& path, const std::string& board = {});
constexpr const char* STRANGERS_FILE = " is left alone: somebody else has put it into a folder for all";

// Whether another file may take this place. What lies beside a board belongs to all who may write it or its
// folder, but a design only to those who may write it.
bool mayReplace(const std::string& path, const std::string& board = {});
// Whether the user may delete or rename a file.
bool mayRemove(const std::string& path);

// Gives a new file this mode, and the model's owner, group and access list where that is possible. Otherwise
// it leaves people out rather than letting others in. False when somebody is left out.
bool copyRights(const std::string& model, const struct stat& status, mode_t mode, int to);

}  // namespace kavit
