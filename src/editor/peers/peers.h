// The editor's dealings with the programs that it may run beside: messages, waiting for their answers, and
// who has the user's input. Without peers a message comes back at once as the editor's own event, inside the
// action that sends it, so the same state machines serve both ways. When the peers are lost, the editor works
// on alone.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "editor/peers/channel.h"
#include "editor/peers/message_text.h"
#include "editor/peers/processes.h"
#include "editor/peers/remote_selection.h"
#include "editor/peers/repair.h"
#include "editor/peers/shared_macros.h"
#include "editor/peers/shared_undo.h"
#include "uic/interpreter.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class peers_t {
 public:
  explicit peers_t(editor_t& editor);

  void CEDsetInvokedCombined(bool combined);
  bool isCombined() const { return combined_; }
  // Combined, and there is somebody to answer.
  bool talksToPeers() const;

  // The values are those of the message, without the sender. The result is whether it went out, or was taken.
  template <class... Values>
  bool CEDsend(std::string_view peer, message_t row, const Values&... values) {
    return send(peer, {row, {uic::toValue(values)...}});
  }
  // The same, but it never comes back.
  mcs_error_t CEDsendFormatted(std::string_view peer, const peer_message_t& outgoing);
  void CEDsendAckMessage(int code, const std::string& sender);
  void sendAck(const std::string& sender, int code);
  // A design tool that shares its window says so at once, with XwindowId as the first message. 0 when none
  // does; another first message is held.
  int awaitSharedWindow();
  // What has had to wait for the end of an operation.
  void raiseHeldMessages();
  bool holdsMessages() const { return !held_.empty(); }

  // Runs an atn that asks the peers and ends with their answer. False when they were lost meanwhile.
  template <class... Arguments>
  bool ask(const std::string& atn, Arguments&&... arguments) {
    const wait_t wait(*this, atn);
    interpreter_.UICrunEtnTyped("unique", atn, std::forward<Arguments>(arguments)...);
    return wait.wasAnswered();
  }
  bool isWaiting() const { return !waits_.empty(); }
  // The atns that take the peers' requests.
  void CEDstartAppEtns();
  void CEDstopAppEtns();

  // One program at a time has the user's input.
  void gainEventControl();
  void passEventControl(const std::string& peer);
  void giveEventControl(const std::string& peer);
  void CEDsetInControl(bool inControl) { inControl_ = inControl; }
  bool isInControl() const { return inControl_ || !talksToPeers(); }
  bool holdsControl() const { return inControl_ && combined_; }
  const std::string& holderName() const { return holder_; }

  channel_t channel;
  processes_t processes;
  shared_undo_t undo;
  shared_macros_t macros;
  remote_selection_t selection;
  repair_state_t repair;
  bool initiated = false;  // this side has started a change of the design

 private:
  class wait_t {
   public:
    wait_t(peers_t& peers, const std::string& atn);
    wait_t(const wait_t&) = delete;
    wait_t& operator=(const wait_t&) = delete;
    ~wait_t();
    bool wasAnswered() const { return !isForPeers_ || peers_.talksToPeers(); }

   private:
    peers_t& peers_;
    const bool isForPeers_;
  };
  struct received_t {
    std::string text;
    peer_message_t message;
  };

  bool send(std::string_view peer, peer_message_t outgoing);
  void CEDraiseMessageEvent(const std::string& text, const std::string& sender);
  void raise(const received_t& received);
  void traceAck(const std::string& text) const;
  void workOnAlone();

  editor_t& editor_;
  uic::interpreter_t& interpreter_;
  std::vector<std::string> waits_;  // the atns that wait for an answer, the innermost last
  std::deque<received_t> held_;
  std::vector<int> residentEtns_;
  std::string holder_ = "inControl INVALID VALUE";
  bool combined_ = false;
  bool inControl_ = false;
  bool awaitsWindow_ = false;  // no machine listens yet
};

// Whether the editor works with peers at present.
bool CEDiAmCombined(const editor_t& editor);
// Whether the user's input is this program's: always, for an editor on its own.
bool CEDisInControl(const editor_t& editor);

}  // namespace kavit::editor
