// The results file of a batch job: the design as it is when a stage or a pass ends.
#pragma once

#include <string>

namespace kavit {

struct design_t;

class job_results_t {
 public:
  // fixLetter F: the routing of the selected nets is stored as fixed.
  job_results_t(const design_t& design, std::string path, char fixLetter)
      : design_(design), path_(std::move(path)), fixLetter_(fixLetter) {}

  void save();
  // Of several passes the best one is kept. Returns whether this one is, and is saved.
  bool saveIfBest(int errors, int failed);
  bool isSaved() const { return isSaved_; }

 private:
  const design_t& design_;
  std::string path_;
  char fixLetter_;
  bool isSaved_ = false;
  int leastErrors_ = 0, leastFailed_ = 0;
};

}  // namespace kavit
