// What commands write in place of other files, and what of those stays as FILE.old.
#pragma once

#include <string>
#include <vector>

#include "runtime/files/files.h"

namespace kavit::bulkrun {

class session_t;

// What this sitting has written, as it was then.
class own_files_t {
 public:
  // Results come with the design that they were routed from. An heir has taken the place of a file of the
  // user's that is kept nowhere else, and counts as the user's.
  void add(const std::string& file, const file_state_t& source = {}, bool isHeir = false);
  void noteFailedLine() { writtenBeforeFailure_ = files_.size(); }
  bool hold(const std::string& file, bool sinceFailure = false) const;
  file_state_t sourceOf(const file_state_t& results) const;

 private:
  struct own_file_t {
    file_state_t state, source;
    bool isHeir;
  };
  std::vector<own_file_t> files_;
  size_t writtenBeforeFailure_ = 0;
};

// Whether a file stays when one that was made from `source` takes its place. It need not where that was the
// file itself. What this sitting has written does not push out what it has kept.
bool isToBeKept(const session_t& session, const std::string& file, const file_state_t& source);
// Whether what takes the place of a file then is its heir.
bool leavesHeir(const session_t& session, const std::string& file, const file_state_t& source);

// These are false, after a message, when they fail.
bool keepOld(session_t& session, const std::string& file, const file_state_t& source = {});
// By hand the user has been asked.
bool keepOldInStrategy(session_t& session, const std::string& file);
bool copyOrTell(session_t& session, const std::string& from, const std::string& to);

}  // namespace kavit::bulkrun
