/*
 * Writes three delay tables, by net, by pair of pin orders and by pin, from one delay check of
 * each net. delayReport builds the check, and forEachDelayBranch passes it on branch by branch;
 * netRow, orderRows and pinRows each add what they have to say about that branch to their own
 * section. The sections therefore list the branches in the same order and are joined at the end.
 */
#include "reports/text/delays.h"

#include "checks/delay_check.h"
#include "design/design.h"
#include "reports/names.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

// --- Cells of nine characters ---

std::string cell(const std::string& text) {
  // Cut to eight characters and set to the right of nine, so at least one blank parts it from the
  // cell before.
  return formatted("%9.8s", text.c_str());
}
std::string delayCell(double delay) {
  // Up to this value the whole number fits into eight characters and the cut in cell() takes
  // decimals alone: 1234567.123 becomes "1234567.". Above it digits would be lost, so a star
  // stands instead.
  constexpr double LARGEST = 10000000;
  return cell(delay > LARGEST ? "*" : formatted("%6.3f", delay));
}
std::string rangeCells(double minimum, double maximum) {
  return delayCell(minimum) + ' ' + delayCell(maximum);
}
// A minimum of 0 and a maximum of NO_LIMIT stand for no rule; their cells are blank but keep their
// width, so what follows stays in its column.
std::string ruleCells(double minimum, double maximum) {
  return "  " + (minimum == 0 ? cell("") : delayCell(minimum)) + ' ' +
         (maximum == NO_LIMIT ? cell("") : delayCell(maximum));
}

// --- What one branch of a net adds to each section ---

std::string nameCell(const delay_check_state_t& tree) {
  const std::string name = tree.net->name() + (tree.branch.empty() ? "" : " (" + tree.branch + ')');
  return formatted("%-34s", name.c_str());
}

// The name stands before the first row only.
std::string namedRows(const delay_check_state_t& tree, const std::vector<std::string>& rows) {
  // A branch without sources gets no rows here, because netRow already gives the reason in the
  // section by net.
  if (tree.sources == 0) return {};
  if (rows.empty()) return nameCell(tree) + " no delay rules\n\n";
  std::string text;
  for (const std::string& row : rows)
    text += (text.empty() ? nameCell(tree) : formatted("%34s", "")) + row + '\n';
  return text + '\n';
}

std::string netRow(const delay_check_state_t& tree) {
  const rif_net_rec_t& net = *tree.net->record;
  // The missing order is tested first, so a net that lacks both is reported for its class and not
  // for its pins.
  if (net.netClass.target->sourcePinOrder.empty()) return nameCell(tree) + " no source pin order\n";
  if (tree.sources == 0) return nameCell(tree) + " no source pins\n";
  // A negative maximum delay stands for no rule.
  const bool hasRule = net.maxDelay >= 0;
  const auto count = [](int violations) { return violations > 0 ? std::to_string(violations) : ""; };
  // The star compares the rule with the longest delay: a rule of 500 and a longest delay of 512.5
  // give one, an equal delay does not. Counts of zero are left blank.
  return nameCell(tree) + delayCell(tree.minimumOfLongest) + "  " + delayCell(tree.longest) + "  " +
         (hasRule ? delayCell(net.maxDelay) : cell("No Rule")) +
         formatted("   %-6s%-6s%-3s\n", hasRule && net.maxDelay < tree.longest ? "*" : "",
                   count(tree.pinViolations).c_str(), count(tree.orderViolations).c_str());
}

std::string orderRows(const delay_check_state_t& tree) {
  std::vector<std::string> rows;
  // Pairs that are not present are passed over; if none is left, namedRows writes "no delay
  // rules". The row is named after the second order of its pair.
  for (const delay_pair_t& pair : tree.pairs)
    if (pair.present)
      rows.push_back(formatted(" %-8s  ", tree.orders[pair.second].name.c_str()) +
                     rangeCells(pair.minimum, pair.maximum) + ruleCells(pair.minimumRule, pair.maximumRule) +
                     (pair.violation ? "  *" : " "));
  return namedRows(tree, rows);
}

std::string pinRow(const delay_node_t& node) {
  const pad_item_t& pad = asPad(*node.item);
  const std::string pin = formatted("%s-%d", componentName(pad), pinNumber(pad));
  // A pad without pin data leaves its order and group blank, so the delays still stand in their
  // columns.
  std::string row = formatted(" %-8s %-8s  %-15.14s", node.pin ? node.pin->order.c_str() : "", pin.c_str(),
                              node.pin ? node.pin->delayGroup.c_str() : "") +
                    rangeCells(node.minimum, node.maximum);
  // One limit is enough to count as a rule. A group violation gets the rule cells even without
  // one, blank if need be, so that its mark lands in the last column.
  const bool hasRule = node.minimumRule() > 0 || node.maximumRule() < NO_LIMIT;
  if (hasRule || node.groupViolation) row += ruleCells(node.minimumRule(), node.maximumRule());
  if (node.groupViolation) return row + (node.violation ? "   GRP/MIN-MAX" : "   GRP");
  return node.violation ? row + "   MIN-MAX" : row;
}

std::string pinRows(const delay_check_state_t& tree) {
  std::vector<std::string> rows;
  // pinRow reads the item of a node as a pad, so a node that counts must hold one.
  for (const delay_node_t& node : tree.nodes)
    if (node.counts) rows.push_back(pinRow(node));
  return namedRows(tree, rows);
}

// clang-format off
constexpr const char* BY_NET =
    "DELAY REPORT BY NET                    Delay (pS)       Rule (pS)      Violations\n"
    "Net (branch)                         Min        Max       Max       Net   Pin   Order\n"
    "------------                      ---------  ---------  ---------   ---   ---   -----\n";
constexpr const char* BY_ORDER =
    "DELAY REPORT BY ORDER                              Delay (pS)           Rule (pS)\n"
    "Net (branch)                      Order         Min       Max        Min       Max     Violation\n"
    "------------                      -------    --------- ---------  --------- ---------  ---------\n";
constexpr const char* BY_PIN =
    "DELAY REPORT BY PIN                                      Pin             Delay (pS)           Rule (pS)\n"
    "Net (branch)                      Order     Pin       Delay Group       Min       Max        Min       Max      Violation\n"
    "------------                      -----     ---       -----------    --------- ---------  --------- ---------   ---------\n";
// clang-format on

}  // namespace

std::string delayReport(const design_t& design, const std::vector<net_t*>& nets) {
  if (nets.empty()) return "\n\n*** NO NETS SPECIFIED TO HSL DELAY CHECKER ***\n";
  std::string byNet = BY_NET, byOrder = BY_ORDER, byPin = BY_PIN;
  for (const net_t* net : nets) {
    // netRow follows the net class without a test of its own, so nets without one have to be
    // dropped here.
    if (!net->ordered || !net->record->netClass.target) continue;
    delay_check_state_t tree = buildDelayCheck(design, *net);
    forEachDelayBranch(tree, [&](const delay_check_state_t& branch) {
      byNet += netRow(branch);
      byOrder += orderRows(branch);
      byPin += pinRows(branch);
    });
  }
  const auto section = [](const std::string& text) { return "\n\n" + text + "\n\n"; };
  return section(byNet) + section(byOrder) + section(byPin);
}

}  // namespace kavit
