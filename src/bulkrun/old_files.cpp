#include "bulkrun/old_files.h"

#include <algorithm>

#include "bulkrun/file_names.h"
#include "bulkrun/session.h"

namespace kavit::bulkrun {

void own_files_t::add(const std::string& file, const file_state_t& source, bool isHeir) {
  files_.push_back({fileState(file), source, isHeir});
}

bool own_files_t::hold(const std::string& file, bool sinceFailure) const {
  const auto found = std::ranges::find(files_.rbegin(), files_.rend(), fileState(file), &own_file_t::state);
  return files_.rend() - found > static_cast<std::ptrdiff_t>(sinceFailure ? writtenBeforeFailure_ : 0) &&
         !found->isHeir;
}

file_state_t own_files_t::sourceOf(const file_state_t& results) const {
  const auto found = std::ranges::find(files_, results, &own_file_t::state);
  return found == files_.end() ? file_state_t() : found->source;
}

bool isToBeKept(const session_t& session, const std::string& file, const file_state_t& source) {
  const own_files_t& own = session.ownFiles;
  // After a failed line the new one may lack what that was to choose.
  const bool isSafe = !session.strategyHasErrors() || own.hold(file, true);
  const bool pushesOut = own.hold(file) && own.hold(file + ".old");
  return fileExists(file) && !(isSafe && fileState(file) == source) && !pushesOut;
}

bool leavesHeir(const session_t& session, const std::string& file, const file_state_t& source) {
  return fileExists(file) && !session.ownFiles.hold(file) && !isToBeKept(session, file, source);
}

bool keepOld(session_t& session, const std::string& file, const file_state_t& source) {
  const std::string old = file + ".old";
  if (!isToBeKept(session, file, source)) return true;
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
