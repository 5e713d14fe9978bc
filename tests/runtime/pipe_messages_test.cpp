/*
 * Checks the packets that two programs exchange over pipes, with a channel whose both ends are the
 * same pipe, so that it receives what it sends. A packet is a sender's name filled up to 20
 * characters, two lengths, the receiver's name and the text, with @ between them. The tests either
 * look at the raw bytes, write their own, or send and read through the channel. Failures arrive
 * both as results and through one callback set for the whole suite.
 */
#include "runtime/system/pipe_messages.h"

#include <cstring>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace kavit {
namespace {

std::vector<int> reported;

// A channel that reads what it sends.
class PipeMessages : public testing::Test {
 protected:
  // Initialising works once per process, so it is done for the suite and not for each test.
  static void SetUpTestSuite() {
    EXPECT_EQ(MCScommsInit([](mcs_error_t code, int, std::string_view) { reported.push_back(code); }),
              MCS_OK);
  }
  void SetUp() override {
    ASSERT_EQ(pipe(ends), 0);
    ASSERT_EQ(MCSopenChannel("editor", "peer", ends[0], ends[1], {}, channel), MCS_OK);
    reported.clear();
  }
  void TearDown() override {
    MCScloseChannel(channel);
    close(ends[0]);
    close(ends[1]);
  }
  // Takes the raw bytes from the pipe, past the channel's own reading. A failed read gives -1,
  // which becomes an empty text.
  std::string sent() {
    char text[4096];
    ssize_t length = read(ends[0], text, sizeof text);
    return {text, static_cast<size_t>(std::max<ssize_t>(length, 0))};
  }

