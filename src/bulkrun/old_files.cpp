#include "bulkrun/old_files.h"

#include <algorithm>
#include <cerrno>

#include "bulkrun/file_names.h"

namespace kavit::bulkrun {

bool isOneOf(const std::vector<file_state_t>& files, const std::string& name) {
  return fileExists(name) && std::ranges::count(files, fileState(name)) > 0;
}

bool keepOld(session_t& session, const std::string& file) {
  if (!fileExists(file) || isOneOf(session.ownFiles, file)) return true;
  std::string old = file + ".old";
  for (int number = 2; isOneOf(session.oldFiles, old); ++number) old = file + ".old" + std::to_string(number);
  if (!copyOrTell(session, file, old, session.oldFiles)) return false;
  session.writeReportLine("The earlier " + file + " is in " + old + ".");
  return true;
}

bool copyOrTell(session_t& session, const std::string& from, const std::string& to,
                std::vector<file_state_t>& copies) {
  if (copyFile(from, to)) {
    copies.push_back(fileState(to));
    return true;
  }
  if (errno == EACCES)
    session.reportNoPermission(to);
  else
    session.reportDosError();
  return false;
}

}  // namespace kavit::bulkrun
