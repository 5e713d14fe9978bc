// An editor beside peers, which the test plays on the other end of its channel.
#include "editor/peers/peers.h"

#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "editor/glue/application.h"
#include "editor/peers/figures.h"
#include "runtime/files/files.h"
#include "screen/messages.h"
#include "support/look_for.h"
#include "support/scripted_peer.h"
#include "support/test_editor.h"
#include "workspace/workspace.h"

namespace kavit {
namespace {

using lines_t = std::vector<std::string>;

// Runs a combined editor whose channel ends at a scripted peer, so that each test can speak as the
// peer and check each answer. While the editor waits, its idle handler calls listen(), which notes
// what was said and lets the peer answer; tell() sends a message and returns all that was noted
// until both sides are quiet. The constructor greets the editor and loads a job, so tests begin
// with an open board.
class Peers : public testing::Test {
 protected:
  Peers() {
    // An operation of the editor can stop in the middle to wait for the peer. Only this handler
    // lets the peer answer then, so it must be in place before the first message that makes the
    // editor ask.
    sitting.user.whenIdle = [this](bool) { listen(); };
    sitting.scratch.write("a board.rif", exampleDesign());
    // The answer to the request that greeted() sent before the editor existed. These are EXPECTs
    // because the fatal ASSERTs return from their function, which a constructor does not allow.
    EXPECT_EQ(std::ranges::count(tell("GotControl"), "quillan: SYNC_ACK "), 1);
    EXPECT_EQ(std::ranges::count(tell("loadJob \"" + job + "\""), "quillan: fileAccessOK"), 1);
  }

  // The editor opens its window after the first message, which must not get lost.
  sitting_setup_t greeted() {
    // Runs while sitting is being initialised, and may therefore use only members declared before
    // it.
    peer.say("SYNC_REQUEST");
    return {.options = {.combined = true, .channel = peer.editorsEnd()}};
  }
  // Answers the editor's questions, and notes all that it says.
  bool listen() {
    bool any = false;
    // Takes one message after the other until none is complete, and marks that there was at least
    // one.
    for (; const std::optional<mcs_message_t> message = peer.next(); any = true) {
      heard.push_back(message->to + ": " + message->text);
      // The test for empty is needed, since each text starts with the empty one and the peer would
      // die at the first message. The fatal message is still noted.
      if (!diesAt.empty() && message->text.starts_with(diesAt))
        peer.die();
      else
        peer.answer(*message);
    }
    return any;
  }
  // What the editor has said since the last look, once nothing more happens. Its menus are not of interest.
  lines_t settle() {
    // An answer can make the editor say more, and input on a descriptor can do the same. It is
    // quiet only when a round brings neither; descriptors are polled once listen() has found
    // nothing.
    do sitting.settle();
    while (listen() || screen::pollDescriptors());
    std::erase(heard, "quillan: undoNames ");
    // Hands over the notes and leaves them empty, so each look starts afresh.
    return std::exchange(heard, {});
  }
  lines_t tell(const std::string& text, const std::string& from = "quillan") {
    peer.say(text, from);
    return settle();
  }

  component_t& component() { return *sitting.design().components.front(); }
  // A change that is one step to undo.
  void moveComponent(coord_t x) {
    // The step lasts as long as this object, so the move has to be made within its scope.
    const undo_operation_t step(sitting.editor.workspace->undo, "Move it");
    sitting.call("fullMoveComponent", component().name(), point_t{x, 1'000'000}, component().record->side, 0,
                 false);
  }
  lines_t selection() {
    lines_t names;
    // Brings the marks of the nets up to date before they are read. Nets that are listed but not
    // marked themselves are left out below, and sorting frees the tests from the order of
    // selection.
    refreshSelectionStates(sitting.design());
    for (const net_t* net : selectedNets(sitting.design()))
      if (net->selected) names.push_back(net->name());
    std::ranges::sort(names);
    return names;
  }

