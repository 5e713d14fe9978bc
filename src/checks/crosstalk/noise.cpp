/*
 * Judges how two lines couple and, separately, turns a coupled length into a noise voltage. A pair
 * within half a degree of parallel is measured directly on the part of the inducer beside the
 * victim; a slanting pair is measured along normals to the inducer and blended by the signal's two
 * factors. The noise formula adds a backward and a forward share from coupling figures that the
 * caller supplies. Nothing is kept between calls, and lines that do not couple give nullopt.
 */
#include "checks/crosstalk/noise.h"

#include <algorithm>
#include <cmath>

#include "checks/crosstalk/facing.h"
#include "checks/crosstalk/trace.h"
#include "design/records/net.h"
#include "geometry/edge_distance.h"
#include "geometry/intersect.h"

namespace kavit {

namespace {

bool areParallel(const line_t& a, const line_t& b) {
  constexpr double TOLERANCE = 0.5, HALF_TURN = 180;  // degrees
  const double between = vectorAngleDegrees(a.start, a.end) - vectorAngleDegrees(b.start, b.end);
  // remainder folds the difference into -90 to 90, so lines drawn in opposite directions count as
  // parallel too: 179.8 gives -0.2 and 359.7 gives -0.3.
  return std::abs(std::remainder(between, HALF_TURN)) <= TOLERANCE;
}

// The smaller of two measures, and a share of what the larger one has more.
coord_t weighted(coord_t a, coord_t b, double factor) {
  // With 10, 30 and a factor of 0.25 this is 10 + 5 = 15.
  return truncateToCoord(std::min(a, b) + factor * std::abs(a - b));
}

std::optional<coupled_run_t> slantingRun(const line_t& inducer, const line_t& victim,
                                         const signal_t& signal) {
  const line_eqn_t along = lineEquation(inducer.start, inducer.end);
  const auto opposite = [&](point_t p) {
    return intersectLineEquations(perpendicularLine(along, p), lineEquation(victim.start, victim.end));
  };
  const intersection_t start = opposite(inducer.start), end = opposite(inducer.end);
  if (start.count != 1 || end.count != 1) {
    xtalkTrace("Cannot project normal from candidate %s point", start.count != 1 ? "start" : "end");
    xtalkTrace("failed on 'normalised' projection onto victim");
    return std::nullopt;
  }
  const point_t from = start.points[0], to = end.points[0];
  const coord_t victimLength = pointDistance(from, to), length = pointDistance(inducer.start, inducer.end);
  // A slanted piece is at least as long as its projection, so only rounding should lead here. It
  // is traced, not refused.
  if (victimLength < length)
    xtalkTrace("Victim length is < inducer length vlen:%d len:%d", victimLength, length);
  return coupled_run_t{
      weighted(victimLength, length, signal.lengthFactor),
      weighted(pointDistance(from, inducer.start), pointDistance(to, inducer.end), signal.separationFactor),
      false};
}

}  // namespace

std::optional<coupled_run_t> coupledLengthAndSeparation(const line_t& inducer, const line_t& victim,
                                                        const signal_t& signal) {
  const bool parallel = areParallel(inducer, victim);
  // For a slanting pair the factors are also a switch: zero or less in either means no coupling.
  if (!parallel && (signal.lengthFactor <= 0 || signal.separationFactor <= 0)) return std::nullopt;
  // The inducer is the reference here, so the result is a piece of the inducer, turned to the
  // victim's direction.
  const std::optional<line_t> beside = projOntoLine(victim, inducer);
  if (!beside) {
    xtalkTrace("failed on projection of %sparallel victim", parallel ? "" : "non-");
    return std::nullopt;
  }
  if (!parallel) return slantingRun(*beside, victim, signal);
  return coupled_run_t{pointDistance(beside->start, beside->end),
                       segmentDistance(inducer.start, inducer.end, victim.start, victim.end)};
}

double xtalkNoise(coord_t length, const coupling_t& coupling, const signal_t& signal, const net_t& victim) {
  // What runs backwards grows with the length until the way there and back takes the whole rise time.
  const double saturation = coupling.propagation > 0 ? signal.riseTime / (2 * coupling.propagation) : 0;
  // With a rise time of 1000 and a propagation of 5, saturation is at 100, and a length of 40
  // gives 0.4 of the backward coupling. Without a propagation figure the whole coupling counts and
  // nothing is divided by zero.
  const double backward = coupling.backward * (length >= saturation ? 1 : length / saturation);
  // This share has no saturation length, so it is capped. It keeps its sign, because it may cancel
  // part of the backward share.
  const double forward = std::clamp(-coupling.forward * length / signal.riseTime, -0.5, 0.5);
  const double share = backward + (victim.driverTerm ? 0 : forward);
  // An open end reflects all of it.
  return std::abs((victim.receiverTerm ? 1 : 2) * share * signal.amplitude);
}

}  // namespace kavit
