#include "bulkrun/old_files.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "bulkrun/file_names.h"
#include "runtime/files/file_rights.h"

namespace kavit::bulkrun {

namespace {

bool tellFailure(session_t& session, const std::string& copy) {
  if (errno == EACCES)
    session.reportNoPermission(copy);
  else
    session.reportDosError();
  return false;
}

}  // namespace

bool isOneOf(const std::vector<file_state_t>& files, const std::string& name) {
  return fileExists(name) && std::ranges::count(files, fileState(name)) > 0;
}

bool keepOld(session_t& session, const std::string& file) {
  if (!fileExists(file) || isOneOf(session.ownFiles, file)) return true;
  const bool areResults = extensionOf(file) == ".oif";
  if (!areResults && !mayReplace(file, file)) return tellFailure(session, file);
  std::vector<file_state_t>& copies =
      isOneOf(session.earlierFiles, file) ? session.earlierOldFiles : session.oldFiles;
  const auto isTaken = [&](const std::string& name) {
    return isOneOf(session.oldFiles, name) || isOneOf(session.earlierOldFiles, name) ||
           !mayReplace(name, file);
  };
  std::string old = file + ".old";
  for (int number = 2; isTaken(old); ++number) old = file + ".old" + std::to_string(number);

  // On a full disk there is still room for another name.
  if (copyFile(file, old) || (areResults && std::rename(file.c_str(), old.c_str()) == 0)) {
    copies.push_back(fileState(old));
    session.writeReportLine("The earlier " + file + " is in " + old + ".");
    return true;
  }
  if (areResults || session.state != interaction_t::interactive) return tellFailure(session, old);
  session.writeReportLine("There is no copy of the earlier " + file + ".");
  return true;
}

bool copyOrTell(session_t& session, const std::string& from, const std::string& to) {
  if (!copyFile(from, to)) return tellFailure(session, to);
  session.ownFiles.push_back(fileState(to));
  return true;
}

}  // namespace kavit::bulkrun
