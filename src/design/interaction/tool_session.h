// A tool that works on the board over several events: a drag, a route drawn by hand. One is active at a time,
// and it ends before anything else changes or saves the board, and before the design closes. Between its
// steps a session keeps items by their handles.
#pragma once

#include <string>
#include <string_view>

#include "design/interaction/overlay.h"
#include "runtime/program/user_interface.h"

namespace kavit {

struct design_t;

class tool_session_t {
 public:
  // The design must outlive the session. The destructor of each kind of session calls end().
  explicit tool_session_t(design_t& design) : design_(design) {}
  tool_session_t(const tool_session_t&) = delete;
  tool_session_t& operator=(const tool_session_t&) = delete;
  virtual ~tool_session_t() = default;

  bool isActive() const;
  // Keeps what was done, or takes it back. Nothing happens unless the session is active.
  void end();
  void cancel();
  virtual overlay_t overlay() const = 0;

 protected:
  // The session is the active one from now on. A start calls endActiveTool before it picks its item.
  void activate();
  // After the start and after each step: error marks and overlay follow.
  void finishStep();
  // The session is no longer active when these run, so they may use commands.
  virtual void keep() = 0;
  virtual void takeBack() = 0;

  design_t& design_;
};

void endActiveTool(design_t& design);
overlay_t activeOverlay(const design_t& design);  // empty without an active tool

// An operation that changes or saves the board: the active tool ends first.
class command_scope_t {
 public:
  command_scope_t(design_t& design, std::string_view name) : operation_((endActiveTool(design), name)) {}

 private:
  operation_scope_t operation_;
};

// As "Move(GND)"; the bare name for what belongs to no net.
std::string netOperationName(std::string_view name, const net_t* net);

}  // namespace kavit
