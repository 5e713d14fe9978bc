// The user interface of a run that nobody watches: what would be shown becomes an error record of the status
// file.
#pragma once

#include <string>

#include "runtime/program/user_interface.h"

namespace kavit {

class batch_user_interface_t : public user_interface_t {
 public:
  explicit batch_user_interface_t(std::string statusPath) : statusPath_(std::move(statusPath)) {}

  void showMessage(message_kind_t kind, int number, std::string_view text) override;
  void showFailure(std::string_view text) override;

 private:
  std::string statusPath_;
};

}  // namespace kavit
