#include "runtime/system/pipe_messages.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <memory>
#include <unistd.h>
#include <utility>

#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "runtime/text/characters.h"

namespace kavit {

namespace {

constexpr std::string_view DEFAULT_PEER = "GLNCR";

// A packet: the sender's name in 20 columns, '@', the length of the receiver's name in 4, '@', the length of
// the message in 4, '@', then the receiver's name, '@' and the message.
constexpr size_t RECEIVER_LENGTH_AT = 21;
constexpr size_t MESSAGE_LENGTH_AT = 26;
constexpr size_t HEADER_LENGTH = 31;

struct registration_t {
  std::string message;
  int id;
};

struct mcs_channel_t {
  std::string localName;
  std::string remoteName;
  int inFd;
  int outFd;
  mcs_error_callback_t callback;
  std::vector<registration_t> registered;  // the newest last
  bool held = false;
  std::deque<mcs_message_t> queue;  // the oldest first
  std::string arriving{};           // the start of a packet
};

struct pipes_t {
  bool initialised = false;
  bool everInitialised = false;
  bool tracing = false;
  int depth = 0;
  mcs_error_callback_t callback = MCSdefaultErrorHandler;
  std::vector<std::unique_ptr<mcs_channel_t>> channels;  // null for a free slot
};

pipes_t& pipes() {
  static pipes_t instance;
  return instance;
}

mcs_channel_t* openChannel(int channel) {
  auto& channels = pipes().channels;
  return channel >= 0 && static_cast<size_t>(channel) < channels.size()
             ? channels[static_cast<size_t>(channel)].get()
             : nullptr;
}

// Calls use each other; a failure is reported by the outermost alone.
class call_t {
 public:
  explicit call_t(int channel = -1) : channel_(channel) { ++pipes().depth; }
  call_t(const call_t&) = delete;
  call_t& operator=(const call_t&) = delete;
  ~call_t() { --pipes().depth; }

  mcs_error_t end(mcs_error_t code) const {
    if (code == MCS_OK || pipes().depth > 1) return code;
    const mcs_channel_t* channel = openChannel(channel_);
    // A copy: the callback may close the channel.
    mcs_error_callback_t callback = channel ? channel->callback : pipes().callback;
    callback(code, channel_, MCSerrorText(code));
    return code;
  }

