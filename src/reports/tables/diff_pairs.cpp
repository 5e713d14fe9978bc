/*
 * Lists the differential pairs to which the given nets belong, one row for each pair. diffPairList
 * looks the pair up by net; validRow measures the way between the two terminals of either net and
 * how much of the first runs beside the second, while invalidRow merely names the terminals. In a
 * valid pair pads 0 and 1 are the ends of the first net, and pads 2 and 3 those of the second.
 * Measuring reroots the nets, so the design is changed although this is a report.
 */
#include "reports/tables/diff_pairs.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "checks/crosstalk/facing.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/settings/units.h"
#include "geometry/edge_distance.h"
#include "geometry/grid.h"
#include "reports/names.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

constexpr int PAIRS_NOT_WRITTEN = 9250065;
constexpr size_t PAIR_RULE_WIDTH = 92;
constexpr size_t SECOND_NET = 2;  // where its terminals begin among those of a pair
constexpr const char* BLANK = " ";
constexpr size_t PAIR_WIDTH = 13, NET_WIDTH = 20, COMPONENT_WIDTH = 10;  // of the columns in the dialogue

// --- Figures ---

struct path_t {
  // The tracks are in the order of the walk, from `to` back to `from`.
  const pad_item_t *from, *to;
  std::vector<const item_t*> tracks;
  double length = 0;
  int vias = 0;

  bool isRouted() const { return length > 0 || vias > 0; }
};

path_t pathBetween(design_t& design, pad_item_t& from, const pad_item_t& to) {
  // Afterwards the start links lead towards `from`, so following them from `to` finds the way
  // between the two without a search. The walk also ends where an item has no start.
  rerootAtItem(design, from);
  path_t path{&from, &to};
  for (const item_t* at = &to; at && at != &from; at = at->start.first()) {
    // A via counts as one here; length comes from tracks alone.
    path.vias += at->kind == item_kind_t::via;
    if (!isTrack(at->kind)) continue;
    path.tracks.push_back(at);
    path.length += itemLength(*at);
  }
  return path;
}

bool haveSameSlope(const line_t& a, const line_t& b) {
  constexpr double TOLERANCE = 0.0001;
  // A vertical line has no finite slope, so it is dealt with before lineSlope is called: it
  // matches another vertical line and nothing else. For the rest, a rise of 5 over 100000 still
  // passes for level, and one of 20 does not.
  const bool aIsVertical = a.start.x == a.end.x, bIsVertical = b.start.x == b.end.x;
  if (aIsVertical || bIsVertical) return aIsVertical && bIsVertical;
  return std::abs(lineSlope(a.start, a.end) - lineSlope(b.start, b.end)) <= TOLERANCE;
}

// As near as rules and grid let the centre lines of the two be.
coord_t pitchOf(const design_t& design, const item_t& a, const item_t& b) {
  const layer_t layer = a.layers.low;
  const auto halfWidth = [&](const item_t& track) {
    // Half of an odd width is rounded up, 51 to 26, so that the pitch does not come out too small.
    // Two such tracks with a spacing of 60 need 26 + 26 + 60 = 112 before the grid is applied.
    return (netTrackWidth(design, *track.net(), layer, design.options.widthType) + 1) / 2;
  };
  return gridAbove(spacingBetween(design, a, b, layer) + halfWidth(a) + halfWidth(b), design.rules.trackGrid);
}

double parallelLength(const design_t& design, const item_t& a, const item_t& b) {
  constexpr coord_t PITCH_TOLERANCE = 50;
  const line_t p = lineFromSegment(asTrack(a).edge), q = lineFromSegment(asTrack(b).edge);
  // The layer is tested first, as pitchOf takes the spacing and both widths on the layer of `a`.
  // Tracks at an angle to each other count for nothing, however near they are.
  if (!b.layers.contains(a.layers.low) || !haveSameSlope(p, q)) return 0;
  // Tracks may lie up to 50 units further apart than the pitch and still count as a pair: with a
  // pitch of 125 the limit is 175.
  if (segmentDistance(p.start, p.end, q.start, q.end) > pitchOf(design, a, b) + PITCH_TOLERANCE) return 0;
  // Measures the stretch of `a` that has `b` beside it, so the sum can be set against the length
  // of the first path. Tracks that lie one behind the other have no such stretch.
  const std::optional<line_t> beside = projOntoLine(q, p);
  return beside ? pointDistanceD(beside->start, beside->end) : 0;
}

double parallelPercentage(const design_t& design, const path_t& first, const path_t& second) {
  double parallel = 0;
  for (const item_t* a : first.tracks)
    for (const item_t* b : second.tracks) parallel += parallelLength(design, *a, *b);
  // A stretch with two tracks beside it is counted twice, so the sum can exceed the length: 600
  // and 500 on a path of 1000 would give 110, and is shown as 100. The share is that of the first
  // net, so exchanging the nets can change it. A path without length gives 0 instead of a division
  // by zero.
  return first.length > 0 ? std::min(100 * parallel / first.length, 100.0) : 0;
}

// --- Rows ---

std::string padText(const pad_item_t& pad) {
  return formatted("%10s-%-3d", componentName(pad), pinNumber(pad));
}
std::string netText(const pad_item_t& pad) {
  return formatted("%13s", netName(pad.net()));
}
// The cells cut long names to their column, while padText and netText just pad them.
std::string padCell(const pad_item_t& pad) {
  return nameCell(componentName(pad), COMPONENT_WIDTH) + formatted("-%-3d", pinNumber(pad));
}
std::string netCell(const pad_item_t& pad) {
  return nameCell(netName(pad.net()), NET_WIDTH);
}
sort_key_t padKey(const pad_item_t& pad) {
  return {componentName(pad), largestFirst(pinNumber(pad))};
}

