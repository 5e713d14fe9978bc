/*
 * Edits and searches the records of state machines. Transitions, start and end refer to states by
 * index, so removing a state has to renumber them all. The list owns the atns, and the keys of the
 * map beside it are views of the atns' own names, so the two must change together.
 */
#include "uic/machines/atn.h"

#include <algorithm>

namespace kavit::uic {

size_t atn_t::parameterCount() const {
  return std::ranges::find_if_not(declarations, &atn_decl_t::isParameter) - declarations.begin();
}

std::optional<size_t> atn_t::UICdeclFind(std::string_view declared) const {
  const auto found = std::ranges::find(declarations, declared, &atn_decl_t::name);
  if (found == declarations.end()) return std::nullopt;
  return found - declarations.begin();
}

int atn_t::UICatnFindState(std::string_view state) const {
  const auto found = std::ranges::find(states, state, &atn_state_t::name);
  return found == states.end() ? NO_STATE : static_cast<int>(found - states.begin());
}

int atn_t::UICatnAddState(std::string state) {
  states.push_back({std::move(state)});
  return static_cast<int>(states.size()) - 1;
}

void atn_t::UICatnDeleteState(int state) {
  // With state 2 gone, 1 stays, 2 becomes NO_STATE and 3 becomes 2. NO_STATE is below every index
  // and stays as it is.
  const auto renumber = [state](int& index) { index = index == state ? NO_STATE : index - (index > state); };
  states.erase(states.begin() + state);
  renumber(start);
  renumber(end);
  for (atn_state_t& other : states) {
    // Must come before the renumbering, after which the transitions to the old state 3 would also
    // say 2 and be erased.
    std::erase_if(other.transitions, [state](const atn_transition_t& way) { return way.newState == state; });
    for (atn_transition_t& way : other.transitions) renumber(way.newState);
  }
}

void atn_t::UICatnDeleteTransition(int state, int index) {
  std::vector<atn_transition_t>& transitions = states[state].transitions;
  transitions.erase(transitions.begin() + index);
}

void UICatnInsertCorner(atn_transition_t& transition, point_t corner, int at) {
  std::vector<point_t>& corners = transition.corners;
  corners.insert(at >= 0 && at < std::ssize(corners) ? corners.begin() + at : corners.end(), corner);
}

atn_t& atn_list_t::UICatnCreate(std::string name) {
  atn_t& atn = atns_.emplace_front(atn_t{std::move(name)});
  byName_[atn.name] = &atn;
  return atn;
}

atn_t* atn_list_t::UICatnFind(std::string_view name) const {
  const auto found = byName_.find(name);
  return found == byName_.end() ? nullptr : found->second;
}

void atn_list_t::UICatnFree(const atn_t& atn) {
  // A key may view the name of one atn while its pointer leads to a newer namesake, so the map is
  // built anew. There emplace keeps the first of each name, which is the newest.
  byName_.clear();
  atns_.remove_if([&](const atn_t& other) { return &other == &atn; });
  for (atn_t& other : atns_) byName_.emplace(other.name, &other);
}

}  // namespace kavit::uic
