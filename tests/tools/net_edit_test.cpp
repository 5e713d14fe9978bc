#include "tools/net_edit.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "design/net_faults.h"
#include "design/records/create_areas.h"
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

// One leg of what was slanted comes to lie on a track that is held: by the file, or only while the tool
// works, as it leads out of the routing area.
TEST(NetEdit, WhatTakesThePlaceOfAHeldTrackIsHeldOnlyIfThatStaysSo) {
  for (const fix_state_t state : {fix_state_t::held, fix_state_t::unfixed}) {
    board_fixture_t board("U");
    net_t& net = board.net("A");
    for (const point_t at : {point_t{0, 0}, {3000, 0}, {1000, 1000}}) board.pad(net, at);
    setObjectFixState(board.track(net, {0, 0}, {3000, 0}), state);
    board.track(net, {0, 0}, {1000, 1000});
    board.connect();
    board.design.description.routingAreas = {
        {"left", false, {board.rectangle({{-500, -500}, {2000, 2000}})}, {}}};
    createAreaItems(board.design);
    setRoutingArea(board.design, board.design.routingAreas.front());
    selectNets(board.design, "*");
    unmitreSelectedNets(board.design);
    EXPECT_EQ(routing(net), "0,0-1000,0 1000,0-1000,1000 1000,0-3000,0");
    for (const item_t* item : itemsOf(net))
      EXPECT_TRUE(item->kind != item_kind_t::x_track || item->fixState == state);
  }
}

}  // namespace
}  // namespace kavit
