/*
 * Decides whether a file may take reports, and writes one section to it. writeReportFile finds the
 * path, asks whyNotToWrite, then checks for other text if it is to overwrite, and only after that
 * adds to the file or replaces it. Nothing is thrown for a refusal: the result carries a reason
 * that reads on from the file's name. Reports are known again by the header that headerOf writes,
 * so headerOf and beginsAsReport must change together.
 */
#include "reports/report_file.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <locale>
#include <sstream>
#include <utility>

#include "design/design.h"
#include "design/job/job.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/files/token_file.h"

namespace kavit {

namespace {

namespace fs = std::filesystem;

constexpr std::array DESIGN_FILES = {".rif", ".oif", ".set", ".rlk", ".pcb"};
constexpr std::array RUNNABLE_FILES = {".atn", ".rmc", ".rtr"};

std::string withMember(const design_name_t& name) {
  return name.member.empty() ? name.design : name.design + '/' + name.member;
}

std::string headerOf(const std::string& title, const design_name_t& name) {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  std::ostringstream header;
  // The classic locale keeps the names of day and month in English, whatever the user's language.
  header.imbue(std::locale::classic());
  header << "\n\t" << title << "\n\t" << std::string(title.size(), '=') << '\n'
         << "Report generated at " << std::put_time(&local, "%a %b %d %H:%M:%S %Y") << "\n\n"
         << "Design name : " << withMember(name) << "\n\n";
  return header.str();
}

// As headerOf writes it.
bool beginsAsReport(const std::string& path) {
  // The title line is read with its tab, so the rule has one sign less than that line has
  // characters: "Delay Report" makes a line of 13 and a rule of 12. The test for the tab comes
  // first and keeps size() - 1 from wrapping round on an empty line. A file that does not open is
  // no report.
  std::ifstream file(path);
  std::string empty, title, line, date;
  return std::getline(file, empty) && empty.empty() && std::getline(file, title) && title.starts_with('\t') &&
         std::getline(file, line) && line == "\t" + std::string(title.size() - 1, '=') &&
         std::getline(file, date) && date.starts_with("Report generated at ");
}

// Tells what a file holds, also under a name of another kind.
std::string firstWord(const std::string& path) {
  std::error_code error;
  std::ifstream file;
  // Opening something that is no regular file, such as a pipe, could block.
  if (fs::is_regular_file(path, error)) file.open(path);
  std::string word;
  // Six characters are enough to tell ".foot" from a longer word: ".footer" comes out as ".foote".
  file >> std::setw(6) >> word;
  return word;
}

// On some shares every file is executable.
bool isProgram(const std::string& path) {
  struct stat status;
  // The execute bit alone does not make a program: an empty file, a report or a file of footprints
  // may carry it too.
  return portStat(path, status) == 0 && (status.st_mode & 0111) != 0 && holdsOtherThanReports(path) &&
         firstWord(path) != ".foot";
}

bool addText(const std::string& path, const std::string& text, const std::string& model) {
  descriptor_t file = openToAppend(path, model);
  // An error in writing may show only on closing, so the result of close counts as well.
  return file.get() >= 0 && writeWhole(file.get(), text) && file.close() == 0;
}

bool replaceText(const std::string& path, const std::string& text, const std::string& model) try {
  replaced_file_t replacement(path, DESIGN_FILE_ERRORS, model);
  replacement.write(text);
  replacement.commit();
  return true;
} catch (const failure_t&) {
  return false;
}

}  // namespace

std::string whyNotToWrite(const std::string& path, const design_t& design) {
  const fs::path file = withoutLinks(path), folder = fs::path(withoutLinks(design.path)).parent_path();
  const auto isHidden = [](const fs::path& part) { return part != ".." && part.string().starts_with('.'); };
  // Only the way from the design's folder to the file is looked at. A design that itself lies
  // below a hidden folder can have its reports beside it, while "../.x/a.rep" is refused. Links
  // are resolved beforehand, so the place they lead to is what counts.
  if (std::ranges::any_of(file.lexically_relative(folder), isHidden)) return " is hidden.";
  const std::string kind = file.extension(), word = firstWord(file);
  if (std::ranges::count(RUNNABLE_FILES, kind) > 0 || isProgram(file)) return " is for programs to run.";
  if (std::ranges::count(DESIGN_FILES, kind) > 0 || word == ".rif" || word == ".set")
    return " belongs to a design.";
  return {};
}

bool holdsOtherThanReports(const std::string& path) {
  const std::string file = withoutLinks(path);
  std::error_code error;
  // A missing or empty file has nothing to lose. A name that ends in ".rep" is enough by itself;
  // under other names the start of the text decides.
  return fs::is_regular_file(file, error) && !fs::is_empty(file, error) && !file.ends_with(".rep") &&
         !beginsAsReport(file);
}

report_file_result_t writeReportFile(const design_t& design, const job_t& job, const std::string& title,
                                     const std::string& text, bool replacesAll) {
  const report_options_t& options = design.options.report;
  const std::string path = job.directory().reportFilePath(job.name(), options.fileName);
  // Neither written nor a reason: this is how the caller learns that reports have no file.
  if (path.empty()) return {};
  if (std::string reason = whyNotToWrite(path, design); !reason.empty()) return {false, std::move(reason)};
  // Adding to a file leaves its text in place, so this matters for overwriting alone.
  if (options.overwrite && !replacesAll && holdsOtherThanReports(path))
    return {false, " holds other text than reports.\nTo replace it press OK in Options > Reports."};
  const std::string section = headerOf(title, job.name()) + text;
  const bool written = options.overwrite ? replaceText(path, section, design.rightsModel())
                                         : addText(path, section, design.rightsModel());
  return {written, written ? "" : " cannot be written to."};
}

}  // namespace kavit
