/*
 * Compares two picked points and says how far apart they are. The report opens with the distance
 * between the points, and ends there with a message unless both points have an item and the items
 * differ. Otherwise a description of each item follows, then a table with a row for each layer
 * that both items can occupy and that the design has.
 */
#include "reports/text/separation.h"

#include "checks/item_classes.h"
#include "checks/same_net_rules.h"
#include "design/design.h"
#include "design/measuring/separation.h"
#include "design/settings/units.h"
#include "geometry/coordinate.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

std::string itemLines(const char* which, const item_t& item) {
  const std::string kind = formatted("%-6s item : %s\n", which, itemKindName(item.kind));
  return item.net()->isUnassigned() ? kind : kind + "        net : " + item.net()->name() + '\n';
}

std::string separationTable(design_t& design, item_t& a, item_t& b) {
  if (!a.layers.meets(b.layers)) return "No common layers\n";
  separation_t gap;
  measureSeparation(design, a, b, gap);
  const int errorClass = classifyErrorPair(design, a, b);
  // Two items of one net are checked only when sameNetPairNeedsCheck asks for it. An unchecked
  // pair still gets its distances in the table, but no error letter.
  const bool isChecked =
      errorClass != NO_DRC_CLASS && (a.net() != b.net() || sameNetPairNeedsCheck(design, a, b));
  const auto length = [&](coord_t value, coord_t other) {
    return formatted("%9s", formatLengthBeside(design.rules.units, value, other).c_str());
  };

  std::string text = "Layer   Required   Actual   Error\n---------------------------------\n";
  const layer_span_t common = a.layers.clippedTo(b.layers);
  for (int layer = common.low; layer <= common.high; ++layer) {
    if (!design.layers[layer].present) continue;
    // Negative lengths are marks: no requirement on this layer, or items that overlap. An overlap
    // is less than a requirement of 0, so it gets the letter, while items that just touch, 0
    // against 0, do not.
    const coord_t required = gap.required[layer], actual = gap.actual[layer];
    text += formatted("%4d ", layer) + (required < 0 ? "      none" : length(required, actual) + ' ') +
            (actual < 0 ? "   overlap" : length(actual, required));
    if (isChecked && required >= 0 && actual < required)
      text += formatted("      %c", drcClassLetter(errorClass));
    text += '\n';
  }
  return text;
}

}  // namespace

std::string separationReport(design_t& design, const picked_point_t& first, const picked_point_t& second) {
  const display_units_t& units = design.rules.units;
  const std::string text =
      "\nLine length = " + formatLength(units, pointDistance(first.point, second.point)) + ' ' + units.name +
      "\n\n";
  if (!first.item || !second.item) return text + "Select failed\n";
  if (first.item == second.item) return text + "Same item selected\n";
  return text + itemLines("First", *first.item) + itemLines("Second", *second.item) + '\n' +
         separationTable(design, *first.item, *second.item);
}

}  // namespace kavit
