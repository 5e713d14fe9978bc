#include "tools/net_edit.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"
#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "tools/edit/mitre.h"
#include "tools/edit/selection_commands.h"
#include "tools/edit/unmitre.h"
#include "tools/routing_text.h"

namespace kavit {
namespace {

// One track ends beside the corner of two others, and one beside the middle of a slanted track.
TEST(NetEdit, WhatHoldsTogetherByTouchAloneStaysSo) {
  for (left_over_t (*tool)(design_t&) : {mitreSelectedNets, unmitreSelectedNets, tidySelectedNets}) {
    board_fixture_t board("U");
    net_t& net = board.net("A");
    for (const point_t at : {point_t{0, 0}, {4000, 0}, {3000, 3000}, {5000, 2500}}) board.pad(net, at);
    const line_t tracks[] = {{{0, 0}, {2000, 0}},
                             {{2000, 0}, {2000, 2000}},
                             {{2001, 0}, {4000, 0}},
                             {{2000, 2000}, {3000, 3000}},
                             {{2501, 2500}, {5000, 2500}}};
    for (const line_t& track : tracks) board.track(net, track.start, track.end);
    board.connect();
    selectNets(board.design, "*");
    const std::string before = routing(net);
    tool(board.design);
    EXPECT_EQ(routing(net), before);
    EXPECT_EQ(netFaults(net), "");
  }
}

}  // namespace
}  // namespace kavit
