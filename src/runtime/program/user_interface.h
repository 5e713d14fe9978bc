// How a program speaks to its user. Tools, router and checks call these; the default is silent, batch mode
// writes to the status file, tests record, the editor shows windows.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace kavit {

// The first three come in a box. A note stands in the message line and, whole, in the log.
enum class message_kind_t { error, warning, information, note };

class user_interface_t {
 public:
  virtual ~user_interface_t() = default;

  // The name of the running operation, shown in the message line. Operations nest.
  virtual void pushOperationName(std::string_view) {}
  virtual void setOperationName(std::string_view) {}
  virtual void popOperationName() {}

  // Both nest. What changes while the redraw is suspended is shown by a repaint.
  virtual void setBusy(bool) {}
  virtual void suspendRedraw() {}
  virtual void resumeRedraw(bool /*repaint*/) {}

  // A numbered message of a tool. The text comes from the message catalogue.
  virtual void showMessage(message_kind_t, int /*number*/, std::string_view /*text*/) {}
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

// Work that the user can stop. The answer to stop holds until the outermost scope ends.
class interrupt_scope_t {
 public:
  interrupt_scope_t();
  interrupt_scope_t(const interrupt_scope_t&) = delete;
  interrupt_scope_t& operator=(const interrupt_scope_t&) = delete;
  ~interrupt_scope_t();
};

// Such work under the busy cursor.
class busy_scope_t {
 public:
  busy_scope_t() { userInterface().setBusy(true); }
  ~busy_scope_t() { userInterface().setBusy(false); }

 private:
  interrupt_scope_t interruptible_;
};

// A name in the message line.
class operation_name_t {
 public:
  explicit operation_name_t(std::string_view name) { userInterface().pushOperationName(name); }
  operation_name_t(const operation_name_t&) = delete;
  operation_name_t& operator=(const operation_name_t&) = delete;
  ~operation_name_t() { userInterface().popOperationName(); }
};

// A running operation: its name and the busy cursor.
class operation_scope_t {
 public:
  explicit operation_scope_t(std::string_view name) : name_(name) {}

 private:
  operation_name_t name_;
  busy_scope_t busy_;
};

// From so many changed items on, one repaint is quicker than drawing each.
constexpr size_t MANY_CHANGES = 10;

// Keeps the display from redrawing, if `pauses`, and repaints it in the end unless told otherwise.
class redraw_pause_t {
 public:
  explicit redraw_pause_t(bool pauses = true) : pauses_(pauses) {
    if (pauses_) userInterface().suspendRedraw();
  }
  redraw_pause_t(const redraw_pause_t&) = delete;
  redraw_pause_t& operator=(const redraw_pause_t&) = delete;
  ~redraw_pause_t() {
    if (pauses_) userInterface().resumeRedraw(repaint_);
  }

  void setRepaint(bool repaint) { repaint_ = repaint; }

 private:
  bool pauses_;
  bool repaint_ = true;
};

// Fetches a numbered message from the catalogue, or its built-in default, and shows it.
void showMessage(int number, std::string_view defaultText, message_kind_t kind = message_kind_t::warning);

// True while the running operation is to stop. Long loops ask once per step; it costs next to nothing.
bool checkInterrupt();

// Whether the user has stopped it. Asks nothing, so it is also for when the work is over.
bool wasInterrupted();

}  // namespace kavit
