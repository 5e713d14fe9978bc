// Patterns, what is done to machines, and the places of mistakes. That the installed dialogues, icons and
// menus are right is seen by the editor's tests, which run on them.
#include <functional>
#include <gtest/gtest.h>
#include <regex>

#include "resource_compiler/compilers.h"
#include "resource_compiler/patterns.h"
#include "support/source_tree.h"

namespace kavit::resources {
namespace {

// "f" is the file name that places and mistakes show. The patterns are collected before the first
// is expanded, so a source may use one above its definition.
nodes_t expanded(const std::string& source) {
  nodes_t nodes = parseSource(source, "f");
  patterns_t patterns;
  patterns.collect(nodes);
  return patterns.expand(nodes);
}

std::string machinesOnOneLine(const std::string& source) {
  return std::regex_replace(compileMachines(expanded(source)).text, std::regex("\n *"), " ");
}

TEST(ResourceCompiler, PatternsPasteSpliceAndTakeOtherPatterns) {
  // In rows, DO becomes show and MORE takes the rest, the list with last. ( $DO Via ) thus becomes
  // ( show Via ), itself a pattern, which gives getViaToggle. The bracket and the # within quotes
  // are plain text.
  EXPECT_EQ(
      machinesOnOneLine(R"-(
    (atn a (prolog (rows show (last "# )\"")))) # used before it is defined
    ( pattern ( rows DO MORE... ) ( $DO Via ) ( $DO Drc ) $MORE )
    ( pattern ( show X ) ( get${X}Toggle "is ${X}" ) ))-"),
      R"-(( atn a ( prolog ( getViaToggle "is Via" ) ( getDrcToggle "is Drc" ) ( last "# )\"" ) ) ) )-");
}

TEST(ResourceCompiler, MachinesReachTheEntriesThatNeedADesign) {
  nodes_t patterns = {patternOfDesignCommands(
      "entries", parseSource("( menu 1 \"\" ( entry 2 \"\" needsDesign ) ( entry 3 \"\" )\n"
                             "( menu 4 \"\" ( entry 5 \"\" disabled needsDesign ( control \"S\" ) ) ) )",
                             "m"))};
  patterns_t known;
  known.collect(patterns);
  const machines_t machines = compileMachines(known.expand(parseSource("( atn a ( entries offer ) )", "f")));
  // Entry 3 does not need a design and is left out; entry 5 is found inside an inner menu and with
  // another word before needsDesign.
  EXPECT_EQ(machines.text, "( atn a\n ( offer 2 )\n ( offer 5 ) )\n");
  EXPECT_EQ(machines.places, "f:1\nm:1, used at f:1\nm:2, used at f:1\n");
}

TEST(ResourceCompiler, NamesAndKeysOfEventsBecomeWhatTheInterpreterReads) {
  // TOPBAR and the text become constants, the first made once though its event occurs twice, and
  // the repeated variable is kept once. Outside events the name turns directly into its number,
  // 2000. The parameter moves to the front.
  EXPECT_EQ(
      machinesOnOneLine(R"(
    ( atn a ( var int n ) ( event menu TOPBAR ) ( event msg "x" ) ( event menu TOPBAR ) ( var int n )
      ( prolog ( f TOPBAR true -1 ) ) ( in int first ) ))"),
      R"(( atn a ( in int first ) ( var int n ) ( const 'int' id_TOPBAR "2000" ) ( const 'char *' text0 "x" ) )"
      R"(( event menu id_TOPBAR ) ( event msg text0 ) ( event menu id_TOPBAR ) ( prolog ( f 2000 "true" "-1" ) ) ) )");
}

TEST(ResourceCompiler, EachLineOfTheMachinesKnowsItsSource) {
  // The \n in the text becomes a real line break, so one alert fills two lines. The list of places
  // must repeat "f:1, used at f:3", or the lines after it would be off by one.
  const machines_t machines =
      compileMachines(expanded("( pattern ( p ) ( alert \"a\\nb\" ) )\n( atn a\n( p )\n( end e ) )"));
  EXPECT_EQ(machines.text, "( atn a\n ( alert \"a\nb\" )\n ( end e ) )\n");
  EXPECT_EQ(machines.places, "f:2\nf:1, used at f:3\nf:1, used at f:3\nf:4\n");
}

TEST(ResourceCompiler, AMistakeNamesItsLine) {
  using compile_t = std::function<void(const nodes_t&)>;
  const compile_t atn = [](const nodes_t& nodes) { compileMachines(nodes); };
  const compile_t menu = [](const nodes_t& nodes) { compileMenus(nodes); };
  const compile_t icon = [](const nodes_t& nodes) { compileIcons(nodes); };
  const compile_t dialogue = [](const nodes_t& nodes) { compileDialogues(nodes, {}); };
  // An unclosed bracket is blamed on the line where it opens, a missing argument on the line of
  // the use, and an unknown parameter on the line of the pattern.
  const std::tuple<compile_t, std::string, std::string> cases[] = {
      {atn, "\n( atn a\n( state b )", "f:2: this bracket is never closed"},
      {atn, "( atn a )\n)", "f:2: this bracket closes nothing"},
      {atn, "( atn a ( alert \"open )\n)", "f:1: the quote is not closed"},
      {atn, "( atn a )\n( atn a )", "f:2: there is another atn a"},
      {atn, "( pattern ( p X ) $X )\n( p )", "f:2: p lacks X"},
      {atn, "( pattern ( p ) $X )\n( p )", "f:1: there is no parameter X"},
      {atn, "( pattern ( p ) ( p ) )\n( p )", "f:1: the pattern uses itself"},
      {menu, "( menu TOPBAR \"\"\n( entry TOPBAR_NONE \"\" ) )", "f:2: TOPBAR_NONE names no id"},
      {menu, "( menu TOPBAR \"\"\n( entry TOPBAR \"\" ) )", "f:2: TOPBAR is in the menus already"},
      {icon, "( icon 1 \"..##\"\n\".#\" )", "f:2: a row is 4 of the characters # and ."},
      {dialogue, "( dialogue 1 \"\"\n( radio 2 \"\" ) )", "f:2: a radio stands within radios"},
      {dialogue, "( dialogue 1 \"\" ( field 2 1 )\n( field 2 1 ) )",
       "f:2: the dialogue has this item already"},
      {dialogue, "( dialogue 1 \"\" ( field 2 125 ) )",
       "f:1: 1048 x 57 pixels are too many for a small screen"},
  };
  for (const auto& [compile, source, message] : cases) {
    try {
      // Reading, expanding and compiling all stand within the try, as a mistake may show in any of
      // the three.
      compile(expanded(source));
      ADD_FAILURE() << "accepted: " << source;
    } catch (const source_error_t& error) {
      EXPECT_EQ(error.what(), message);
    }
  }
}

TEST(Catalogue, HasEveryMessageThatTheCodeNumbers) {
  const std::string catalogue = contentOfFile(inSourceTree("resource/kavit/messages.txt"));
  constexpr std::string_view FIRST_DIGITS = "9250";
  int numbers = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(inSourceTree("src"))) {
    const std::string code = file.is_regular_file() ? contentOfFile(file) : "";
    for (size_t at = code.find(FIRST_DIGITS); at != std::string::npos; at = code.find(FIRST_DIGITS, at + 1)) {
      // If the digits end the file, the search gives npos and substr just takes the rest.
      const std::string number = code.substr(at, code.find_first_not_of("0123456789", at) - at);
      // Keeps seven-digit numbers that stand alone: 9250062 counts, but not 92500621 or x9250062.
      if (number.size() != 7 || std::isalnum(code[at - 1])) continue;
      ++numbers;
      EXPECT_NE(catalogue.find("\n" + number + " "), std::string::npos) << number << " of " << file.path();
    }
  }
  // Without this the test would also pass if it found no numbers to look up.
  EXPECT_GT(numbers, 0);
}

}  // namespace
}  // namespace kavit::resources
