// What the job letters of a control file do to a loaded design, with the records of the status file around
// it.
#pragma once

#include "batch/batch_job.h"
#include "batch/route_control_file.h"

namespace kavit {

struct router_t;

// Returns when the results are saved. Throws JOB_STOPPED when it was asked to stop.
void runRcfJob(router_t& router, const route_control_t& control, const batch_files_t& files);

}  // namespace kavit
