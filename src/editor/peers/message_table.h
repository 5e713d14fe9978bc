// The messages that the programs of a combined editor exchange. Each is also an event of the interpreter,
// with "gl_" before its name; the table of events has the types of its parameters.
#pragma once

#include <iterator>
#include <optional>
#include <string_view>

#include "uic/events/event_table.h"

namespace kavit::editor {

// The programs that requests go to.
constexpr std::string_view QUILLAN = "quillan";    // jobs, undo and macros
constexpr std::string_view DESIGN_TOOL = "qvs_1";  // shares the window: repair and clip boxes
constexpr std::string_view GLANCER = "GLNCR";

struct peer_message_def_t {
  std::string_view name;
  int traits = 0;
};

constexpr int SENDER = 1;  // the last parameter does not travel: the receiver fills in who sent it
constexpr int REST = 2;    // the last parameter takes all the words that are left
constexpr int QUOTED = 4;  // its texts stand in quotes even where they need none
constexpr int BETWEEN_OPERATIONS = 8;  // it works on the design, so it waits while an operation is half done

constexpr peer_message_def_t MESSAGES[] = {
    {"closeJob", SENDER | BETWEEN_OPERATIONS},
    {"loadJob", SENDER | BETWEEN_OPERATIONS},
    {"saveDesign", SENDER | BETWEEN_OPERATIONS},
    {"fullMoveComponent", SENDER | BETWEEN_OPERATIONS},
    {"reqObjectClip", SENDER},
    {"objectClip"},
    {"repaintClipGeneric", SENDER},
    {"worldView", SENDER},
    {"repaintClip", SENDER},
    {"exposed", SENDER},
    {"repaint", SENDER},
    {"CUIquit", SENDER | BETWEEN_OPERATIONS},
    {"GotControl"},
    {"fileAccessOK"},
    {"fileAccessFail"},
    {"XwindowId"},
    {"pickupRoute", SENDER},
    {"QUIT", BETWEEN_OPERATIONS},
    {"ITEMSELECTED"},
    {"SHOW_NET", BETWEEN_OPERATIONS},
    {"SHOW_VEC", BETWEEN_OPERATIONS},
    {"SHOW_PIN", BETWEEN_OPERATIONS},
    {"SHOW_COMP", REST | BETWEEN_OPERATIONS},
    {"SHOW_VIA", BETWEEN_OPERATIONS},
    {"SHOW_COPPER", BETWEEN_OPERATIONS},
    {"SHOW_ROUTESEG", BETWEEN_OPERATIONS},
    {"SETPATH"},
    {"STARTGROUP", BETWEEN_OPERATIONS},
    {"ENDGROUP", BETWEEN_OPERATIONS},
    {"CHANGE_PROJECT"},
    {"OPEN"},
    {"CREATE_DESIGN"},
    {"CHANGE_DESIGN", REST},
    {"DESIGN_CHANGED"},
    {"SELECTREQ"},
    {"SelectionT"},
    {"SelectionF"},
    {"defineMacro", SENDER},
    {"executeMacro", SENDER | BETWEEN_OPERATIONS},
    {"couldOpenMacro", SENDER},
    {"finishMacro", SENDER},
    {"macroError", SENDER},
    {"macroOk", SENDER},
    {"waitForControl"},
    {"undoNextLevel", SENDER},
    {"undoThisLevel", SENDER},
    {"undoGetNextLevel", SENDER},
    {"undoGetThisLevel", SENDER},
    {"undo", SENDER | BETWEEN_OPERATIONS},
    {"redo", SENDER | BETWEEN_OPERATIONS},
    {"undoStart", SENDER | QUOTED | BETWEEN_OPERATIONS},
    {"undoEnd", SENDER | QUOTED | BETWEEN_OPERATIONS},
    {"undoLevel", SENDER},
    {"undoSetLevel", SENDER},
    {"passPID", SENDER},
    {"textBoxStart", SENDER},
    {"textBoxEnd", SENDER},
    {"SYNC_REQUEST", SENDER},
    {"SYNC_ACK", SENDER},
    {"undoNames", SENDER},
    {"undoSetNames", SENDER | QUOTED},
    {"lockMacro"},
    {"unlockMacro"},
    {"switch"},
    {"standaloneMacro"},
    {"gainEventMacroControl"},
    {"lockCombinedMacro"},
    {"terminateMacro"},
    {"startupMacro", SENDER | BETWEEN_OPERATIONS},
    {"AckMessage"},
};
static_assert(std::size(MESSAGES) == uic::EVENT_COUNT - uic::FIRST_PEER_EVENT);

// A row of the table.
enum class message_t : int {};

constexpr std::optional<message_t> findMessage(std::string_view name) {
  for (int index = 0; index < std::ssize(MESSAGES); ++index)
    if (MESSAGES[index].name == name) return message_t{index};
  return std::nullopt;
}
// A name that is none does not compile.
consteval message_t message(std::string_view name) {
  return findMessage(name).value();
}

constexpr const peer_message_def_t& definitionOf(message_t row) {
  return MESSAGES[static_cast<int>(row)];
}
constexpr int eventOf(message_t row) {
  return uic::FIRST_PEER_EVENT + static_cast<int>(row);
}

}  // namespace kavit::editor
