#include "bulkrun/old_files.h"

#include <algorithm>

#include "bulkrun/file_names.h"
#include "bulkrun/session.h"

namespace kavit::bulkrun {

void own_files_t::add(const std::string& file, const file_state_t& source) {
  files_.emplace_back(fileState(file), source);
}

bool own_files_t::hold(const std::string& file) const {
  return std::ranges::count(files_, fileState(file), &decltype(files_)::value_type::first) > 0;
}

file_state_t own_files_t::sourceOf(const file_state_t& results) const {
  const auto found = std::ranges::find(files_, results, &decltype(files_)::value_type::first);
  return found == files_.end() ? file_state_t() : found->second;
}

bool isToBeKept(const session_t& session, const std::string& file) {
  return fileExists(file) && !(session.ownFiles.hold(file) && fileExists(file + ".old"));
}

bool keepOld(session_t& session, const std::string& file) {
  const std::string old = file + ".old";
  if (!isToBeKept(session, file)) return true;
  if (!copyOrTell(session, file, old)) return false;
  session.writeReportLine("The earlier " + file + " is in " + old + ".");
  return true;
}

bool keepOldInStrategy(session_t& session, const std::string& file) {
  return session.state != interaction_t::strategy || keepOld(session, file);
}

bool copyOrTell(session_t& session, const std::string& from, const std::string& to) {
  if (copyFile(from, to)) {
    session.ownFiles.add(to);
    return true;
  }
  if (isWriteProtected(to))
    session.reportNoPermission(to);
  else
    session.reportDosError();
  return false;
}

}  // namespace kavit::bulkrun
