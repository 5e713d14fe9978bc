/*
 * Counts which transitions carry the covered mark and writes the result as a text report.
 * UICcoverageReport walks over the atns once: it tallies each state and then clears the marks in
 * it, so the next report begins from nothing. The tally gathers the lines of both lists on the
 * way, because the totals are printed before them.
 */
#include "uic/machines/coverage.h"

#include "uic/output.h"

namespace kavit::uic {

namespace {

struct tally_t {
  int atns = 0, states = 0, coverable = 0, uncoverable = 0, covered = 0;
  std::string uncoveredLines, uncoverableLines;

  void count(const atn_t& atn, const atn_state_t& state) {
    ++states;
    for (size_t number = 0; number < state.transitions.size(); ++number) {
      const atn_transition_t& transition = state.transitions[number];
      const std::string place =
          formatted("%s , State %s , Transition %zu\n", atn.name.c_str(), state.name.c_str(), number);
      // An uncoverable transition counts only here, even when it is marked as covered, so covered
      // never exceeds coverable.
      ++(transition.coverable ? coverable : uncoverable);
      if (!transition.coverable)
        uncoverableLines += "Uncoverable atn " + place;
      else if (transition.covered)
        ++covered;
      else
        uncoveredLines += "Atn " + place;
    }
  }
};

void writeList(const output_t& file, const char* kind, size_t dashes, const std::string& lines) {
  if (lines.empty()) return;
  file.print("%s Transitions ( Transitions are counted from 0 in each state )\n", kind);
  file.write(std::string(dashes, '-') + "\n\n" + lines);
}

void writeReport(const output_t& file, const tally_t& tally) {
  file.write("\nUIC Test Coverage Report\n------------------------\n\n");
  file.print("Total number of atns        = %d\n", tally.atns);
  file.print("Total number of states      = %d\n", tally.states);
  file.print("Total number of transitions = %d\n", tally.coverable + tally.uncoverable);
  file.print("Uncoverable transitions     = %d\n", tally.uncoverable);
  file.print("Coverable transitions       = %d\n", tally.coverable);
  file.print("Transitions covered         = %d ", tally.covered);
  // Also taken when nothing is coverable, which keeps the division below from a zero divisor.
  // Neither list is written then, not even that of the uncoverable transitions. With 3 of 4
  // covered, the next line prints 75.000000.
  if (tally.covered == tally.coverable) return file.write("( = 100 % )\n\n");
  file.print("( = %f %% )\n\n", tally.covered * 100.0 / tally.coverable);
  writeList(file, "Uncovered", 72, tally.uncoveredLines);
  writeList(file, "Uncoverable", 70, tally.uncoverableLines);
  file.write("\n");
}

}  // namespace

void coverage_t::UICcoverageReport() {
  const output_t file = path_ ? output_t::file(*path_) : output_t();
  if (!file) return;
  tally_t tally;
  for (atn_t& atn : atns_) {
    ++tally.atns;
    for (atn_state_t& state : atn.states) {
      tally.count(atn, state);
      for (atn_transition_t& transition : state.transitions) transition.covered = false;
    }
  }
  writeReport(file, tally);
  path_.reset();
}

}  // namespace kavit::uic
