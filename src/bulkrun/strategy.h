// Strategies: files of commands, which are shown in the view window and run from there line by line.
#pragma once

#include <string>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

// With the extension .rtr unless it has one, here or in the folder USER; empty when it is in neither.
std::string findStrategyFile(const session_t& session, const std::string& name);
// For the commands that no strategy may hold.
bool requireInteractive(session_t& session);

bool checkView(session_t& session, std::string& name);
void viewStrategy(session_t& session, const std::string& name);

bool checkRun(session_t& session, std::string& name);
// Without a name it goes on with the one that is shown, or starts the job's.
void runStrategy(session_t& session, const std::string& name);
void pauseStrategy(session_t& session);
void endStrategy(session_t& session);

// The one that every sitting begins with.
void runDefaultStrategy(session_t& session);

}  // namespace kavit::bulkrun
