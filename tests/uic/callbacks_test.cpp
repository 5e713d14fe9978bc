/*
 * Runs callbacks, built in or registered by an application, from small machines written as text
 * and reads what they note, print or change. Most tests go through outcome(), which puts the calls
 * into the action of a cancel transition beside a fixed set of variables and returns the notes of
 * that event. The others look at signatures taken from C++ functions, at objects supplied through
 * the context, at files written by printing and tracing, and at dialogue items whose state a
 * session class keeps itself.
 */
#include "runtime/failures/failure.h"
#include "support/scratch_directory.h"

#include "session.h"

namespace kavit::uic {
namespace {

struct board_t {
  int layer = 3;
  // The return type counts, not the field's: uint8_t is what makes the signature read "result
  // layer_t".
  uint8_t currentLayer() const { return layer; }
};

// Rows with a board_t parameter get it from the context, so it does not show in their signature
// and a machine does not pass it.
slice_t boardCallbacks() {
  return {
      {"getLayer", method<&board_t::currentLayer>},
      {"setLayer", [](board_t& board, uint8_t layer) { board.layer = layer; }},
      {"mixed",
       [](const board_t&, dialogue_id_t, const char*, long, layer_list_t&, resource_id_t&) { return 1.0; }},
      {"itemValue", [](dialogue_id_t, std::string&) {}, {.loggedOut = true}},
      {"shout", [](std::string& text) { return std::string_view(text += "!"); }},
  };
}

// Runs the calls with a few variables.
std::string outcome(session_t& session, const std::string& calls) {
  // The text of p holds two 32-bit halves, 00000001 and fffffffe, which print as (1,-2).
  session.start(atn("main",
                    "( var int i 7 ) ( var int j ) ( var rboolean_t b ) ( var rboolean_t c true ) ( var "
                    "'char *' s \"hi\" ) ( var 'char *' t ) ( var double d 2.5 ) ( var short h ) ( var "
                    "layer_t l 9 ) ( var lstsel_p rows ) ( var point_t p \"00000001fffffffe\" )",
                    on("cancel", calls)));
  return session.give({"cancel"});
}

TEST(Rows, TakeTheirSignatureFromTheFunction) {
  const registry_t registry{boardCallbacks()};
  for (auto [name, signature] :
       {std::pair{"getLayer", "result layer_t"},
        {"mixed", "UIFdialogueId_t, char *, long int, out list_t, out UIFresourceId_t, result double"},
        {"itemValue", "UIFdialogueId_t, logged out char *"},
        {"UICstrcpy", "char *, char *"},
        {"UICetnPrint", "FILE *, UICetnId_t"},
        {"UICprintf", "..."},
        {"UICdropEtn", ""}})
    EXPECT_EQ(signatureText(*registry.UICfindCallback(name)), signature);
  // The same names registered twice are refused with an exception.
  EXPECT_THROW(registry_t({boardCallbacks(), boardCallbacks()}), failure_t);
}

TEST(Rows, GetWhatTheyNeedFromTheContextAndAreSkippedWithoutIt) {
  session_t session(boardCallbacks());
  interpreter_t& interpreter = session.interpreter;
  // Lists the rows whose board_t nobody provides yet, sorted by name. The rows itemValue and shout
  // need nothing and are absent.
  EXPECT_EQ(interpreter.registry().unprovidedIn(interpreter.context()),
            (std::vector<std::string>{"getLayer", "mixed", "setLayer"}));
  std::optional<board_t> board = board_t();
  // The provider is asked again at each use, so emptying the optional later takes the board away
  // without a new registration.
  interpreter.context().provide<board_t>([&] { return board ? &*board : nullptr; });
  EXPECT_EQ(outcome(session, "( setLayer 5 ) ( getLayer l )" + note("%d", "l")), "5;");
  board.reset();
  // Both calls are skipped now, yet l reads 0 and not the 5 from before: the result of a skipped
  // call is stored as zero.
  EXPECT_EQ(session.give({"cancel"}), "0;");
}

TEST(Callbacks, DeliverIntoVariables) {
  // Calls, then the notes they must give. Some values: 2147483647 + 1 wraps to -2147483648;
  // "65535" read as a short is -1; UICexec evaluates "2+3" to 5 and adds i = 7, giving 12; "hi"
  // used as a number counts as 0, so adding 1 gives 1. Unknown names and empty calls are passed
  // over, and the action goes on.
  const std::pair<std::string, std::string> cases[] = {
      {"( shout s t )" + note("%s %s", "s t"), "hi! hi!;"},
      {"( intStr 1 s ) ( intStr 2 t )" + note("%s %s", "s t"), "1 2;"},
      {"( assign t s ) ( UICdelStr s ) ( assign i 3*4 )" + note("[%s] %s %d", "s t i"), "[] hi 12;"},
      {"( UICstrcpy t s ) ( UICsavNStr s s 1 ) ( UICstrcmp t s i )" + note("%s %s %d", "s t i"), "h hi 1;"},
      {"( intAddInt 2147483647 1 i ) ( intMinusInt 2 3 j )" + note("%d %d", "i j"), "-2147483648 -1;"},
      {"( strInt \"  -12ab\" i ) ( strShort \"65535\" h ) ( shortToInt h j )" + note("%d %d", "i j"),
       "-12 -1;"},
      {"( assign b i ) ( boolEqualsBool b c j ) ( booleanAnd b c i )" + note("%d %d", "j i"), "0 1;"},
      {"( UICexec \"intAddInt\" \"2+3\" i j )" + note("%d", "j"), "12;"},
      {"( UICexec \"UICexec\" \"assign\" p \"0000000300000004\" )" + note("%p", "p"), "(3,4);"},
      {"( UICexec \"intAddInt\" i ) ( UICexec \"none\" ) ( UICexec ) ( UICrunEtn )" + note("on"), "on;"},
      {"( intAddInt s 1 j )" + note("%d", "j"), "1;"},
      {"( UICsprintf s \"%s%5.1f|%-3d|%lx%t%p%%%q%n\" s d i 255 p )" + note("%s", "s"),
       "hi  2.5|7  |ff\t(1,-2)%q\n;"},
      {note("%*d %1$s %9999d %ln %d %d %", "i"), "%*d %1$s %9999d %ln 7 %d %;"},
  };
  for (const auto& [calls, noted] : cases) {
    // A new session for each case, since the calls overwrite the variables.
    session_t session(boardCallbacks());
    EXPECT_EQ(outcome(session, calls), noted) << calls;
  }
}

TEST(Callbacks, PrintAndTraceIntoFiles) {
  scratch_directory_t directory;
  const auto file = [&](const char* name) { return " \"" + directory.file(name) + "\" "; };
  const std::string redirect = "( UICredirectOutput" + file("print") + ")";
  session_t session;
  // Redirecting to the same file a second time appends, as both texts are read back below. What is
  // printed between off and on is lost. The state log lies in a directory that does not exist, so
  // b becomes 0, while tracing starts and c becomes 1.
  EXPECT_EQ(outcome(session,
                    redirect +
                        "( UICprintf \"%d items%n\" 3 ) ( UICprintOff ) ( UICprintf \"no\" ) ( UICprintOn )" +
                        redirect + "( UICprintf \"more\" ) ( UIXsetStateLog" + file("missing/log") +
                        "b ) ( UIXsetEtnTracing" + file("trace") + "c )" + note("%d %d", "b c")),
            "0 1;");
  session.give({"close_text"});
  EXPECT_EQ(directory.read("print"), "3 items\nmore");
  // Tracing begins within the cancel action, so the first line is the end of that event. Next
  // comes close_text, number 26, for which the machine has no transition.
  EXPECT_EQ(directory.read("trace"),
            "<---- Finished event for process main group main atn main State S Transition 0\nUICetnDoTry : "
            "Trying special event ... 26 ( close_text )\n");
}

// A list (1) of the rows 2 to 4, a text field (5) and a push button (6).
struct dialogue_session_t : session_t {
  // The item number is the index here, so it must lie between 0 and 6. Item 0 is the parent of the
  // others, and its class is what a test varies.
  item_class_t itemClass(int, int item) override {
    const item_class_t classes[] = {outer,
                                    item_class_t::list,
                                    item_class_t::listCell,
                                    item_class_t::listCell,
                                    item_class_t::listCell,
                                    item_class_t::textField,
                                    item_class_t::none};
    return classes[item];
  }
  std::optional<int> parentItem(int, int) override { return 0; }
  std::vector<int> subItems(int, int) override { return {2, 3, 4}; }
  bool isItemSelected(int, int item) override { return selected[item] == '1'; }
  void setItemSelected(int, int item, bool on) override { selected[item] = on ? '1' : '0'; }
  void setItemText(int, int, const std::string& typed) override { text = typed; }

