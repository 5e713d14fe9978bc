/*
 * Makes a row for each component that has a selected pad, and looks up whether the footprint file
 * has a footprint for it. The footprints are read once and handed to rowOf, which builds three
 * things side by side: the sort keys, the cells for the dialogue and the line for the file. Keys
 * and cells follow the same order of columns, so a new column needs a place in both, and in the
 * heading and the format of the text.
 */
#include "reports/tables/components.h"

#include <algorithm>
#include <ranges>

#include "design/design.h"
#include "design/settings/units.h"
#include "reports/names.h"
#include "runtime/text/formatted.h"
#include "tools/fanout/footprint_file.h"

namespace kavit {

namespace {

constexpr int COMPONENTS_NOT_WRITTEN = 9250062;
constexpr size_t COMPONENT_RULE_WIDTH = 112;

// Of columns in the dialogue.
constexpr size_t NAME_WIDTH = 20, LIBRARY_WIDTH = 11;

table_row_t rowOf(const rif_component_rec_t& record, const display_units_t& units,
                  const footprint_table_t& footprints) {
  // Part, package and symbol hang on one another. Where a link leads nowhere, its own name is
  // still shown, but what lies beyond it stays empty: an unknown part has a name and neither
  // package nor symbol.
  const rif_part_rec_t* partRecord = record.part.target;
  const rif_package_rec_t* packageRecord = partRecord ? partRecord->package.target : nullptr;
  const std::string &name = record.name, &part = record.part.name, &alternate = record.alternate;
  const std::string package = partRecord ? partRecord->package.name : "";
  const std::string symbol = packageRecord ? packageRecord->symbol.name : "";
  const double x = record.x, y = record.y;
  const std::string xText = formatLength(units, x), yText = formatLength(units, y);
  // The cast drops any fraction, for sorting as well as for showing.
  const int rotation = static_cast<int>(record.rotation);
  const bool swapped = record.side == 1;
  // Symbol and alternate must both match, so a component without an alternate needs a footprint
  // that has none either.
  const bool hasFootprint = std::ranges::any_of(footprints, [&](const footprint_symbol_t& footprint) {
    return footprint.symbolName == symbol && footprint.alternateName == alternate;
  });
  const auto mark = [](bool holds) { return holds ? '*' : ' '; };

  table_row_t row;
  // The keys after the first break ties, and the name comes last so that equal values keep a
  // settled order. Components with the same x are sorted by y, then by side.
  row.keys = {{name},
              {x, y, trueFirst(swapped), name},
              {y, x, trueFirst(swapped), name},
              {static_cast<double>(rotation), name},
              {trueFirst(swapped), name},
              {trueFirst(record.fixed), name},
              {part, name},
              {package, name},
              {symbol, name},
              {alternate, symbol, name},
              {trueFirst(hasFootprint), name}};
  // Names are cut to their column here: a part of 15 letters shows as two dots and its last 9,
  // which makes 11.
  row.lines.push_back({nameCell(name, NAME_WIDTH),
                       formatted("%8.11s", xText.c_str()),
                       formatted("%8.11s", yText.c_str()),
                       formatted("%4d", rotation),
                       formatted("  %c  ", mark(swapped)),
                       formatted(" %c  ", mark(record.fixed)),
                       nameCell(part, LIBRARY_WIDTH),
                       nameCell(package, LIBRARY_WIDTH),
                       nameCell(symbol, LIBRARY_WIDTH),
                       formatted("%10s", alternate.c_str()),
                       {mark(hasFootprint)}});
  // Names are padded here but not cut, so the file has them whole, and a long one pushes the rest
  // of its line to the right.
  row.text =
      formatted("%-11s\t %10s %10s  %6d    %c     %c %-12s\t %-12s\t %-12s\t %-12s  %c\n", name.c_str(),
                xText.c_str(), yText.c_str(), rotation, mark(swapped), mark(record.fixed), part.c_str(),
                package.c_str(), symbol.c_str(), alternate.c_str(), mark(hasFootprint));
  return row;
}

}  // namespace

sortable_table_t componentReportList(const design_t& design, const std::string& footprintFile) {
  sortable_table_t table{"Component report", COMPONENTS_NOT_WRITTEN};
  table.heading =
      " Component \t        X          Y     rot'n  swap fixed     Part   \t   Package   \t   Symbol    \t  "
      "Alternate Footprint\n" +
      std::string(COMPONENT_RULE_WIDTH, '-') + '\n';
  footprint_table_t footprints;
  // Without a file name, or when the file gives no table, the list stays empty and the last column
  // is blank in every row.
  if (!footprintFile.empty()) footprints = readFootprintFile(footprintFile).value_or(footprint_table_t{});
  // A pin may have no pad, and then it does not count.
  const auto isSelected = [](const component_pin_t& pin) { return pin.pad && pin.pad->selected; };
  for (const auto& component : design.components | std::views::reverse)
    if (std::ranges::any_of(component->pins, isSelected))
      table.rows.push_back(rowOf(*component->record, design.rules.units, footprints));
  return table;
}

}  // namespace kavit
