#include "runtime/program/user_interface.h"

#include <ctime>
#include <utility>

#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/signals.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_request.h"

namespace kavit {

namespace {

user_interface_t silent;
user_interface_t* inUse = &silent;

int operationDepth = 0;
bool interruptedFlag = false;  // the user wants the running operation to stop
std::time_t lastRefresh = 0;

}  // namespace

user_interface_t& userInterface() {
  return *inUse;
}

user_interface_scope_t::user_interface_scope_t(user_interface_t& ui) : previous_(inUse) {
  inUse = &ui;
}

user_interface_scope_t::~user_interface_scope_t() {
  inUse = previous_;
}

interrupt_scope_t::interrupt_scope_t() {
  if (operationDepth++ == 0)
    interruptedFlag = false;  // an answer given between commands was for the last one
}

interrupt_scope_t::~interrupt_scope_t() {
  if (--operationDepth == 0) interruptedFlag = false;
}

user_request_t::user_request_t()
    : depthBefore_(std::exchange(operationDepth, 1)),
      answeredBefore_(std::exchange(interruptedFlag, false)) {}

user_request_t::~user_request_t() {
  operationDepth = depthBefore_;
  interruptedFlag = answeredBefore_;
}

void showMessage(int number, std::string_view defaultText, message_kind_t kind) {
  userInterface().showMessage(kind, number, MIOgetMessage(number, defaultText));
}

bool checkInterrupt() {
  const std::time_t now = std::time(nullptr);
  if (now - lastRefresh > 1) {
    lastRefresh = now;
    userInterface().refresh();
  }
  // Nobody can be asked in a batch run, and no later step of the job may begin.
  if (programOptions().batch) return stopRequested();
  if (takeStopRequest()) interruptedFlag = userInterface().confirmStop();
  return interruptedFlag;
}

bool wasInterrupted() {
  return programOptions().batch ? stopRequested() : interruptedFlag;
}

}  // namespace kavit
