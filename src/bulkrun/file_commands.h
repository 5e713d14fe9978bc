// The commands that choose, make, keep and give back a job, and those that reach the system. For the command
// table.
#pragma once

#include <string>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

bool checkJob(session_t& session, std::string& name);
void setJob(session_t& session, const std::string& name);

void discardResults(session_t& session, const std::string&);
bool checkSave(session_t& session, std::string& name);
void saveJob(session_t& session, const std::string& name);

bool checkGenerate(session_t& session, std::string& names);
void generateJob(session_t& session, const std::string& names);
bool checkRebuild(session_t& session, std::string& names);
void rebuildLayout(session_t& session, const std::string& names);

bool checkSystemCommand(session_t& session, std::string&);
void runSystemCommand(session_t& session, const std::string& command);
void changeDirectory(session_t& session, const std::string& directory);

}  // namespace kavit::bulkrun
