// Pins that are chained in the wrong order, and stubs that are too long: for the daisy report, and for that
// of the router.
#pragma once

#include <string>
#include <vector>

namespace kavit {

struct design_t;
struct net_t;

struct pin_order_report_t {
  std::string text;
  size_t errors = 0;
};
// What it lists gets its error mark.
pin_order_report_t writePinOrderReport(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