  // The order of these members matters. The editor is built with the peer's channel and greeting,
  // so the peer comes first, and it is destroyed only after the editor.
  scripted_peer_t peer;
  lines_t heard;
  std::string diesAt;  // the start of the message that the peer does not survive
  test_editor_t sitting{greeted()};
  // Without the ending .rif, which loading adds. The blank in the name is why messages have to
  // quote it.
  const std::string job = sitting.scratch.file("a board");
};

TEST(PeerMessages, TheTableHasTheOrderAndTheSendersOfTheEvents) {
  // The position in the table is what ties a message to its event: row 0 belongs to
  // FIRST_PEER_EVENT, row 1 to the next code. A row put in at another place than its event shifts
  // all that follow.
  for (int index = 0; index < std::ssize(editor::MESSAGES); ++index) {
    const editor::peer_message_def_t& row = editor::MESSAGES[index];
    const uic::UICeventDef& event = *uic::UICeventByCode(uic::FIRST_PEER_EVENT + index);
    EXPECT_EQ(event.name, "gl_" + std::string(row.name));
    // Messages with either trait need a text as the last parameter of their event.
    if (row.traits & (editor::SENDER | editor::REST)) {
      EXPECT_EQ(event.parameters.back().type, uic::type_t::text) << row.name;
    }
  }
}

TEST(PeerMessages, TracingFollowsItsOptions) {
  editor::trace_options_t trace;
  trace.readLine("toggle SHOW 1");  // too early
  trace.readLine("debug 20");
  // The early toggle was dropped, not kept until debugging was switched on.
  EXPECT_FALSE(trace.traces("SHOW_NET"));
  trace.readLine("toggle SHOW 1");
  EXPECT_TRUE(trace.traces("SHOW_NET"));
  // A toggle covers the messages whose names begin with its word: SHOW takes in SHOW_NET but not
  // undo.
  EXPECT_FALSE(trace.traces("undo"));
  trace.readLine("toggle all 1");
  EXPECT_TRUE(trace.traces("undo"));
}

TEST(PeerMessages, WithoutAChannelACombinedEditorAnswersItself) {
  test_editor_t sitting({.design = exampleDesign(), .options = {.combined = true}});
  EXPECT_TRUE(sitting.design().isLoaded());
  // With a peer, the request would go out and come back as a message. Here the editor carries it
  // out at once.
  sitting.call("requestCloseJob");
  EXPECT_FALSE(sitting.design().isLoaded());
  EXPECT_EQ(sitting.result<int>("requestLoadJob", sitting.job), 1);
  EXPECT_EQ(sitting.errors, "");
}

TEST_F(Peers, MessagesHaveTheirWireForm) {
  sitting.call("sendDefineMacro", "zep", "gl_trebuck two");
  sitting.call("requestUndoStart", "Route", 3);
  sitting.call("sendDesChanged", "jobs/board");
  sitting.call("passEventControl", "qvs_1");
  sitting.call("selectItem", "a", "b", "ignored", "zep");
  // Read straight from the peer in the order of the calls, without settle(), which would take the
  // messages away. Texts with a blank are quoted, numbers are padded with zeros, DESIGN_CHANGED
  // carries only the directory, and the third argument of selectItem does not appear.
  for (const char* expected :
       {R"(zep: defineMacro "gl_trebuck two" )", R"(quillan: undoStart "Route" 0000000000000000003 )",
        "GLNCR: DESIGN_CHANGED jobs", "qvs_1: GotControl", "zep: SELECTREQ a b qvs_1"}) {
    const std::optional<mcs_message_t> message = peer.next();
    ASSERT_TRUE(message);
    EXPECT_EQ(message->to + ": " + message->text, expected);
    EXPECT_EQ(message->from, "router");
  }
  // Control went to qvs_1 with passEventControl above.
  EXPECT_FALSE(sitting.result<bool>("CEDinControl"));
}

TEST_F(Peers, RequestsAreAnswered) {
  item_t& pad = *component().pins.front().pad;
  const std::string padsComponent = editor::remoteFigureName(sitting.editor, pad);
  EXPECT_EQ(padsComponent, "COMP:" + component().name());
  item_t& connection = *sitting.design().nets.front()->connections.front();
  const std::string open = editor::remoteFigureName(sitting.editor, connection);
  // The name of a connection leads back to the very same item, while a pad goes by the name of its
  // component.
  EXPECT_EQ(editor::figureByName(sitting.editor, open), &connection);

  // Two points, each packed into sixteen hexadecimal digits, eight for x and eight for y: the
  // first is x 0, y 0x100000.
  const std::string view = "0000000000100000 0010000000000000 ";
  const std::string nothing = "qvs_1: objectClip 0000000000000000 0000000000000000";
  // All are asked in the name of zep, and the answers go back to it, except for the clip, which
  // goes to qvs_1. The failed load leaves the job open, so that the save in the last row still has
  // something to write.
  const std::pair<std::string, std::string> cases[] = {
      {"SYNC_REQUEST", "zep: SYNC_ACK "},
      {"repaint 0000000000100000 0010000000000000", "zep: AckMessage repaint"},
      {"repaintClip " + view + view + "3 true", "zep: AckMessage repaintClip"},
      {"repaintClipGeneric " + view + view + "UPDT:0 true", "zep: AckMessage repaintClipGeneric"},
      {"repaintClipGeneric " + view + view + open + " false", "zep: AckMessage repaintClipGeneric"},
      {"textBoxStart 0000001000000010 0000010000000100", "zep: AckMessage textBoxStart"},
      {"textBoxEnd", "zep: AckMessage textBoxEnd"},
      {"reqObjectClip ROUT:140737488355327", nothing},
      {"couldOpenMacro none", "zep: macroError 0000000000000000009 "},
      {"loadJob ./nowhere", "zep: fileAccessFail 0000000000000000007"},
      {"saveDesign \"" + job + "\"", "zep: fileAccessOK"},
  };
  for (const auto& [request, answer] : cases) {
    const lines_t said = tell(request, "zep");
    EXPECT_EQ(std::ranges::count(said, answer), 1) << request << ": " << testing::PrintToString(said);
  }
  EXPECT_NE(tell("reqObjectClip " + padsComponent).at(0), nothing);

  // The third argument is the receiver. A packet that is not meant for the editor is passed on
  // with its text unchanged.
  peer.write(scripted_peer_t::packet("for another", "zep", "qvs_1"));
  EXPECT_EQ(settle(), lines_t{"qvs_1: for another"});
}

TEST_F(Peers, SelectWhatTheyName) {
  const auto net = [](const std::string& mode, const std::string& name) {
    return "SHOW_NET " + mode + R"( HILITE "" "" "" )" + name;
  };
  // The name is found although the case differs.
  tell(net("ON", "gnd"));
  tell(net("EXTEND_ON", "FAN"));
  EXPECT_EQ(selection(), (lines_t{"FAN", "GND"}));
  tell(net("EXTEND_OFF", "GND"));
  // Neither this nor the pin below may change the nets: the word in place of HILITE is not known,
  // and a selected pin does not select its net.
  tell(R"(SHOW_NET ON OTHER "" "" "" GND)");
  tell(R"(SHOW_PIN EXTEND_ON HILITE "" "" "" )" + component().name() + " 0");
  EXPECT_EQ(selection(), lines_t{"FAN"});

  tell("STARTGROUP");
  tell(net("ON", "SDA"));
  tell(net("EXTEND_ON", "SCL"));
  // Within a group the wishes are only collected; the old selection stands until ENDGROUP. Then ON
  // replaces it and EXTEND_ON adds to it.
  EXPECT_EQ(selection(), lines_t{"FAN"});
  tell("ENDGROUP");
  EXPECT_EQ(selection(), (lines_t{"SCL", "SDA"}));
}

TEST_F(Peers, ShareComponentsAndCopper) {
  std::string text = exampleDesign();
  // A triangle of GND on layer 1, with corners at 10 10, 90000 10 and 10 90000. The message below
  // finds it by the second corner.
  text.insert(text.find(".pad"), ".cop \"GND\" 1 3 10 10 90000 10 0 90000 10 10 90000 0 10 90000 10 10 0\n");
  sitting.scratch.write("poured.rif", text);
  tell("closeJob");
  tell("loadJob " + sitting.scratch.file("poured"));
  ASSERT_TRUE(sitting.design().isLoaded());

  const std::string name = component().name(), part = component().record->part.name;
  const std::string layer = sitting.design().layers[1].name;
  const std::string showCopper = R"(SHOW_COPPER ON HILITE "" ")" + layer + R"(" "GND" )";
  tell(showCopper + "90000 10");
  // The component is found by its name although the part is wrong and words follow. What the
  // editor tells in turn has the right part.
  tell(R"(SHOW_COMP EXTEND_ON HILITE "" "" "" other )" + name + " and some more");
  sitting.call("remoteSelect");
  const lines_t told = settle();
  // The copper and the component, between STARTGROUP and ENDGROUP.
  ASSERT_EQ(told.size(), 4u) << testing::PrintToString(told);
  EXPECT_TRUE(told[1].starts_with("ALL: SHOW_COPPER") && told[1].find('"' + layer + '"') != std::string::npos)
      << told[1];
  EXPECT_EQ(told[2], R"(ALL: SHOW_COMP EXTEND_ON HILITE "" "" "" ")" + part + R"(" ")" + name + '"');

  // Otherwise the copper would still be selected, and the check would pass without the message
  // doing anything.
  clearSelection(sitting.design());
  tell(told[1].substr(told[1].find(' ') + 1));
  EXPECT_EQ(selection(), lines_t{"GND"});
}

TEST_F(Peers, MaySaveUnderANewNameWhichTheEditorKeeps) {
  const std::string other = sitting.scratch.file("other");
  EXPECT_EQ(tell("saveDesign " + other), lines_t{"quillan: fileAccessOK"});
  // No name is given here, so the editor has to use the one under which the peer had it save.
  sitting.send("menu TOPBAR_FILE_SAVE");
  EXPECT_EQ(settle(), lines_t{"quillan: saveDesign " + other + " "});
}

TEST_F(Peers, AreToldWhatIsSelectedInWordsThatSelectTheSame) {
  design_t& design = sitting.design();
  selectNets(design, "FAN");
  sitting.call("remoteSelect");
  EXPECT_EQ(settle(),
            (lines_t{"ALL: STARTGROUP", R"(ALL: SHOW_NET ON HILITE "" "" "" FAN)", "ALL: ENDGROUP"}));

  // Routing everything provides the tracks and vias that are picked below; the items are gathered
  // only afterwards.
  selectNets(design, "*");
  sitting.call("autoRouteTree");
  clearSelection(design);
  std::vector<item_t*> items, chosen;
  for (const auto& net : design.nets) std::ranges::copy(itemsOf(*net), std::back_inserter(items));
  // One via, one track and one pad. The plus turns a lambda into a plain function pointer, so that
  // the list has a single type together with &isTrack.
  for (const auto isKind : {+[](item_kind_t kind) { return kind == item_kind_t::via; }, &isTrack,
                            +[](item_kind_t kind) { return kind == item_kind_t::pad; }}) {
    const auto found = std::ranges::find_if(items, [&](item_t* item) { return isKind(item->kind); });
    ASSERT_NE(found, items.end());
    selectItem(design, *chosen.emplace_back(*found), true);
  }
  // Drops what the routing has said, so that only the selection is counted.
  settle();
  sitting.call("remoteSelect");
  const lines_t told = settle();
  EXPECT_EQ(told.size(), chosen.size() + 2);
  clearSelection(design);
  // Cuts off the receiver, "ALL: ", and sends the rest back as the peer's own message.
  for (const std::string& line : told) tell(line.substr(line.find(' ') + 1));
  EXPECT_TRUE(allSelected(chosen));
}

TEST_F(Peers, ShareTheLevelsOfUndo) {
  const coord_t home = component().record->x;
  peer.level = 4;
  moveComponent(2'000'000);
  EXPECT_EQ(peer.level, 5);
  peer.level = 6;  // a step of the peer alone

  undo_brackets_t& undo = sitting.editor.workspace->undo;
  // The peer is at 6 and the move was step 5, so the first undo takes back only the peer's step
  // and the second the move. Redo goes the same way up.
  undo.undo();
  EXPECT_EQ(component().record->x, 2'000'000);
  undo.undo();
  EXPECT_EQ(component().record->x, home);
  EXPECT_EQ(peer.level, 4);
  undo.redo();
  EXPECT_EQ(component().record->x, 2'000'000);
  undo.redo();
  EXPECT_EQ(peer.level, 6);

  // A step that the peer makes, and takes back.
  settle();
  tell(R"(undoStart "Place" 7)");
  // The packed point is x 0x2dc6c0 = 3000000 and y 0xf4240 = 1000000.
  tell("fullMoveComponent " + component().name() + " 002dc6c0000f4240 " +
       std::to_string(component().record->side) + " 0 false");
  tell(R"(undoEnd "Place" 7)");
  EXPECT_EQ(component().record->x, 3'000'000);
  // Step 7 can be undone; the empty name with -1 says that there is nothing to redo.
  EXPECT_EQ(tell("undoNames").at(0),
            R"(quillan: undoSetNames "Place" 0000000000000000007 "" -0000000000000000001 )");
  EXPECT_EQ(tell("undo 7").back(), "quillan: AckMessage undo");
  EXPECT_EQ(component().record->x, 2'000'000);
}

TEST_F(Peers, RecordAMacroTogether) {
  EXPECT_TRUE(sitting.result<bool>("CEDdefineMacro", "both"));
  EXPECT_TRUE(sitting.result<bool>("CEDcloseMacro"));
  EXPECT_TRUE(sitting.result<bool>("CEDexecuteMacro", "both"));
  EXPECT_EQ(settle(),
            (lines_t{"quillan: defineMacro both ", "quillan: finishMacro ", "quillan: executeMacro both "}));
  // What the editor recorded in its file includes the command that hands control to the macro.
  EXPECT_TRUE(holds(sitting.scratch.read("both.rmc"), "gl_gainEventMacroControl"));
  EXPECT_EQ(sitting.errors, "");
}

TEST_F(Peers, CannotCloseTheJobUnderAnOperationThatWaitsForThem) {
  // Sent but not yet read. The editor meets it while the move waits for the peer, and has to put
  // it off until the step is complete, or the component would vanish under the move.
  peer.say("closeJob");
  moveComponent(2'000'000);
  EXPECT_EQ(component().record->x, 2'000'000);
  EXPECT_EQ(std::ranges::count(settle(), "quillan: AckMessage closeJob"), 1);
  EXPECT_FALSE(sitting.design().isLoaded());
}

TEST_F(Peers, WrongMessagesAndHalfPacketsDoNoHarm) {
  // Unknown names, missing, surplus or mistyped parameters, and an end without a start. Only two
  // of the complaints are checked; the rest must just leave the editor working.
  for (const char* text : {" ", "nonsense", "GotControl now", "undo many", "AckMessage nothing",
                           "SHOW_COMP ON", "undoEnd never 3", "passPID -1", "ENDGROUP"})
    tell(text);
  EXPECT_TRUE(holds(sitting.errors, "Unknown message (GotControl now) from quillan"));
  EXPECT_TRUE(holds(sitting.errors, "expected parameter type int got many"));

  const std::string packet = scripted_peer_t::packet("SYNC_REQUEST");
  // Cut at 10 and at 35 characters. Settling after each piece makes the editor read it alone, so
  // it must keep the pieces until the packet is whole.
  for (const std::string& piece : {packet.substr(0, 10), packet.substr(10, 25)}) {
    peer.write(piece);
    EXPECT_EQ(settle(), lines_t{});
  }
  peer.write(packet.substr(35));
  EXPECT_EQ(settle(), lines_t{"quillan: SYNC_ACK "});
}

// The parameter is the start of the message at which the peer dies. The empty one stands for a
// peer that lives on but sends rubbish.
class LostPeers : public Peers, public testing::WithParamInterface<const char*> {};

TEST_P(LostPeers, LeaveAnEditorThatCanUndoAndSave) {
  const coord_t home = component().record->x;
  // Set only now, because the fixture needs a living peer to load the job.
  diesAt = GetParam();
  moveComponent(2'000'000);
  sitting.call("requestRepaint");
  if (diesAt.empty()) {  // in the middle of a step of its own it begins to talk rubbish
    tell(R"(undoStart "Place" 2)");
    peer.write(std::string(100, '#'));
  }
  settle();
  EXPECT_FALSE(sitting.result<bool>("iAmCombined"));
  // The move stands although the peer was lost during or after it.
  EXPECT_EQ(component().record->x, 2'000'000);

  // One undo is enough, even when the peer's own step was still open.
  sitting.editor.workspace->undo.undo();
  EXPECT_EQ(component().record->x, home);
  EXPECT_EQ(sitting.result<int>("saveJob", job, true), 1);
}

// The first three strike while the step of the move is opened or closed, "repaint" at the request
// that follows it.
INSTANTIATE_TEST_SUITE_P(At, LostPeers,
                         testing::Values("undoGetThisLevel", "undoStart", "undoEnd", "repaint", ""));

}  // namespace
}  // namespace kavit
