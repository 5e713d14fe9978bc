// Finding a design's job, and testing and preparing the places of its files, for whoever is about to read or
// write one.
#pragma once

#include <string>

#include "design/job/job_directory.h"

namespace kavit {

enum class path_kind_t { file, directory, either };
// Whether it is there, of that kind and readable. To be written, a file also needs a writable directory.
bool jobDirCheck(const std::string& path, bool needWrite, path_kind_t kind);

enum class job_dir_result_t { ok, cannot_create, not_found, exists, unreadable, invalid_name };

struct job_place_t {
  job_dir_result_t result = job_dir_result_t::ok;
  std::string path{};
  bool writable = false;
};

// The job's directory, or in flat mode the name without its extension.
job_place_t jobDirFindDesign(const job_directory_t& directory, const std::string& name);
// Where a kind of file is or would be. Only one that is there and cannot be read is a fault.
job_place_t jobDirLocate(const job_directory_t& directory, const std::string& base,
                         const std::string& argument, const std::string& key);
// Makes the directories that a kind of file needs, below the job's own.
job_place_t jobDirMakeFor(const job_directory_t& directory, const std::string& jobPath,
                          const std::string& argument, const std::string& key, const std::string& member);

// A name beside the file that nobody uses yet: b-results.rif, b-results2.rif and so on.
std::string freeNameBeside(const std::string& path, const std::string& word);

}  // namespace kavit
