// Root may write anything, so it is somebody else for as long as this lives.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

namespace kavit {

class ordinary_user_t {
 public:
  ordinary_user_t() { EXPECT_EQ(::seteuid(user_ == 0 ? NOBODY : user_), 0); }
  ~ordinary_user_t() { EXPECT_EQ(::seteuid(user_), 0); }

 private:
  static constexpr uid_t NOBODY = 65534;
  const uid_t user_ = ::geteuid();
};

}  // namespace kavit
