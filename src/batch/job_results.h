// The results file of a batch job: the design as it is when a stage or a pass ends.
#pragma once

#include <optional>
#include <string>
#include <utility>

#include "router/passes/trials/changed_nets.h"
#include "runtime/files/files.h"

namespace kavit {

struct design_t;

class job_results_t {
 public:
  // `before`: the file as it was before the design was read. fixLetter F: the routing of the selected nets is
  // stored as fixed.
  job_results_t(design_t& design, std::string path, const file_state_t& before, char fixLetter)
      : design_(design), named_(std::move(path)), path_(named_), before_(before), fixLetter_(fixLetter) {}

  void save();
  // Of several passes the best one is kept. Returns whether this one is, and is saved.
  bool saveIfBest(int errors, int failed);
  // Whatever comes next goes on from the pass that was kept.
  void goBackToBest();
  bool isSaved() const { return isSaved_; }
  // False when the file is not the user's to replace or somebody has saved it meanwhile. The results then go
  // beside it, under a name that the user is told.
  bool areInPlace() const { return path_ == named_; }

 private:
  void goBeside(const std::string& hindrance);

  design_t& design_;
  const std::string named_;
  std::string path_;
  file_state_t before_;
  char fixLetter_;
  bool isSaved_ = false;
  int leastErrors_ = 0, leastFailed_ = 0;
  std::optional<changed_nets_t> sinceBest_;
};

}  // namespace kavit
