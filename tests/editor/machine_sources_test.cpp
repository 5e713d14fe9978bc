// The installed machines against the callback table. A problem is told at the place of its source.
#include <regex>
#include <set>

#include "editor/callbacks/callback_table.h"
#include "support/test_editor.h"
#include "uic/machines/reader.h"
#include "uif/names.h"

namespace kavit {
namespace {

struct installed_names_t : uic::resource_names_t {
  std::optional<int> idOfName(std::string_view name) const override { return UIFresourceIdFromName(name); }
};

std::string installed(const std::string& name) {
  return contentOf(programsDirectory() + "/resource/kavit/" + name);
}

std::vector<std::string> linesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

TEST(Machines, AreReadWithoutAComplaint) {
  const std::vector<std::string> places = linesOf(installed("kavit.atn.places"));
  for (const auto& [line, message] :
       checkAtnText(installed("kavit.atn"), editor::callbackTable(), installed_names_t()))
    ADD_FAILURE() << (line > 0 ? places.at(std::min<size_t>(line, places.size()) - 1) : "") << ": "
                  << message;
}

// The reader does not look into texts, so these would be missed until a user came upon them.
TEST(Machines, NameInTextsOnlyAtnsAndCallbacksThatExist) {
  const std::vector<std::string> lines = linesOf(installed("kavit.atn")),
                                 places = linesOf(installed("kavit.atn.places"));
  const std::regex definition(R"-(^\( atn (\w+))-");
  const std::regex run(R"-(\( UICrunEtn "(\w+)")-"), call(R"-("callWith\w+If" \S+ "(\w+)")-");
  std::set<std::string> atns;
  std::smatch found;
  for (const std::string& line : lines)
    if (std::regex_search(line, found, definition)) atns.insert(found[1]);
  ASSERT_TRUE(atns.contains("main"));

  const uic::registry_t callbacks = editor::callbackTable();
  for (size_t index = 0; index < lines.size(); ++index) {
    if (lines[index].find("UICrunEtn") == std::string::npos) continue;
    const bool lacksAtn = std::regex_search(lines[index], found, run) && !atns.contains(found[1]);
    const bool lacksCallback =
        std::regex_search(lines[index], found, call) && !callbacks.UICfindCallback(found.str(1));
    EXPECT_FALSE(lacksAtn || lacksCallback) << places[index] << ":" << lines[index];
  }
}

// An event puts a value there, whatever it is, so a constant would take every event and not only its own.
TEST(Machines, TakeWhatEventsBringInVariables) {
  const uic::registry_t callbacks = editor::callbackTable();
  uic::atn_list_t atns;
  ASSERT_TRUE(uic::readAtnText(installed("kavit.atn"), atns, {callbacks, installed_names_t(), {}}));
  for (const uic::atn_t& atn : atns)
    for (const uic::atn_state_t& state : atn.states)
      for (const uic::atn_transition_t& transition : state.transitions)
        for (const uic::atn_event_match_t& event : transition.events)
          for (const auto& [declaration, mode] : event.variables)
            EXPECT_TRUE(mode == uic::match_mode_t::key ||
                        atn.declarations[declaration].kind != uic::declared_as_t::constant)
                << atn.name << " " << state.name << ": " << uic::UICeventName(event.code);
}

}  // namespace
}  // namespace kavit
