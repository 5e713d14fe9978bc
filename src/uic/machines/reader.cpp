/*
 * Parses the bracketed text into the list of atns from the top down, with functions nested as the
 * clauses are. readClauses takes the brackets, and the function that it calls tells the clause by
 * its keyword and gets the contents from the lexer. The clause functions fill atn_, the atn being
 * read, and share failed_, which ends the loops of readClauses on the way out. A variable must be
 * declared before it is used, whereas a state comes into being when it is named. After a text that
 * was read without failure, the static check looks at the whole list.
 */
#include "uic/machines/reader.h"

#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "uic/callbacks/call_check.h"
#include "uic/machines/dump.h"
#include "uic/machines/lexer.h"
#include "uic/machines/static_check.h"

namespace kavit::uic {

namespace {

// The first failure ends the clause that it is in and all around it. Only a list of arguments is still read
// to its end, so that its other faults are told too.
class reader_t {
 public:
  // Keeps a view of the text and references to the atns and the setup, so these must outlive the
  // reader.
  reader_t(std::string_view text, atn_list_t& atns, const reader_setup_t& setup)
      : setup_(setup), atns_(atns), lexer_(text, setup.errors), forms_(setup.names, setup.errors) {}

  bool readDefinitions();
  int line() const { return lexer_.UIClexLine(); }

 private:
  void readAtn();
  void readAtnClause();
  void readDeclaration(declared_as_t kind, const std::string& words);
  void readValue(atn_decl_t& declaration);
  void readStateClause(int state);
  void readTransition(int state);
  void readTransitionClause(atn_transition_t& transition);
  void readEventClause(atn_transition_t& transition);
  std::optional<match_mode_t> readCasts();
  void addVariable(atn_event_match_t& match, const token_t& token, std::optional<match_mode_t> cast);
  uic_action_list_t readActions();
  void readCall(uic_action_list_t& actions);
  void addArgument(uic_action_t& call, const token_t& token);
  int readStateName(const char* words);
  point_t readPoint();

  // Reads "( ... )" for as long as one follows.
  template <class ReadInside>
  void readClauses(ReadInside readInside) {
    // failed_ is tested before the next "(", so that a failure inside also ends the loops around
    // it. The closing bracket is then not asked for, which would only add a second message.
    while (!failed_ && lexer_.UIClexAccept('(')) {
      readInside();
      if (!failed_ && !lexer_.UIClexAccept(')')) expected("')'");
    }
  }

  bool keyword(std::string_view word) { return lexer_.UIClexKeyword(word); }
  std::optional<token_t> token(const std::string& words);
  void expected(const std::string& words);
  void warn(const std::string& message) const;
  void fail(const std::string& message);
  void trace(const std::string& text) const;

