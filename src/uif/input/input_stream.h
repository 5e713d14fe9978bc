// The device's bytes as whole pieces of input, and the queue in which they wait while a flush picks out
// others.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "runtime/point.h"

namespace kavit::uif {

// A typed character, or an escape sequence with what the device keeps beside it.
struct input_t {
  char letter = 0;   // of a sequence
  std::string text;  // the rest of its line
  std::optional<int> character;
  point_t position;                      // of a move
  int eventType = 0, eventArgument = 0;  // of a queued event
};

inline constexpr char MOVE_LETTER = 't';
inline constexpr char EVENT_LETTER = 'x';
inline constexpr char ENTRY_LETTER = 'e';  // of the pointer into a pane
inline constexpr char CONTROL_LETTER = 'g';

// What is next; none, at once, when nothing waits. Of several moves in a row only the last one comes. A
// queued event comes when the user has nothing to say.
std::optional<input_t> takeInput();

enum class choice_t { leave, take, takeAndLeave };
enum class source_t { user, userAndQueue };
// Carries out the chosen ones of all that waits. What is left comes later, in its order.
void readSelectively(source_t source, const std::function<choice_t(const input_t&)>& choose,
                     const std::function<void(const input_t&)>& carryOut);

// Comes next, before all that waits.
void putInputBack(const std::vector<input_t>& inputs);

void startInputStream();

}  // namespace kavit::uif
