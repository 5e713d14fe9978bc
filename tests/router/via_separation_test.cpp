/*
 * Checks how two vias of neighbouring ways are moved apart when one way follows the other. Each
 * case draws two ways of two tracks and a via, for nets A and B, and hands their end items to
 * separateFollowedVias. The vias are then compared with the places expected for them, and both
 * nets are checked for faults. The items are held by reference, so the vias have to be moved in
 * place, not replaced.
 */
#include "router/pairs/via_separation.h"

#include <gtest/gtest.h>

#include "routed_board.h"

namespace kavit {
namespace {

// A way on layer 1 to a via and on layer 2 from there.
struct planned_way_t {
  point_t start, via, end;
};

struct separation_case_t {
  const char* name;
  planned_way_t followed, added;
  point_t followedVia, addedVia;  // afterwards
};
void PrintTo(const separation_case_t& test, std::ostream* out) {
  *out << test.name;
}

struct ViaSeparation : testing::TestWithParam<separation_case_t> {
  routed_board_t board;

  struct ends_t {
    item_t& start;
    pad_item_t& via;
    item_t& end;
  };
  ends_t route(net_t& net, const planned_way_t& way) {
    board.track(net, way.start, way.via, 1);
    board.track(net, way.via, way.end, 2);
    return {board.junction(net, way.start, 1), board.via(net, way.via), board.junction(net, way.end, 2)};
  }
};

TEST_P(ViaSeparation, MovesBothOnlyAsFarAsNeeded) {
  const separation_case_t& test = GetParam();
  net_t &a = board.net("A"), &b = board.net("B");
  const ends_t followed = route(a, test.followed), added = route(b, test.added);
  board.finish();
  // Vias may move in half steps of the board's grid. The expected places rest on this value.
  board.design.rules.viaGrid = board.GRID / 2;
  separateFollowedVias(board.design, followed.start, followed.end, added.start, added.end);
  EXPECT_EQ(followed.via.position, test.followedVia);
  EXPECT_EQ(added.via.position, test.addedVia);
  EXPECT_EQ(netFaults(a) + netFaults(b), "");
  // Clearance is checked just where a via was to move. In CornerBesideRun the vias stay 200 apart,
  // the same distance that makes RunAlong move them.
  if (test.followedVia != test.followed.via || test.addedVia != test.added.via) {
    EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  }
}

constexpr planned_way_t CORNER{{0, 0}, {5000, 0}, {5000, 5000}}, ALONG{{0, 0}, {5000, 0}, {9000, 0}},
    UP{{0, 0}, {0, 5000}, {0, 9000}};

// In OuterCorner the followed via moves by 50 in x and y, and the offset grows from 200 to 250 in
// both. InnerCorner needs both vias to move, which gives 300 in both. In the straight runs the
// vias part sideways, from 200 to 300.
INSTANTIATE_TEST_SUITE_P(
    Of, ViaSeparation,
    testing::Values(
        // The followed via alone clears the pair.
        separation_case_t{
            "OuterCorner", CORNER, {{0, -200}, {5200, -200}, {5200, 5000}}, {4950, 50}, {5200, -200}},
        separation_case_t{
            "InnerCorner", CORNER, {{0, 200}, {4800, 200}, {4800, 5000}}, {5050, -50}, {4750, 250}},
        separation_case_t{
            "RunAlong", ALONG, {{0, -200}, {5000, -200}, {9000, -200}}, {5000, 50}, {5000, -250}},
        separation_case_t{"RunUp", UP, {{200, 0}, {200, 5000}, {200, 9000}}, {-50, 5000}, {250, 5000}},
        separation_case_t{
            "ClearAlready", CORNER, {{0, -300}, {5300, -300}, {5300, 5000}}, {5000, 0}, {5300, -300}},
        separation_case_t{
            "CornerBesideRun", CORNER, {{0, -200}, {5000, -200}, {9000, -200}}, {5000, 0}, {5000, -200}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kavit
