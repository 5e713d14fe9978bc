// A net with delay rules: pins of one component with a pin order each, on a board without pin delays.
#pragma once

#include <deque>

#include "checks/delay_tree.h"
#include "design/board_fixture.h"

namespace kavit {

struct delay_fixture_t : board_fixture_t {
  rif_class_rec_t rules;
  rif_component_rec_t record;
  component_t component;
  std::deque<pin_info_t> infos;
  net_t& clock = net("CLK");

  using board_fixture_t::board_fixture_t;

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
    pad_item_t& made = pad(clock, at, layers);
    pin_info_t& info = infos.emplace_back();
    info.order = order;
    made.component = &component;
    made.pin = static_cast<int>(component.pins.size());
    component.pins.push_back({&made, &clock, &info});
    return made;
  }
  pin_info_t& infoOf(const pad_item_t& pad) { return *component.pins[static_cast<size_t>(pad.pin)].info; }
};

}  // namespace kavit
