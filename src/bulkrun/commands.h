// The command language. Whatever bulkrun does is one line of it: typed, made by a field, or read from a
// strategy.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "bulkrun/session.h"

namespace kavit::bulkrun {

struct command_entry_t {
  std::string_view name;
  // May rewrite the parameter. Refuses after a message.
  bool (*check)(session_t&, std::string& parameter);
  void (*run)(session_t&, const std::string& parameter);
};

// The one command that begins so.
const command_entry_t* lookupCommand(std::string_view keyword);

struct parsed_command_t {
  const command_entry_t* entry = nullptr;  // none for a comment line
  std::string parameter{}, echo{};
};
// Nothing when the line is refused.
std::optional<parsed_command_t> parseCommand(session_t& session, const std::string& line);
bool executeCommand(session_t& session, const std::string& line);

}  // namespace kavit::bulkrun
