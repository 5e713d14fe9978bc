// Where the files of a job are. A key such as @PCBROURIF names a kind of file. In flat mode files lie side by
// side and are named after the design; else every job is a directory, found in a list of places, with fixed
// directories for each kind inside. Environment: vmr_job (NO: flat, else the places, separated by ;),
// vmr_router (where designs are in flat mode) and vmr_programs (whose protocol/dir_struct adds keys).
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kavit {

struct job_dir_entry_t {
  bool isDirectory = false;
  std::string flatTemplate;  // an extension, a file name or nothing
  std::string jobTemplate;   // within the job's directory; %j is the job or the member, %m the member
};

// A design by name: a job, or `job/member` when jobs are directories.
struct design_name_t {
  std::string design;   // as given, without member and extension
  std::string jobPath;  // the job's directory, or the same as `design`
  std::string member;   // may be empty
};

class job_directory_t {
 public:
  job_directory_t();  // as the environment says now

  bool isFlat() const { return flat_; }
  const job_dir_entry_t* lookup(const std::string& key) const;

  design_name_t splitDesignName(std::string_view name) const;
  // The path of a kind of file; empty for an unknown key. `argument` stands for %j, or else the job's name.
  std::string path(const std::string& base, const std::string& argument, const std::string& key,
                   const std::string& member = {}) const;
  // The same for the router's own files. Empty, too, when there is a file that cannot be read.
  std::string routerDesignPath(const design_name_t& name, const std::string& key) const;
  // Where a report of this name goes; its directory is made when need be. Empty when that fails.
  std::string reportFilePath(const design_name_t& job, const std::string& name) const;
  // The first directory of this name among the places; empty when there is none.
  std::string findJob(const std::string& job) const;

 private:
  void readKeysOfInstallation();

  bool flat_;
  std::string router_;
  std::vector<std::string> places_;
  std::map<std::string, job_dir_entry_t, std::less<>> entries_;
};

// A component placement that another program has locked is out of date once a component has moved here.
void removeComponentLock(const job_directory_t& directory, const design_name_t& name);

// A directory and a name in it; an extension is appended to the directory's name.
std::string jobDirJoin(const std::string& directory, const std::string& name);

// The keys that every installation has.
std::map<std::string, job_dir_entry_t, std::less<>> builtInJobDirEntries();

}  // namespace kavit
