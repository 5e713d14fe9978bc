/*
 * Follows machine text from reading to writing: what is refused or merely warned of and in which
 * words, where a file is looked for, and how a machine is edited and dumped. The table of faulty
 * texts calls readAtnText with a registry and collects the errors in a string, without a session.
 * The later tests use checkAtnText, which returns problems with their lines, or a whole session
 * where the machine has to run.
 */
#include "uic/machines/reader.h"

#include "support/scratch_directory.h"
#include "uic/machines/dump.h"

#include "session.h"

namespace kavit::uic {
namespace {

// The smallest machine that passes the checks: start and end are the same state, which therefore
// needs no transition.
std::string mainWith(const std::string& clauses) {
  return "( atn main " + clauses + " ( start E ) ( end E ) )";
}

TEST(Reader, NamesWhatIsWrong) {
  const std::string variables =
      "( var int i ) ( var long l ) ( var short h ) ( var 'char *' s ) ( const int K 1 )\n";
  const auto calling = [&](const std::string& calls) {
    return mainWith(variables + "( prolog " + calls + " )");
  };
  // The field reads is the expected return value, and message a piece that must occur in the
  // errors; an empty message demands that there are none. Both are needed, because a warning does
  // not stop the reading: assigning a long to an int is told but accepted, while a short or a
  // string is refused.
  const struct {
    std::string text;
    bool reads;
    std::string message;
  } cases[] = {
      {"", false, "Error: '(' expected at line 1 char 0\n Error was at line 1 character 0\n"},
      {"( atn main\n  ( var nothing x )", false, "Warning : Type nothing not known line 2 char 18\n"},
      {mainWith("( start S)"), false, "Error: ')' expected"},
      {mainWith("( inint 'a')") + " the rest is ignored", true, ""},
      {mainWith("( state S ( at 10 20) )"), false, "Y coord expected"},
      {mainWith("( var int i ) ( in int a )"), false, "Parameters must be declared before variables\n"},
      {mainWith("( var int i ) ( const int i 1 )"), false, "Variable i already exists"},
      {mainWith("( const int i 1/0 )"), false, "Constant initialiser conversion failed on 1/0"},
      {mainWith("( var int i 2) )"), false, "Too many brackets in integer part '2)' at line 0"},
      {mainWith("\n( var int # )"), false, "var name expected at line 2"},
      {mainWith("( var int " + std::string(256, 'x') + " )"), false,
       "Token longer than 255 characters line 1"},
      {mainWith("( state S ( transition ( name t1 ) ) )"), false, "Transition has no event"},
      {atn("main", "", on("Click", "")), false, "Event Click not found"},
      {atn("main", "", on("arg x 1", "")), false,
       "x not found line 1 char 71\nWarning : Constant (1) not allowed"},
      {"( atn main ( state S ( transition ( event msg ( ", false, "out, or data_out expected"},
      {calling("( Note )"), false, "Callback Note not found"},
      {calling("( pushEvent 1 2 )"), false, "Too many arguments to pushEvent"},
      {calling("( pushEvent ) ( intStr i \"x\" )"), false,
       "but is called with 0 arguments\nError: call to intStr uses a constant value as an output "
       "argument\nWarning : Incorrect argument list given"},
      {calling("( pushEvent l )"), true, "argument 0 has type int, but is called with type long\n"},
      {calling("( intAddInt i i K )"), true, "Constant K cannot be re-assigned line 2"},
      {calling("( assign K i )"), true, "Constant K cannot be re-assigned"},
      {calling("( assign i l )"), true, "Warning : type mismatch in assignment at line 2"},
      {calling("( assign i h )"), false, "Error : type length mismatch"},
      {calling("( assign i s )"), false, "Error : type mismatch"},
      {calling("( assign i \"word\" )"), false, "Error : type mismatch"},
      {mainWith("") + mainWith("") + mainWith(""), false,
       "There are 3 atns called 'main', and there should only be one.\n\n\nUICstaticCheck : 1 errors"},
      {atn("other", "", on("cancel", "", "T")), false,
       "refers to empty new state 'T'\nUICstaticCheck : Atn 'other' State 'T' has no "
       "transitions\nUICstaticCheck : No \"main\""},
      {mainWith("( state E ( transition ( event cancel ) ) )"), false,
       "has an end state which HAS a transition"},
      {"( atn main )", false, "3 errors were found"},
  };
  const registry_t registry{notebookCallbacks()};
  for (const auto& [text, reads, message] : cases) {
    std::string errors;
    // New for each case, since machines left from an earlier text would count in checks such as
    // the one for several mains.
    atn_list_t atns;
    EXPECT_EQ(readAtnText(text, atns, {registry, resource_names_t(), output_t::appendingTo(errors)}), reads)
        << text;
    EXPECT_TRUE(message.empty() ? errors.empty() : errors.find(message) != std::string::npos) << text << "\n"
                                                                                              << errors;
  }
}

TEST(Reader, ChecksATextWithNothingRunningAndKnowsTheLines) {
  const registry_t registry;
  EXPECT_TRUE(checkAtnText(mainWith(""), registry, {}).empty());
  const auto problems =
      checkAtnText("( atn main ( var long l )\n\n( prolog ( pushEvent l ) )\n( end E ) )", registry, {});
  ASSERT_EQ(problems.size(), 3u);
  EXPECT_EQ(problems[0].line, 3);
  EXPECT_EQ(problems[1].line, 0);
  EXPECT_EQ(problems[1].message, "UICstaticCheck : Atn main has no start state\n");
}

TEST(Reader, LooksForTheFileBelowHomeAndThenAmongThePrograms) {
  scratch_directory_t home, programs;
  ::setenv("HOME", home.file("").c_str(), 1);
  ::setenv("vmr_programs", programs.file("").c_str(), 1);
  // A new session for each read, so the notes show which copy of the file was taken. The cut at 32
  // keeps exactly the message with the file name and drops what follows it.
  const auto read = [] {
    session_t session;
    session.interpreter.UICread("some.atn");
    return session.notes() + session.errors.substr(0, 32);
  };
  EXPECT_EQ(read(), "Could not open uid file some.atn");
  programs.write("some.atn", mainWith("( prolog " + note("installed") + " )"));
  EXPECT_EQ(read(), "installed;");
  home.write("some.atn", mainWith("( prolog " + note("own") + " )"));
  // Both copies exist now, and the one below HOME goes first.
  EXPECT_EQ(read(), "own;");
  // What others can write could run their commands.
  std::filesystem::permissions(home.file("some.atn"), std::filesystem::perms::all);
  // The copy below HOME is passed over without ending the search, which goes on to the programs.
  EXPECT_EQ(read(), "installed;");
}

TEST(Atn, IsDumpedAndEdited) {
  session_t session;
  session.start(R"(( atn main ( const long N 20 ) ( var 'char *' s "a\"b" ) ( start S ) ( end E )
      ( state T ( transition ( event cancel ) ( newstate E ) ) )
      ( state S ( at 1 -2 ) ( transition ( event cancel ) ( newstate T ) )
        ( transition ( name t ) ( event msg s ) ( action ( pushEvent ( 2 + 3 )*4 ) ) ( corners 1 2 ) ( newstate E ) ) ) ))");
  // A copy is edited, not the machine held by the session.
  atn_t machine = *session.interpreter.atns().UICatnFind("main");
  // This also removes the transition of S that led to T. Therefore states[0] is S below, and its
  // transitions[0] is the one named t.
  machine.UICatnDeleteState(machine.UICatnFindState("T"));
  // Position -1 appends, giving 1 2 5 6; position 1 in the next call puts 3 4 after the first
  // corner, giving 1 2 3 4 5 6.
  UICatnInsertCorner(machine.states[0].transitions[0], {5, 6}, -1);
  UICatnInsertCorner(machine.states[0].transitions[0], {3, 4}, 1);
  // The dump is a normal form of the text, not a copy: ( 2 + 3 )*4 is written as its padded value
  // 20, the quote inside s loses its backslash, and E gets a block of its own although the text
  // names it just as the end state.
  EXPECT_EQ(UICatnWrite(machine, session.interpreter.textForms()),
            "( atn main \n"
            "    ( const long N \"20\" )\n"
            "    ( var char * s \"a\"b\" )\n"
            "    ( start S )\n"
            "    ( end   E )\n"
            "    ( state S\n"
            "        ( at 1 -2 )\n"
            "        ( transition \n"
            "            ( name t )\n"
            "            ( event msg s )            ( action\n"
            "                ( pushEvent \"0000000000000000020\" )\n"
            "            )\n"
            "            ( newstate E )\n"
            "            ( corners 1 2 3 4 5 6 )\n"
            "        )\n"
            "    )\n"
            "    ( state E\n"
            "    )\n"
            ")\n");
}

}  // namespace
}  // namespace kavit::uic
