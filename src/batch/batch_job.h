// The whole job of a batch run: from a route control file and a design to a routed design, with its progress
// in a status file. The program kavit calls this when it is started with -rcf.
#pragma once

#include <memory>
#include <string>

#include "runtime/program/user_interface.h"

namespace kavit {

struct batch_files_t {
  std::string control;
  std::string design;
  std::string results;
  std::string status;
};

// Nobody watches a batch run: its failures become records of the status file. The program keeps this in place
// until it ends, so that what makes the job fail is recorded too.
std::unique_ptr<user_interface_t> batchUserInterface(const batch_files_t& files);

// Returns when the job is done and its results are written: false when they are not where they were to go,
// because somebody else has worked on that file meanwhile. A job that fails or is stopped throws. The
// switches that concern it are in programOptions().
bool runBatchJob(const batch_files_t& files);

}  // namespace kavit
