/*
 * Checks the toolkit's call trace, its tables of names, its id pools and its reader of resource
 * files. The trace test drives a whole run of the toolkit through a test user and compares the
 * file that it leaves, while the others call the functions directly. Pools, open resource files,
 * the error handler and the environment outlive a test, so a test that changes them puts them back
 * at its end.
 */
#include <set>

#include "support/scratch_directory.h"
#include "uif/core/id_pools.h"
#include "uif/names.h"
#include "uif/resources/resource_file.h"

#include "board_window.h"

namespace kavit {
namespace {

using uif::resource_kind_t;

// Cuts the digits after each 0x, since addresses differ from run to run: "0x7f3a;" becomes "0x;".
// The search goes on behind the 0x that was kept, or it would find the same one for ever. If
// digits end the text, the count becomes huge and erase stops at the end.
std::string withoutAddresses(std::string text) {
  for (size_t at = text.find("0x"); at != text.npos; at = text.find("0x", at + 2))
    text.erase(at + 2, text.find_first_not_of("0123456789abcdef", at + 2) - at - 2);
  return text;
}

TEST(CallTrace, ShowsTheApplicationsCallsAndTheirErrors) {
  const scratch_directory_t folder;
  // Set before the user exists, because the trace has to begin with the UIFinit that its
  // construction makes.
  setenv("vmr_uiftrace", folder.file("trace").c_str(), 1);
  std::vector<std::pair<int, int>> errors;
  UIFsetErrorHandler([&](int call, int error) { errors.emplace_back(call, error); });
  {
    // The inner scope ends the user before the file is read, so that the closing UIFquit is in it.
    const test_user_t user;
    UIFcreateWindow(1, UIF_NONE, 0, std::nullopt, 3, "icon");
    UIFrect_t rect = {{1, 2}, {3, 4}};
    UIFsetWindowView(1, rect);
    // There is no window 9, so the call fails inside the action. That puts an error into the trace
    // between the lines that frame the event, and one pair into errors.
    UIFsetEventAction(5, [] { return UIFupdateRegion(9, 0); });
    UIFnotifyEvent(5, 6);
    UIFflushEvents();
  }
  unsetenv("vmr_uiftrace");
  // The handler refers to the local errors, so it must not outlive this test.
  UIFsetErrorHandler(nullptr);

  EXPECT_EQ(errors, (std::vector{std::pair(41, UIF_WINDOW_NOT_FOUND)})) << "not the UIFupdateRect inside it";
  EXPECT_EQ(withoutAddresses(folder.read("trace")), R"(
systemName = "Test";
authorName = "";
aboutMessage = "";
/* argc = 0x */
/* argv = 0x */
UIFinit(systemName, authorName, aboutMessage, argc, argv);

windowId = 1;
parentId = -32767;
windowType = 0;
title = NULL;
iconId = 3;
icontext = "icon";
UIFcreateWindow(windowId, parentId, windowType, title, iconId, icontext);

windowId = 1;
rect.topL.x = 1;
rect.topL.y = 2;
rect.botR.x = 3;
rect.botR.y = 4;
UIFsetWindowView(windowId, &rect);

eventId = 5;
eventFtn = (UIFaction_t)0x;
/* UIFsetEventAction(eventId, eventFtn); */

eventId = 5;
argument = 6;
UIFnotifyEvent(eventId, argument);

UIFflushEvents();

/* application defined event eventId = 5 */

windowId = 9;
region = 0;
UIFupdateRegion(windowId, region);
/* ERROR 3 */

/* application defined event - END */
UIFquit();
)");
}

TEST(CallTrace, NamesCallsAndErrors) {
  // A failed lookup must leave the caller's string as it was.
  std::string name = "untouched";
  EXPECT_EQ(UIFerrorStr(54, name), UIF_UNKNOWN_ID);
  EXPECT_EQ(UIFftnStr(285, name), UIF_UNKNOWN_ID);
  EXPECT_EQ(name, "untouched");
  for (const auto& [code, expected] : {std::pair(-1, "UIF_NOT_IMPLEMENTED"),
                                       {UIF_NOT_FOUND, "UIF_NOT_FOUND"},
                                       {ETerr_notEditingDialogue, "ETerr_notEditingDialogue"}})
    EXPECT_TRUE(UIFerrorStr(code, name) == UIF_OK && name == expected) << expected;
  // A code can be known and yet have no call: 272 succeeds with "UNUSED", whereas 285 above is
  // refused.
  for (const auto& [code, expected] : {std::pair(182, "UIFinit()"), {272, "UNUSED"}})
    EXPECT_TRUE(UIFftnStr(code, name) == UIF_OK && name == expected) << expected;
}

TEST(IdPools, GiveTheLowestFreeId) {
  const int first = uifTakeId(uif::id_pool_t::loops), second = uifTakeId(uif::id_pool_t::loops);
  uifReleaseId(uif::id_pool_t::loops, first);
  // Id 7 was never taken, and releasing it must not disturb the pool. From a fresh pool the ids
  // are -32500 and -32499, then -32500 again after its release, then -32498.
  uifReleaseId(uif::id_pool_t::loops, 7);
  EXPECT_EQ(uifTakeId(uif::id_pool_t::loops), -32500);
  EXPECT_EQ(uifTakeId(uif::id_pool_t::loops), second + 1);
  uif::resetIdPools();
}

TEST(Names, ConvertBothWaysAndAreUnique) {
  std::set<UIFresourceId_t> ids;
  for (const auto& [name, id] : UIFresourceNames()) {
    // insert reports false for an id that is already in the set, which catches two names with one
    // id.
    EXPECT_TRUE(ids.insert(id).second) << name;
    EXPECT_EQ(UIFresourceIdFromName(name), id);
    EXPECT_EQ(UIFresourceNameFromId(id), name);
  }
  EXPECT_EQ(UIFresourceIdFromName("TOPBAR"), 2000);
  EXPECT_EQ(UIFresourceIdFromName("topbar"), std::nullopt);
}

TEST(ResourceFiles, FindSectionsInAnyOrder) {
  uif::resource_file_t file(
      "--DEDORAREDURUDIV-- V1.0\n[12 \"]\" [ x ] ]\n[ 7 a\"b \\\"c\"d -5 ] [ 9 end ] oops");
  EXPECT_EQ(file.checkHeader(resource_kind_t::menus), UIF_INCORRECT_RESOURCE_TYPE);
  ASSERT_EQ(file.checkHeader(resource_kind_t::icons), UIF_OK);
  // To get here the search must skip section 12, with its quoted bracket and its nested section.
  ASSERT_EQ(file.findSection(7), UIF_OK);
  // A failed integer() does not use up the token: the next call still reads it, with the quoted
  // part joined to its neighbours.
  EXPECT_EQ(file.integer(), std::nullopt);
  EXPECT_EQ(file.token(), "ab \"cd");
  EXPECT_EQ(file.integer(), -5);
  // Section 12 lies before section 7, so a search also covers what has already been passed.
  ASSERT_EQ(file.findSection(12), UIF_OK);
  EXPECT_EQ(file.token(), "]");
  ASSERT_EQ(file.findSection(9), UIF_OK);
  EXPECT_EQ(file.token(), "end");
  // The search for a missing section runs into the stray word at the end, so the file is reported
  // as bad and not the id as unknown.
  EXPECT_EQ(file.findSection(8), UIF_BAD_RESOURCE_FILE);
}

TEST(ResourceFiles, AWrongFileOrIdLeavesTheOpenFileUsable) {
  const scratch_directory_t folder;
  folder.write("good", "--DEDORAREDURUDIV-- V1.0 [ 1 ]");
  folder.write("old", "--DEDORAREDURUDIV-- V0.9 [ 2 ]");
  ASSERT_EQ(uifOpenResourceFile(folder.file("good"), resource_kind_t::icons), UIF_OK);
  EXPECT_EQ(uifOpenResourceFile(folder.file("old"), resource_kind_t::icons), UIF_FILE_NOT_FOUND);
  EXPECT_EQ(uifOpenResourceFile(folder.file(""), resource_kind_t::icons), UIF_FILE_NOT_FOUND);
  // Section 2 exists only in the refused file, so this shows that the good one is still in use.
  EXPECT_EQ(uifFindResourceSection(resource_kind_t::icons, 2), UIF_UNKNOWN_RESOURCE_ID);
  EXPECT_EQ(uifFindResourceSection(resource_kind_t::icons, 1), UIF_OK);
  uif::closeResourceFiles();
}

}  // namespace
}  // namespace kavit
