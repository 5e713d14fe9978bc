// The user interface of a run that nobody watches: failures become records of the status file, everything
// else is dropped.
#pragma once

#include <string>

#include "runtime/program/user_interface.h"

namespace kavit {

class batch_user_interface_t : public user_interface_t {
 public:
  explicit batch_user_interface_t(std::string statusPath) : statusPath_(std::move(statusPath)) {}

  void showFailure(std::string_view text) override;

 private:
  std::string statusPath_;
};

}  // namespace kavit
