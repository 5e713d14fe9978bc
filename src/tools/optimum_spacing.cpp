/*
 * Tells whether the spacing rules ask for more than the minimum anywhere; the spreading pass
 * itself only raises a fatal error.
 */
#include "tools/optimum_spacing.h"

#include "design/design.h"
#include "runtime/failure.h"

namespace kavit {

bool designHasOptimumSpacings(const design_t& design) {
  const spacing_rules_t& spacing = design.spacing;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    for (const spacing_rule_t rule : {TRACK_VIA, TRACK_TRACK, TRACK_PAD}) {
      const auto at = static_cast<size_t>(layer);
      // One larger value on one layer is enough, while an optimum equal to the minimum does not
      // count.
      if (spacing.optimum[rule][at] > spacing.minimum[rule][at]) return true;
    }
  return false;
}

double optimumSpacePass(push_engine_t&, const std::vector<net_t*>&) {
  fatalError(PROGRAM_FAILURE, "This build cannot spread tracks to their optimum spacing yet.");
}

}  // namespace kavit