  const reader_setup_t& setup_;
  atn_list_t& atns_;
  lexer_t lexer_;
  text_forms_t forms_;
  atn_t* atn_ = nullptr;
  bool failed_ = false;
};

bool reader_t::readDefinitions() {
  trace("Reading file ...\n");
  // A text that does not begin with "(" fails here; readClauses alone would find no clause and
  // leave failed_ unset.
  if (!lexer_.UIClexNextIs('(')) expected("'('");
  readClauses([&] {
    trace("Reading next UIC object definition ...\n");
    keyword("atn") ? readAtn() : expected("atn");
  });
  trace("... finished reading file\n");
  if (failed_) setup_.errors.print(" Error was at line %d character %d\n", line(), lexer_.UIClexColumn());
  return !failed_;
}

void reader_t::readAtn() {
  trace("Reading atn definition ...\n");
  const std::optional<token_t> name = token("atn name");
  if (!name) return;
  trace("Reading atn " + name->text + " ...\n");
  // The atn joins the list before its clauses are read, so one that fails halfway stays there. The
  // clause functions use atn_ without a test and may run only after this.
  atn_ = &atns_.UICatnCreate(name->text);
  readClauses([&] { readAtnClause(); });
  // Tested here although trace tests it too, since UICatnWrite would otherwise build the whole
  // dump to no use.
  if (setup_.debug)
    trace(failed_ ? "ERROR READING ATN !!!\n\n"
                  : "Finished read of following atn ...\n\n" + UICatnWrite(*atn_, forms_));
}

void reader_t::readAtnClause() {
  if (keyword("disableEvents")) return;  // the interpreter has no events of its own to hold back
  if (keyword("in")) {
    readDeclaration(declared_as_t::in, "input parameter");
  } else if (keyword("out")) {
    readDeclaration(declared_as_t::out, "output parameter");
  } else if (keyword("var")) {
    readDeclaration(declared_as_t::variable, "var");
  } else if (keyword("const")) {
    readDeclaration(declared_as_t::constant, "const");
  } else if (keyword("prolog")) {
    atn_->prolog = readActions();
  } else if (keyword("epilog")) {
    atn_->epilog = readActions();
  } else if (keyword("start")) {
    atn_->start = readStateName("start state name");
  } else if (keyword("end")) {
    atn_->end = readStateName("end state name");
  } else if (keyword("state")) {
    // On failure this is NO_STATE; failed_ then keeps readClauses from using it as an index.
    const int state = readStateName("state name");
    readClauses([&] { readStateClause(state); });
  } else {
    expected("'in', 'out', 'var', 'const', 'prolog', 'epilog', 'start', 'end' or 'state'");
  }
}

void reader_t::readDeclaration(declared_as_t kind, const std::string& words) {
  const std::optional<token_t> typeName = token(words + " type");
  const std::optional<token_t> name = typeName ? token(words + " name") : std::nullopt;
  if (!name) return;
  const std::optional<type_t> type = UICfindType(typeName->text);
  if (!type) return fail("Type " + typeName->text + " not known");

  atn_decl_t declaration{name->text, *type, kind};
  if (kind == declared_as_t::constant) readValue(declaration);
  if (failed_) return;
  // Parameters stand in front of everything else in the list. With one parameter and one var
  // declared, 1 < 2 refuses a further parameter.
  if (declaration.isParameter() && atn_->parameterCount() < atn_->declarations.size()) {
    setup_.errors.write("Parameters must be declared before variables\n");
    failed_ = true;
    return;
  }
  if (atn_->UICdeclFind(name->text))
    return fail((declaration.isParameter() ? "Parameter " : "Variable ") + name->text + " already exists");
  // The value of a var is optional, so a ")" decides; that of a const was demanded above.
  if (kind == declared_as_t::variable && !lexer_.UIClexNextIs(')')) readValue(declaration);
  atn_->declarations.push_back(std::move(declaration));
}

void reader_t::readValue(atn_decl_t& declaration) {
  const bool constant = declaration.kind == declared_as_t::constant;
  const std::optional<token_t> value = token(constant ? "initialiser" : "variable initialiser");
  if (!value) return;
  declaration.value = forms_.UICtypeFromText(declaration.type, value->text);
  if (!declaration.value)
    fail(formatted("%s initialiser conversion failed on %s", constant ? "Constant" : "Variable",
                   value->text.c_str()));
}

// Goes by index and not by reference, since a newstate within may add a state while this one is
// being read.
void reader_t::readStateClause(int state) {
  if (keyword("transition"))
    readTransition(state);
  else if (keyword("prolog"))
    atn_->states[state].prolog = readActions();
  else if (keyword("epilog"))
    atn_->states[state].epilog = readActions();
  else if (keyword("at"))
    atn_->states[state].position = readPoint();
  else
    expected("transition");
}

void reader_t::readTransition(int state) {
  // Without a newstate clause the transition leads back to its own state.
  atn_transition_t transition{.newState = state};
  readClauses([&] { readTransitionClause(transition); });
  if (failed_) return;
  if (transition.events.empty()) return fail("Transition has no event");
  // Added only now, so a transition that fails halfway never reaches the state.
  atn_->states[state].transitions.push_back(std::move(transition));
}

void reader_t::readTransitionClause(atn_transition_t& transition) {
  if (keyword("event")) {
    readEventClause(transition);
  } else if (keyword("action")) {
    transition.actions = readActions();
  } else if (keyword("newstate")) {
    transition.newState = readStateName("new state name");
  } else if (keyword("corners")) {
    while (!failed_ && !lexer_.UIClexNextIs(')')) transition.corners.push_back(readPoint());
  } else if (keyword("name")) {
    if (const std::optional<token_t> name = token("transition name")) transition.name = name->text;
  } else if (keyword("uncoverable")) {
    transition.coverable = false;
  } else {
    expected("event, action, uncoverable, name or newstate");
  }
}

void reader_t::readEventClause(atn_transition_t& transition) {
  const std::optional<token_t> name = token("event name");
  if (!name) return;
  const std::optional<int> code = UICeventByName(name->text);
  if (!code) return fail("Event " + name->text + " not found");
  atn_event_match_t& match = transition.events.emplace_back(atn_event_match_t{*code});
  // Runs on after a variable that addVariable refuses, so that one pass tells more faults. The end
  // of the text ends it too, as token then gives nothing.
  while (!lexer_.UIClexNextIs(')')) {
    const std::optional<match_mode_t> cast = readCasts();
    const std::optional<token_t> variable = token("variable name");
    if (!variable) return;
    addVariable(match, *variable, cast);
  }
}

// Of both casts before one variable, out counts.
std::optional<match_mode_t> reader_t::readCasts() {
  std::optional<match_mode_t> cast;
  while (lexer_.UIClexAccept('(')) {
    if (keyword("out")) {
      trace("Read out casting token\n");
      cast = match_mode_t::out;
    } else if (keyword("data_out")) {
      trace("Read data out casting token\n");
      // value_or keeps an earlier out: "(out)(data_out)" stays out, and "(data_out)(out)" becomes
      // out above.
      cast = cast.value_or(match_mode_t::dataOut);
    } else {
      expected("out, or data_out");
    }
    if (lexer_.UIClexAccept(')')) continue;
    expected("')'");
    warn("Close bracket failed");
  }
  return cast;
}

void reader_t::addVariable(atn_event_match_t& match, const token_t& token, std::optional<match_mode_t> cast) {
  if (token.constant) return fail("Constant (" + token.text + ") not allowed in event definition");
  const std::optional<size_t> declaration = atn_->UICdeclFind(token.text);
  if (!declaration) return fail("Variable " + token.text + " not found");
  if (cast) trace("Casting " + token.text + (cast == match_mode_t::out ? " to out\n" : " to data out\n"));
  const UICeventDef* event = UICeventByCode(match.code);
  // The mode is the cast, or else that of the event's parameter in the same place. If the event
  // has one parameter, a second variable has position 1, which is not below 1, and without a cast
  // it becomes out.
  const size_t position = match.variables.size();
  const bool hasParameter = event && position < event->parameters.size();
  match.variables.push_back(
      {*declaration, cast.value_or(hasParameter ? event->parameters[position].mode : match_mode_t::out)});
}

uic_action_list_t reader_t::readActions() {
  uic_action_list_t actions;
  readClauses([&] { readCall(actions); });
  if (failed_) return {};
  bool correct = true;
  // Reached only when the list was read without failure. &= does not cut short, so each call is
  // checked even after a bad one. The place passed on is where the reader stands after the last
  // call, not that of the call itself.
  for (uic_action_t& call : actions)
    correct &= UICcheckCallArgs(*call.callback,
                                {call.arguments, forms_, setup_.errors, line(), lexer_.UIClexColumn()});
  if (!correct) fail("Incorrect argument list given");
  return actions;
}

void reader_t::readCall(uic_action_list_t& actions) {
  const std::optional<token_t> name = token("call function name");
  if (!name) return;
  const UICcallbackEntry* callback = setup_.registry.UICfindCallback(name->text);
  if (!callback) return fail("Callback " + name->text + " not found");
  uic_action_t& call = actions.emplace_back(uic_action_t{callback});
  while (!lexer_.UIClexNextIs(')')) {
    const std::optional<token_t> argument = token("call variable name");
    if (!argument) return;
    addArgument(call, *argument);
  }
}

void reader_t::addArgument(uic_action_t& call, const token_t& token) {
  const UICcallbackEntry& callback = *call.callback;
  const signature_t& signature = *callback.signature;
  const size_t position = call.arguments.size();
  // Keeps position a valid index into signature.arguments below. A variadic signature has no such
  // limit, so its types are not looked at and a constant stays text.
  if (!signature.variadic && position == signature.arguments.size())
    return fail(formatted("Too many arguments to %s", callback.name));

  // A faulty argument keeps its place, so that the next is judged by its own type.
  uic_action_arg_t& argument =
      call.arguments.emplace_back(uic_action_arg_t{std::nullopt, type_t::text, token.text});
  if (token.constant) {
    if (!signature.variadic && !convertConstant(argument, signature.arguments[position].type, forms_))
      fail("Conversion of " + token.text + " failed");
    return;
  }
  const std::optional<size_t> variable = atn_->UICdeclFind(token.text);
  if (!variable) return fail("Undefined variable " + token.text);
  const atn_decl_t& declaration = atn_->declarations[*variable];
  argument = {variable, declaration.type};
  // The first argument of a callback whose alias is UICassign counts as written to, whatever
  // UICcallbackArgIsOutput says. A constant in such a place only brings a warning; the reading
  // does not fail.
  const bool assigned =
      position == 0 && callback.notes.alias && std::string_view(callback.notes.alias) == "UICassign";
  if (declaration.kind == declared_as_t::constant && (assigned || UICcallbackArgIsOutput(callback, position)))
    warn("Constant " + token.text + " cannot be re-assigned");
}

// A state exists from its first mention.
int reader_t::readStateName(const char* words) {
  const std::optional<token_t> name = token(words);
  if (!name) return NO_STATE;
  // Lets a start or newstate name a state whose clause comes later: that clause then finds the
  // same index. Two state clauses with one name fill one state.
  const int state = atn_->UICatnFindState(name->text);
  return state == NO_STATE ? atn_->UICatnAddState(name->text) : state;
}

point_t reader_t::readPoint() {
  const std::optional<int> x = lexer_.UIClexInteger();
  const std::optional<int> y = x ? lexer_.UIClexInteger() : std::nullopt;
  if (!y) expected(x ? "Y coord" : "X coord");
  return {x.value_or(0), y.value_or(0)};
}

std::optional<token_t> reader_t::token(const std::string& words) {
  std::optional<token_t> next = lexer_.UIClexToken();
  if (!next) expected(words);
  return next;
}

void reader_t::expected(const std::string& words) {
  setup_.errors.print("Error: %s expected at line %d char %d\n", words.c_str(), line(),
                      lexer_.UIClexColumn());
  failed_ = true;
}

void reader_t::warn(const std::string& message) const {
  setup_.errors.print("Warning : %s line %d char %d\n", message.c_str(), line(), lexer_.UIClexColumn());
}

void reader_t::fail(const std::string& message) {
  // The line printed has the form of a warning; failed_ alone tells the two apart.
  warn(message);
  failed_ = true;
}

void reader_t::trace(const std::string& text) const {
  if (setup_.debug) setup_.errors.write(text);
}

// Empty when there is none.
std::string findResource(const std::string& name) {
  if (name.starts_with('/')) return name;  // that says which one is meant
  for (const std::string& path : {name, UIFgetenvPath("HOME") + "/" + name}) {
    if (!fileExists(path)) continue;
    // A file that fails isTrusted is passed over with a message, and the search goes on to the
    // next place.
    if (isTrusted(path)) return path;
    errorLine(path + PASSED_OVER);
  }
  std::string installed = UIFgetenvPath("vmr_programs") + "/" + name;
  return fileExists(installed) ? installed : std::string();
}

}  // namespace

bool readAtnText(std::string_view text, atn_list_t& atns, const reader_setup_t& setup) {
  // The && keeps the static check from running on a list that was only partly read.
  return reader_t(text, atns, setup).readDefinitions() && UICstaticCheck(atns, setup.errors);
}

// A file that cannot be read is told but does not decide the result. That is then the verdict of
// the static check on the atns already in the list, which is false for an empty list.
bool UICreadFile(const std::string& name, atn_list_t& atns, const reader_setup_t& setup) {
  const std::string path = findResource(name);
  if (const std::optional<std::string> text = wholeFile(path)) return readAtnText(*text, atns, setup);
  setup.errors.print("Could not open uid file %s\n", name.c_str());
  return UICstaticCheck(atns, setup.errors);
}

// Gives the name itself when nothing was found, so a result does not mean that there is such a
// file.
std::string UICfindResourceFile(const std::string& name) {
  const std::string path = findResource(name);
  return path.empty() ? name : path;
}

std::vector<atn_problem_t> checkAtnText(std::string_view text, const registry_t& registry,
                                        const resource_names_t& names) {
  std::vector<atn_problem_t> problems;
  atn_list_t atns;
  std::optional<reader_t> reader;
  // The reader is caught by reference and still empty here, because it needs setup, which needs
  // errors. Once it exists, a message gets the line that it has reached.
  const output_t errors([&](std::string_view message) {
    problems.push_back({reader ? reader->line() : 0, std::string(message)});
  });
  // debug stays false: traces go to errors as well and would be listed as problems.
  const reader_setup_t setup{registry, names, errors};
  const bool read = reader.emplace(text, atns, setup).readDefinitions();
  reader.reset();
  if (read) UICstaticCheck(atns, errors);
  return problems;
}

}  // namespace kavit::uic
