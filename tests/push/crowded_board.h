// Boards of pads, areas and routing at random places, under random rules. What is routed keeps its distances.
#pragma once

#include <random>

#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "support/test_seed.h"

#include "pushed_board.h"

namespace kavit {

// The constructor does the work, and its order counts. The rules come first, because the routes
// depend on blindVias and angled_; then the pads and areas, which are connected before route()
// looks for separate groups to join. Things are fixed last, so that routing is finished by then.
// Random choices all draw from random_, so an added, dropped or moved call of number() changes
// everything drawn after it for the same seed.
class crowded_board_t : public pushed_board_t {
 public:
  // The base is built before random_ exists, so the layers come from the seed itself. Seed 4 gives
  // "XY" and 8 + 4 * 4 = 24 nets, seed 5 gives "XYXY" and 8 nets.
  explicit crowded_board_t(unsigned seed)
      : pushed_board_t(seed % 3 == 2   ? "XYXY"
                       : seed % 3 == 1 ? "XY"
                                       : "X"),
        random_(testSeed(seed)) {
    chooseRules();
    const int nets = 8 + static_cast<int>(seed % 5) * 4;
    for (int i = 0; i < nets; ++i) addNet("N" + std::to_string(i));
    connect();
    // These are 25 attempts and not 25 routes: an attempt that finds no clear way adds nothing, so
    // a net may stay in several groups.
    for (const auto& owner : design.nets)
      for (int i = 0; i < 25; ++i) route(*owner, true);
    for (const auto& owner : design.nets) {
      if (oneOf(10)) owner->fixState = net_fix_t::fixed;
      for (item_t* item : itemsOf(*owner))
        if ((isTrack(item->kind) || item->kind == item_kind_t::via) && oneOf(10))
          setObjectFixState(*item, static_cast<fix_state_t>(number(1, 3)));
    }
  }

  // Both ends can come up: number(2, 4) adds 0, 1 or 2 to 2. The upper end must not be below the
  // lower one; one less would mean a remainder by zero.
  int number(int from, int to) {
    return from + static_cast<int>(random_() % static_cast<unsigned>(to - from + 1));
  }
  bool oneOf(int count) { return number(1, count) == 1; }
  net_t& anyNet() { return *design.nets[random_() % design.nets.size()]; }

  template <class Suits>
  item_t* pick(const net_t& net, Suits suits) {
    std::vector<item_t*> found;
    for (item_t* item : itemsOf(net))
      if (suits(*item)) found.push_back(item);
    return found.empty() ? nullptr : found[random_() % found.size()];
  }

  // From anywhere on one group of the net to another group, with a corner and maybe a via there. Empty when
  // the places chosen do not suit, or when it would have to be clear and is not.
  std::vector<item_t*> route(net_t& net, bool mustBeClear) {
    // Connections are no copper, so no route may begin or end on them.
    const auto isCopper = [](const item_t& item) { return item.kind != item_kind_t::connection; };
    item_t *a = pick(net, isCopper), *b = pick(net, isCopper);
    // Both picks choose from the same items, so b is null only if a is. Equal groups also cover
    // the case that both are the same item.
    if (!a || a->group == b->group) return {};
    const point_t from = placeOn(*a), to = placeOn(*b);
    if (from == to) return {};
    const int first = number(a->layers.low, a->layers.high), second = number(b->layers.low, b->layers.high);
    constexpr coord_t WIDTHS[] = {2 * WIDTH, WIDTH, 4 * WIDTH, WIDTH};  // some wider than pads
    // The width hangs on the last character of the name, so it is the same for all routes of a
    // net: "N0" and "N10" get 2 * WIDTH, "N2" gets 4 * WIDTH.
    const coord_t width = WIDTHS[net.name().back() % 4];
    // Where both ends share an x or y, the corner falls on one of them, and the track that would
    // have no length is left out below. As from and to differ, at least one track remains, so an
    // empty result means that nothing was routed.
    point_t corner = oneOf(2) ? point_t{to.x, from.y} : point_t{from.x, to.y};
    if (angled_ && oneOf(2)) corner = diagonalCorner(from, to);
    const int16_t bulge = angled_ && oneOf(6) ? 8000 : 0;

    std::vector<item_t*> path;
    if (from != corner)
      path.push_back(
          createTrack(design, a->group, {from, corner, bulge}, width, first, fix_state_t::unfixed));
    if (first != second)
      path.push_back(createViaItem(design, a->group, &roundPad(RADIUS), corner,
                                   design.rules.blindVias ? spanOf(first, second) : design.layers.range(),
                                   fix_state_t::unfixed));
    if (corner != to)
      path.push_back(createTrack(design, a->group, {corner, to}, width, second, fix_state_t::unfixed));
    // The check comes before the items join the design, so a path that is refused only has to be
    // deleted.
    if (mustBeClear && !itemsAreClear(design, path)) {
      for (item_t* item : path) deleteItem(design, item);
      return {};
    }
    for (item_t* item : path) addItemToDesign(design, *item);
    insertPathItems(design, *a, *b, from, to, path);
    return path;
  }

