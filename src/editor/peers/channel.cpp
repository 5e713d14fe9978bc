/*
 * Carries texts between this program and its peers over two inherited pipe descriptors. Opening
 * the channel puts the input descriptor under the watch of the screen's event loop, and from then
 * on every wake-up reads a packet and either hands it to whenReceived or sends it on to the peer
 * it is addressed to. receiveUntil drives the same reading by polling. A read error or a failed
 * write to a single peer ends the listening and is told through whenLost.
 */
#include "editor/peers/channel.h"

#include <poll.h>
#include <utility>

#include "editor/peers/message_table.h"
#include "editor/product.h"
#include "runtime/program/log.h"
#include "screen/messages.h"

namespace kavit::editor {

namespace {

// What peers may call this program, whatever the name of its channel.
constexpr std::string_view PROGRAM_IDENTITY = "kavit";

}  // namespace

channel_t::~channel_t() {
  // The watch calls back into this object, so it must be gone before the object is. whenLost is
  // not called here, as it would be by stopListening.
  if (listening_) screen::unwatchDescriptor(inherited_->inFd);
  if (channel_) MCScloseChannel(*channel_);
}

mcs_error_t channel_t::CEDopenComms() {
  trace.read();
  // An inFd of -1 means that there is no pipe, which is a success, while any other negative
  // descriptor is an error. CEDhaveComms is still true after that, but channel_ stays empty, so
  // sends end in the second check, in CEDsendToChannel.
  if (!inherited_ || inherited_->inFd == -1) return MCS_OK;
  if (inherited_->inFd < 0 || inherited_->outFd < 0) return MCS_BAD_Z_ARGUMENT;
  const auto tellError = [this](mcs_error_t code, int channel, std::string_view text) {
    if (trace.on && code != MCS_NO_Z_ARGUMENT)
      logFprintf(stderr, "MCS Comms Error handler: %d %d %s\n", code, channel, std::string(text).c_str());
  };
  int opened = -1;
  const mcs_error_t result = MCSopenChannel(inherited_->name, std::string(GLANCER), inherited_->inFd,
                                            inherited_->outFd, tellError, opened);
  if (result != MCS_OK) return result;
  channel_ = opened;
  listening_ = true;
  screen::watchDescriptor(inherited_->inFd, [this] { CEDreceiveMessage(); });
  return MCS_OK;
}

void channel_t::stopListening() {
  // The exchange lets only the first call through, so whenLost runs once even if a failed write
  // and a failed read both lead here. whenLost must be set by then, since calling an empty
  // std::function throws. channel_ stays open, so texts can still be sent.
  if (!std::exchange(listening_, false)) return;
  screen::unwatchDescriptor(inherited_->inFd);
  whenLost();
}

void channel_t::receiveUntil(const std::function<bool()>& isEnough, std::chrono::milliseconds patience) {
  using namespace std::chrono;
  // The deadline is fixed once, so arriving packets do not prolong the wait: with a patience of
  // 500 ms and a packet after 200, the next poll gets at most 300.
  const steady_clock::time_point end = steady_clock::now() + patience;
  while (listening_ && !isEnough()) {
    const int left = static_cast<int>(duration_cast<milliseconds>(end - steady_clock::now()).count());
    pollfd input{inherited_->inFd, POLLIN, 0};
    // The check of the time must come before the poll, which takes a negative timeout as endless.
    // A failed poll, for instance one interrupted by a signal, ends the wait early just as a
    // timeout does.
    if (left <= 0 || ::poll(&input, 1, left) <= 0) return;
    CEDreceiveMessage();
  }
}

mcs_error_t channel_t::CEDsendMessage(std::string_view to, const std::string& text) {
  const std::string receiver(to);
  if (!CEDhaveComms()) {
    if (trace.traces(text))
      logPrintf("MCS %s : No gl comms, failed to send %s to %s\n", PRODUCT_NAME, text.c_str(),
                receiver.c_str());
    return MCS_OK;
  }
  const mcs_error_t result = CEDsendToChannel(receiver, text);
  if (result != MCS_OK && trace.traces(text))
    logPrintf("\nMCS %s : Not sent message %s to %s (status %d)\n", PRODUCT_NAME, text.c_str(),
              receiver.c_str(), result);
  return result;
}

mcs_error_t channel_t::CEDsendToChannel(const std::string& to, const std::string& text) {
  const bool traced = trace.traces(text);
  if (traced)
    logPrintf("\nMCS %s : PARENT_SENDING message of '%s' to %s", PRODUCT_NAME, text.c_str(), to.c_str());
  if (!channel_) {
    if (traced)
      logPrintf("\nMCS %s : Not sent message %s to %s (NO COMMS)\n", PRODUCT_NAME, text.c_str(), to.c_str());
    return MCS_OK;
  }
  // Texts that CEDreceiveMessage sends on also carry this program's channel name as their sender.
  const mcs_error_t result = MCSsendMessage(*channel_, to, inherited_->name, text);
  if (result != MCS_OK)
    logPrintf("\nMCS %s : Not sent message %s to %s\n", PRODUCT_NAME, text.c_str(), to.c_str());
  if (result == MCS_WRITE_FAILED) stopListening();  // nobody will answer what nobody hears
  return result;
}

mcs_error_t channel_t::CEDbroadcast(const std::string& text) {
  if (!channel_) {
    if (trace.traces(text))
      logPrintf("MCS %s : No gl comms, failed to broadcast %s\n", PRODUCT_NAME, text.c_str());
    return MCS_OK;
  }
  logPrintf("%s\n", text.c_str());
  return MCSsendMessageAll(*channel_, text);
}

// One message at most, so that a loop which it ends takes no more.
void channel_t::CEDreceiveMessage() {
  std::optional<mcs_message_t> packet;
  if (const mcs_error_t result = MCSreadAvailable(*channel_, packet); result != MCS_OK) {
    if (trace.traces(""))
      logPrintf("\nMCS %s : FAILED (status %d) TO RECEIVE '' from  to \n", PRODUCT_NAME, result);
    return stopListening();
  }
  // A read can succeed without yielding a packet. That is no loss, and listening goes on.
  if (!packet) return;
  if (trace.traces(packet->text))
    logPrintf("\nMCS %s : RECEIVED '%s' from %s to %s\n", PRODUCT_NAME, packet->text.c_str(),
              packet->from.c_str(), packet->to.c_str());
  if (packet->to == inherited_->name || packet->to == PROGRAM_IDENTITY)
    whenReceived(packet->text, packet->from);
  else
    CEDsendToChannel(packet->to, packet->text);
}

}  // namespace kavit::editor
