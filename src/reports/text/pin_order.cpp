/*
 * Lists the pins chained in the wrong order and the stubs that are too long, and returns the text
 * with the number of both. writePinOrderReport first sets the delay violations of ordered nets
 * afresh, then runs the two searches, which take the design as writable. errorLines lays out
 * either list: it writes the columns that both share and leaves the rest of the line to a function
 * for that kind of error.
 */
#include "reports/text/pin_order.h"

#include <utility>

#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/design.h"
#include "design/records/component_pads.h"
#include "design/settings/units.h"
#include "reports/names.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

// A line for each error: net and class on the first one of each branch, the pin, then what describe(error)
// says.
template <class Error, class Describe>
std::string errorLines(const std::vector<Error>& errors, Describe describe) {
  std::string text;
  // Points into the list being walked, which does not change meanwhile.
  const Error* previous = nullptr;
  for (const Error& error : errors) {
    const net_t& net = *error.pad->net();
    // Compared with the line before alone, so errors of one branch have to stand together. Three
    // in a row on the same branch give one line with net and class and two with blanks there.
    const bool isFirst = !previous || previous->pad->net() != &net || previous->branch != error.branch;
    const std::string name = net.name() + (error.branch.empty() ? "" : '(' + std::string(error.branch) + ')');
    text += formatted("%-21s%-11s%-11s%-9d", isFirst ? name.c_str() : "", isFirst ? className(net) : "",
                      componentName(*error.pad), pinNumber(*error.pad));
    text += describe(error) + '\n';
    previous = &error;
  }
  return text;
}

}  // namespace

pin_order_report_t writePinOrderReport(design_t& design, const std::vector<net_t*>& nets) {
  // What is found below is added to this, as the router counts it; a second report changes nothing.
  for (net_t* net : nets)
    if (net->ordered) net->delayViolations = countDelayViolations(design, *net);
  const std::vector<pin_order_error_t> orderErrors = findPinOrderErrors(design, nets);
  const std::vector<stub_error_t> stubErrors = findStubErrors(design, nets);
  const display_units_t& units = design.rules.units;
  // Seven letters and two brackets make nine characters at most, which leaves two blanks in a
  // column of eleven.
  const std::string unit = formatted("(%.7s)", units.name.c_str());

  std::string text =
      "\nPIN ORDER ERRORS REPORT\n"
      "=======================\n\n"
      "Net (branch)         Class      Component  Pin      Order    Error\n"
      "------------         -----      ---------  ---      -----    -----\n";
  text += errorLines(orderErrors, [](const pin_order_error_t& error) {
    // A pad without pin data keeps a blank order cell, so the fault text stays in its column.
    const pin_info_t* pin = pinInfoOf(*error.pad);
    return formatted("%-9s", pin ? pin->order.c_str() : "").append(pinOrderFaultText(error.fault));
  });
  text += formatted(
      "\n\nSTUB LENGTH ERROR REPORT\n"
      "========================\n\n"
      "Net (branch)         Class      Component  Pin      Length     Limit\n"
      "                                                    %-11s%-11s\n"
      "------------         -----      ---------  ---      ------     -----\n",
      unit.c_str(), unit.c_str());
  text += errorLines(stubErrors, [&](const stub_error_t& error) {
    return formatted("%-11s%-11s", formatLength(units, error.length).c_str(),
                     formatLength(units, error.limit).c_str());
  });
  // Without errors the count is 0, but the text still has both headings.
  return {std::move(text), orderErrors.size() + stubErrors.size()};
}

}  // namespace kavit
