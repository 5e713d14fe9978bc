#include "editor/peers/peers.h"

#include <exception>
#include <utility>

#include "design/design.h"
#include "device/viewports/view_control.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/user.h"
#include "editor/product.h"
#include "editor/windows/main_window.h"
#include "runtime/program/log.h"
#include "runtime/scoped_value.h"
#include "uif/windows.h"

namespace kavit::editor {

namespace {

// Stands for the sender in a message that comes back.
constexpr std::string_view OWN_PLACEHOLDER = "trebuck";
constexpr message_t ACKNOWLEDGEMENT = message("AckMessage");

constexpr const char* RESIDENT_ATNS[] = {
    "CEDcatchUndo",
    "CEDcatchUndoStart",
    "CEDcatchUndoEnd",
    "CEDcatchRedo",
    "CEDcatchUndoGetNextLevel",
    "CEDcatchUndoGetThisLevel",
    "CEDcatchUndoLevel",
    "CEDGLopen",
    "CEDgetPID",
    "CEDtextBoxStart",
    "CEDtextBoxEnd",
    "CEDsyncRequest",
    "CEDdeiconise",
    "CEDGLgroup",
    "CEDcatchUndoNames",
    "CEDmacroControl",
    "CEDdefineMacroResponse",
    "CEDexecuteMacroResponse",
    "CEDcouldOpenMacroResponse",
    "CEDcloseMacroResponse",
    "CEDterminateMacro",
};

view_id mainViewport() {
  view_id viewport = 0;
  UIFgetVp(MAIN_WINDOW, viewport);
  return viewport;
}

}  // namespace

peers_t::peers_t(editor_t& editor)
    : channel(editor.options.channel),
      undo(editor),
      macros(editor),
      selection(editor),
      editor_(editor),
      interpreter_(*editor.interpreter) {
  CEDsetInvokedCombined(editor.options.combined);
  channel.whenReceived = [this](const std::string& text, const std::string& sender) {
    CEDraiseMessageEvent(text, sender);
  };
  channel.whenLost = [this] { workOnAlone(); };
}

void peers_t::CEDsetInvokedCombined(bool combined) {
  combined_ = editor_.design.options.combined = combined;
}

// A failure on its way up waits for nobody.
bool peers_t::talksToPeers() const {
  return combined_ && channel.isListening() && std::uncaught_exceptions() == 0;
}

void peers_t::workOnAlone() {
  if (!combined_) return;
  logPrintf("The other programs no longer answer; %s works on alone\n", PRODUCT_NAME);
  CEDsetInvokedCombined(false);
  for (const std::string& atn : std::vector(waits_)) interpreter_.UICkillEtnsOf(atn);
  undo.forgetPeers();
  interpreter_.macros().UICclearMacroLock();
  UIFupdateWindow(GRAPHICS_WINDOW);
  editor_.application->UICloopNotify();
}

// --- Sending ---

bool peers_t::send(std::string_view peer, peer_message_t outgoing) {
  if (!talksToPeers()) {
    if (definitionOf(outgoing.row).traits & SENDER) outgoing.values.push_back(uic::toValue(OWN_PLACEHOLDER));
    return interpreter_.UICevent(eventOf(outgoing.row), outgoing.values) & uic::HANDLED;
  }
  if (CEDsendFormatted(peer, outgoing) == MCS_OK) return true;
  if (isWaiting()) interpreter_.UICkillEtnsOf(std::string(waits_.back()));  // its question was never put
  return false;
}

mcs_error_t peers_t::CEDsendFormatted(std::string_view peer, const peer_message_t& outgoing) {
  const std::string text = formatMessage(interpreter_, outgoing);
  const mcs_error_t result = channel.CEDsendMessage(peer, text);
  if (result != MCS_OK && channel.trace.on)
    logPrintf("Error : could not handle MCS message '%s'\n", text.c_str());
  return result;
}

void peers_t::sendAck(const std::string& sender, int code) {
  traceAck(formatted("sendAck %d from %s", code, sender.c_str()));
  CEDsendAckMessage(code, sender);
}

void peers_t::CEDsendAckMessage(int code, const std::string& sender) {
  const char* from = sender.c_str();
  if (code == eventOf(ACKNOWLEDGEMENT))
    return traceAck(formatted("event %d is an ack message itself : not acking ( from %s )", code, from));
  if (code < uic::FIRST_PEER_EVENT || code >= uic::EVENT_COUNT) return;
  if (!talksToPeers()) {
    CEDsend(sender, ACKNOWLEDGEMENT, code);
    return;
  }
  const std::string name(MESSAGES[code - uic::FIRST_PEER_EVENT].name), text = "AckMessage " + name;
  traceAck(formatted("attempting to send ack message '%s' for %d from %s", text.c_str(), code, from));
  const bool sent = channel.CEDsendMessage(sender, text) == MCS_OK;
  traceAck(formatted("ack %s (%s) %d to %s", sent ? "sent" : "not sent", name.c_str(), code, from));
}

void peers_t::traceAck(const std::string& text) const {
  if (!channel.trace.on) return;
  const uic::output_t& stateLog = interpreter_.outputs().stateLog;
  (stateLog ? stateLog : uic::output_t::standardOutput()).print("%s : %s\n", PRODUCT_NAME, text.c_str());
}

// --- Receiving ---

void peers_t::CEDraiseMessageEvent(const std::string& text, const std::string& sender) {
  std::optional<peer_message_t> converted = CEDdispatchMessage(interpreter_, text, sender, channel.trace.on);
  if (!converted) {
    interpreter_.outputs().errors.print("Error : %s : Unknown message (%s) from %s !\n", PRODUCT_NAME,
                                        text.c_str(), sender.c_str());
  } else if (awaitsWindow_) {
    held_.push_back({text, std::move(*converted)});
  } else if (definitionOf(converted->row).traits & BETWEEN_OPERATIONS) {
    held_.push_back({text, std::move(*converted)});
    raiseHeldMessages();
  } else {
    raise({text, std::move(*converted)});
  }
}

int peers_t::awaitSharedWindow() {
  constexpr std::chrono::seconds PATIENCE{1};
  if (!talksToPeers()) return 0;
  const scoped_value_t awaiting(awaitsWindow_, true);
  channel.receiveUntil([this] { return holdsMessages(); }, PATIENCE);
  if (held_.empty() || held_.front().message.row != message("XwindowId")) return 0;
  const int window = uic::fromValue<int>(held_.front().message.values.front());
  held_.pop_front();
  return window;
}

void peers_t::raiseHeldMessages() {
  while (!held_.empty() && !isWaiting() && !editor_.user->isInOperation() &&
         !editor_.application->hasEnded()) {
    const received_t received = std::move(held_.front());
    held_.pop_front();
    raise(received);
  }
}

void peers_t::raise(const received_t& received) {
  if (!(interpreter_.UICevent(eventOf(received.message.row), received.message.values) & uic::HANDLED))
    interpreter_.outputs().errors.print("%s : Could not handle event '%s' !\n", PRODUCT_NAME,
                                        received.text.c_str());
}

// --- Waiting ---

peers_t::wait_t::wait_t(peers_t& peers, const std::string& atn)
    : peers_(peers), isForPeers_(peers.talksToPeers()) {
  if (isForPeers_) peers.waits_.push_back(atn);
}

peers_t::wait_t::~wait_t() {
  if (!isForPeers_) return;
  peers_.waits_.pop_back();
  peers_.editor_.application->UICloopNotify();  // macro, pointer and peers have had to wait
}

void peers_t::CEDstartAppEtns() {
  CEDstopAppEtns();
  for (const char* atn : RESIDENT_ATNS)
    residentEtns_.push_back(interpreter_.UICstartEtnIn("unique", "main", atn));
}

void peers_t::CEDstopAppEtns() {
  for (const int etn : std::exchange(residentEtns_, {})) interpreter_.UICkillEtn(etn);
}

// --- Event control ---

void peers_t::gainEventControl() {
  vclaimXEvents(mainViewport());
  CEDrefreshWindowWidgets();
  inControl_ = true;
  interpreter_.macros().UICclearMacroLock();
  undo.menusAreStale();
}

void peers_t::passEventControl(const std::string& peer) {
  interpreter_.macros().UICincMacroLock();
  vreleaseXEvents(mainViewport());
  inControl_ = false;
  giveEventControl(peer);
}

void peers_t::giveEventControl(const std::string& peer) {
  holder_ = peer;
  CEDsend(peer, message("GotControl"));
}

bool CEDiAmCombined(const editor_t& editor) {
  return editor.peers->isCombined();
}

bool CEDisInControl(const editor_t& editor) {
  return editor.peers->isInControl();
}

}  // namespace kavit::editor
