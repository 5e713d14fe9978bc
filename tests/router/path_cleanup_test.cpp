/*
 * Checks how a found way is cleaned up before it becomes copper. The loop cases hand simplifyPath
 * bare records and need no board, while the jog cases give tidyPathJogs a search started on net A,
 * since the copper of other nets decides what may be straightened. Both turn the resulting records
 * into text and compare that with the expected way.
 */
#include "router/path/path_cleanup.h"

#include <gtest/gtest.h>
#include <sstream>

#include "router_fixture.h"

namespace kavit {
namespace {

// The first point is the end nearer the source, so track({900, 0}, {0, 0}) is printed as
// 0,0-900,0.
path_record_t track(point_t from, point_t to, int layer = 1) {
  return path_record_t::trackOf({from, to}, static_cast<layer_t>(layer));
}
path_record_t via(point_t at, int low, int high) {
  return path_record_t::viaOf(at, spanOf(low, high));
}

// Ways run from the target to the source: a record starts where the next one ends.
std::string pointsOf(const path_t& path) {
  // Each end is printed before its start, which makes the text read as one chain from the target.
  // A via adds only V, without its place or layers.
  std::ostringstream text;
  for (const path_record_t& r : path) {
    if (r.kind == path_record_t::via)
      text << "V ";
    else
      text << r.edge.end.x << ',' << r.edge.end.y << '-' << r.edge.start.x << ',' << r.edge.start.y << ' ';
  }
  return text.str();
}

TEST(SimplifyPath, LeavesLoopsOut) {
  struct case_t {
    const char* name;
    path_t path;
    const char* result;
  };
  // In the first case the last track crosses the first at 400,0, so both are trimmed to that point
  // and the two between them go. The same shape on layer 2 stays whole, because the first track is
  // on layer 1. Where a via lies on the track, the cut falls at the via and keeps it. Two tracks
  // without length leave one, not an empty path.
  for (const case_t& c :
       {case_t{"crossing itself",
               {track({900, 0}, {0, 0}), track({900, 500}, {900, 0}), track({400, 500}, {900, 500}),
                track({400, -500}, {400, 500})},
               "0,0-400,0 400,0-400,-500 "},
        case_t{"crossing on another layer",
               {track({900, 0}, {0, 0}), via({900, 0}, 1, 2), track({900, 500}, {900, 0}, 2),
                track({400, 500}, {900, 500}, 2), track({400, -500}, {400, 500}, 2)},
               "0,0-900,0 V 900,0-900,500 900,500-400,500 400,500-400,-500 "},
        case_t{"over a later via",
               {track({900, 0}, {0, 0}), track({900, 500}, {900, 0}), track({300, 500}, {900, 500}),
                track({300, 0}, {300, 500}), via({300, 0}, 1, 3), track({300, -900}, {300, 0}, 3)},
               "0,0-300,0 V 300,0-300,-900 "},
        case_t{"back over an earlier via",
               {track({300, 0}, {300, 900}, 3), via({300, 0}, 1, 3), track({300, 500}, {300, 0}),
                track({700, 500}, {300, 500}), track({700, 0}, {700, 500}), track({0, 0}, {700, 0})},
               "300,900-300,0 V 300,0-0,0 "},
        case_t{"a point", {track({5, 5}, {5, 5}), track({5, 5}, {5, 5})}, "5,5-5,5 "}}) {
    // simplifyPath works in place and the cases are const, hence the copy.
    path_t path = c.path;
    simplifyPath(path);
    EXPECT_EQ(pointsOf(path), c.result) << c.name;
  }
}

struct Jogs : testing::Test {
  router_fixture_t board{"U"};
  net_t& net = board.net("A");

  std::string tidied(path_t path) {
    board.start(net);
    path_length_t way;
    way.path = std::move(path);
    tidyPathJogs(board.router.search, way);
    // The count is not set above, so tidyPathJogs must store it to agree with the records it
    // leaves.
    EXPECT_EQ(way.count, static_cast<int>(way.path.size()));
    return pointsOf(way.path);
  }
  // A short step at an angle between a level and an upright track.
  const path_t corner{track({900, 0}, {0, 0}), track({960, 60}, {900, 0}), track({960, 900}, {960, 60})};
  // The level track is drawn out to x = 960, where the upright one runs, and the step between them
  // goes.
  const char* const cut = "0,0-960,0 960,0-960,900 ";
  const char* const same = "0,0-900,0 900,0-960,60 960,60-960,900 ";
};

TEST_F(Jogs, AreStraightenedWhereThatIsClear) {
  EXPECT_EQ(tidied(corner), cut);
  // Two steps back onto the old line.
  EXPECT_EQ(tidied({track({500, 0}, {0, 0}), track({600, 100}, {500, 0}), track({700, 0}, {600, 100}),
                    track({2000, 0}, {700, 0})}),
            "0,0-2000,0 ");
  // The cut corner at 960,0 would come within about 120 of this copper's near corner 1040,-90,
  // while the step keeps about 163 away, so the way has to stay as it was.
  board.copper(board.net("B"), {{1040, -140}, {1100, -90}});
  EXPECT_EQ(tidied(corner), same);
}

TEST_F(Jogs, LongTracksAtAnAngleOnlyComeFromSmoothing) {
  // The upright step of 100 joins two diagonals on different lines, y = x - 200 and y = x - 100,
  // so no single track at 45 degrees can replace all three.
  const path_t staircase{track({200, 0}, {0, 0}), track({2100, 1900}, {200, 0}),
                         track({2100, 2000}, {2100, 1900}), track({2300, 2200}, {2100, 2000})};
  const std::string before = pointsOf(staircase);
  board.design.options.angle = 45;
  EXPECT_EQ(tidied(staircase), before);
  board.design.options.smoothing = true;
  // Only a change is asked for here, so the exact smoothed shape is left open.
  EXPECT_NE(tidied(staircase), before);
}

}  // namespace
}  // namespace kavit
