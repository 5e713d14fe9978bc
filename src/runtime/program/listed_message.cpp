#include "runtime/program/listed_message.h"

#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"

namespace kavit {

constexpr int MOST_LISTED = 10;

void listed_message_t::add(std::string_view name) {
  if (++count_ <= MOST_LISTED) list_.append("\n").append(name);
}

void listed_message_t::show() const {
  if (count_ == 0) return;
  std::string text = MIOgetMessage(number_, text_) + list_;
  if (count_ > MOST_LISTED) text += "\nand " + std::to_string(count_ - MOST_LISTED) + " more";
  userInterface().showMessage(message_kind_t::warning, number_, text);
}

}  // namespace kavit
