// What the framework tells of itself, and in the built-in about dialogue of the program.
#include <algorithm>
#include <string>

#include "runtime/program/log.h"
#include "uif/core/call_frame.h"
#include "uif/dialogues.h"
#include "uif/uif.h"

namespace kavit {
namespace {

constexpr UIFdialogueId_t ABOUT_DIALOGUE = -32766;
constexpr UIFresourceId_t NAME_ITEM = -32700, VERSION_ITEM = -32699, YEARS_ITEM = -32691;

// In the middle of the room that the item's present text takes.
void setCentred(UIFresourceId_t item, const std::string& text, size_t usualRoom) {
  std::string present;
  UIFgetItemValue(ABOUT_DIALOGUE, item, present);
  // The room is never less than the text, so the unsigned subtraction below cannot wrap. With an
  // empty item and a room of 23, "Version 7.1B" has 12 characters and gets (23 - 12) / 2 = 5
  // spaces in front.
  const size_t room = std::max(present.empty() ? usualRoom : present.size(), text.size());
  UIFsetItemValue(ABOUT_DIALOGUE, item, std::string((room - text.size()) / 2, ' ') + text);
}

}  // namespace

int UIFrelease() {
  return uif::traced("UIFrelease", {}, [] {
    logPrintf("   UIF              7.1B\n");
    logPrintf("   %-14s  %3s.%s.%s\n\r", "display", "15", "45", "standard");
    return UIF_OK;
  });
}

int UIFsetCopyrightInfo(std::string_view appname, std::string_view version, int startyear, int endyear) {
  const uif::arguments_t arguments = {
      {"appname", appname}, {"version", version}, {"startyear", startyear}, {"endyear", endyear}};
  return uif::traced("UIFsetCopyrightInfo", arguments, [&] {
    std::string years = std::to_string(startyear);
    // Lists each year rather than a range: 1999 and 2002 give "1999, 2000, 2001, 2002". An endyear
    // that is not after startyear leaves startyear alone.
    for (int year = startyear; year < endyear;) years += ", " + std::to_string(++year);
    UIFsetItemValue(ABOUT_DIALOGUE, NAME_ITEM, appname);
    setCentred(VERSION_ITEM, "Version " + std::string(version), 23);
    setCentred(YEARS_ITEM, years, 52);
    return UIF_OK;
  });
}

}  // namespace kavit
