// What the command line of kavit says to the rooms below it. The program fills this in once, when it starts;
// everybody else only reads.
#pragma once

#include <string>

namespace kavit {

enum class job_type_t { pcb = 0, hybrid = 1, mcm = 2 };
// How progress appears in the status file of a batch run.
enum class report_mode_t { separate = 0, block = 1, small = 2 };

struct program_options_t {
  bool batch = false;                               // -rcf: a router process without a display
  std::string costFileName;                         // -c: read after the design; empty for none
  char traceLetter = 'N';                           // -d: any other letter turns the router's trace on
  report_mode_t reportMode = report_mode_t::small;  // -rep
  job_type_t jobType = job_type_t::pcb;             // -pcb, -hyb, -mcm
  bool lazyVias = true;                             // -lazy, -oldv
  bool immediateErrorVias = false;                  // -imerr
};

const program_options_t& programOptions();
void setProgramOptions(const program_options_t& options);

}  // namespace kavit