  item_class_t outer = item_class_t::none;
  // One character for each item: "0001000" has item 3 selected, the middle row of the list.
  std::string selected = "0001000", text;
};

TEST(Dialogues, ShowWhatAMacroDidButNotWhatTheUserDid) {
  dialogue_session_t session;
  session.start(atn("main", "", on("dlg_select", "") + on("dlg_edittext", "") + on("dlg_list_clear", "")));
  // The machine takes these events, but they come from the user, whose dialogue already shows
  // them, so no item is set.
  session.give({"dlg_select 9 2", "dlg_edittext 9 5 typed", "dlg_list_clear 9 1"});
  EXPECT_EQ(session.selected + session.text, "0001000");
  session.interpreter.macros().UICrunMacroStream(
      "dlg_list_clear 9 1\ndlg_select 9 2\ndlg_select 9 6\ndlg_edittext 9 5 typed\ndlg_edittext 9 6 no");
  session.give({});
  // Replayed, the clear drops item 3 and the select sets item 2. The push button, item 6, is
  // neither selected nor given text.
  EXPECT_EQ(session.selected + session.text, "0010000typed");
}

TEST(Dialogues, SelectionsAreValuesAndTablesLoseNone) {
  for (auto [outer, selected] :
       {std::pair{item_class_t::none, "0010100"}, {item_class_t::table, "0011100"}}) {
    dialogue_session_t session;
    session.outer = outer;
    // The strings cover rows 2 to 4. After "000" and the saved rows, "101" leaves items 2 and 4
    // selected in a plain list; in a table item 3 stays selected as well, since nothing is
    // deselected there.
    outcome(session,
            "( getListSelects 9 1 rows ) ( setListSelects 9 \"000\" 1 ) ( setListSelects 9 rows 1 ) ( "
            "setListSelects 9 \"101\" 1 )");
    EXPECT_EQ(session.selected, selected);
  }
}

}  // namespace
}  // namespace kavit::uic
