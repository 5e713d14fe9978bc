/*
 * Collects the faults of a list of atns as lines of text, and prints them at the end with their
 * count. UICstaticCheck goes from the list to each atn and from there to each state, and the
 * helpers append to one shared vector. The atns are not changed, and a finding does not stop the
 * search, so one run tells them together.
 */
#include "uic/machines/static_check.h"

#include <algorithm>

namespace kavit::uic {

namespace {

using findings_t = std::vector<std::string>;

std::string stateLabel(const atn_t& atn, int state) {
  return "Atn '" + atn.name + "' State '" + atn.states[state].name + "' ";
}

bool isDeadEnd(const atn_t& atn, int state) {
  // The end state is left out, as it needs no transitions.
  return state != atn.end && atn.states[state].transitions.empty();
}

void checkState(const atn_t& atn, int index, findings_t& findings) {
  const atn_state_t& state = atn.states[index];
  const std::string label = stateLabel(atn, index);
  // A state that was only named, as by a misspelt newstate, shows here, and again below at the
  // transition that leads to it.
  if (isDeadEnd(atn, index)) findings.push_back(label + "has no transitions");
  for (const atn_state_t& other : atn.states)
    if (&other != &state && other.name == state.name) findings.push_back(label + "has a duplicate state");
  for (size_t number = 0; number < state.transitions.size(); ++number) {
    const int next = state.transitions[number].newState;
    // NO_STATE itself is let through without a finding. With 3 states, 3 is invalid and 2 is
    // looked up.
    if (next < NO_STATE || next >= std::ssize(atn.states))
      findings.push_back(label + formatted("Transition %zu has invalid 'newstate' index %d", number, next));
    else if (next != NO_STATE && isDeadEnd(atn, next))
      findings.push_back(label + formatted("Transition %zu refers to empty new state '%s'", number,
                                           atn.states[next].name.c_str()));
  }
}

void checkAtn(const atn_t& atn, const atn_list_t& atns, findings_t& findings) {
  const auto namesakes = std::ranges::count(atns, atn.name, &atn_t::name);
  // Only the atn that UICatnFind gives for the name reports, so three namesakes make one finding
  // and not three.
  if (namesakes > 1 && atns.UICatnFind(atn.name) == &atn)
    findings.push_back(formatted("There are %td atns called '%s', and there should only be one.", namesakes,
                                 atn.name.c_str()));
  if (atn.start == NO_STATE) findings.push_back("Atn " + atn.name + " has no start state");
  if (atn.end == NO_STATE) findings.push_back("Atn " + atn.name + " has no end state");
  if (atn.states.empty()) findings.push_back("Atn " + atn.name + " has no states in it");
  if (atn.end != NO_STATE && !atn.states[atn.end].transitions.empty())
    findings.push_back(stateLabel(atn, atn.end) + "has an end state which HAS a transition : it shouldn't");
  for (int state = 0; state < std::ssize(atn.states); ++state) checkState(atn, state, findings);
}

}  // namespace

bool UICstaticCheck(const atn_list_t& atns, const output_t& errors) {
  findings_t findings;
  // An empty list gives two findings, this one and the missing "main" below.
  if (atns.empty())
    findings.push_back("No atns have been defined AT ALL, please define at least a \"main\" atn");
  for (const atn_t& atn : atns) checkAtn(atn, atns, findings);
  if (!atns.UICatnFind(MAIN_NAME)) findings.push_back("No \"main\" atn to start from, please create one");
  for (const std::string& finding : findings) errors.print("UICstaticCheck : %s\n", finding.c_str());
  if (!findings.empty()) errors.print("\n\nUICstaticCheck : %zu errors were found\n\n", findings.size());
  return findings.empty();
}

}  // namespace kavit::uic
