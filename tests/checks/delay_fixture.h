// A board with a net that has delay rules: pins of one component with a pin order each, no pin delays.
#pragma once

#include <deque>

#include "checks/delay_check.h"
#include "design/board_fixture.h"

namespace kavit {

template <class Board>
struct delay_board_t : Board {
  rif_class_rec_t rules;
  rif_component_rec_t record;
  component_t component;
  std::deque<pin_info_t> infos;
  net_t& clock = this->net("CLK");

  using Board::Board;

  // SRC drives the signal. Every unit of length on layer 1 takes 0.1, on layer 2 0.2.
  void setRules() {
    rules.sourcePinOrder = "SRC";
    rules.layerDelays = {{1, 0.1}, {2, 0.2}};
    rules.layerChangeDelays = {{1, 3, 50}, {1, 2, 7}};
    clock.record->netClass.target = &rules;
    clock.record->ordered = clock.ordered = true;
    component.record = &record;
  }
  pad_item_t& pin(const std::string& order, point_t at, layer_span_t layers = {}) {
    pad_item_t& made = this->board_fixture_t::pad(clock, at, layers);
    pin_info_t& info = infos.emplace_back();
    info.order = order;
    made.component = &component;
    made.pin = static_cast<int>(component.pins.size());
    component.pins.push_back({&made, &clock, &info});
    return made;
  }
  pin_info_t& infoOf(const pad_item_t& pad) { return *component.pins[static_cast<size_t>(pad.pin)].info; }
};
using delay_fixture_t = delay_board_t<board_fixture_t>;

}  // namespace kavit
