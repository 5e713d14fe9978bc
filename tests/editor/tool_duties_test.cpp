// What every command of the Route and Tools menus owes the board, whoever wrote it: nothing that is clear
// comes too close, what is fixed, wire bonds and whatever lies outside the routing area stay, pins are not
// entered through closed sides, and one undo brings all of it back.
#include <set>

#include "checks/clearance_check.h"
#include "design/interaction/selection.h"
#include "design/loaded_design.h"
#include "design/records/layers.h"
#include "editor/windows/message_line.h"
#include "router/search/closed_sides.h"
#include "runtime/scoped_value.h"
#include "support/look_for.h"
#include "support/test_editor.h"
#include "uif/names.h"
#include "uif/uif.h"

#include "copper_summary.h"
#include "installed_entries.h"

namespace kavit::editor {
namespace {

// DIE hangs from a wire bond. WIDE narrows where BESIDE turns, and its narrow end keeps the round one of its
// fixed part away from there. OUTSIDE lies beyond the routing area, and AWAY is open there. The pads of SIDES
// are entered from above. SPARE has a mitre, a loose end and a track of another width.
const std::string DELICATE_BOARD = boardText("1 B 2 X 3 Y", "0 0 0 0 P 1 100 M 100 10000") + R"(
    .rar "LEFT" D 4 0 0 38000 0 0 38000 0 38000 50000 0 38000 50000 0 50000 0 0 50000 0 0 0
    .net "DIE" U S 100 V "V" .net "WIDE" U S 100 V "V" .net "BESIDE" U S 100 V "V"
    .net "OUTSIDE" U S 100 V "V" .net "SIDES" U S 100 V "V" .net "OPEN" U S 100 V "V"
    .net "AWAY" U S 100 V "V" .net "SPARE" U S 100 V "V"
    .pad "V" 100 2 3 1 -200 0 200 0 32766 S 2 3 1 -200 0 200 0 32766
    .pad "P" 0 1 3 1 -300 0 300 0 32766 S 1 3 1 -300 0 300 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .pak "KS" "S" 1 "a" "P" 8 .par "T" "K" 0 .par "TOP" "KS" 0
    .com "U1" "T" "a" 10000 40000 0 0 bpd 1 5000 0 0 .com "U2" "T" "a" 25000 40000 0 0
    .com "W1" "T" "a" 5000 20000 0 0 .com "W2" "T" "a" 20000 20000 0 0
    .com "B1" "T" "a" 7000 25000 0 0 .com "B2" "T" "a" 9750 25000 0 0
    .com "O1" "T" "a" 42000 10000 0 0 .com "O2" "T" "a" 47000 14000 0 0
    .com "S1" "TOP" "a" 25000 10000 0 0 .com "S2" "TOP" "a" 30000 10000 0 0
    .com "N1" "T" "a" 5000 5000 0 0 .com "N2" "T" "a" 15000 8000 0 0
    .com "A1" "T" "a" 42000 30000 0 0 .com "A2" "T" "a" 48000 30000 0 0
    .com "M1" "T" "a" 24000 30000 0 0 .com "M2" "T" "a" 34000 34000 0 0
    .con "DIE" "U1" 1 "U2" 1 .con "WIDE" "W1" 1 "W2" 1 .con "BESIDE" "B1" 1 "B2" 1
    .con "OUTSIDE" "O1" 1 "O2" 1 .con "SIDES" "S1" 1 "S2" 1 .con "OPEN" "N1" 1 "N2" 1
    .con "AWAY" "A1" 1 "A2" 1 .con "SPARE" "M1" 1 "M2" 1
    .rou "DIE" 1 100 U 10000 40000 15000 40000
    .rou "WIDE" 2 100 U 5000 20000 10000 20000 2 600 F 10000 20000 20000 20000
    .rou "BESIDE" 2 100 F 7000 25000 7000 20350 2 100 F 7000 20350 9750 20350 2 100 F 9750 20350 9750 25000
    .rou "OUTSIDE" 2 100 U 42000 10000 47000 10000 2 100 U 47000 10000 47000 14000
    .rou "SIDES" 2 100 U 25000 10000 25000 12000 2 100 U 25000 12000 30000 12000 2 100 U 30000 12000 30000 10000
    .rou "SPARE" 2 100 U 24000 30000 27000 30000 2 100 U 27000 30000 30000 30000 2 100 U 30000 30000 31000 31000
    2 200 U 31000 31000 31000 34000 2 100 U 31000 34000 34000 34000 .rou "SPARE" 2 100 U 27000 30000 27000 33000
    .eof )";

std::string placeOf(const item_t& track) {
  const box_t box = track.box;
  std::ostringstream place;
  place << track.net()->name() << " on " << int{track.layers.low} << ", " << box.ll.x << ',' << box.ll.y
        << " to " << box.ur.x << ',' << box.ur.y;
  return place.str();
}

struct board_state_t {
  std::set<std::string> tracks, untouchable, conflicts;
};

board_state_t stateOf(design_t& design) {
  board_state_t state;
  for (const auto& net : design.nets) {
    const closed_sides_t closed(design, *net);
    for (item_t* item : itemsOf(*net)) {
      if (!isTrack(item->kind)) continue;
      const bool isWire = item->layers.low == 1, isOutside = net->name() == "OUTSIDE";
      state.tracks.insert(placeOf(*item));
      if (isWire || isOutside || item->fixState == fix_state_t::fixed)
        state.untouchable.insert(placeOf(*item));
      if (!itemIsClear(design, *item)) state.conflicts.insert(placeOf(*item));
    }
  }
  return state;
}

// Components take their tracks along, and tracing writes a file.
const std::set<std::string> LEFT_OUT = {"TOPBAR_TOOLS_ROTATE", "TOPBAR_TOOLS_SWAP", "TOPBAR_HIDMENU_WCALLS"};

// Tools that want clicks, a footprint file or optimum spacings.
const std::set<std::string> WANT_MORE = {
    "TOPBAR_TOOLS_BUS",        "TOPBAR_TOOLS_FOOTCOPY",   "TOPBAR_TOOLS_FOOTFLIP",
    "TOPBAR_TOOLS_FOOTMIRROR", "TOPBAR_TOOLS_FOOTROTATE", "TOPBAR_TOOLS_FOOTWRITE",
    "TOPBAR_TOOLS_OPTIMUM",    "TOPBAR_TOOLS_RESXTALK",   "TOPBAR_TOOLS_SHIELD"};

// A new command is among them by itself.
std::vector<std::string> boardCommands() {
  std::vector<std::string> commands;
  for (const entry_t& entry : installedEntries()) {
    const std::string name(UIFresourceNameFromId(entry.id).value_or(""));
    const bool isOfBoard = begins(name, "TOPBAR_TOOLS_") || begins(name, "TOPBAR_HIDMENU_");
    if (isOfBoard && !LEFT_OUT.contains(name)) commands.push_back(name);
  }
  return commands;
}

TEST(ToolDuties, AreDoneByEveryCommand) {
  const std::vector<std::string> commands = boardCommands();
  EXPECT_GT(commands.size(), 20u);
  test_editor_t sitting({.design = DELICATE_BOARD});
  design_t& design = sitting.design();
  const net_t& away = *findNet(design, "AWAY");
  sitting.call("setFootLength1", "0.4");
  sitting.user.whenIdle = [&](bool) { sitting.user.type("\x1b"); };  // no dialogue is wanted
  const board_state_t before = stateOf(design);
  const copper_summary_t copper = summaryOf(design);
  ASSERT_TRUE(before.conflicts.empty()) << *before.conflicts.begin();
  ASSERT_EQ(before.untouchable.size(), 7u);
  std::set<std::string> idle;
  for (const std::string& command : commands) {
    SCOPED_TRACE(command);
    const scoped_value_t options(design.options, tool_options_t(design.options));  // some entries switch them
    sitting.call("selectAll");
    sitting.send("menu " + command);
    sitting.send("cancel");
    const board_state_t after = stateOf(design);
    // What was beside the unrouted tracks is as wide as before, and Check marks it where it ends too close.
    EXPECT_TRUE(command == "TOPBAR_HIDMENU_UNROUTE" || after.conflicts == before.conflicts);
    for (const std::string& track : before.untouchable) EXPECT_TRUE(after.tracks.contains(track)) << track;
    EXPECT_EQ(itemsOf(away).size(), 3u);
    EXPECT_EQ(away.connections.size(), 1u);
    if (sitting.result<bool>("canUndo"))
      sitting.send("menu TOPBAR_EDIT_UNDO");
    else if (begins(command, "TOPBAR_TOOLS_"))
      idle.insert(command);
    EXPECT_TRUE(hasSameCopper(copper, design));
    EXPECT_FALSE(sitting.result<bool>("canUndo")) << "it is one step";
  }
  EXPECT_EQ(idle, WANT_MORE) << "a command that changes nothing here is not tested";
}

// Only fan-outs come on any layer in use.
TEST(ToolDuties, InactiveLayersKeepTheirTracksAndGetNoOthers) {
  test_editor_t sitting({.design = DELICATE_BOARD});
  sitting.call("setFootLength1", "0.4");
  sitting.user.whenIdle = [&](bool) { sitting.user.type("\x1b"); };
  for (const int layer : {2, 3}) setLayerActive(sitting.design(), layer, false);
  const std::set<std::string> before = stateOf(sitting.design()).tracks;
  for (const std::string& command : boardCommands()) {
    if (command == "TOPBAR_TOOLS_FOOTPRINT") continue;
    setCurLayer(sitting.design(), 2);
    sitting.call("selectAll");
    sitting.send("menu " + command);
    EXPECT_FALSE(holds(sitting.editor.messageLine->text(), "changed")) << command;
    sitting.send("cancel");
    EXPECT_EQ(stateOf(sitting.design()).tracks, before) << command;
    if (sitting.result<bool>("canUndo")) sitting.send("menu TOPBAR_EDIT_UNDO");
  }
}

}  // namespace
}  // namespace kavit::editor