 private:
  int channel_;
};

template <class... Arguments>
void trace(const char* format, const Arguments&... arguments) {
  if (!pipes().tracing) return;
  logPrintf("%s : ", "MCS");
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
  logPrintf(format, arguments...);
#pragma GCC diagnostic pop
}

std::string_view firstWord(std::string_view message) {
  auto end = std::find_if(message.begin(), message.end(), isSpace);
  return message.substr(0, static_cast<size_t>(end - message.begin()));
}

int idOf(const mcs_channel_t& channel, std::string_view message) {
  for (auto each = channel.registered.rbegin(); each != channel.registered.rend(); ++each)
    if (each->message == firstWord(message)) return each->id;
  return -1;
}

}  // namespace

// --- Packets ----------------------------------------------------------------------------------------------

namespace {

// A length of the header; 0 when there is none.
size_t lengthAt(const std::string& header, size_t column) {
  return static_cast<size_t>(std::max(std::atoi(header.substr(column, 4).c_str()), 0));
}

// Of the whole packet; none when this is no header.
std::optional<size_t> packetLength(const std::string& header) {
  for (size_t column : {RECEIVER_LENGTH_AT - 1, MESSAGE_LENGTH_AT - 1, HEADER_LENGTH - 1})
    if (header[column] != '@') return std::nullopt;
  const size_t receiver = lengthAt(header, RECEIVER_LENGTH_AT), text = lengthAt(header, MESSAGE_LENGTH_AT);
  const size_t whole = HEADER_LENGTH + receiver + 1 + text;
  return receiver == 0 || text == 0 || whole > MCS_MAX_MSGLEN ? std::nullopt : std::optional(whole);
}

// Pipes hand over a packet in pieces when the peer writes it so. This adds one piece to what has come.
mcs_error_t receivePiece(int fd, std::string& packet, std::optional<mcs_message_t>& message) {
  const size_t known = packet.size();
  packet.resize(known < HEADER_LENGTH ? HEADER_LENGTH : packetLength(packet).value_or(known));
  const ssize_t count = ::read(fd, packet.data() + known, packet.size() - known);
  packet.resize(known + static_cast<size_t>(std::max<ssize_t>(count, 0)));
  if (count < 0 && errno == EINTR) return MCS_OK;
  if (count <= 0) return known == 0 || known == HEADER_LENGTH ? MCS_PIPE_BROKEN : MCS_READ_FAILED;
  if (packet.size() < HEADER_LENGTH) return MCS_OK;

  const std::optional<size_t> length = packetLength(packet);
  if (!length) return MCS_READ_FAILED;
  if (packet.size() < *length) return MCS_OK;
  const std::string whole = packet;
  packet.clear();
  const size_t receiver = lengthAt(whole, RECEIVER_LENGTH_AT);
  if (whole[HEADER_LENGTH + receiver] != '@') return MCS_READ_FAILED;
  message = {.to = whole.substr(HEADER_LENGTH, receiver),
             .from = whole.substr(0, std::min(whole.find(' '), MCS_MAX_NAMELEN)),
             .text = whole.substr(HEADER_LENGTH + receiver + 1)};
  return MCS_OK;
}

mcs_error_t receivePacket(int fd, mcs_message_t& message) {
  std::string packet;
  std::optional<mcs_message_t> whole;
  while (!whole)
    if (mcs_error_t result = receivePiece(fd, packet, whole); result != MCS_OK) return result;
  message = std::move(*whole);
  return MCS_OK;
}

}  // namespace

mcs_error_t MCStransmit(int fd, const std::string& to, const std::string& from, const std::string& message) {
  require(fd >= 0 && !to.empty() && !from.empty());
  call_t call;
  trace("MCStransmit(fd=<%d>, to=<%s>, from=<%s>, message=<%s>)\n", fd, to.c_str(), from.c_str(),
        message.c_str());
  if (!pipes().initialised) return call.end(MCS_NOT_INITIALISED);
  if (to.size() > MCS_MAX_NAMELEN || from.size() > MCS_MAX_NAMELEN) return call.end(MCS_NAME_TOO_LONG);
  if (HEADER_LENGTH + to.size() + 1 + message.size() > MCS_MAX_MSGLEN) return call.end(MCS_MESSAGE_TOO_LONG);
  char header[HEADER_LENGTH + 1];
  std::snprintf(header, sizeof header, "%-20s@%-4d@%-4d@", from.c_str(), static_cast<int>(to.size()),
                static_cast<int>(message.size()));
  return call.end(writeWhole(fd, header + to + '@' + message) ? MCS_OK : MCS_WRITE_FAILED);
}

mcs_error_t MCSreceive(int fd, mcs_message_t& message) {
  require(fd >= 0);
  call_t call;
  if (!pipes().initialised) return call.end(MCS_NOT_INITIALISED);
  if (mcs_error_t result = receivePacket(fd, message); result != MCS_OK) return call.end(result);
  trace("MCSreceive (leaving) (fd=<%d>, to=<%s>, from=<%s>, message=<%s>)\n", fd, message.to.c_str(),
        message.from.c_str(), message.text.c_str());
  return MCS_OK;
}

// --- Start and end ----------------------------------------------------------------------------------------

mcs_error_t MCScommsInit(mcs_error_callback_t callback) {
  call_t call;
  pipes_t& mcs = pipes();
  mcs.tracing = environmentVariable("mcs_comms_debug") == "YES";
  trace("MCScommsInit()\n");
  if (mcs.everInitialised) return call.end(MCS_INITIALISED_BEFORE);
  if (callback) mcs.callback = std::move(callback);
  mcs.initialised = mcs.everInitialised = true;
  return MCS_OK;
}

mcs_error_t MCScommsDeInit() {
  call_t call;
  trace("MCScommsDeInit()\n");
  for (size_t i = 0; i < pipes().channels.size(); ++i) {
    if (!pipes().channels[i]) continue;
    if (mcs_error_t result = MCScloseChannel(static_cast<int>(i)); result != MCS_OK) return call.end(result);
  }
  pipes().initialised = false;
  return MCS_OK;
}

void MCSversionLine() {
  logPrintf("   %-14s  %3s.%s.%s\n", "MCS", "3", "0", "");
}

mcs_error_t MCSgetZArg(std::vector<std::string>& words, mcs_peer_t& peer) {
  call_t call;
  auto word = std::find_if(words.begin(), words.end(),
                           [](const std::string& each) { return each.starts_with("-z"); });
  if (word == words.end()) return call.end(MCS_NO_Z_ARGUMENT);
  mcs_error_t result = MCSparseZArg(word->substr(2), peer);
  if (result == MCS_OK) words.erase(word);
  return call.end(result);
}

mcs_error_t MCSparseZArg(const std::string& text, mcs_peer_t& peer) {
  call_t call;
  char name[MCS_MAX_NAMELEN + 1];
  mcs_peer_t parsed;
  if (std::sscanf(text.c_str(), "%d:%d:%20s", &parsed.inFd, &parsed.outFd, name) != 3)
    return call.end(MCS_BAD_Z_ARGUMENT);
  parsed.name = name;
  peer = parsed;
  return MCS_OK;
}

// --- Channels ---------------------------------------------------------------------------------------------

mcs_error_t MCSopenChannel(const std::string& localName, const std::string& remoteName, int inFd, int outFd,
                           mcs_error_callback_t callback, int& channel) {
  require(!localName.empty() && inFd >= 0 && outFd >= 0);
  call_t call;
  trace("MCSopenChannel(inFd=<%d>, outFd=<%d>, localName=<%s>, remoteName=<%s>)\n", inFd, outFd,
        localName.c_str(), remoteName.c_str());
  channel = -1;
  if (localName.size() > MCS_MAX_NAMELEN || remoteName.size() > MCS_MAX_NAMELEN)
    return call.end(MCS_NAME_TOO_LONG);
  auto& channels = pipes().channels;
  size_t slot = channels.size();
  for (size_t i = 0; i < channels.size(); ++i)
    if (!channels[i]) slot = i;
  if (slot == channels.size()) channels.emplace_back();
  channels[slot] = std::make_unique<mcs_channel_t>(
      mcs_channel_t{localName,
                    remoteName.empty() ? std::string(DEFAULT_PEER) : remoteName,
                    inFd,
                    outFd,
                    callback ? std::move(callback) : pipes().callback,
                    {},
                    false,
                    {}});
  channel = static_cast<int>(slot);
  return MCS_OK;
}

mcs_error_t MCScloseChannel(int channel) {
  call_t call(channel);
  trace("MCScloseChannel(channel=<%d>)\n", channel);
  if (!openChannel(channel)) return call.end(MCS_BAD_CHANNEL);
  mcs_error_t result = call.end(MCSreleaseChannel(channel));
  pipes().channels[static_cast<size_t>(channel)].reset();
  return result;
}

mcs_error_t MCScheckChannel(int channel) {
  return openChannel(channel) ? MCS_OK : MCS_BAD_CHANNEL;
}

int MCSchannelOfFd(int fd) {
  int channel = static_cast<int>(pipes().channels.size()) - 1;
  while (channel >= 0 && !(openChannel(channel) && openChannel(channel)->inFd == fd)) --channel;
  return channel;
}

mcs_error_t MCSholdChannel(int channel) {
  call_t call(channel);
  mcs_channel_t* open = openChannel(channel);
  if (!open) return call.end(MCS_BAD_CHANNEL);
  open->held = true;
  return MCS_OK;
}

mcs_error_t MCSreleaseChannel(int channel) {
  call_t call(channel);
  mcs_channel_t* open = openChannel(channel);
  if (!open) return call.end(MCS_BAD_CHANNEL);
  open->held = false;
  mcs_error_t result = MCS_OK;
  for (const mcs_message_t& each : std::exchange(open->queue, {}))
    if (result == MCS_OK) result = MCStransmit(open->outFd, each.to, each.from, each.text);
  return call.end(result);
}

// --- Messages of a channel --------------------------------------------------------------------------------

mcs_error_t MCSsendMessage(int channel, std::string to, std::string from, const std::string& message) {
  require(!message.empty());
  call_t call(channel);
  mcs_channel_t* open = openChannel(channel);
  if (!open) return call.end(MCS_BAD_CHANNEL);
  if (to.empty()) to = open->remoteName;
  if (from.empty()) from = open->localName;
  trace("MCSsendMessage(channel=<%d>, to=<%s>, from=<%s>, message=<%s>)\n", channel, to.c_str(), from.c_str(),
        message.c_str());
  if (!open->held) return call.end(MCStransmit(open->outFd, to, from, message));
  open->queue.push_back({std::move(to), std::move(from), message});
  return MCS_OK;
}

mcs_error_t MCSsendMessageAll(int channel, const std::string& message) {
  trace("MCSsendMessage(channel=<%d>, message=<%s>)\n", channel, message.c_str());
  return MCSsendMessage(channel, "ALL", {}, message);
}

mcs_error_t MCSreadMessage(int channel, mcs_message_t& message) {
  call_t call(channel);
  const mcs_channel_t* open = openChannel(channel);
  if (!open) return call.end(MCS_BAD_CHANNEL);
  if (mcs_error_t result = MCSreceive(open->inFd, message); result != MCS_OK) return call.end(result);
  message.id = idOf(*open, message.text);
  trace("MCSreadMessage (leaving) (channel=<%d>, to=<%s>, from=<%s>, message=<%s>, msgID=<%d>)\n", channel,
        message.to.c_str(), message.from.c_str(), message.text.c_str(), message.id);
  return MCS_OK;
}

mcs_error_t MCSreadAvailable(int channel, std::optional<mcs_message_t>& message) {
  call_t call(channel);
  mcs_channel_t* open = openChannel(channel);
  if (!open) return call.end(MCS_BAD_CHANNEL);
  const mcs_error_t result = receivePiece(open->inFd, open->arriving, message);
  if (message) message->id = idOf(*open, message->text);
  return call.end(result);
}

mcs_error_t MCSsetMessageID(int channel, const std::string& message, int id) {
  require(id >= 0);
  call_t call(channel);
  trace("MCSsetMessageID(channel=<%d>, message=<%s>, msgID=<%d>)\n", channel, message.c_str(), id);
  mcs_channel_t* open = openChannel(channel);
  if (!open) return call.end(MCS_BAD_CHANNEL);
  open->registered.push_back({message, id});
  return MCS_OK;
}

mcs_error_t MCSmessageID(int channel, std::string_view message, int& id) {
  call_t call(channel);
  trace("MCSmessageID (channel=<%d>, message=<%s>)\n", channel, std::string(message).c_str());
  const mcs_channel_t* open = openChannel(channel);
  id = open ? idOf(*open, message) : -1;
  return call.end(open ? MCS_OK : MCS_BAD_CHANNEL);
}

mcs_error_t MCSregisterMessage(int channel, const std::string& message, int id) {
  call_t call(channel);
  trace("MCSregisterMessage(channel=<%d>, message=<%s>, msgID=<%d>)\n", channel, message.c_str(), id);
  mcs_error_t result = MCSsendMessage(channel, {}, {}, "REGISTER " + message);
  if (result == MCS_OK) result = MCSsetMessageID(channel, message, id);
  return call.end(result);
}

// --- Words in a message -----------------------------------------------------------------------------------

std::string MCSquoteArg(const std::string& word) {
  const auto needsQuotes = [](char c) { return isSpace(c) || c == '"' || c == '\\'; };
  if (!word.empty() && std::ranges::none_of(word, needsQuotes)) return word;
  std::string quoted = "\"";
  for (char c : word) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted += '"';
}

mcs_error_t MCSpackMessage(const std::vector<std::string>& words, std::string& message) {
  call_t call;
  trace("MCSpackMessage(argc=<%d>)\n", static_cast<int>(words.size()));
  message.clear();
  for (size_t i = 0; i < words.size(); ++i) {
    if (i > 0) message += ' ';
    message += MCSquoteArg(words[i]);
    if (message.size() > MCS_MAX_MSGLEN) return call.end(MCS_MESSAGE_TOO_LONG);
  }
  return MCS_OK;
}

std::vector<std::string> MCSunPackMessage(std::string_view message) {
  trace("MCSunPackMessage(message=<%s>)\n", std::string(message).c_str());
  std::vector<std::string> words;
  for (size_t at = 0; at < message.size(); ++at) {
    if (isSpace(message[at])) continue;
    std::string& word = words.emplace_back();
    if (message[at] == '"') {
      for (++at; at < message.size() && message[at] != '"'; ++at) {
        if (message[at] == '\\' && at + 1 < message.size()) ++at;
        word += message[at];
      }
    } else {
      for (; at < message.size() && !isSpace(message[at]); ++at) word += message[at];
    }
  }
  return words;
}

// --- Reports ----------------------------------------------------------------------------------------------

std::string_view MCSerrorText(int code) {
  static constexpr std::array<std::string_view, 11> TEXTS = {
      "No problem at all",
      "Name string too long",
      "Message/packet too long",
      "Failed to write to pipe",
      "Pipe broken",
      "Failed to read from pipe",
      "Can only initialise MCS once",
      "Not initialised",
      "Bad -z invocation argument",
      "Invalid channel number",
      "Malloc/realloc failed",
  };
  return code >= 0 && static_cast<size_t>(code) < TEXTS.size() ? TEXTS[static_cast<size_t>(code)]
                                                               : "Unknown error";
}

void MCSdefaultErrorHandler(mcs_error_t code, int channel, std::string_view text) {
  int length = static_cast<int>(text.size());
  if (channel == -1)
    logFprintf(stderr, "%s ERROR : Code %d = <%.*s>\n", "MCS", code, length, text.data());
  else
    logFprintf(stderr, "%s ERROR : Channel %d, Code %d = <%.*s>\n", "MCS", channel, code, length,
               text.data());
}

}  // namespace kavit
