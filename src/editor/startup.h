// The editor from its start to its end. Whatever happens in between, its state machines decide.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kavit {

struct editor_t;

// Opens the channel to the peers and starts atn "main": that of the installed file, or of the text. Failing
// at either is a failure_t.
void appInit(editor_t& editor, std::optional<std::string_view> machines = std::nullopt);
// Hands the design's name, if there is one, to the state machines, and runs the start-up macro and then the
// main loop. The result is the program's exit status.
int appRun(editor_t& editor, const std::string& designName);

}  // namespace kavit
