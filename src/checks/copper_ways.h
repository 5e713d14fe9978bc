// The ways that a signal takes through the copper of a net with a pin order. A net is a tree of contacts, but
// its copper also conducts where tracks cross each other or touch a pad on their way: the signal takes the
// short way then, and the pins that it passes by hang from it by stubs. Part of the check of pin orders.
#pragma once

#include <limits>
#include <vector>

#include "checks/short_cuts.h"
#include "design/items/item.h"

namespace kavit {

struct design_t;

struct passed_pin_t {
  pad_item_t* pad = nullptr;
  int64_t stub = 0;                             // from the pin to the short way
  bool isOutOfOrder = false;                    // otherwise its stub is too long
  item_t *before = nullptr, *beyond = nullptr;  // whose copper meets
};

class copper_ways_t {
 public:
  copper_ways_t(const design_t& design, const net_t& net);

  // The pins that are passed by on the way from a start to the last of them, against the rules of the net:
  // with stubs beyond the limit or, if there is one, out of their order. They come in their order.
  std::vector<passed_pin_t> passedPins(pad_item_t& start, const std::vector<pad_item_t*>& pins,
                                       bool hasOrder) const;
  // The same with those that the contacts themselves leave beside the way or out of their order.
  size_t countWrongPins(pad_item_t& start, const std::vector<pad_item_t*>& pins) const;
  // Where two ways lead on, but for those around a pad or a jog.
  size_t countRings() const;
  // Those of them that no contact closes.
  std::vector<short_cut_t> ringsByTouch() const;
  // Places where the centre lines of such ways meet. For nets with and without an order.
  size_t countCrossings() const;

 private:
  static constexpr double NOT_REACHED = std::numeric_limits<double>::infinity();

  // A place on an item: of tracks so far from where they hang in the net.
  struct place_t {
    item_t* item;
    double along = 0;
  };
  struct link_t {
    size_t to;
    double length;
    bool isMeeting;  // of copper that is not attached there
  };
  struct reached_t {
    double length;
    size_t from, source;
  };

  void buildLinks(const std::vector<item_t*>& items);
  void link(const place_t& a, const place_t& b, double length, bool isMeeting);
  static place_t placeOf(const copper_place_t& place);
  size_t placeAt(const place_t& place) const;
  bool closesRing(const short_cut_t& meeting) const;
  std::vector<reached_t> reachFrom(const std::vector<size_t>& sources, bool overMeetings) const;

  // The shortest way from a start to the last of some pins.
  struct way_t {
    struct pin_t {
      double along, stub;
    };
    std::vector<place_t> places;  // from the end, with their distance from the start
    double begin = 0, end = 0;    // where it leaves the copper of the first pin, and reaches that of the last
    std::vector<pin_t> pins;
  };
  way_t wayThrough(pad_item_t& start, const std::vector<pad_item_t*>& pins, bool overMeetings) const;
  bool hangsFromEnd(const way_t& way, const std::vector<pad_item_t*>& pins, size_t i) const;
  static void findMeeting(const way_t& way, double along, passed_pin_t& pin);

  const net_t& net_;
  coord_t width_ = 0;            // of the widest track
  std::vector<place_t> places_;  // by item, then along it
  std::vector<std::vector<link_t>> links_;
  std::vector<short_cut_t> meetings_;  // of copper beside the contacts
};

}  // namespace kavit
