// A whole routing job: passes, another start where only few conflicts are left, and then smoothing, which
// makes room for what is still open.
#pragma once

#include <functional>

namespace kavit {

struct router_t;

struct pass_plan_t {
  int effort = 0;
  int passes = 0, smoothPasses = 0;
};

// Whoever has a job done: follows its runs, and keeps its boards.
class job_keeper_t {
 public:
  virtual ~job_keeper_t() = default;
  // Calls `run`, which routes in passes and leaves the last board: the keeper goes on from the best one.
  // Other runs may have made passes before. Returns whether this one had the best board of all so far.
  virtual bool follow(int passesBefore, const std::function<void()>& run) = 0;
  virtual void boardHasImproved() = 0;  // since then, without a pass
};

// All with the selected nets. Where the user stops the job, the best board is cleared up before it ends.
void routeInPasses(router_t& router, const pass_plan_t& plan, job_keeper_t& keeper);
void smoothInPasses(router_t& router, int passes, job_keeper_t& keeper);

}  // namespace kavit
