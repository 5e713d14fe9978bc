// What commands replace stays as FILE.old where nobody has been asked about it.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "runtime/files/files.h"

namespace kavit::bulkrun {

class session_t;

// What this sitting has written, as it was then.
class own_files_t {
 public:
  // Results come with the design that they were routed from.
  void add(const std::string& file, const file_state_t& source = {});
  bool hold(const std::string& file) const;
  file_state_t sourceOf(const file_state_t& results) const;

 private:
  std::vector<std::pair<file_state_t, file_state_t>> files_;
};

// What this sitting has written does not push out what is kept already.
bool isToBeKept(const session_t& session, const std::string& file);
// These are false, after a message, when they fail.
bool keepOld(session_t& session, const std::string& file);
bool keepOldInStrategy(session_t& session, const std::string& file);
bool copyOrTell(session_t& session, const std::string& from, const std::string& to);

}  // namespace kavit::bulkrun
