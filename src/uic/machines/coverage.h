// Which transitions the replayed macros have taken, and which not: it tells what a suite of macros leaves
// untried.
#pragma once

#include "uic/machines/atn.h"

namespace kavit::uic {

class coverage_t {
 public:
  explicit coverage_t(atn_list_t& atns) : atns_(atns) {}

  // From now on, transitions that fire while a macro executes are marked.
  void UICsetCoverageReport(const std::string& path) { path_ = path; }
  bool requested() const { return path_.has_value(); }
  // Writes the file that was asked for, and forgets the marks and the request. Both stay when it cannot be
  // written.
  void UICcoverageReport();

 private:
  atn_list_t& atns_;
  std::optional<std::string> path_;
};

}  // namespace kavit::uic
