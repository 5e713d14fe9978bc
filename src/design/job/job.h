// The design that the user of an editor works on: opened, saved and closed under a name, locked against
// others meanwhile, and saved as far as possible when the program fails. One at a time.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "design/job/job_directory.h"
#include "design/job/lock_file.h"
#include "design/records/net.h"
#include "runtime/failures/exit_cleanup.h"
#include "runtime/files/files.h"

namespace kavit {

struct design_t;
class settings_t;

enum job_status_t : int { JOB_LOADED = 1, JOB_MISSING = 7, JOB_LOCKED = 8, JOB_NOT_LOADED = 9 };
enum save_result_t : int { JOB_SAVED = 1, JOB_NOT_SAVED = 12 };

class job_t {
 public:
  // Both must outlive the job.
  job_t(design_t& design, settings_t& settings);

  // Whoever calls these tells the user what failed. A design that is open already is closed first, so an
  // editor tries the other one before that.
  job_status_t loadJob(const std::string& name);
  job_status_t tryJob(const std::string& name);  // what loading it would give
  // The whole design with its settings, or only what changed since it was last saved whole. Under another
  // name the design goes on as that one.
  save_result_t saveJob(const std::string& name, bool full);
  // Why the last of these has failed, for once; empty when nothing is known.
  std::string takeReason();
  void closeJob();

  bool anythingChanged() const;  // since the last full save
  bool loadDeltaJob(const std::string& name);
  // Files with changes that the open design lacks: an editor that failed has left them.
  const std::vector<std::string>& leftChanges() const { return leftChanges_; }

  // Settings files by name: beside the design unless the name says where. Failures are told to the user.
  bool loadSettings(const std::string& name);
  bool saveSettings(const std::string& name) const;
  std::string settingsPath(const std::string& name) const;

  // Empty for an empty name.
  std::string designFileName(const std::string& name, bool full) const;
  const design_name_t& name() const { return name_; }  // of the open design
  const job_directory_t& directory() const { return directory_; }

  // Whether the structure of a net can be relied on. A failing program saves only such nets; without a
  // function it saves all.
  std::function<bool(const net_t&)> isSound;

 private:
  job_status_t lockFor(const std::string& path, lock_file_t& lock);
  void saveDesign(const std::string& path, const design_name_t& name);
  bool mayReplace(const std::string& path) const;
  void saveDelta(const std::string& path);
  void forgetLeftChanges(const std::string& path);
  bool writeSettings(const std::string& path) const;
  void saveDeltaOnExit() const;

  design_t& design_;
  settings_t& settings_;
  const job_directory_t directory_;
  design_name_t name_;
  lock_file_t lock_;
  file_state_t saved_;  // the design's file as it was last read or saved here
  std::vector<std::string> leftChanges_;
  std::string reason_;
  const clean_up_step_t saveOnExit_, unlockOnExit_;
};

}  // namespace kavit
