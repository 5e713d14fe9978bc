// Somebody who works by hand at random, for tests that look at what is left behind. KAVIT_TEST_BOARD names a
// design to work on instead of the test's own.
#pragma once

#include <cstdlib>
#include <fstream>
#include <random>

#include "support/test_seed.h"
#include "workspace/by_hand/hand_job.h"

namespace kavit {

// All chance is drawn from one generator, so the same seed repeats a run only while the same draws
// are made in the same order. One more call of below() changes everything after it. Boards are
// compared as sets of text lines, which hold no addresses and do not depend on the order of items.
struct random_hand_t : hand_job_t {
  std::mt19937 random{testSeed(0)};
  // To be set once a design is open. While it is 0, near() returns its point unchanged.
  coord_t pitch = 0;

  // From 0 to count - 1. The count must not be 0.
  int below(size_t count) { return static_cast<int>(random() % count); }
  template <class T>
  const T& oneOf(const std::vector<T>& things) {
    // The list must not be empty. The reference points into it, so a temporary list has to be used
    // up within the same statement.
    return things[random() % things.size()];
  }
  // Up to 20 thirds of a pitch away on each axis: with a pitch of 300, from -2000 to 2000 in steps
  // of 100.
  point_t near(point_t point) {
    return {point.x + (below(41) - 20) * pitch / 3, point.y + (below(41) - 20) * pitch / 3};
  }

  static std::string boardOr(const std::string& own) {
    const char* other = std::getenv("KAVIT_TEST_BOARD");
    if (!other) return own;
    std::ostringstream text;
    // A file that cannot be read gives an empty text.
    text << std::ifstream(other).rdbuf();
    return text.str();
  }

  // Pairs of nets that are too close somewhere.
  std::set<std::string> conflicts() {
    // Every net is asked in turn, so a pair may be listed in both orders.
    std::set<std::string> pairs;
    for (const auto& net : design.nets)
      for (item_t* item : itemsOf(*net))
        forEachConflict(design, *item, [&](const item_t& other) {
          pairs.insert(net->name() + " with " + other.net()->name());
          return false;
        });
    return pairs;
  }

  using lines_t = std::multiset<std::string>;

  // All copper, and which pins of the nets hang together.
  lines_t board() {
    lines_t lines;
    for (const auto& net : design.nets)
      for (const item_t* item : itemsOf(*net)) {
        std::ostringstream text;
        text << net->name() << ' ' << int{item->layers.low} << '-' << int{item->layers.high} << ' '
             << fixLetter(item->fixState) << ' ' << itemKindName(item->kind) << ' ';
        if (isTrack(item->kind)) {
          edge_t edge = asTrack(*item).edge;
          // A track has no direction here: one from 500,0 to 100,0 is written as 100,0 500,0.
          if (std::pair(edge.end.x, edge.end.y) < std::pair(edge.start.x, edge.start.y))
            edge = reverseEdge(edge);
          text << edge.start.x << ',' << edge.start.y << ' ' << edge.end.x << ',' << edge.end.y << ' '
               << edge.blg << ' ' << asTrack(*item).width;
        } else if (isPadKind(item->kind)) {
          text << asPad(*item).position.x << ',' << asPad(*item).position.y << ' ' << asPad(*item).angle;
        } else {
          continue;
        }
        lines.insert(text.str());
      }
    lines.merge(joinedPins());
    return lines;
  }
  lines_t joinedPins() {
    // The group only serves as key. Its address differs from load to load, so just the pin names,
    // in the order of the components, get into the lines.
    std::map<const group_t*, std::string> joined;
    for (const auto& component : design.components)
      for (const component_pin_t& pin : component->pins)
        if (pin.pad && !pin.pad->net()->isUnassigned())
          joined[pin.pad->group] += component->name() + "-" + std::to_string(pin.pad->pin + 1) + " ";
    lines_t lines;
    for (const auto& [group, pins] : joined) lines.insert(pins);
    return lines;
  }
  // Empty if both are equal. A line that was there twice and is now there once is shown twice.
  static std::string difference(const lines_t& before, const lines_t& after) {
    std::string text;
    for (const std::string& line : before)
      if (before.count(line) > after.count(line)) text += "\n- " + line;
    for (const std::string& line : after)
      if (after.count(line) > before.count(line)) text += "\n+ " + line;
    return text;
  }
};

}  // namespace kavit
