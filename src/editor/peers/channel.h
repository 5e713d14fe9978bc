// The editor's end of the pipes that its parent has handed over. All peers are reached through them. Texts
// arrive whenever an event loop waits for input.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "editor/peers/trace_options.h"
#include "runtime/system/pipe_messages.h"

namespace kavit::editor {

class channel_t {
 public:
  explicit channel_t(std::optional<mcs_peer_t> inherited) : inherited_(std::move(inherited)) {}
  channel_t(const channel_t&) = delete;
  channel_t& operator=(const channel_t&) = delete;
  ~channel_t();

  // Without an inherited channel there is nothing to open, and that is no failure.
  mcs_error_t CEDopenComms();
  bool CEDhaveComms() const { return inherited_.has_value(); }
  // Whether an answer can come.
  bool isListening() const { return listening_; }
  void stopListening();
  // For the time before there is an event loop: takes what arrives, until `isEnough` or the time is over.
  void receiveUntil(const std::function<bool()>& isEnough, std::chrono::milliseconds patience);

  // Without a channel these report success.
  mcs_error_t CEDsendMessage(std::string_view to, const std::string& text);
  mcs_error_t CEDbroadcast(const std::string& text);

  trace_options_t trace;
  std::function<void(const std::string& text, const std::string& sender)> whenReceived;
  std::function<void()> whenLost;  // a pipe has closed, or what came was no packet

 private:
  mcs_error_t CEDsendToChannel(const std::string& to, const std::string& text);
  void CEDreceiveMessage();

  std::optional<mcs_peer_t> inherited_;
  std::optional<int> channel_;
  bool listening_ = false;
};

}  // namespace kavit::editor
