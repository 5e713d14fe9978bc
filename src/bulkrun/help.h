// The help file: general help first, then topics, each under a line "--NAME".
#pragma once

#include <string>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

// Topics are told apart by their first three letters; none gives the general help.
void showHelpTopic(session_t& session, const std::string& topic);

}  // namespace kavit::bulkrun
