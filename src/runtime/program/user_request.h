// What the user asks for in one go, such as a menu entry whose command selects first and routes then.
#pragma once

namespace kavit {

// All operations of a request stop together. It may come while an earlier operation waits for an answer, and
// what was answered there does not concern it.
class user_request_t {
 public:
  user_request_t();
  user_request_t(const user_request_t&) = delete;
  user_request_t& operator=(const user_request_t&) = delete;
  ~user_request_t();

 private:
  int depthBefore_;
  bool answeredBefore_;
};

}  // namespace kavit
