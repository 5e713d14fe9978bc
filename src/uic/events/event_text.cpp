/*
 * Turns events into words and back. Decoding splits a text into words, drops the brackets and the
 * keyword, looks the name up in the event table and converts one word for each parameter; whatever
 * follows is kept as the rest. Both writers share valueTexts, but a macro record passes each value
 * through asLineToken and stands in brackets, while the text for peers is bare.
 */
#include "uic/events/event_text.h"

#include "runtime/text/line_tokens.h"

namespace kavit::uic {

namespace {

using words_t = std::span<const std::string>;

// Takes off at most one bracket at each end, and either may be missing. The closing one goes
// first, so a lone ")" leaves an empty span, which the second test allows for.
words_t UICstripEventBrackets(words_t words) {
  if (!words.empty() && words.back() == ")") words = words.first(words.size() - 1);
  return !words.empty() && words.front() == "(" ? words.subspan(1) : words;
}

words_t UICstripEventKeyword(words_t words) {
  return !words.empty() && words.front() == "event" ? words.subspan(1) : words;
}

std::vector<std::string> valueTexts(const UICeventDef& event, event_values_t values,
                                    const text_forms_t& forms) {
  std::vector<std::string> texts;
  // The shorter list decides, so an event posted without values gives its name alone.
  for (size_t k = 0; k < event.parameters.size() && k < values.size(); ++k)
    texts.push_back(forms.UICtypeToText(event.parameters[k].type, values[k]));
  return texts;
}

}  // namespace

std::vector<std::string> UICsplitEventWords(std::string_view text) {
  std::vector<std::string> words;
  while (std::optional<std::string> word = UIFreadToken(text)) words.push_back(std::move(*word));
  return words;
}

std::optional<decoded_event_t> UICdecodeTextEvent(std::string_view text, const text_forms_t& forms,
                                                  const output_t& errors) {
  // Holds the strings that the span below looks into, so it must live until the return.
  const std::vector<std::string> allWords = UICsplitEventWords(text);
  const words_t words = UICstripEventKeyword(UICstripEventBrackets(allWords));
  if (words.empty()) return std::nullopt;
  const std::optional<int> code = UICeventByName(words.front());
  // A special event has a code but no definition, so it is reported as unknown too.
  const UICeventDef* event = code ? UICeventByCode(*code) : nullptr;
  if (!event) {
    std::string message = "Unknown event : ";
    for (const std::string& word : words) message += word + " ";
    errors.write(message + "\n");
    return std::nullopt;
  }
  // The name counts as a word: with one parameter, one word is too few and two are enough.
  if (words.size() <= event->parameters.size()) return std::nullopt;
  decoded_event_t decoded{*code, {}, {}};
  for (size_t k = 0; k < event->parameters.size(); ++k) {
    std::optional<value_t> value = forms.UICtypeFromText(event->parameters[k].type, words[k + 1]);
    if (!value) return std::nullopt;
    decoded.values.push_back(std::move(*value));
  }
  for (const std::string& word : words.subspan(event->parameters.size() + 1))
    decoded.rest += asLineToken(word) + " ";
  return decoded;
}

std::string UICformatEventText(int code, event_values_t values, const text_forms_t& forms) {
  const UICeventDef* event = UICeventByCode(code);
  if (!event) return {};
  std::string text = event->name;
  for (const std::string& value : valueTexts(*event, values, forms)) text += " " + value;
  return text;
}

std::string macroRecord(const UICeventDef& event, event_values_t values, const text_forms_t& forms,
                        std::string_view rest) {
  std::string record = formatted("( event %s ", event.name);
  for (const std::string& value : valueTexts(event, values, forms)) record += asLineToken(value) + " ";
  if (!rest.empty()) record.append(rest).append(" ");
  return record + ")\n";
}

}  // namespace kavit::uic
