/*
 * Holds the table of bulkrun's commands and turns a line of text into a call of one of them.
 * parseCommand cuts off the comment, finds the entry for the keyword and lets its check accept or
 * rewrite the parameter; executeCommand then writes the echo and calls the run function, which may
 * rely on what the check has accepted. Checks and runs share their state through the session, such
 * as the parameters and the cost file that checkCostFile leaves for the router operation.
 */
#include "bulkrun/commands.h"

#include <algorithm>

#include "bulkrun/file_commands.h"
#include "bulkrun/file_names.h"
#include "bulkrun/help.h"
#include "bulkrun/router_job.h"
#include "bulkrun/strategy.h"
#include "bulkrun/strategy_editor.h"
#include "runtime/files/file_names.h"
#include "runtime/scoped_value.h"
#include "runtime/text/text.h"

namespace kavit::bulkrun {

namespace {

// --- Checks ---

bool anything(session_t&, std::string&) {
  return true;
}

bool noParameters(session_t& session, std::string& parameter) {
  // showError serves the checks as their refusal: behind `||` it is reached only when the test
  // fails.
  return parameter.empty() || session.showError("This command takes no parameters");
}

bool checkEffort(session_t& session, std::string& parameter) {
  if (parameter.empty()) return session.showError("This command requires a parameter");
  const std::optional<long> effort = parseWholeNumber(parameter);
  if (!effort) return session.showError("Bad number format");
  // The parameter stays text after the test, as the session keeps its parameters as strings.
  return (*effort >= 1 && *effort <= 10) || session.showError("Valid range is 1 to 10");
}

// Leaves the parameter as it was when there is no normalised form.
bool take(std::string& parameter, const std::optional<std::string>& normalised) {
  if (normalised) parameter = *normalised;
  return normalised.has_value();
}

bool checkLayers(session_t& session, std::string& parameter) {
  return take(parameter, normalisedNumberList(parameter, 1, 256)) ||
         session.showError("Parameter should be '*' or a list of\r\nnumbers between 1 and 256.");
}

bool checkPasses(session_t& session, std::string& parameter) {
  return take(parameter, normalisedPasses(parameter)) ||
         session.showError("Parameters must give the numbers of\r\nRouting and Smoothing passes.");
}

bool checkNets(session_t& session, std::string& parameter) {
  return toRouterPatternList(parameter) || session.showError("Invalid net name or wildcard specification.");
}

bool checkWidths(session_t& session, std::string& parameter) {
  return toRouterPatternList(parameter) || session.showError("Invalid width name or wildcard specification.");
}

bool checkRouterOperation(session_t& session, std::string& parameter) {
  return noParameters(session, parameter) && session.requireJob();
}

// The file travels in the session, because route ignores its parameter. It is cleared first, so
// that a refused line cannot leave the file of an earlier command behind.
bool checkCostFile(session_t& session, std::string& parameter) {
  session.costFile.clear();
  const std::string file = backslashToSlash(parameter);
  if (!session.requireJob() || !(file.empty() || session.requireFile(file))) return false;
  // A file without content is accepted but not used, and a mere check does not set one.
  if (!session.isChecking() && fileHasContent(file)) session.costFile = file;
  return true;
}

// Refuses in each case, which is why the table can have a null run function for `chdrive`.
bool checkDrive(session_t& session, std::string&) {
  return session.showError("Invalid drive name\r\nThis system has no drives: use cd.");
}

// --- Runs ---

template <std::string parameters_t::*PARAMETER>
void set(session_t& session, const std::string& parameter) {
  // As a template over the member, this gives each parameter a plain function that fits the table.
  session.parameters.*PARAMETER = parameter;
}

template <router_op_t OPERATION>
void route(session_t& session, const std::string&) {
  runRouterOperation(session, OPERATION);
}

void listParameters(session_t& session, const std::string&) {
  const parameters_t p = session.parameters;
  for (const std::string& line :
       {"Job     " + p.job, "Passes  " + p.routingPasses + " routing   " + p.smoothingPasses + " smoothing",
        "Area    " + p.area, "Layers  " + p.layers, "Nets    " + p.nets, "Widths  " + p.widths,
        "Effort  " + p.effort})
    session.writeReportLine("    " + line);
}

void snap(session_t& session, const std::string& parameter) {
  session.front.setCommandLine(parameter);
  session.front.grabWindow();
}

using enum router_op_t;
// Names are found by their beginning, so none may be the beginning of another: next to a
// `run_all`, the word `run` would fit both and be refused.
constexpr command_entry_t COMMANDS[] = {
    {"help", anything, showHelpTopic},
    {"?", anything, showHelpTopic},
    {"job", checkJob, setJob},
    {"effort", checkEffort, set<&parameters_t::effort>},
    {"layers", checkLayers, set<&parameters_t::layers>},
    {"nets", checkNets, set<&parameters_t::nets>},
    {"widths", checkWidths, set<&parameters_t::widths>},
    {"area", anything, set<&parameters_t::area>},
    {"passes", checkPasses,
     [](session_t& session, const std::string& text) { setPasses(session.parameters, text); }},
    {"parameters", noParameters, listParameters},
    {"memory", checkRouterOperation, route<memory>},
    {"single", checkCostFile, route<single>},
    {"multi", checkCostFile, route<multi>},
    {"smooth", checkCostFile, route<smooth>},
    {"mitre", checkRouterOperation, route<mitre>},
    {"fatten", checkRouterOperation, route<fatten>},
    {"fix_routes", checkRouterOperation, route<fix>},
    {"unfix_routes", checkRouterOperation, route<unfix>},
    {"unroute", checkRouterOperation, route<unroute>},
    {"discard", checkRouterOperation, discardResults},
    {"save", checkSave, saveJob},
    {"view", checkView, viewStrategy},
    {"edit", checkEdit, editStrategy},
    {"pause", noParameters, [](session_t& session, const std::string&) { pauseStrategy(session); }},
    {"run", checkRun, runStrategy},
    {"quit", noParameters, [](session_t& session, const std::string&) { session.quit = true; }},
    {"dos", checkSystemCommand, runSystemCommand},
    {"chdrive", checkDrive, nullptr},
    {"cd", anything, changeDirectory},
    {"generate", checkGenerate, generateJob},
    {"rebuild", checkRebuild, rebuildLayout},
    {"__snap", anything, snap},
};

// It begins at a semicolon, but names in quotes may hold one.
size_t findComment(const std::string& line) {
  // A semicolon is quoted when an odd number of quotes stands before it and another one after it.
  // In `nets "A;B" ; x` the first has one quote on either side and is passed over; the second has
  // two before it and starts the comment. A quote that is never closed protects nothing.
  size_t at = line.find(';');
  const auto isQuoted = [&] {
    return at != line.npos &&
           std::count(line.begin(), line.begin() + static_cast<std::ptrdiff_t>(at), '"') % 2 != 0 &&
           line.find('"', at) != line.npos;
  };
  while (isQuoted()) at = line.find(';', at + 1);
  // Without a semicolon, npos becomes the length of the line.
  return std::min(at, line.size());
}

}  // namespace

const command_entry_t* lookupCommand(std::string_view keyword) {
  const auto begins = [&](const command_entry_t& entry) { return entry.name.starts_with(keyword); };
  // `pas` finds `passes`, but `pa` also fits `parameters` and `pause` and finds nothing. An empty
  // keyword fits all entries and finds nothing either.
  return std::ranges::count_if(COMMANDS, begins) == 1 ? std::ranges::find_if(COMMANDS, begins) : nullptr;
}

std::optional<parsed_command_t> parseCommand(session_t& session, const std::string& line) {
  const size_t commentStart = findComment(line);
  const std::string_view text = trimString(std::string_view(line).substr(0, commentStart));
  // Has to come before the first word is taken, as a blank or comment line has none.
  if (text.empty()) return parsed_command_t{.echo = line};
  const std::string keyword = lowerCase(wordsOf(text).front());

  // Only the keyword is lowered. The parameter is cut from the text as typed and keeps its case.
  parsed_command_t command{lookupCommand(keyword), std::string(trimLeading(text.substr(keyword.size())))};
  // A drive such as `c:` goes to `chdrive`, whose check explains the refusal.
  if (!command.entry && keyword.size() == 2 && keyword[1] == ':')
    command = {lookupCommand("chdrive"), keyword};
  if (!command.entry) session.showError("Command '" + keyword + "' not recognised");
  if (!command.entry || !command.entry->check(session, command.parameter)) return std::nullopt;

  // Made after the check, so it shows the full name and the rewritten parameter: `eff 5 ;quick`
  // becomes `effort 5 ; quick`.
  command.echo = std::string(command.entry->name) + " " + command.parameter;
  // False without a comment as well as for a semicolon that ends the line.
  if (commentStart + 1 < line.size()) command.echo += " ; " + line.substr(commentStart + 1);
  return command;
}

bool executeCommand(session_t& session, const std::string& line) {
  session.command = line;
  const std::optional<parsed_command_t> command = parseCommand(session, line);
  if (!command) return false;
  session.echo = command->echo;
  // Written before the run, so that what the command reports stands below its echo.
  if (!command->entry || command->entry->run != snap) session.writeReportLine(command->echo);
  if (command->entry) {
    // Sets the flag back when the block is left, even by an exception.
    const scoped_value_t running(session.inCommand, true);
    session.front.setBusy(true);
    command->entry->run(session, command->parameter);
    session.front.setBusy(false);
  }
  // Shown after the run, which may have changed the parameters.
  session.front.showParameters(session.parameters);
  session.front.setCommandLine("");
  // Says that the line was accepted. A run function returns nothing, so its failure does not show
  // here.
  return true;
}

}  // namespace kavit::bulkrun
