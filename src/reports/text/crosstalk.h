// The crosstalk report: the noise of nets against their allowance, and in full, whom it comes from.
#pragma once

#include <string>
#include <vector>

namespace kavit {

struct design_t;
struct net_t;

struct crosstalk_report_t {
  std::string text;
  std::vector<net_t*> nets;  // that have a row
};
// As the crosstalk options of the design say.
crosstalk_report_t crosstalkReport(const design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
