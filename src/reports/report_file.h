// The report file: one section for each report, under its title, the date and the design's name.
#pragma once

#include <string>

namespace kavit {

struct design_t;
class job_t;

// Why neither reports nor footprints go into the file, in words to put behind its name; empty when they may.
// The name may come with the board, so it stands for nothing that a program reads or runs.
std::string whyNotToWrite(const std::string& path, const design_t& design);
// Text that would be lost if reports took its place.
bool holdsOtherThanReports(const std::string& path);

struct report_file_result_t {
  bool isWritten = false;
  std::string reason{};  // as above; empty, too, when reports have no file
};
// Adds the section to the file that the report options name, or makes it the only one. Text that is no report
// is replaced only where `replacesAll`.
report_file_result_t writeReportFile(const design_t& design, const job_t& job, const std::string& title,
                                     const std::string& text, bool replacesAll);

}  // namespace kavit
