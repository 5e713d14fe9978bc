#include "uif/input/input_stream.h"

#include <algorithm>
#include <deque>
#include <string_view>
#include <utility>

#include "device/device.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"

namespace kavit::uif {
namespace {

struct waiting_input_t {
  input_t input;
  int offeredIn = 0;  // the selective read that has left it
};

struct stream_t {
  std::deque<waiting_input_t> waiting;
  int selectiveReads = 0;
  bool echoes = false;
} stream;

void echo(int character, bool inSequence) {
  if (!stream.echoes) return;
  if (character == ESCAPE)
    logPrintf("<esc>");
  else if (character == '\n' || (character >= ' ' && character <= '~'))
    logPrintf(inSequence ? "%c" : "%c\n", character);
  else
    logPrintf(inSequence ? "<%d>" : "<%d>\n", character);
}

// The device pushes a sequence in one piece, so its rest is in the ring.
int nextOfSequence() {
  const int character = vddGetInputChar();
  if (character >= 0) echo(character, true);
  return character;
}

// The cursor stays where it is until the move is carried out.
point_t takePointerPosition() {
  point_t cursor, position;
  ginGetRawCursorPos(cursor);
  ginPopPointerPos(position);
  ginSetRawCursorPos(cursor);
  return position;
}

bool takeEvent(input_t& input) {
  return dpxPeekEvent(input.eventType, input.eventArgument) &&
         dpxGetEvent(input.eventType, input.eventArgument);
}

// Behind an escape. A sequence that means nothing keeps the letter 0.
input_t readSequence() {
  int letter = nextOfSequence();
  while (letter == ESCAPE) letter = nextOfSequence();
  input_t input;
  if (letter < 0 || letter == '\n' || letter == 'X') return input;  // 'X' has no line end
  input.letter = static_cast<char>(letter);
  for (int c = nextOfSequence(); c >= 0 && c != '\n'; c = nextOfSequence())
    input.text += static_cast<char>(c);

  if (letter == MOVE_LETTER) {
    input.position = takePointerPosition();
  } else if (letter == EVENT_LETTER) {
    if (!takeEvent(input)) input.letter = 0;
  } else if (letter == 'w') {
    point_t lowerLeft, upperRight;  // a new size damages everything
    vddPopDamageRect(lowerLeft, upperRight);
  }
  return input;
}

// Moves one piece from the device to the end of the queue; false when the user has nothing to say.
bool fetchUserInput() {
  const int first = vddgetc(false);
  if (first < 0) return false;
  echo(first, false);
  input_t input = first == ESCAPE ? readSequence() : input_t{.character = first};
  if (input.letter == MOVE_LETTER && !stream.waiting.empty() &&
      stream.waiting.back().input.letter == MOVE_LETTER)
    stream.waiting.pop_back();
  stream.waiting.push_back({std::move(input)});
  return true;
}

bool fetchInput() {
  if (fetchUserInput()) return true;
  input_t input = {.letter = EVENT_LETTER};
  if (!takeEvent(input)) return false;
  stream.waiting.push_back({std::move(input)});
  return true;
}

// The device asks this while it drags something, to learn whether it should hurry.
bool uifInputPending() {
  return std::ranges::any_of(stream.waiting, [](const waiting_input_t& waiting) {
    return std::string_view("fdkTwr").find(waiting.input.letter) != std::string_view::npos;
  });
}

}  // namespace

std::optional<input_t> takeInput() {
  if (stream.waiting.empty() && !fetchInput()) return std::nullopt;
  while (stream.waiting.size() == 1 && stream.waiting.front().input.letter == MOVE_LETTER &&
         fetchUserInput()) {
  }
  input_t input = std::move(stream.waiting.front().input);
  stream.waiting.pop_front();
  return input;
}

void readSelectively(source_t source, const std::function<choice_t(const input_t&)>& choose,
                     const std::function<void(const input_t&)>& carryOut) {
  const int thisRead = ++stream.selectiveReads;
  // What is carried out may read input itself, so no position in the queue is kept. Those that were offered
  // stand before those that were not.
  for (;;) {
    const auto next = std::ranges::partition_point(
        stream.waiting, [&](const waiting_input_t& waiting) { return waiting.offeredIn == thisRead; });
    if (next == stream.waiting.end()) {
      if (source == source_t::user ? fetchUserInput() : fetchInput()) continue;
      return;
    }
    next->offeredIn = thisRead;
    const choice_t choice = choose(next->input);
    if (choice == choice_t::leave) continue;
    const input_t input = next->input;
    if (choice == choice_t::take) stream.waiting.erase(next);
    carryOut(input);
  }
}

void putInputBack(const std::vector<input_t>& inputs) {
  // A selective read that goes on has seen them.
  const int offeredIn = stream.waiting.empty() ? 0 : stream.waiting.front().offeredIn;
  for (size_t left = inputs.size(); left > 0; --left)
    stream.waiting.push_front({inputs[left - 1], offeredIn});
}

void startInputStream() {
  const auto isSet = [](const char* name) { return !environmentVariable(name).value_or("").empty(); };
  stream = {.echoes = isSet("vmr_dpxtrace") || isSet("vmr_rgptrace")};
  vpSetPollCallback(uifInputPending);
}

}  // namespace kavit::uif
