/*
 * Checks message catalogues from the compiled file up to the text a user sees. Catalogues are
 * compiled in memory, installed under a directory of the test's own and found again through
 * MIOinit, which depends on the environment. Later calls use what MIOinit found, so each test
 * installs and initialises before it reads. Shown text is collected through the error callback,
 * which is shared by the whole process, as are the modes and the context stack.
 */
#include "runtime/catalogue/message_catalogue.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>
#include <utility>

#include "runtime/catalogue/catalogue_file.h"
#include "runtime/catalogue/message_context.h"
#include "runtime/failures/failure.h"

namespace kavit {
namespace {

namespace fs = std::filesystem;

class MessageCatalogue : public testing::Test {
 protected:
  void SetUp() override {
    // A language or search path from the caller's environment would change which catalogue is
    // found.
    unsetenv("LANG");
    unsetenv("SCOPIA_SEARCHPATH");
    // The callback holds this fixture's address, so TearDown has to put the previous one back
    // before the fixture is gone.
    previous = MIOsetErrorCallback([this](std::string_view text, int) { shown += text; });
  }
  void TearDown() override {
    MIOsetErrorCallback(previous);
    fs::remove_all(root);
  }
  void install(const std::string& directory, const std::map<int32_t, std::string>& messages) {
    install(directory, compileCatalogue(messages));
  }
  void install(const std::string& directory, const std::string& content) {
    fs::create_directories(root + "/" + directory);
    std::ofstream(root + "/" + directory + "/kavit.cat", std::ios::binary) << content;
  }

