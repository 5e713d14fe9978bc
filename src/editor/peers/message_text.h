// A message as it travels: its name and a word for each value.
#pragma once

#include <string>
#include <vector>

#include "editor/peers/message_table.h"

namespace kavit::uic {
class interpreter_t;
}

namespace kavit::editor {

struct peer_message_t {
  message_t row;
  std::vector<uic::value_t> values;
};

// In double quotes, as MCSunPackMessage reads it back.
std::string quotedText(std::string_view text);
// The values are those that travel. A sender's place is marked by a blank at the end.
std::string formatMessage(const uic::interpreter_t& interpreter, const peer_message_t& message);
// With a value for the sender, where the message has one. What is wrong with a text is told on the
// interpreter's error stream, with `tracing` more of it.
std::optional<peer_message_t> CEDdispatchMessage(uic::interpreter_t& interpreter, const std::string& text,
                                                 const std::string& sender, bool tracing);

}  // namespace kavit::editor
