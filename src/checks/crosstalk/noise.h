// The noise that a stretch of an inducer causes in the victim opposite it.
#pragma once

#include <optional>

#include "checks/crosstalk/conductors.h"

namespace kavit {

struct coupled_run_t {
  coord_t length = 0, separation = 0;
  bool parallel = true;
};
// How long and how far apart the two lines run; none when they do not couple.
std::optional<coupled_run_t> coupledLengthAndSeparation(const line_t& inducer, const line_t& victim,
                                                        const signal_t& signal);

// In volts.
double xtalkNoise(coord_t length, const coupling_t& coupling, const signal_t& signal, const net_t& victim);

}  // namespace kavit
