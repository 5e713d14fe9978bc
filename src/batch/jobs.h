// What the job letters of a control file do to a loaded design, with the records of the status file around
// it.
#pragma once

#include "batch/batch_job.h"
#include "batch/route_control_file.h"
#include "runtime/files/files.h"

namespace kavit {

struct router_t;

// Returns when the results are saved: false when they had to go beside their file, which was as `before` when
// the design was read. Throws JOB_STOPPED when it was asked to stop.
bool runRcfJob(router_t& router, const route_control_t& control, const batch_files_t& files,
               const file_state_t& before);

}  // namespace kavit
