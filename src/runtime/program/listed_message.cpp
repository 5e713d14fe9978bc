#include "runtime/program/listed_message.h"

#include "runtime/catalogue/message_catalogue.h"
#include "runtime/files/token_file.h"
#include "runtime/program/program_options.h"
#include "runtime/text/quoted_text.h"

namespace kavit {

void listed_message_t::add(std::string_view name) {
  constexpr size_t MOST_LISTED = 10;
  ++count_;
  if (names_.size() < MOST_LISTED) names_.emplace_back(name);
}

void listed_message_t::show(message_kind_t kind) const {
  constexpr size_t REST_LENGTH = 20;  // of the last line
  if (count_ == 0) return;
  std::string text = MIOgetMessage(number_, text_);
  size_t listed = 0;
  for (const std::string& name : names_) {
    const std::string longer = text + "\n" + name;
    if (programOptions().batch && listed > 0 && tfQuote(longer).size() > MAX_TOKEN_LENGTH - REST_LENGTH)
      break;
    text = longer;
    ++listed;
  }
  if (count_ > listed) text += "\nand " + std::to_string(count_ - listed) + " more";
  userInterface().showMessage(kind, number_, text);
}

}  // namespace kavit
