// Framed text messages between kavit and a peer program over a pair of inherited pipes. A channel has a local
// and a remote name, ids for the message names it knows, and can hold back what is sent for a while.
// Every failure is a result code, reported once to the channel's error callback.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kavit {

constexpr size_t MCS_MAX_MSGLEN = 2000;  // of a packet, and of a packed argument list
constexpr size_t MCS_MAX_NAMELEN = 20;

enum mcs_error_t : int {
  MCS_OK = 0,
  MCS_NAME_TOO_LONG = 1,
  MCS_MESSAGE_TOO_LONG = 2,
  MCS_WRITE_FAILED = 3,
  MCS_PIPE_BROKEN = 4,
  MCS_READ_FAILED = 5,  // also a malformed packet; the caller then normally closes the channel
  MCS_INITIALISED_BEFORE = 6,
  MCS_NOT_INITIALISED = 7,
  MCS_BAD_Z_ARGUMENT = 8,
  MCS_BAD_CHANNEL = 9,
  MCS_NO_MEMORY = 10,
  MCS_NO_Z_ARGUMENT = 11,
};
std::string_view MCSerrorText(int code);

// The channel is -1 for failures that belong to none.
using mcs_error_callback_t = std::function<void(mcs_error_t code, int channel, std::string_view text)>;
void MCSdefaultErrorHandler(mcs_error_t code, int channel, std::string_view text);

struct mcs_message_t {
  std::string to;
  std::string from;
  std::string text;
  int id = -1;  // of its first word, when the channel knows that
};

// Once per run. Prints each call on the log when the environment variable mcs_comms_debug is YES.
mcs_error_t MCScommsInit(mcs_error_callback_t callback = {});
mcs_error_t MCScommsDeInit();
void MCSversionLine();  // on the log

// What a parent process passes as the word -zIN:OUT:NAME: two descriptors and a name.
struct mcs_peer_t {
  int inFd = -1;
  int outFd = -1;
  std::string name;
};
// Takes the word out of the command line.
mcs_error_t MCSgetZArg(std::vector<std::string>& words, mcs_peer_t& peer);
mcs_error_t MCSparseZArg(const std::string& text, mcs_peer_t& peer);

// An empty remote name stands for the default peer, an empty callback for the one of MCScommsInit.
mcs_error_t MCSopenChannel(const std::string& localName, const std::string& remoteName, int inFd, int outFd,
                           mcs_error_callback_t callback, int& channel);
mcs_error_t MCScloseChannel(int channel);  // sends what is held; leaves the descriptors open
mcs_error_t MCScheckChannel(int channel);  // MCS_BAD_CHANNEL unless it is open
// The last open channel that reads from the descriptor, or -1.
int MCSchannelOfFd(int fd);

mcs_error_t MCSholdChannel(int channel);
mcs_error_t MCSreleaseChannel(int channel);

// An empty receiver or sender stands for the channel's remote or local name.
mcs_error_t MCSsendMessage(int channel, std::string to, std::string from, const std::string& message);
mcs_error_t MCSsendMessageAll(int channel, const std::string& message);
mcs_error_t MCSreadMessage(int channel, mcs_message_t& message);
// For a descriptor that is known to be readable; it never waits. It reads no further than the end of a
// packet, and keeps what it has got until that is whole.
mcs_error_t MCSreadAvailable(int channel, std::optional<mcs_message_t>& message);

// Message names are known by their first word; the latest registration counts.
mcs_error_t MCSsetMessageID(int channel, const std::string& message, int id);
mcs_error_t MCSmessageID(int channel, std::string_view message, int& id);
mcs_error_t MCSregisterMessage(int channel, const std::string& message, int id);  // tells the peer, too

// One message text from a list of words, and back.
std::string MCSquoteArg(const std::string& word);
mcs_error_t MCSpackMessage(const std::vector<std::string>& words, std::string& message);
std::vector<std::string> MCSunPackMessage(std::string_view message);

// One packet on a descriptor.
mcs_error_t MCStransmit(int fd, const std::string& to, const std::string& from, const std::string& message);
mcs_error_t MCSreceive(int fd, mcs_message_t& message);

}  // namespace kavit
