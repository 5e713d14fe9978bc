// What commands replace or delete stays as FILE.old.
#pragma once

#include <string>
#include <vector>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

bool isOneOf(const std::vector<file_state_t>& files, const std::string& name);

// Both are false, after a message, when they fail.
// For a file that is about to go. What this sitting has written since a line last failed need not stay.
bool keepOld(session_t& session, const std::string& file);
bool copyOrTell(session_t& session, const std::string& from, const std::string& to,
                std::vector<file_state_t>& copies);

}  // namespace kavit::bulkrun