  int ends[2];
  int channel = -1;
  mcs_message_t message;
};

TEST_F(PipeMessages, SendsOnePacket) {
  EXPECT_EQ(MCSsendMessage(channel, "", "", "hello"), MCS_OK);
  // Empty names are replaced by the two given when the channel was opened. The 4 and the 5 are the
  // lengths of "peer" and "hello".
  EXPECT_EQ(sent(), "editor              @4   @5   @peer@hello");
}

TEST_F(PipeMessages, ReadsWhatWasSent) {
  const std::string longest(20, 'n');
  EXPECT_EQ(MCSregisterMessage(channel, "open", 4), MCS_OK);
  // Registering sends a message of its own, which has to be read before anything sent later.
  EXPECT_EQ(MCSreadMessage(channel, message), MCS_OK);
  EXPECT_EQ(message.text, "REGISTER open");
  EXPECT_EQ(message.id, -1);
  // The id goes by the first word of the text, so the long message starting with "open" is read
  // with 5.
  EXPECT_EQ(MCSsetMessageID(channel, "open", 5), MCS_OK);
  // The longest packet of all.
  const std::string text = "open " + std::string(2000 - 32 - 20 - 5, 'x');
  EXPECT_EQ(MCSsendMessage(channel, longest, longest, text), MCS_OK);
  EXPECT_EQ(MCSreadMessage(channel, message), MCS_OK);
  EXPECT_EQ(message.to, longest);
  EXPECT_EQ(message.from, longest);
  EXPECT_EQ(message.text, text);
  EXPECT_EQ(message.id, 5);
}

TEST_F(PipeMessages, HoldsMessagesBack) {
  MCSholdChannel(channel);
  for (const char* text : {"one", "two", "three"}) EXPECT_EQ(MCSsendMessage(channel, "", "", text), MCS_OK);
  EXPECT_EQ(MCSreleaseChannel(channel), MCS_OK);
  for (const char* text : {"one", "two", "three"}) {
    EXPECT_EQ(MCSreadMessage(channel, message), MCS_OK);
    EXPECT_EQ(message.text, text);
  }
}

TEST_F(PipeMessages, RefusesWhatDoesNotFit) {
  EXPECT_EQ(MCSsendMessage(channel, std::string(21, 'n'), "", "x"), MCS_NAME_TOO_LONG);
  // 32 fixed characters and 1969 of text make 2001, one more than a packet may have even before
  // the receiver's name.
  EXPECT_EQ(MCSsendMessage(channel, "", "", std::string(1969, 'x')), MCS_MESSAGE_TOO_LONG);
  EXPECT_EQ(MCSsendMessage(channel + 1, "", "", "x"), MCS_BAD_CHANNEL);
  EXPECT_EQ(MCScommsInit(), MCS_INITIALISED_BEFORE);
  EXPECT_EQ(reported, (std::vector<int>{1, 2, 9, 6}));  // each once
}

TEST_F(PipeMessages, ReadsPacketsInPiecesAndRefusesBrokenOnes) {
  const std::string packet = "editor              @4   @   5@peer@hello";
  // The bytes come one at a time, so the reader has to go on until the packet is whole. The length
  // "   5" also has its blanks in front.
  std::thread writer([&] {
    for (char c : packet) {
      EXPECT_EQ(write(ends[1], &c, 1), 1);
      std::this_thread::yield();
    }
  });
  EXPECT_EQ(MCSreadMessage(channel, message), MCS_OK);
  writer.join();
  EXPECT_EQ(message.text, "hello");

  // The first four are just the 31 characters of a header. The pipe stays open, so they must be
  // refused without waiting for more, and nothing may be left over to spoil the next packet.
  for (const char* broken : {"editor              @4   @9999@", "editor              @0   @5   @",
                             "editor              @-4  @5   @", "editor              #4   @5   @",
                             "editor              @4   @5   @peer#hello"}) {
    EXPECT_EQ(write(ends[1], broken, strlen(broken)), static_cast<ssize_t>(strlen(broken)));
    EXPECT_EQ(MCSreadMessage(channel, message), MCS_READ_FAILED) << broken;
  }
  EXPECT_EQ(write(ends[1], "editor", 6), 6);
  // With -1 in its place, TearDown cannot close a descriptor that has since been given to
  // something else. The cut packet fails first; only the next read meets the plain end of the
  // pipe.
  close(std::exchange(ends[1], -1));
  EXPECT_EQ(MCSreadMessage(channel, message), MCS_READ_FAILED);
  EXPECT_EQ(MCSreadMessage(channel, message), MCS_PIPE_BROKEN);
}

TEST_F(PipeMessages, PacksWords) {
  const std::vector<std::string> words{"a", "b c", "q\"q\\", "", "t\tt"};
  std::string packed;
  EXPECT_EQ(MCSpackMessage(words, packed), MCS_OK);
  EXPECT_EQ(packed, "a \"b c\" \"q\\\"q\\\\\" \"\" \"t\tt\"");
  EXPECT_EQ(MCSunPackMessage(packed), words);
  EXPECT_EQ(MCSpackMessage({std::string(2001, 'x')}, packed), MCS_MESSAGE_TOO_LONG);
  // A quote counts only at the start of a word. One left open runs to the end of the text, and a
  // last lone backslash stays.
  EXPECT_EQ(MCSunPackMessage(" x\"y \"open\\"), (std::vector<std::string>{"x\"y", "open\\"}));
}

TEST_F(PipeMessages, FindsThePeerOnTheCommandLine) {
  std::vector<std::string> words{"kavit", "-z5:6:peername", "-z5:x"};
  mcs_peer_t peer;
  EXPECT_EQ(MCSgetZArg(words, peer), MCS_OK);
  EXPECT_EQ(peer.inFd, 5);
  EXPECT_EQ(peer.outFd, 6);
  EXPECT_EQ(peer.name, "peername");
  // An argument that was understood is taken out of the words, while a bad one stays there. That
  // is why the second call meets -z5:x.
  EXPECT_EQ(MCSgetZArg(words, peer), MCS_BAD_Z_ARGUMENT);
  EXPECT_EQ(words, (std::vector<std::string>{"kavit", "-z5:x"}));
  words.pop_back();
  EXPECT_EQ(MCSgetZArg(words, peer), MCS_NO_Z_ARGUMENT);
}

}  // namespace
}  // namespace kavit
