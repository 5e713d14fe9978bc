#include "runtime/program/listed_message.h"

#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"

namespace kavit {

void listed_message_t::add(std::string_view name) {
  constexpr int MOST_LISTED = 10;
  if (++count_ <= MOST_LISTED)
    list_.append("\n").append(name);
  else if (count_ == MOST_LISTED + 1)
    list_ += "\n...";
}

void listed_message_t::show() const {
  if (count_ > 0)
    userInterface().showMessage(message_kind_t::warning, number_, MIOgetMessage(number_, text_) + list_);
}

}  // namespace kavit
