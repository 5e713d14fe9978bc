// A function key may stand for characters: "^x" is x with Control, and a backslash takes the next one as it
// is.
#include <map>
#include <string>

#include "uif/core/call_frame.h"
#include "uif/core/layers.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/keys.h"
#include "uif/resources/resource_file.h"

namespace kavit {
namespace uif {
namespace {

// A longer definition is cut to this; a cut right behind a ^ or a backslash ends the expansion
// there.
constexpr size_t LONGEST_DEFINITION = 63;
constexpr int DEEPEST_EXPANSION = 4;  // definitions may name each other in a circle

// An empty string counts as no definition. A later load adds to the map or replaces single
// entries.
std::map<int, std::string> definitions;

// With Control held and no modal dialogue up, a key is for the menus: q (113) arrives there as Q
// (81). While menu events are disabled it is dropped, not sent to the focus.
void sendKey(const UIFevent_t& event) {
  if (!(event.modifiers & UIF_CONTROL_KEY) || dialogueHooks().modalActive()) {
    UIFrouteEvent(event);
  } else if (eventsEnabled(UIF_MENU_EVENTS)) {
    const int key = event.character;
    menuHooks().acceleratorKey(event.stream, key >= 'a' && key <= 'z' ? key - 'a' + 'A' : key);
  }
}

void UIFexpandKeyDef(UIFevent_t event, int depth) {
  const auto found = definitions.find(event.character);
  if (found == definitions.end() || found->second.empty()) return sendKey(event);
  if (depth == DEEPEST_EXPANSION) return;
  // A copy, since a handler may load or clear definitions while the loop still reads this one.
  const std::string definition = found->second;
  for (size_t i = 0; i < definition.size(); ++i) {
    const bool withControl = definition[i] == '^';
    if ((withControl || definition[i] == '\\') && ++i == definition.size()) return;
    event.character = static_cast<unsigned char>(definition[i]);
    event.modifiers = (event.modifiers & ~UIF_CONTROL_KEY) | (withControl ? UIF_CONTROL_KEY : 0);
    // Only a ^ character is looked up again; a plain one goes straight out. A key x defined as ^x
    // therefore expands at depths 0 to 3 and is dropped at 4.
    if (withControl)
      UIFexpandKeyDef(event, depth + 1);
    else
      UIFrouteEvent(event);
  }
}

int readDefinitions(resource_file_t& file) {
  // The file holds pairs of name and definition. A bad pair ends the reading, but those before it
  // stay in force.
  while (const std::optional<std::string> name = file.token()) {
    const std::optional<int> code = UIFkeyNameToCode(*name);
    const std::optional<std::string> definition = file.token();
    if (!code || !definition) return UIF_BAD_RESOURCE_FILE;
    if (*code) definitions[*code] = definition->substr(0, LONGEST_DEFINITION);
  }
  return UIF_OK;
}

}  // namespace

void UIFkeyEvent(int code) {
  const focus_t& focus = currentFocus();
  if (!focus.stream) return;
  UIFevent_t event = UIFfillEvent(focus.recordClass, focus.id, focus.stream);
  event.action = UIF_INPUT;
  event.character = code;
  UIFexpandKeyDef(event, 0);
}

void UIFclearKeyDefs() {
  definitions.clear();
}

}  // namespace uif

using namespace uif;

int UIFloadKeyDefs(UIFwindowId_t windowId, std::string_view pathname) {
  return traced("UIFloadKeyDefs", {{"windowId", windowId}, {"pathname", pathname}}, [&] {
    const int result = uifOpenResourceFile(pathname, resource_kind_t::keyDefinitions);
    return result == UIF_OK ? readDefinitions(*resourceFile(resource_kind_t::keyDefinitions)) : result;
  });
}

}  // namespace kavit
