// What the display device pays for a board: tracks with round ends, pads and poured shapes.
//
// Rooms: device
#include <benchmark/benchmark.h>
#include <cmath>
#include <numbers>
#include <random>

#include "support/order_sheet.h"

using namespace kavit;

namespace {

constexpr int WIDTH = 1280, HEIGHT = 1000, ITEMS = 11000;

// Gives a pixel on the sheet, x from 0 to 1279 and y from 0 to 999. Braces are evaluated from left
// to right, so x takes the first random number and a seed gives the same picture again.
point_t somewhere(std::mt19937& random) {
  return {coord_t(random() % WIDTH), coord_t(random() % HEIGHT)};
}

// Half of them slanted, each some times as long as it is wide.
void addTrack(order_list_t& orders, std::mt19937& random, int width) {
  constexpr point_t directions[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}};
  const point_t from = somewhere(random), direction = directions[random() % 4];
  // From 4 to 43 steps, counted along each axis, so a slanted track is longer by the root of two.
  // The far end may lie off the sheet, with x from -43 to 1322.
  const int length = 4 + int(random() % 40);
  orders.sized(WIDTHOP, width).line(from, {from.x + length * direction.x, from.y + length * direction.y});
}

void addPad(order_list_t& orders, std::mt19937& random, int size) {
  const point_t p = somewhere(random), q{p.x + size, p.y + size};
  switch (random() % 3) {
    case 0:
      orders.sized(CFILLOP, size / 2, {p});
      break;
    case 1:
      orders.at(RFILLOP, {p, q});
      break;
    default:
      orders.at(FINGEROP, {p, {p.x, q.y}, {q.x, p.y}, q});
  }
}

// The list is complete before the loop, so only drawing is timed. The caller passes the number of
// shapes, since one shape can take several orders.
void draw(benchmark::State& state, const order_list_t& orders, int items) {
  order_sheet_t sheet(WIDTH, HEIGHT);
  for (auto _ : state) sheet.draw(orders);
  state.SetItemsProcessed(state.iterations() * items);
}

void wideLines(benchmark::State& state) {
  std::mt19937 random(1);
  order_list_t orders;
  for (int i = 0; i < ITEMS; ++i) addTrack(orders, random, int(state.range()));
  draw(state, orders, ITEMS);
}

// A whole board on the screen, by the width of its tracks in pixels.
void board(benchmark::State& state) {
  std::mt19937 random(1);
  order_list_t orders;
  // Three of four are tracks, the fourth is a pad: 8250 and 2750. Pads grow with the tracks, from
  // 6 pixels at width 1 to 20 at width 8.
  for (int i = 0; i < ITEMS; ++i)
    i % 4 ? addTrack(orders, random, int(state.range())) : addPad(orders, random, 4 + 2 * int(state.range()));
  draw(state, orders, ITEMS);
}

// Stars of so many corners, 60 pixels across.
void filledShapes(benchmark::State& state) {
  constexpr int shapes = 1000;
  const int corners = int(state.range());
  std::mt19937 random(1);
  order_list_t orders;
  for (int i = 0; i < shapes; ++i) {
    const point_t centre = somewhere(random);
    // One step more than there are corners, to come back to the first and close the outline. The
    // number must be even: an odd one would end on radius 20 where the star began on 30.
    for (int k = 0; k <= corners; ++k) {
      const double angle = 2 * std::numbers::pi * (k % corners) / corners, radius = k % 2 ? 20 : 30;
      orders.at(k ? LINEOP : SFILLOP,
                {{centre.x + int(radius * std::cos(angle)), centre.y + int(radius * std::sin(angle))}});
    }
    orders.set(EFILLOP);
  }
  draw(state, orders, shapes);
}

void densestGrid(benchmark::State& state) {
  order_list_t orders;
  // A point at every second pixel both ways gives 640 * 500 = 320,000, the WIDTH * HEIGHT / 4
  // counted below.
  orders.entry(GRIDOP).operand(box_t{{0, 0}, {WIDTH, HEIGHT}}).operand(point_t{}).operand(point_t{2, 2});
  draw(state, orders, WIDTH * HEIGHT / 4);
}

}  // namespace

BENCHMARK(wideLines)->Arg(1)->Arg(3)->Arg(8)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(board)->Arg(1)->Arg(2)->Arg(4)->Arg(8)->Unit(benchmark::kMillisecond);
BENCHMARK(filledShapes)->Arg(8)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK(densestGrid)->Unit(benchmark::kMillisecond);
