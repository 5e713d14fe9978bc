// What commands replace or delete stays as FILE.old.
#pragma once

#include <string>
#include <vector>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

bool isOneOf(const std::vector<file_state_t>& files, const std::string& name);

// Both are false, after a message, when they fail.
// For a file that is about to go; the session's own files need not stay. By hand the user has said Yes,
// except about results, and the command goes on where there can be no copy.
bool keepOld(session_t& session, const std::string& file);
bool copyOrTell(session_t& session, const std::string& from, const std::string& to);

}  // namespace kavit::bulkrun
