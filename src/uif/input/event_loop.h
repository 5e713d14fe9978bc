// The loops that read input and carry it out. They nest; take ids for them from id_pool_t::loops.
#pragma once

#include <vector>

#include "uif/core/viewport_records.h"
#include "uif/input/input_stream.h"

namespace kavit {

// Returns when the loop has been ended. Calls made from inside it count as the application's.
void UIFrunLoop(int id);
// The loop returns after the input in hand, and after every loop inside it.
void UIFendLoop(int id);

namespace uif {

// Carries out one piece of input or one timer that is due. False, at once, when there is neither.
bool handleWaitingInput();
// Keeps back what the user has typed and clicked so far, for as long as it lives: it does not answer a
// question that nobody has seen yet, and is carried out after it.
class held_input_t {
 public:
  held_input_t();
  held_input_t(const held_input_t&) = delete;
  held_input_t& operator=(const held_input_t&) = delete;
  ~held_input_t();
  void forget() { held_.clear(); }

 private:
  const view_id enteredBefore_;
  const int modifiersBefore_;
  std::vector<input_t> held_;
};
// Whether the user has asked to close the top-level window that this one lies in. The request is forgotten.
bool takeCloseRequest(view_id window);

void startEventLoops();
void resetEventLoops();

}  // namespace uif
}  // namespace kavit
