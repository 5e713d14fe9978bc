/*
 * Fills an etn's variables when it is created, returns the values of its out parameters to the
 * variables they came from, and finds its process through its group.
 */
#include "uic/run/etn.h"

namespace kavit::uic {

uic_frame_t UICframeCreate(const atn_t& atn, std::span<const actual_t> arguments) {
  uic_frame_t frame;
  for (size_t index = 0; index < atn.declarations.size(); ++index) {
    const atn_decl_t& declaration = atn.declarations[index];
    // Arguments go by position among all declarations, so a parameter declared behind a plain
    // variable would miss its own.
    const bool given = declaration.isParameter() && index < arguments.size();
    frame.values.push_back(given ? arguments[index].value
                                 : declaration.value.value_or(UICtypeInit(declaration.type)));
    if (given && declaration.kind == declared_as_t::out)
      frame.outParameters.emplace_back(index, arguments[index].origin);
  }
  return frame;
}

void handBackOutParameters(const uic_frame_t& frame) {
  // If two out parameters name the same variable, the value of the later one stays.
  for (const auto& [index, origin] : frame.outParameters)
    if (const std::shared_ptr<value_t> variable = origin.lock()) *variable = frame.values[index];
}

process_ptr_t processOf(const uic_etn_t& etn) {
  const group_ptr_t group = etn.group.lock();
  return group ? group->process.lock() : nullptr;
}

}  // namespace kavit::uic
