/*
 * Translates peer messages between their text and a table row with typed values. Reading splits
 * the text into words, finds the row by the first, brings the others to one word for each
 * parameter of the row's event and converts them by the interpreter's text forms. If a step fails
 * the result is empty, so callers do not get a half converted message. Writing goes the opposite
 * way and quotes texts where splitting would otherwise break them up.
 */
#include "editor/peers/message_text.h"

#include "runtime/system/pipe_messages.h"
#include "uic/interpreter.h"

namespace kavit::editor {

namespace {

using words_t = std::vector<std::string>;

const std::vector<uic::event_parameter_t>& parametersOf(message_t row) {
  // The pointer is used unchecked because every row has its event: the static_assert below
  // MESSAGES ties the number of rows to the range of event codes.
  return uic::UICeventByCode(eventOf(row))->parameters;
}

bool needsQuotes(const std::string& word) {
  // An empty word would vanish between the spaces, and a leading quote would look like the start
  // of a quoted word. A quote further inside does not call for quoting by itself.
  return word.empty() || word.front() == '"' || word.find_first_of(" \t\r\n") != std::string::npos;
}

// One word for each parameter, if the text is right.
void completeWords(message_t row, const std::string& sender, words_t& words) {
  const size_t count = parametersOf(row).size();
  // With three parameters and five words, the first two stay and the last three are packed into
  // one. The + 1 admits a text with nothing left for the last parameter, which then gets an empty
  // rest; with fewer words the range would start behind the end. No row has both REST and SENDER:
  // the sender would then be one word too many.
  if (definitionOf(row).traits & REST && words.size() + 1 >= count) {
    std::string rest;
    MCSpackMessage({words.begin() + static_cast<ptrdiff_t>(count - 1), words.end()}, rest);
    words.resize(count);
    words.back() = rest;
  }
  if (definitionOf(row).traits & SENDER) words.push_back(sender);
}

void explainSyntax(uic::interpreter_t& interpreter, message_t row, uic::type_t type,
                   const std::string& word) {
  std::string syntax = std::string(definitionOf(row).name) + " ";
  for (const uic::event_parameter_t& parameter : parametersOf(row))
    syntax += std::string(uic::UICtypeName(parameter.type)) + " ";
  interpreter.outputs().errors.print(
      "%s : ERROR:expected parameter type %s got %s\nExpected parameter syntax:\n%s\n",
      interpreter.UICprogramName().c_str(), uic::UICtypeName(type), word.c_str(), syntax.c_str());
}

std::optional<peer_message_t> convert(uic::interpreter_t& interpreter, message_t row, const words_t& words) {
  const std::vector<uic::event_parameter_t>& parameters = parametersOf(row);
  // A wrong number of words is refused without a word here, and CEDdispatchMessage reports it only
  // when tracing. A word of the wrong type is explained in either case.
  if (words.size() != parameters.size()) return std::nullopt;
  if (row == message("AckMessage")) {  // it names the message, its event has that one's code
    // The name is turned into a number: "AckMessage loadJob" yields FIRST_PEER_EVENT + 1, as
    // loadJob has index 1 in the table.
    if (const std::optional<message_t> answered = findMessage(words[0]))
      return peer_message_t{row, {eventOf(*answered)}};
    interpreter.outputs().errors.print("%s : Unknown Ackmessage response %s\n",
                                       interpreter.UICprogramName().c_str(), words[0].c_str());
    return std::nullopt;
  }
  peer_message_t converted{row, {}};
  for (size_t index = 0; index < words.size(); ++index) {
    auto value = interpreter.textForms().UICtypeFromText(parameters[index].type, words[index]);
    if (!value) {
      explainSyntax(interpreter, row, parameters[index].type, words[index]);
      return std::nullopt;
    }
    converted.values.push_back(std::move(*value));
  }
  return converted;
}

}  // namespace

std::string quotedText(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : text) {
    // Unescaped, a quote inside the text would end the word early. The text say "hi" becomes "say
    // \"hi\"".
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

std::string formatMessage(const uic::interpreter_t& interpreter, const peer_message_t& message) {
  const peer_message_def_t& definition = definitionOf(message.row);
  std::string text(definition.name);
  for (size_t index = 0; index < message.values.size(); ++index) {
    // More values than the event has parameters make at() throw.
    const uic::type_t type = parametersOf(message.row).at(index).type;
    const std::string word = interpreter.textForms().UICtypeToText(type, message.values[index]);
    const bool quotes = type == uic::type_t::text && (definition.traits & QUOTED || needsQuotes(word));
    text += " " + (quotes ? quotedText(word) : word);
  }
  // The values must not include the sender. It would be written into the text, and the receiver,
  // which appends the sender itself, would count one word too many.
  return definition.traits & SENDER ? text + " " : text;
}

std::optional<peer_message_t> CEDdispatchMessage(uic::interpreter_t& interpreter, const std::string& text,
                                                 const std::string& sender, bool tracing) {
  const auto complain = [&](const std::string& what) {
    interpreter.outputs().errors.write(interpreter.UICprogramName() + " : message " + what + " ( from " +
                                       sender + " )\n");
  };
  words_t words = MCSunPackMessage(text);
  if (words.empty()) {
    // An empty message is reported even without tracing, unlike an unknown name below.
    complain("'" + text + "' empty");
    return std::nullopt;
  }
  const std::optional<message_t> row = findMessage(words.front());
  if (!row) {
    if (tracing) complain("'" + text + "' not recognised");
    return std::nullopt;
  }
  // The name has to go first, so that the words line up with the parameters from index 0.
  words.erase(words.begin());
  completeWords(*row, sender, words);
  std::optional<peer_message_t> converted = convert(interpreter, *row, words);
  if (!converted && tracing) complain("contained unrecognised parameters '" + text + "'");
  return converted;
}

}  // namespace kavit::editor
