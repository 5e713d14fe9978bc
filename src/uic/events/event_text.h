// Events as text: the name and one word for each value, as macros and peers give them.
#pragma once

#include "uic/events/event_table.h"
#include "uic/values/text_forms.h"

namespace kavit::uic {

struct decoded_event_t {
  int code;
  std::vector<value_t> values;
  std::string rest;  // the words behind them
};

// Words and quoted texts, up to the first that cannot be read.
std::vector<std::string> UICsplitEventWords(std::string_view text);
// Reads "click 0000000100000002", also when "( event" and ")" stand around it. An unknown name is reported;
// too few words, or one that does not convert, just give nothing.
std::optional<decoded_event_t> UICdecodeTextEvent(std::string_view text, const text_forms_t& forms,
                                                  const output_t& errors);

// The name and the values without any quotes, for peers. Empty for a special or an unknown code.
std::string UICformatEventText(int code, event_values_t values, const text_forms_t& forms);
// The line of a macro, which UICdecodeTextEvent reads back. `rest` may hold some more words.
std::string macroRecord(const UICeventDef& event, event_values_t values, const text_forms_t& forms,
                        std::string_view rest = {});

}  // namespace kavit::uic
