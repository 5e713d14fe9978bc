// The results file of a batch job: the design as it is when a stage or a pass ends.
#pragma once

#include <optional>
#include <string>

#include "router/passes/trials/changed_nets.h"

namespace kavit {

struct design_t;

class job_results_t {
 public:
  // fixLetter F: the routing of the selected nets is stored as fixed.
  job_results_t(design_t& design, std::string path, char fixLetter)
      : design_(design), path_(std::move(path)), fixLetter_(fixLetter) {}

  void save();
  // Of several passes the best one is kept. Returns whether this one is, and is saved.
  bool saveIfBest(int errors, int failed);
  // Whatever comes next goes on from the pass that was kept.
  void goBackToBest();
  bool isSaved() const { return isSaved_; }

 private:
  design_t& design_;
  std::string path_;
  char fixLetter_;
  bool isSaved_ = false;
  int leastErrors_ = 0, leastFailed_ = 0;
  std::optional<changed_nets_t> sinceBest_;
};

}  // namespace kavit
