// The sections of the assignments report, and what they have in common.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>
#include <string>
#include <vector>

#include "design/design.h"

namespace kavit::assignments {

// The design's description keeps the record that was read last first.
constexpr auto IN_FILE_ORDER = std::views::reverse;

std::string technology(const design_t& design);
std::string routingAreas(const design_t& design);
std::string spacings(const design_t& design);  // with guard and optimum spacings
std::string netClasses(const design_t& design);
std::string spacingClasses(const design_t& design);
std::string tracksAndVias(const design_t& design);
std::string restrictionAreas(const design_t& design);
std::string pads(const design_t& design);

// With its unit, in a column of ten characters. A fine grid is not called 0.
std::string writeLengthField(const design_t& design, coord_t length);

// Nets with something in common, the last one of the file first.
using net_group_t = std::vector<const rif_net_rec_t*>;

// The quoted names, each with these texts around it; nothing for a group that is too large for a line.
std::string namesOf(const net_group_t& nets, const char* before, const char* after = "");

// Nets with equal keys. The group that begins last in the file comes first.
template <class Key>
std::vector<net_group_t> groupNets(const design_t& design, Key keyOf) {
  std::map<std::decay_t<std::invoke_result_t<Key, const rif_net_rec_t&>>, size_t> places;
  std::vector<net_group_t> groups;
  for (const auto& net : design.nets) {
    const auto [place, isNew] = places.try_emplace(std::invoke(keyOf, *net->record), groups.size());
    (isNew ? groups.emplace_back() : groups[place->second]).push_back(net->record);
  }
  for (net_group_t& group : groups) std::ranges::reverse(group);
  std::ranges::reverse(groups);
  return groups;
}

template <class Condition>
net_group_t netsWhere(const design_t& design, Condition holds) {
  net_group_t nets;
  for (const rif_net_rec_t& net : design.description.nets)
    if (holds(net)) nets.push_back(&net);
  return nets;
}

}  // namespace kavit::assignments
