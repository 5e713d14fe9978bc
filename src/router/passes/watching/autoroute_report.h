// The table that a user watches while the router runs: one row a pass, rewritten in place.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "router/passes/autoroute.h"

namespace kavit {

class autoroute_report_t : public route_progress_t {
 public:
  // `show` is called after every change: the window takes the lines from here.
  explicit autoroute_report_t(std::function<void()> show = [] {}) : show_(std::move(show)) {}

  const std::vector<std::string>& lines() const { return lines_; }

  void runStarts(const router_t& router) override;
  void passStarts(const router_t& router) override;
  void connectionDone(const router_t& router, const std::vector<item_t*>& items,
                      route_result_t result) override;
  void workGoesOn(const router_t& router) override;
  void passEnds(const router_t& router) override;
  void runEnds(const router_t& router) override;

 private:
  void writeRow(const router_t& router, bool isFinal);

  std::function<void()> show_;
  std::vector<std::string> lines_;
  int64_t lastRow_ = 0;  // processor time in hundredths of a second
};

// Hundredths of a second as hours, minutes and seconds.
std::string processorTimeText(int64_t time);

}  // namespace kavit
