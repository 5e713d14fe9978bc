#include "reports/report_file.h"

#include <ctime>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <locale>
#include <sstream>

#include "design/design.h"
#include "design/job/job.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/files/token_file.h"

namespace kavit {

namespace {

std::string withMember(const design_name_t& name) {
  return name.member.empty() ? name.design : name.design + '/' + name.member;
}

std::string headerOf(const std::string& title, const design_name_t& name) {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  std::ostringstream header;
  header.imbue(std::locale::classic());
  header << "\n\t" << title << "\n\t" << std::string(title.size(), '=') << '\n'
         << "Report generated at " << std::put_time(&local, "%a %b %d %H:%M:%S %Y") << "\n\n"
         << "Design name : " << withMember(name) << "\n\n";
  return header.str();
}

// By whatever links they are reached, and whether they exist yet or not.
bool isSameFile(const std::string& a, const std::string& b) {
  namespace fs = std::filesystem;
  std::error_code error;
  const auto resolved = [&](const std::string& path) {
    return fs::weakly_canonical(fs::absolute(path, error), error);
  };
  return fs::equivalent(a, b, error) || resolved(a) == resolved(b);
}

// As headerOf writes it.
bool beginsAsReport(const std::string& path) {
  std::ifstream file(path);
  std::string empty, title, line, date;
  return std::getline(file, empty) && empty.empty() && std::getline(file, title) && title.starts_with('\t') &&
         std::getline(file, line) && line == "\t" + std::string(title.size() - 1, '=') &&
         std::getline(file, date) && date.starts_with("Report generated at ");
}

bool holdsDesignOrSettings(const std::string& path) {
  std::error_code error;
  std::ifstream file;
  if (std::filesystem::is_regular_file(path, error)) file.open(path);
  std::string word;
  return file >> std::setw(5) >> word && (word == ".rif" || word == ".set");
}

bool addText(const std::string& path, const std::string& text, const std::string& model) {
  descriptor_t file = openToAppend(path, model);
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

bool belongsToDesign(const std::string& path, const design_t& design, const job_t& job) {
  if (holdsDesignOrSettings(path)) return true;
  for (const char* extension : {".oif", ".set", ".rlk"})
    if (isSameFile(path, withoutExtension(design.path) + extension)) return true;
  return isSameFile(path, design.path) || isSameFile(path, job.designFileName(withMember(job.name()), false));
}

bool holdsOtherThanReports(const std::string& path, const design_t& design) {
  namespace fs = std::filesystem;
  const std::string file = withoutLinks(path), own = withoutExtension(design.path) + ".rep";
  std::error_code error;
  return fs::is_regular_file(file, error) && !fs::is_empty(file, error) && !beginsAsReport(file) &&
         (!isSameFile(path, own) || fs::is_symlink(own, error));
}

// A new file of another kind could be one that some program runs, and reports hold what a net is called.
bool isForReports(const std::string& path, const design_t& design) {
  namespace fs = std::filesystem;
  const std::string file = withoutLinks(path);
  std::error_code error;
  if (!isForSamePeople(file, design.rightsModel())) return false;
  if (!fs::exists(file, error)) return file.ends_with(".rep");
  if (!fs::is_regular_file(file, error) || holdsOtherThanReports(path, design)) return false;
  return file.ends_with(".rep") || !fs::is_empty(file, error);
}

report_file_result_t writeReportFile(const design_t& design, const job_t& job, const std::string& title,
                                     const std::string& text) {
  const report_options_t& options = design.options.report;
  const std::string path = job.directory().reportFilePath(job.name(), options.fileName);
  if (path.empty()) return report_file_result_t::noFileName;
  if (belongsToDesign(path, design, job)) return report_file_result_t::ofJob;
  if (!options.isFileChosen && !isForReports(path, design)) return report_file_result_t::notChosen;
  const std::string section = headerOf(title, job.name()) + text;
  const bool written = options.overwrite ? replaceText(path, section, design.rightsModel())
                                         : addText(path, section, design.rightsModel());
  return written ? report_file_result_t::written : report_file_result_t::failed;
}

}  // namespace kavit