 private:
  static constexpr int SIZE = 40;  // in grid steps

  void chooseRules() {
    board_rules_t& rules = design.rules;
    rules.trackGrid = oneOf(2) ? GRID : GRID / 2;
    rules.viaGrid = oneOf(2) ? GRID : GRID / 2;
    if (oneOf(2)) {
      // Distances from 60 to 130 in steps of ten. The tables are built from these rules, so they
      // have to be built again after a change.
      for (auto& rule : design.description.spacings) rule.value = number(6, 13) * 10;
      buildSpacingTables(design);
    }
    rules.unconnectedVias = number(0, 1);
    rules.blindVias = oneOf(2);
    rules.stackedVias = oneOf(2);
    angled_ = oneOf(3);
  }

  void addNet(const std::string& name) {
    net_t& owner = net(name);
    // Only a pad that was placed counts down pins. The limit on tries ends the loop on a full
    // board, where the net gets fewer pads than drawn.
    for (int pins = number(2, 4), tries = 0; pins > 0 && tries < 100; ++tries) {
      const point_t at = place();
      if (!isFree({{at.x - 4 * GRID, at.y - 4 * GRID}, {at.x + 4 * GRID, at.y + 4 * GRID}})) continue;
      const pad_definition_t& bar =
          padDefinition("BAR", rectangle({{-RADIUS, -2 * RADIUS}, {RADIUS, 3 * RADIUS}}));
      const layer_span_t layers = oneOf(3) ? spanOf(1, 1) : layer_span_t{};
      pad_item_t& made = oneOf(4) ? pad(owner, at, layers, bar, static_cast<float>(number(0, 23) * 15))
                                  : pad(owner, at, layers);
      if (oneOf(5)) made.sides = static_cast<uint8_t>(number(1, ALL_SIDES));
      --pins;
    }
    // One net in six tries for an area, and only once: if its box is taken, it goes without.
    if (!oneOf(6)) return;
    const point_t at = place();
    const box_t box{at, {at.x + number(3, 9) * GRID, at.y + number(3, 9) * GRID}};
    const int layer = number(design.layers.first, design.layers.last);
    if (!isFree(box)) return;
    if (oneOf(4))
      area(item_kind_t::no_track_area, *design.unassignedNet, box, spanOf(layer, layer));
    else
      area(oneOf(3) ? item_kind_t::power_plane : item_kind_t::copper, owner, box, spanOf(layer, layer));
  }

  point_t place() { return {number(0, SIZE) * GRID, number(0, SIZE) * GRID}; }
  point_t placeOn(const item_t& item) {
    // Areas are at least three grid steps wide and high, so one or two steps from the lower left
    // corner is inside.
    if (isArea(item.kind)) return {item.box.ll.x + number(1, 2) * GRID, item.box.ll.y + number(1, 2) * GRID};
    const line_t line = itemEndPoints(item);
    return oneOf(2) ? line.start : line.end;
  }
  // The visitor says true to the first part it meets, so one part on whichever layer is enough to
  // make the box taken.
  bool isFree(const box_t& box) const {
    return !design.tree.visit(box, design.layers.range(), [](item_part_t&) { return true; });
  }

  bool angled_ = false;
  std::mt19937 random_;
};

}  // namespace kavit
