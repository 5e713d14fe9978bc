// The user, as tools, router and checks reach them, and as signals and the stop key come from them. It is the
// program's user interface for as long as it lives.
#pragma once

#include "runtime/failures/exit_cleanup.h"
#include "runtime/program/user_interface.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class user_t : public user_interface_t {
 public:
  explicit user_t(editor_t& editor);
  ~user_t() override;

  void pushOperationName(std::string_view name) override;
  void setOperationName(std::string_view name) override;
  void popOperationName() override;
  void setBusy(bool busy) override;
  void suspendRedraw() override;
  void resumeRedraw(bool repaint) override;
  void showMessage(message_kind_t kind, int number, std::string_view text) override;
  bool ask(int number, std::string_view text) override;
  void refresh() override;
  bool confirmStop() override;

  int boxesShown() const { return boxesShown_; }  // so far, for tools
  // Under the busy cursor. A box or the stop dialogue may be waiting meanwhile.
  bool isInOperation() const { return busyDepth_ > 0; }
  // The answer of the state machine that takes the event intrupt.
  void setStopTool(bool stop) { stopToolAnswer_ = stop; }
  // After an interrupt, a hang-up or a terminate signal this is a failure_t, so that the exit clean-up saves
  // the changes. Peers stop each other's operations with the last: beside one it asks the user. Call it only
  // between operations.
  void endIfAskedTo() const;

 private:
  bool isAway() const;
  bool isToEnd();
  bool askWhetherToStop();
  void takeSignalWhileIdle();
  void passSignalOn(int signal) const;

  editor_t& editor_;
  int busyDepth_ = 0, boxesShown_ = 0;
  std::vector<std::string> saidInOperation_;
  bool asksToStop_ = false;  // a key has, and nobody has heard it yet
  bool stopToolAnswer_ = false;
  bool isTerminated_ = false;
  const user_interface_scope_t inUse_{*this};
  const clean_up_step_t quitPeers_;
};

}  // namespace kavit::editor
