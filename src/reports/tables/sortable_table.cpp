/*
 * Sorts the rows of a report by one column and hands the table out in two forms: lines of cells
 * for the list, and one aligned text for the report file. sortBy reorders the rows themselves, so
 * both forms follow the last sort, with the footer after the rows.
 */
#include "reports/tables/sortable_table.h"

#include <algorithm>
#include <map>

#include "runtime/text/letters.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

// A number against a text falls to the order of the variant, where the number comes first.
bool comesBefore(const sort_key_t::value_type& a, const sort_key_t::value_type& b) {
  const std::string *first = std::get_if<std::string>(&a), *second = std::get_if<std::string>(&b);
  return first && second ? naturalCompare(*first, *second) < 0 : a < b;
}

// Tabs become as many blanks as the longest text before them in that column leaves.
std::string withoutTabs(const std::string& text) {
  std::map<size_t, size_t> widths;
  std::string aligned;
  // The first pass measures, the second writes. With "AB" and "ABCD" before the tab, the column is
  // 4 wide and "AB" gets two blanks. A cell is written at its tab or line end, so the text has to
  // end with a line end.
  for (const bool isMeasured : {false, true}) {
    size_t column = 0, begin = 0;
    for (size_t at = 0; at < text.size(); ++at) {
      if (text[at] != '\t' && text[at] != '\n') continue;
      const std::string cell = text.substr(begin, at - begin);
      const size_t width = letterCount(cell);
      begin = at + 1;
      const bool endsLine = text[at] == '\n';
      if (isMeasured)
        aligned += cell + (endsLine ? "\n" : std::string(widths[column] - width, ' '));
      else if (!endsLine)
        widths[column] = std::max(widths[column], width);
      column = endsLine ? 0 : column + 1;
    }
  }
  return aligned;
}

}  // namespace

void sortable_table_t::sortBy(size_t column) {
  std::ranges::stable_sort(rows, [column](const table_row_t& a, const table_row_t& b) {
    return std::ranges::lexicographical_compare(a.keys.at(column), b.keys.at(column), comesBefore);
  });
}

// The spans view the cells of this table and must not outlive them.
std::vector<std::span<const std::string>> sortable_table_t::lines() const {
  std::vector<std::span<const std::string>> all;
  for (const table_row_t& row : rows) all.insert(all.end(), row.lines.begin(), row.lines.end());
  all.insert(all.end(), footer.lines.begin(), footer.lines.end());
  return all;
}

std::string sortable_table_t::text() const {
  std::string all = heading;
  for (const table_row_t& row : rows) all += row.text;
  return withoutTabs(all + footer.text);
}

}  // namespace kavit
