/*
 * Builds the text that tells the router its operation, area, layers and nets. The typed parameters
 * supply the values, but the job's design is read as well: its version and the "$" in its net
 * names decide how the net and width patterns are written. The design should therefore be in place
 * before the text is asked for.
 */
#include "bulkrun/route_control.h"

#include <algorithm>

#include "bulkrun/file_names.h"
#include "runtime/failures/failure.h"
#include "runtime/files/token_file.h"
#include "runtime/text/quoted_text.h"

namespace kavit::bulkrun {

namespace {

constexpr int UNTOLD_VERSION = 4;

std::string jobText(const parameters_t& p, router_op_t operation) {
  switch (operation) {
    case router_op_t::memory:
      return "E";
    case router_op_t::single:
      return "F " + p.effort;
    case router_op_t::multi:
      // With the default parameters this gives "M 10 10 4 O 0", the effort standing before the
      // passes.
      return "M " + p.effort + " " + p.routingPasses + " " + p.smoothingPasses + " O " +
             p.optimumSpacingPasses;
    case router_op_t::smooth:
      return "S " + p.smoothingPasses;
    case router_op_t::mitre:
      return "C";
    case router_op_t::fatten:
      return "W";
    case router_op_t::optimum_spacing:
      return "O " + p.optimumSpacingPasses;
    case router_op_t::fix:
      return "D";
    case router_op_t::unfix:
      return "U";
    case router_op_t::unroute:
      return "N";
  }
  programFailure();
}

// For each net of the design, in its order, whether its name holds a "$".
std::vector<bool> netNamesCarryDollar(const std::string& job) {
  std::vector<bool> carry;
  try {
    token_file_t file(job + ".rif", "r", 0);
    // The flag is set after the test, so the token behind ".net" is taken and not ".net" itself.
    // Names read before a failure are still returned.
    for (bool nameFollows = false; !file.atEnd(); tfNextToken(file)) {
      if (nameFollows) carry.push_back(file.token().find('$') != std::string::npos);
      nameFollows = file.token() == ".net";
    }
  } catch (const failure_t&) {
    // The router will say what is wrong with it.
  }
  return carry;
}

std::string decorateQuotedNames(const std::string& names, const std::string& prefix,
                                const std::string& suffix) {
  std::string list;
  for (const std::string& pattern : toRouterPatternList(names).value_or(std::vector<std::string>()))
    list += (list.empty() ? "" : " ") + tfQuote(prefix + pattern + suffix);
  return list;
}

std::string signalSpecForRcf(const parameters_t& p) {
  const std::vector<bool> dollars = netNamesCarryDollar(p.job);
  std::string nets = decorateQuotedNames(p.nets, "*$", "");
  // The plain names are added only if some net lacks a "$": for GND the list then holds both *$GND
  // and GND. An unreadable design leaves just the first form.
  if (!nets.empty() && std::ranges::count(dollars, false) > 0)
    nets += " " + decorateQuotedNames(p.nets, "", "");
  if (jobVersion(p.job) >= PRESENT_VERSION) return nets + " " + decorateQuotedNames(p.widths, "", "$*");
  // A width of 12 becomes W12T* $* when the first net has a "$" or no names could be read, and
  // W12T* otherwise.
  return nets + " " + decorateQuotedNames(p.widths, "W", dollars.empty() || dollars.front() ? "T* $*" : "T*");
}

}  // namespace

int jobVersion(const std::string& job) {
  return designVersionOf(job + ".rif").value_or(UNTOLD_VERSION);
}

std::string routeControlText(const parameters_t& p, router_op_t operation) {
  std::string text = ".rcf 2\n.job " + jobText(p, operation) + "\n";
  const std::string area = p.area.empty() ? "*" : p.area;
  // The area line is left out only when an older design is routed as a whole.
  if (area != "*" || jobVersion(p.job) >= PRESENT_VERSION) text += ".ran " + tfQuote(area) + "\n";
  return text + ".lay " + (p.layers == "*" ? "0" : p.layers) + "\n.sig " + signalSpecForRcf(p) + "\n.eof\n";
}

}  // namespace kavit::bulkrun
