/*
 * Turns the name of a design and a key into the path of a file. The constructor takes mode, places
 * and keys from the environment once, and the const methods only read them afterwards.
 * splitDesignName makes the name that the other lookups take, and path() fills in the template of
 * a key for the mode in force. An empty string stands for failure throughout.
 */
#include "design/job/job_directory.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "design/job/job_files.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

bool hasExtension(const std::string& path) {
  return withoutExtension(path) != path;
}

}  // namespace

std::string jobDirJoin(const std::string& directory, const std::string& name) {
  // A name with a leading dot is glued on as an extension: "a/b" and ".rif" give "a/b.rif", just
  // as "a" and "b.rif" do. This lets one function serve flat templates and paths within a job.
  const bool joins = directory.empty() || directory.ends_with('/') || name.empty() || name.starts_with('.') ||
                     name.starts_with('/');
  return directory + (joins ? "" : "/") + name;
}

job_directory_t::job_directory_t()
    : router_(environmentPath("vmr_router")), entries_(builtInJobDirEntries()) {
  const std::string places = environmentPath("vmr_job");
  flat_ = places == "NO" || places == "no";
  std::istringstream list(places);
  for (std::string place; std::getline(list, place, ';');) places_.push_back(place);
  // An empty text yields no place at all. The one empty place makes findJob look for the bare
  // name, relative to the working directory.
  if (places_.empty()) places_.emplace_back();
  readKeysOfInstallation();
}

// Lines of a key, DIRECTORY or any other type, and a path.
void job_directory_t::readKeysOfInstallation() {
  std::ifstream file(environmentPath("vmr_programs") + "/protocol/dir_struct");
  for (std::string line; std::getline(file, line);) {
    std::istringstream words(line);
    std::string key, type, path;
    if (!(words >> key >> type >> path)) continue;
    if (!key.starts_with('@')) key = "@" + key;
    const std::string extension = path.substr(withoutExtension(path).size());
    // try_emplace keeps what is there, so a built-in key wins over the file, and the first of two
    // lines with the same key wins.
    entries_.try_emplace(key, job_dir_entry_t{type == "DIRECTORY", extension, path});
  }
}

const job_dir_entry_t* job_directory_t::lookup(const std::string& key) const {
  const auto found = entries_.find(key);
  return found == entries_.end() ? nullptr : &found->second;
}

std::string job_directory_t::findJob(const std::string& job) const {
  for (const std::string& place : places_)
    if (std::string path = jobDirJoin(place, job); jobDirCheck(path, false, path_kind_t::directory))
      return path;
  return {};
}

design_name_t job_directory_t::splitDesignName(std::string_view given) const {
  design_name_t name;
  name.design = backslashToSlash(given);
  if (name.design.ends_with(".rif")) name.design = withoutExtension(name.design);
  // With jobs as directories, "amp/top" becomes design "amp" and member "top". A path with more
  // slashes stays whole, as does every name in flat mode.
  if (!flat_ && std::ranges::count(name.design, '/') == 1) {
    const size_t slash = name.design.find('/');
    name.member = name.design.substr(slash + 1);
    name.design.resize(slash);
  }
  name.jobPath = name.design;
  if (!flat_ && name.design.find('/') == std::string::npos)
    if (const job_place_t job = jobDirFindDesign(*this, name.design); job.result == job_dir_result_t::ok)
      name.jobPath = job.path;
  return name;
}

std::string job_directory_t::path(const std::string& base, const std::string& argument,
                                  const std::string& key, const std::string& member) const {
  const job_dir_entry_t* entry = lookup(key);
  if (!entry) return {};
  std::string name = flat_ ? entry->flatTemplate : entry->jobTemplate;
  // Both positions are taken before anything is replaced. %m goes first, because a %j in front of
  // it keeps its position then. Without %m, atMember is npos and any %j counts as in front:
  // "pcb/router/%j.rif" for the base "jobs/amp" gives "jobs/amp/pcb/router/amp.rif".
  const size_t atMember = name.find("%m"), atJob = name.find("%j");
  if (atMember != name.npos) name.replace(atMember, 2, member);
  if (atJob < atMember) name.replace(atJob, 2, argument.empty() ? baseName(base) : argument);
  return jobDirJoin(base, name);
}

std::string job_directory_t::routerDesignPath(const design_name_t& name, const std::string& key) const {
  std::string base = name.jobPath;
  if (flat_) base = (router_.empty() ? "router" : router_) + "/" + base;
  const job_place_t found = jobDirLocate(*this, base, name.member, key);
  return found.result == job_dir_result_t::ok ? found.path : "";
}

std::string job_directory_t::reportFilePath(const design_name_t& job, const std::string& name) const {
  if (job.design.empty() || name.empty()) return {};
  // A design's name may have a dot in it.
  if (flat_ || job.design.starts_with('/') || name.starts_with('/'))
    return hasExtension(name) && baseName(name) != baseName(job.design) ? name : name + ".rep";
  // Only the last part of the name is used, so the report stays in the job's own report directory.
  // A report that exists already is no failure.
  const job_place_t report = jobDirMakeFor(*this, job.jobPath, {}, "@REPORT", baseName(name));
  return report.result == job_dir_result_t::cannot_create ? "" : report.path;
}

void removeComponentLock(const job_directory_t& directory, const design_name_t& name) {
  if (directory.isFlat() || name.design.empty() || name.design.find('/') != std::string::npos) return;
  const std::string placement = directory.path(name.jobPath, name.member, "@PLCPIF");
  const std::string lock = withoutExtension(placement) + ".prk";
  if (jobDirCheck(lock, false, path_kind_t::file)) portUnlink(lock);
}

}  // namespace kavit
