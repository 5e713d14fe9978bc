// The report file: one section for each report, under its title, the date and the design's name.
#pragma once

#include <string>

namespace kavit {

struct design_t;
class job_t;

enum class report_file_result_t { written, noFileName, failed, ofJob, notChosen };

// The open design and what is kept beside it, or another one that is there by now.
bool belongsToDesign(const std::string& path, const design_t& design, const job_t& job);
// Whether a name that the user has not chosen may stand for the file.
bool isForReports(const std::string& path, const design_t& design);

// Text that others have written. The design's own report file may have some.
bool holdsOtherThanReports(const std::string& path, const design_t& design);

// Adds the section to the file that the report options name, or makes it the only one. The files of designs
// are never written to. A name that came with the board stands only for a file of reports: anything
// else is left alone until the user has chosen it.
report_file_result_t writeReportFile(const design_t& design, const job_t& job, const std::string& title,
                                     const std::string& text);

}  // namespace kavit