  // The process number keeps test programs that run at the same time out of each other's files.
  std::string root = testing::TempDir() + "message_catalogue_" + std::to_string(getpid());
  std::string shown;
  mio_error_callback_t previous;
};

TEST(CatalogueFile, FindsWhatWasCompiled) {
  std::map<int32_t, std::string> messages;
  // The numbers lie far apart: 37, 148, 333 and so on. Among the absent ones below, 38 is next to
  // a real number, and 9250000 is 500 * 500 * 37, which continues the series past its end.
  for (int i = 1; i < 200; ++i) messages[i * i * 37] = "text " + std::to_string(i);
  // An empty text has to be found as empty, which is not the same as finding nothing.
  messages[INT32_MAX] = "";
  catalogue_file_t catalogue(compileCatalogue(messages));
  EXPECT_EQ(catalogue.state(), catalogue_state_t::good);
  for (const auto& [number, text] : messages) EXPECT_EQ(catalogue.find(number), text);
  for (int absent : {0, -37, 38, 9250000}) EXPECT_EQ(catalogue.find(absent), std::nullopt);
}

TEST(CatalogueFile, EndsItsSearchInDamagedFiles) {
  std::string content = compileCatalogue({{5, "five"}});
  // One slot, and that one taken by another number.
  std::string full = content.substr(0, 3000) + std::string("\1\0\0\0\5\0\0\0\0\0\0\0", 12);
  // No slot is free to stop the search for 6, so it has to end after going through the slots once.
  EXPECT_EQ(catalogue_file_t(full).find(6), std::nullopt);
  // Every shorter piece of the file, the empty one included, must give no text.
  for (size_t length = 0; length < content.size(); ++length)
    EXPECT_EQ(catalogue_file_t(content.substr(0, length)).find(5), std::nullopt);
}

TEST_F(MessageCatalogue, FallsBackToTheDefaultText) {
  install("resource/kavit", {{7, "seven"}});
  EXPECT_EQ(MIOinit("kavit", root), MIO_OK);
  EXPECT_EQ(MIOgetMessage(7, "default"), "seven");
  EXPECT_EQ(MIOgetMessage(8, "default"), "default");
  EXPECT_EQ(MIOgetMessage(0, "default"), "default");
  EXPECT_EQ(shown, "");
}

TEST_F(MessageCatalogue, IsFoundByLanguageAndSearchPath) {
  install("resource/kavit", {{7, "seven"}});
  install("resource/kavit/fr", {{7, "sept"}});
  install("more/kavit", {{7, "other seven"}});
  install("last/kavit/de", {{7, "sieben"}});
  fs::create_directories(root + "/empty/kavit");
  // A catalogue in the user's language wins over a plain one, wherever the two lie. With "de",
  // last/kavit/de is taken although more/kavit comes earlier in the path, and with "fr" the one
  // below resource/kavit beats more/kavit. Without a match for the language, the search path goes
  // before resource/kavit, and its entries count in order.
  struct {
    const char* language;
    std::string searchPath;
    const char* text;
  } cases[] = {{"C", "", "seven"},
               {"en_US.UTF-8", "", "seven"},
               {"fr", "", "sept"},
               {"C", root + "/none:" + root + "/empty:" + root + "/more", "other seven"},
               {"de", root + "/more:" + root + "/last", "sieben"},
               {"it", root + "/more:" + root + "/last", "other seven"},
               {"fr", root + "/empty:" + root + "/more", "sept"}};
  for (const auto& c : cases) {
    setenv("LANG", c.language, 1);
    setenv("SCOPIA_SEARCHPATH", c.searchPath.c_str(), 1);
    EXPECT_EQ(MIOinit("kavit", root), MIO_OK);
    EXPECT_EQ(MIOgetMessage(7, ""), c.text);
  }
}

TEST_F(MessageCatalogue, SaysWhyItCannotBeUsed) {
  EXPECT_EQ(MIOinit("kavit", root), MIO_NO_DIRECTORY);
  EXPECT_EQ(shown, "MIO ERROR : Can't access application message directory " + root + "/resource/kavit\n");
  EXPECT_EQ(MIOgetMessage(7, "default"), "default");
  fs::create_directories(root + "/resource/kavit");
  EXPECT_EQ(MIOinit("kavit", root), MIO_NO_CATALOGUE);

  std::string text;
  std::string content = compileCatalogue({{7, "seven"}});
  install("resource/kavit", "OTHER" + content);
  // MIOinit accepts a catalogue it cannot use; only reading an item tells what is wrong with it.
  // The two installs below are noticed without another MIOinit.
  EXPECT_EQ(MIOinit("kavit", root), MIO_OK);
  EXPECT_EQ(MIOreadItem(7, text), MIO_OTHER_MACHINE);
  EXPECT_EQ(text, std::string(55, '*'));
  std::string old = content;
  old[14] = 3;  // version 2.3
  install("resource/kavit", old);
  EXPECT_EQ(MIOreadItem(7, text), MIO_OLD_COMPILER);
  install("resource/kavit", content);
  // The limit includes one place beyond the text, so the five letters of "seven" need 6.
  EXPECT_EQ(MIOreadItem(7, text, 5), MIO_ITEM_TOO_LONG);
  EXPECT_EQ(MIOreadItem(7, text, 6), MIO_OK);
  EXPECT_EQ(text, "seven");
}

TEST_F(MessageCatalogue, TellsWhereAnErrorAroseAndKeepsFatalOnesIn) {
  std::map<int32_t, std::string> messages{{7, "bad;"},        {4630015, "error;"}, {4630016, "%s %d %d;"},
                                          {4630018, "from;"}, {4630019, "%s;"},    {4630020, "^"},
                                          {4630021, "."}};
  // Empty prefixes leave only the message texts themselves in the expected output.
  for (int prefix = 100; prefix <= 106; ++prefix) messages[prefix] = "";
  install("resource/kavit", messages);
  ASSERT_EQ(MIOinit("kavit", root), MIO_OK);
  const std::string file = root + "/nets";
  std::ofstream(file) << "ab\n# note\ncde\n";

  // A context that is left without a code must leave no trace in the stack printed below.
  MIOpushContext("left again", 0);
  MIOpopContext();
  // The 2 is the place of @ in "a|@nets", counted from 0. It comes back as the two dots before the
  // ^ in the printed text.
  MIOpushContext(file, 2);
  MIOsetContextCode(7, 4);
  MIOsetContextCode(8, 0);
  MIOpopContext();
  const mio_context_stack stack = MIOtakeContext();
  MIOprintContext("a|@nets", stack);
  EXPECT_EQ(std::exchange(shown, {}), "error;bad;" + file + " 3 2;from;a|@nets;..^");
  MIOmodes().verbose = false;
  MIOprintContext("a|@nets", stack);
  MIOmodes() = {};
  EXPECT_EQ(shown, "error;");

  std::string outer, inner;
  // The inner call waits for code 8, so failure 7 passes through it to the outer one, whose -1
  // takes it. The text must arrive once, not in both strings.
  EXPECT_EQ(MIOprotect(
                -1,
                [&] {
                  MIOprotect(
                      8, [] { MIOfatal(7); }, inner);
                },
                outer),
            7);
  EXPECT_EQ(outer + inner, "bad;");
}

TEST_F(MessageCatalogue, PlugsArgumentsIntoMessages) {
  // 2.25 is exact in binary and rounds to the even digit, 2.2. A text does not fit %d, so that
  // stays as written, and so does %n.
  EXPECT_EQ(MIOplug("%s: %3d of %.1f%% %d %n", {"net", 7L, 2.25, "text"}), "net:   7 of 2.2% %d %n");
  install("resource/kavit", {{100, ""},
                             {101, "ERROR : "},
                             {102, ""},
                             {103, ""},
                             {104, ""},
                             {105, ""},
                             {106, "FATAL : "},
                             {4520001, "no memory for %s\n"},
                             {4520002, std::string(1017, 'x')}});
  ASSERT_EQ(MIOinit("kavit", root), MIO_OK);
  EXPECT_EQ(MIOmessage(4520001, 2, {"nets"}), MIO_OK);
  EXPECT_EQ(shown, "ERROR : no memory for nets\n");
  EXPECT_EQ(MIOmessage(4520001, 9), MIO_UNKNOWN_SEVERITY);
  EXPECT_EQ(MIOmessage(4520002, 1), MIO_OK);
  // Severity 2 puts the 8 characters of "ERROR : " in front, and 1017 + 8 = 1025 is too long. With
  // severity 1 and its empty prefix the same text fits.
  EXPECT_EQ(MIOmessage(4520002, 2), MIO_MESSAGE_TOO_LONG);
  try {
    MIOfatal(4520001, {"nets"});
  } catch (const failure_t& failure) {
    EXPECT_EQ(failure.code(), 4520001);
    EXPECT_EQ(failure.text(), "FATAL : no memory for nets\n");
  }
}

}  // namespace
}  // namespace kavit
