// Finds the noise that the tracks of nets pick up from their neighbours. The crosstalk report, spreading and
// the tool that locates crosstalk work from its results.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "checks/crosstalk/coupling_tables.h"
#include "design/items/item_store.h"

namespace kavit {

struct design_t;

// The stretch of a track's centre line that takes part in a result.
struct xtalk_segment_t : conductor_t {
  item_handle_t item;
  net_t* net = nullptr;
  line_t line;
};

struct xtalk_result_t {
  xtalk_segment_t victim, inducer;
  double value = 0;                    // volts
  coord_t length = 0, separation = 0;  // from centre to centre
  int status = 0;                      // of xtalk_status_t
};
using xtalk_results_t = std::vector<xtalk_result_t>;

// With the nets as victims; those without an allowance have no results. None when the user interrupts.
std::optional<xtalk_results_t> checkNetsXtalk(const design_t& design, const std::vector<net_t*>& nets);
// One net, for those who ask again and again.
xtalk_results_t checkNetXtalk(const design_t& design, const xtalk_rule_table_t& tables, const net_t& net);

// --- Adding up ---

// By victim, inducer, victim's layer, separation, inducer's layer, length and value.
void sortXtalkResults(xtalk_results_t& results);

// Sorted results that follow each other and have something in common.
using xtalk_run_t = std::span<const xtalk_result_t>;
std::vector<xtalk_run_t> netRuns(xtalk_run_t results);  // their victim
// Their nets, layers and separation: they are pieces of one coupled stretch.
std::vector<xtalk_run_t> separationRuns(xtalk_run_t results);

struct xtalk_totals_t {
  double sum = 0;
  double rootSumOfSquares = 0;  // over the sums of the separation runs
};
xtalk_totals_t xtalkNetTotals(xtalk_run_t run);
// Of a net run: the total that the user has chosen, and whether that is more than the net allows.
double netCrosstalk(const design_t& design, xtalk_run_t run);
bool exceedsAllowance(const design_t& design, xtalk_run_t run);

}  // namespace kavit
