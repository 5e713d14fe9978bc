// The narrowest place between the centre line of a track and outlines, or between outlines: the measuring
// under separation.h, which finds the shapes of the items.
#pragma once

#include <span>

#include "geometry/edge.h"
#include "geometry/edge_distance.h"
#include "geometry/edge_runs.h"
#include "geometry/types.h"

namespace kavit {

// Outlines read in place. Those of pads are kept relative to the pad's position.
struct placed_outlines_t {
  std::span<const outline_t> outlines, holes;
  point_t position;
  std::span<const edge_runs_t> runs = {};  // of the outlines and then of the holes, or none
  size_t islands = 0;                      // outlines at the front from which no hole takes anything

  indexed_outline_t outline(size_t i) const { return {outlines[i], runsOfShape(i)}; }
  indexed_outline_t hole(size_t i) const { return {holes[i], runsOfShape(outlines.size() + i)}; }

 private:
  std::span<const box_t> runsOfShape(size_t i) const {
    return runs.empty() ? std::span<const box_t>{} : runs[i];
  }
};

enum class overlap_t : uint8_t { apart, firstInside, secondInside, crossing };

struct outline_gap_t {
  coord_t distance = NO_DISTANCE;  // negative when copper lies on copper
  overlap_t overlap = overlap_t::apart;
  edge_t first, second;   // the edges that form the narrowest place
  edge_distance_t lines;  // from one of them to the other, without widths
  coord_t widthFrom = 0, widthTo = 0;

  point_t middle() const;
};

// `corner` is a side code: with two adjacent sides it decides which of two equally near edges is named.
// Distances from `enough` on need not be exact, which spares most edges of a large outline.
outline_gap_t edgeEdgeSeparation(const edge_t& first, coord_t widthFirst, const edge_t& second,
                                 coord_t widthSecond);
outline_gap_t trackOutlinesGap(const edge_t& track, coord_t width, const placed_outlines_t& other, int corner,
                               coord_t enough);
outline_gap_t outlinesGap(const placed_outlines_t& first, const placed_outlines_t& second, int corner,
                          coord_t enough);

}  // namespace kavit
