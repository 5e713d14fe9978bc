// How strongly tracks couple, by their layers, widths and separation: the design's .mlc section, sorted for
// looking up. A track that picks up noise is a victim, the one that causes it an inducer.
#pragma once

#include <map>
#include <optional>
#include <utility>

#include "geometry/types.h"

namespace kavit {

struct design_t;
struct rif_victim_width_t;

// Bits that tell what a value of crosstalk rests on.
enum xtalk_status_t : int {
  XTALK_OTHER_INDUCER_WIDTH = 0x01,  // the nearest one in the tables
  XTALK_OTHER_VICTIM_WIDTH = 0x02,
  XTALK_INTERPOLATED = 0x04,
  XTALK_NOT_PARALLEL = 0x20,
  XTALK_SATURATED = 0x40,  // has a column in the report; the check never finds it
};

constexpr double PICOSECOND = 1e-12;  // in seconds; the design file counts in them

struct conductor_t {
  int layer = 0;
  coord_t width = 0;
};

// Without an entry in the tables nothing couples.
struct coupling_t {
  double backward = 0;
  double forward = 0, propagation = 0;  // seconds for each unit of length
  int status = 0;
};

class xtalk_rule_table_t {
 public:
  // Of entries with the same key the first one in the file holds.
  explicit xtalk_rule_table_t(const design_t& design);

  // How far from edge to edge tracks on these layers couple; none without a rule.
  std::optional<coord_t> xtalkPairRule(int victimLayer, int inducerLayer) const;
  // The last layer, going by steps of 1 or -1, that couples with the victim's; its own when no other does.
  int farthestLayer(int victimLayer, int step) const;
  // For a separation from centre to centre.
  coupling_t coupling(conductor_t victim, conductor_t inducer, coord_t separation) const;

 private:
  struct coefficients_t {
    double backward, forward;
  };
  using by_separation_t = std::map<coord_t, coefficients_t>;
  using by_inducer_width_t = std::map<coord_t, by_separation_t>;
  struct victim_entry_t {
    double propagation;
    std::map<int, by_inducer_width_t> byInducerLayer;
  };

  static victim_entry_t entryOf(const rif_victim_width_t& victim);
  static void interpolateXtalkCoefficients(const by_separation_t& table, coord_t separation,
                                           coupling_t& coupling);
  void extendReach(int victimLayer, const rif_victim_width_t& victim);

  std::map<int, std::map<coord_t, victim_entry_t>> victims_;  // by layer and width
  std::map<std::pair<int, int>, coord_t> reaches_;            // by the layers of victim and inducer
};

}  // namespace kavit