// A row has one or more lines, of which the first names the pair.
void addLine(table_row_t& row, const diff_pair_t& pair, table_line_t cells, const std::string& text) {
  // Must be asked before this line's cells are added.
  const bool isFirst = row.lines.empty();
  const std::string name = formatted("%13s", pair.name.c_str()), valid = pair.valid ? " Yes" : "  No";
  // Puts the two columns of the pair in front, so callers give the other six.
  cells.insert(cells.begin(), {isFirst ? nameCell(pair.name, PAIR_WIDTH) : BLANK, isFirst ? valid : BLANK});
  row.lines.push_back(std::move(cells));
  // The pair takes 13 + 1 + 4 + 3 = 21 characters, and later lines have as many blanks, so that
  // the nets stand below each other.
  row.text += formatted("%-21s", isFirst ? (name + ' ' + valid + "   ").c_str() : "") + text + '\n';
}

void addPath(table_row_t& row, const diff_pair_t& pair, const path_t& path, const display_units_t& units,
             std::optional<double> parallel) {
  const std::string length = formatted("%9s", formatLength(units, path.length).c_str()),
                    vias = formatted("%6d", path.vias);
  std::string text = netText(*path.from) + ' ' + padText(*path.from) + ' ' + padText(*path.to);
  if (path.isRouted()) text += ' ' + length + ' ' + vias;
  // Keeps to its column because validRow gives a percentage only when both paths have length, and
  // then length and vias stand before it.
  if (parallel) text += formatted(" %6.1f", *parallel);
  addLine(row, pair,
          {netCell(*path.from), padCell(*path.from), padCell(*path.to), path.isRouted() ? length : BLANK,
           path.isRouted() ? vias : BLANK, parallel ? formatted("%5.1f", *parallel) : BLANK},
          text);
}

table_row_t validRow(design_t& design, const diff_pair_t& pair) {
  const std::vector<pad_item_t*>& pads = pair.pads;
  // The path keeps its figures and pointers to its tracks, so rerooting for the second path does
  // not touch what was measured here.
  const path_t first = pathBetween(design, *pads[0], *pads[1]);
  const path_t second = pathBetween(design, *pads[SECOND_NET], *pads[SECOND_NET + 1]);
  const double parallel = parallelPercentage(design, first, second);

  table_row_t row;
  const sort_key_t bySecondNet{trueFirst(true), componentName(*second.from),
                               largestFirst(pinNumber(*second.from))};
  // One key for each of the eight columns, as in invalidRow. The fifth sorts by the first pad of
  // the second net.
  row.keys = {{pair.name},
              {trueFirst(true)},
              {netName(first.from->net())},
              padKey(*first.from),
              bySecondNet,
              {largestFirst(first.length)},
              {largestFirst(first.vias)},
              {largestFirst(parallel)}};
  addPath(row, pair, first, design.rules.units, std::nullopt);
  // The percentage is about both nets and stands on the second line. It is left out, not shown as
  // 0, when either path has no length.
  addPath(row, pair, second, design.rules.units,
          first.length > 0 && second.length > 0 ? std::optional(parallel) : std::nullopt);
  return row;
}

table_row_t invalidRow(const diff_pair_t& pair) {
  // There is a first pad, since listedPairsByNet enters a pair only under the net of a pad that it
  // has.
  const pad_item_t& first = *pair.pads.front();
  const sort_key_t last{trueFirst(false)};
  table_row_t row;
  row.keys = {{pair.name}, last, {netName(first.net())}, padKey(first), last, last, last, last};
  for (const pad_item_t* pad : pair.pads)
    addLine(row, pair, {netCell(*pad), padCell(*pad), BLANK, BLANK, BLANK, BLANK},
            netText(*pad) + ' ' + padText(*pad));
  return row;
}

// For each net the first pair in which it has the first terminal of either side.
std::unordered_map<const net_t*, const diff_pair_t*> listedPairsByNet(const design_t& design) {
  // An invalid pair may have too few pads for a second side; then it is found through its first
  // net alone.
  std::unordered_map<const net_t*, const diff_pair_t*> pairs;
  for (const auto& pair : design.diffPairs)
    for (const size_t terminal : {size_t{0}, SECOND_NET})
      if (terminal < pair->pads.size()) pairs.try_emplace(pair->pads[terminal]->net(), pair.get());
  return pairs;
}

}  // namespace

sortable_table_t diffPairList(design_t& design, const std::vector<net_t*>& nets) {
  const busy_scope_t busy;
  sortable_table_t table{"Differential Pair Listing", PAIRS_NOT_WRITTEN};
  table.heading =
      "  Pair name   Valid      Signal name      Pad1           Pad2      Length    Vias  Parallel%\n" +
      std::string(PAIR_RULE_WIDTH, '-') + '\n';
  const auto pairs = listedPairsByNet(design);
  std::unordered_set<const diff_pair_t*> listed;
  for (const net_t* net : nets) {
    const auto found = pairs.find(net);
    // The insertion comes last in the test, so a pair is marked as listed only when it gets its
    // row. When the other net of the pair follows, the insertion fails, and no second row is made.
    if (net->isUnassigned() || found == pairs.end() || !listed.insert(found->second).second) continue;
    const diff_pair_t& pair = *found->second;
    table.rows.push_back(pair.valid ? validRow(design, pair) : invalidRow(pair));
  }
  // The rows end up in the opposite order to the nets: the pair found last stands at the top.
  std::ranges::reverse(table.rows);
  if (table.rows.empty()) table.footer.text = "\nNo differential pairs in selected data\n\n";
  return table;
}

}  // namespace kavit
