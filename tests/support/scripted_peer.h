// The other end of an editor's channel: it writes packets, and reads what the editor has said.
#pragma once

#include <cstdio>
#include <fcntl.h>
#include <optional>
#include <poll.h>
#include <stdexcept>
#include <string>
#include <unistd.h>
#include <utility>
#include <vector>

#include "runtime/system/pipe_messages.h"

namespace kavit {

class scripted_peer_t {
 public:
  scripted_peer_t() {
    MCScommsInit([](mcs_error_t, int, std::string_view) {});
    // Index 0 is the reading end of a pipe and 1 the writing end. O_CLOEXEC keeps them out of
    // programs that are started meanwhile, where a spare writing end would hide the end of file.
    if (::pipe2(toEditor_, O_CLOEXEC) != 0 || ::pipe2(fromEditor_, O_CLOEXEC) != 0)
      throw std::runtime_error("no pipe");
  }
  scripted_peer_t(const scripted_peer_t&) = delete;
  scripted_peer_t& operator=(const scripted_peer_t&) = delete;
  ~scripted_peer_t() {
    for (const int end : {toEditor_[0], toEditor_[1], fromEditor_[0], fromEditor_[1]}) ::close(end);
  }

  // For the editor's options, or its word -z.
  mcs_peer_t editorsEnd() const { return {toEditor_[0], fromEditor_[1], "router"}; }

  // The header has 20 + 1 + 4 + 1 + 4 + 1 = 31 characters, and the 32nd takes the terminator of
  // snprintf() until resize() cuts it off. That width holds for a sender of up to 20 characters
  // and for lengths up to 9999.
  static std::string packet(const std::string& text, const std::string& from = "quillan",
                            const std::string& to = "router") {
    std::string header(32, ' ');
    header.resize(std::snprintf(header.data(), header.size(), "%-20s@%-4zu@%-4zu@", from.c_str(), to.size(),
                                text.size()));
    return header + to + "@" + text;
  }
  void write(const std::string& bytes) const {
    if (::write(toEditor_[1], bytes.data(), bytes.size()) < 0) throw std::runtime_error("nobody reads");
  }
  void say(const std::string& text, const std::string& from = "quillan") const { write(packet(text, from)); }
  // The editor can read what is left and then meets the end of file. The -1 keeps the destructor
  // from closing a number that may have been reused, and makes a later write() throw.
  void die() { ::close(std::exchange(toEditor_[1], -1)); }

  // Empty both when nothing comes in time and when receiving fails. With 0 it only looks and does
  // not wait.
  std::optional<mcs_message_t> next(int milliseconds = 0) const {
    pollfd waiting{fromEditor_[0], POLLIN, 0};
    mcs_message_t message;
    if (::poll(&waiting, 1, milliseconds) <= 0 || MCSreceive(fromEditor_[0], message) != MCS_OK)
      return std::nullopt;
    return message;
  }

  // Gives the answer of a peer that draws nothing and has no steps but those of the editor. False for a
  // message that is no question.
  bool answer(const mcs_message_t& question) {
    const std::vector<std::string> words = MCSunPackMessage(question.text);
    const std::string& name = words.front();
    std::string reply;
    if (name == "repaint" || name == "exposed") reply = question.text;
    if (name == "reqObjectClip") reply = "objectClip fff0000000500000 00700000fff00000";
    if (name == "undoGetThisLevel") reply = "undoThisLevel " + std::to_string(level);
    if (name == "undoGetNextLevel") reply = "undoNextLevel " + std::to_string(level + 1);
    if (name == "undoNames") reply = R"(undoSetNames "" -1 "" -1)";
    if (name == "undoStart" || name == "undoEnd" || name == "undo" || name == "redo" ||
        name.starts_with("textBox"))
      reply = "AckMessage " + name;
    // The last word is the level: "undoEnd 3" makes it 3, "undo 3" makes it 2, and "redo 3" brings
    // back 3.
    if (name == "undoEnd" || name == "redo") level = std::stoi(words.back());
    if (name == "undo") level = std::stoi(words.back()) - 1;
    if (name == "saveDesign") reply = "fileAccessOK";
    if (name.ends_with("Macro")) reply = "macroOk";
    // The answer comes from whichever name the question was sent to.
    if (!reply.empty()) say(reply, question.to);
    return !reply.empty();
  }

  int level = 0;  // of its newest step

 private:
  int toEditor_[2], fromEditor_[2];
};

}  // namespace kavit
