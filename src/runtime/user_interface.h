// How a program speaks to its user. Tools, router and checks call these; the default is silent, batch mode
// writes to the status file, tests record, the editor shows windows.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

class user_interface_t {
 public:
  virtual ~user_interface_t() = default;

  // The name of the running operation, shown in the message line. Operations nest.
  virtual void pushOperationName(std::string_view) {}
  virtual void setOperationName(std::string_view) {}
  virtual void popOperationName() {}

  virtual void setBusy(bool) {}
  virtual void suspendRedraw() {}
  virtual void resumeRedraw() {}

  // A numbered message of a tool. The text comes from the message catalogue.
  virtual void showMessage(int /*number*/, std::string_view /*text*/) {}
  // A failure: the editor's log line, the batch run's error record.
  virtual void showFailure(std::string_view) {}
  // A yes/no question. Nobody there means no.
  virtual bool ask(int /*number*/, std::string_view /*text*/) { return false; }

  // Keeps the display alive during long operations; called at most once a second.
  virtual void refresh() {}
  // A terminate signal has arrived: is the running operation to stop?
  virtual bool confirmStop() { return true; }
};

// The one in use. Never null.
user_interface_t& userInterface();

// Puts another user interface in place for as long as the scope lasts.
class user_interface_scope_t {
 public:
  explicit user_interface_scope_t(user_interface_t& ui);
  user_interface_scope_t(const user_interface_scope_t&) = delete;
  user_interface_scope_t& operator=(const user_interface_scope_t&) = delete;
  ~user_interface_scope_t();

 private:
  user_interface_t* previous_;
};

// A running command: names itself, sets the busy state and keeps the display from redrawing until it ends.
class operation_scope_t {
 public:
  explicit operation_scope_t(std::string_view name);
  operation_scope_t(const operation_scope_t&) = delete;
  operation_scope_t& operator=(const operation_scope_t&) = delete;
  ~operation_scope_t();
};

// Fetches a numbered message from the catalogue, or its built-in default, and shows it.
void showMessage(int number, std::string_view defaultText);

// True while the running operation is to stop. Long loops ask once per step; it costs next to nothing.
bool checkInterrupt();

}  // namespace kavit
