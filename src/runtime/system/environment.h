// Environment variables and the places that a program finds out about when it starts.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kavit {

// The variable of exactly this name, else one whose name differs only in case.
std::optional<std::string> environmentVariable(std::string_view name);
// A variable that holds a path, in slash form; empty when unset.
std::string environmentPath(std::string_view name);
// The same, by the name that the user interface knows it by.
inline std::string UIFgetenvPath(std::string_view name) {
  return environmentPath(name);
}
// Sets a variable that is unset. The result is false when the system refuses.
bool setEnvironmentDefault(const std::string& name, const std::string& value);

// The directory of the running executable, without a slash at its end. The data files of the programs stand
// below it.
std::string programsDirectory();
// Where temporary files go: TMPDIR, else /tmp; without a slash at its end.
std::string temporaryDirectory();

}  // namespace kavit
