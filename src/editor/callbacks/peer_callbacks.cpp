// What the state machines that deal with peers call: a sender for each message, and the editor's share of
// control, undo, macros, selection, the window and jobs.
#include <algorithm>
#include <climits>
#include <unistd.h>

#include "design/job/job.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/peers/figures.h"
#include "editor/peers/jobs.h"
#include "editor/peers/peers.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "geometry/coordinate.h"
#include "tools/edit/component_edit.h"
#include "uif/uif.h"

namespace kavit::editor {

using uic::method;

namespace {

using text_t = const std::string&;

// Makes a sender out of a message and its argument types, so a table row is enough for a new
// message. The types are written out in the table because they fix the signature that the state
// machines call; text_t among them keeps strings as references.
template <message_t Row, class... Values>
void toPeer(peers_t& peers, text_t peer, Values... values) {
  peers.CEDsend(peer, Row, values...);
}

// The same for messages whose receiver is fixed, so the caller passes only the values. A message
// such as undo can therefore appear in the table twice, once with a peer argument and once
// without.
template <message_t Row, class... Values>
void toQuillan(peers_t& peers, Values... values) {
  peers.CEDsend(QUILLAN, Row, values...);
}

// Needed beside toPeer because here the peer is the last argument, not the first; the order
// belongs to the callback and cannot be changed here alone.
template <message_t Row>
void rectToPeer(peers_t& peers, point_t topLeft, point_t bottomRight, text_t peer) {
  peers.CEDsend(peer, Row, topLeft, bottomRight);
}

template <message_t Row>
void jobToQuillan(peers_t& peers, text_t name, bool& sent) {
  peers.CEDsend(QUILLAN, Row, name);
  // Set as soon as the send call returns. It tells the state machine that a request went out, not
  // that the job was loaded or saved; the answer comes separately.
  sent = true;
}

// Boxes go out as two corners of a UIF rectangle, top left and bottom right, so the box is
// converted before it is sent. Both the answer for a figure and the changed area use this.
void sendBox(peers_t& peers, std::string_view peer, const box_t& box) {
  const UIFrect_t rect = rectOf(box);
  peers.CEDsend(peer, message("objectClip"), rect.topL, rect.botR);
}

// Somebody waits for an answer, so a figure that is not there gets one too.
void sendObjectClipBox(editor_t& editor, text_t name) {
  // A missing figure is answered with a box whose corners are both at the origin. Without it the
  // design tool would go on waiting, so do not turn this into an early return.
  sendBox(*editor.peers, DESIGN_TOOL, objectClipBox(editor, name).value_or(box_t{{0, 0}, {0, 0}}));
}

// Sends two rectangles: the part of the design now in view, read at the moment of the call, and
// the area to be drawn. Figure is a number in one message and a name in the other, which is why it
// is a template argument.
template <message_t Row, class Figure>
void clipTo(peers_t& peers, point_t ll, point_t ur, Figure figure, bool draw, text_t peer) {
  const UIFrect_t view = getGraphicsView(), clip = rectOf({ll, ur});
  peers.CEDsend(peer, Row, view.topL, view.botR, clip.topL, clip.botR, figure, draw);
}

template <message_t Row, class Figure>
void clipToDesignTool(peers_t& peers, point_t ll, point_t ur, Figure figure, bool draw) {
  // The receiver is turned into a string for the reference parameter. The temporary lives until
  // clipTo returns, which is long enough because clipTo keeps no reference to it.
  clipTo<Row, Figure>(peers, ll, ur, figure, draw, std::string(DESIGN_TOOL));
}

// Success and failure are different messages, and only the failure carries the status, so the
// receiver needs no check for MACRO_OK among the error codes.
void CEDmacroReply(peers_t& peers, int status, text_t peer) {
  if (status == MACRO_OK)
    peers.CEDsend(peer, message("macroOk"));
  else
    peers.CEDsend(peer, message("macroError"), status);
}

template <int shared_undo_t::*Counter, int Change>
void count(shared_undo_t& undo) {
  // The counter stops at zero, so an end without its start cannot push it below and spoil the next
  // pair: from 0 a step of -1 gives 0, and the following +1 gives 1 as it should.
  undo.*Counter = std::max(undo.*Counter + Change, 0);
}

// A named function because two callbacks share it, the one for the highest undo level and the
// general maximum.
int larger(int a, int b) {
  return std::max(a, b);
}

// The text is an in argument by its signature, and yet receives the result.
void createDesignName(const uic::call_t& call, text_t directory, text_t name, text_t) {
  // The arguments are counted from 0 without the call itself, so 2 is the unnamed last one.
  // Writing through the call is what carries the result back, since the parameter is a constant
  // reference; getDesignName does the same job with a proper out argument.
  call.UICargValue(2) = designNameIn(directory, name);
}

}  // namespace

// Most rows are instances of the templates above, and their first template argument names the
// message. The name given there is what the peer receives, so it must agree with the peer's list,
// while the callback's name only has to match the state machines.
uic::slice_t peerMessageCallbacks() {
  return {
      {"sendUndo", toPeer<message("undo"), int>},
      {"sendRedo", toPeer<message("redo"), int>},
      {"sendUndoStart", toPeer<message("undoStart"), text_t, int>},
      {"sendUndoEnd", toPeer<message("undoEnd"), text_t, int>},
      {"sendUndoThisLevel", toPeer<message("undoThisLevel"), int>},
      {"sendUndoNextLevel", toPeer<message("undoNextLevel"), int>},
      {"sendUndoGetThisLevel", toPeer<message("undoGetThisLevel")>},
      {"sendUndoGetNextLevel", toPeer<message("undoGetNextLevel")>},
      {"sendUndoLevel", toPeer<message("undoLevel")>},
      {"sendUndoSetLevel", toPeer<message("undoSetLevel"), int>},
      {"sendUndoNames", toPeer<message("undoNames")>},
      {"sendUndoSetNames", toPeer<message("undoSetNames"), text_t, int, text_t, int>},
      {"requestUndo", toQuillan<message("undo"), int>},
      {"requestRedo", toQuillan<message("redo"), int>},
      {"requestUndoStart", toQuillan<message("undoStart"), text_t, int>},
      {"requestUndoEnd", toQuillan<message("undoEnd"), text_t, int>},
      {"requestUndoGetThisLevel", toQuillan<message("undoGetThisLevel")>},
      {"requestUndoGetNextLevel", toQuillan<message("undoGetNextLevel")>},
      {"requestUndoNames", toQuillan<message("undoNames")>},
      {"requestUndoSetLevel", [](peers_t& peers) { peers.CEDsend(DESIGN_TOOL, message("undoLevel")); }},

      {"sendDefineMacro", toPeer<message("defineMacro"), text_t>},
      {"sendExecuteMacro", toPeer<message("executeMacro"), text_t>},
      {"sendCouldOpenMacro", toPeer<message("couldOpenMacro"), text_t>},
      {"sendFinishMacro", toPeer<message("finishMacro")>},
      {"requestDefineMacro", toQuillan<message("defineMacro"), text_t>},
      {"requestExecuteMacro", toQuillan<message("executeMacro"), text_t>},
      {"requestCouldOpenMacro", toQuillan<message("couldOpenMacro"), text_t>},
      {"requestFinishMacro", toQuillan<message("finishMacro")>},
      {"CEDmacroReply", CEDmacroReply},

      {"CEDrequestLoadJob", jobToQuillan<message("loadJob")>},
      {"CEDrequestSaveDesign", jobToQuillan<message("saveDesign")>},
      {"CEDrequestCloseJob", toQuillan<message("closeJob")>},
      {"loadJobReply", loadJobReply},
      {"sendDesChanged", sendDesChanged},
      {"sendIfInitiated", sendIfInitiated},

      {"CEDrequestExposed", CEDrequestExposed},
      {"CEDrequestRepaint", CEDrequestRepaint},
      {"requestClip", clipToDesignTool<message("repaintClip"), int>},
      {"requestClipTo", clipTo<message("repaintClip"), int>},
      {"requestClipGeneric", clipToDesignTool<message("repaintClipGeneric"), text_t>},
      {"sendReqClipRect",
       [](peers_t& peers, text_t name, text_t peer) { peers.CEDsend(peer, message("reqObjectClip"), name); }},
      {"sendObjectClipBox", sendObjectClipBox},
      {"sendClipRect", [](peers_t& peers, text_t peer) { sendBox(peers, peer, peers.repair.changedArea); }},
      {"sendWorldView", rectToPeer<message("worldView")>},
      {"CEDsendTextBoxStart", rectToPeer<message("textBoxStart")>},
      {"CEDsendTextBoxEnd", toPeer<message("textBoxEnd")>},

      {"sendQuit", toPeer<message("CUIquit")>},
      {"sendPID", [](peers_t& peers, int pid, text_t peer) { peers.CEDsend(peer, message("passPID"), pid); }},
      {"CEDsendSyncAck",
       [](peers_t& peers, text_t peer) {
         // The acknowledgement has no values, hence the empty list beside the message.
         peers.CEDsendFormatted(peer, {message("SYNC_ACK"), {}});
       }},
      {"selectItem",
       [](peers_t& peers, text_t first, text_t second, text_t, text_t peer) {
         // The third text is accepted for the sake of the signature but not sent; the name of the
         // present holder goes out in its place.
         peers.CEDsend(peer, message("SELECTREQ"), first, second, peers.holderName());
       }},
      {"sendAckMessage", method<&peers_t::CEDsendAckMessage>},
      {"sendAck", method<&peers_t::sendAck>},
      {"sendXAck",
       [](peers_t& peers, text_t sender, int code) {
         // Outside combined operation nothing is sent, so state machines can call this without
         // asking first whether there is a peer to hear it. sendAck, by contrast, makes no such
         // test.
         if (peers.isCombined()) peers.sendAck(sender, code);
       }},
  };
}

// Rows with method call a member function on an object of that class. Requests, such as
// requestLoadJob, and events, such as createJobLoadedEvent, are separate rows, because a job is
// asked for at one moment and reported as done at another.
uic::slice_t peerControlCallbacks() {
  return {
      {"setupCED", method<&shared_undo_t::registerUndoWithCED>},
      {"setInvokedCombined", method<&peers_t::CEDsetInvokedCombined>},
      {"iAmCombined", method<&peers_t::isCombined>},
      {"getGlancerComms", [](const peers_t& peers) { return peers.channel.CEDhaveComms(); }},
      {"debugVTEvents", [](peers_t& peers, int on) { peers.channel.trace.on = on; }},
      {"CEDstartAppEtns", method<&peers_t::CEDstartAppEtns>},
      {"CEDstopAppEtns", method<&peers_t::CEDstopAppEtns>},
      {"gainEventControl", method<&peers_t::gainEventControl>},
      {"passEventControl", method<&peers_t::passEventControl>},
      {"giveEventControl", method<&peers_t::giveEventControl>},
      {"setMeInControl", method<&peers_t::CEDsetInControl>},
      {"CEDinControl", method<&peers_t::isInControl>},

      {"getMyPID", []() -> int { return ::getpid(); }},
      {"setPID", method<&processes_t::CEDsetPeerPid>},
      {"storePID", method<&processes_t::storePID>},
      {"sendSignal", method<&processes_t::CEDsignalPeer>},

      {"requestLoadJob", requestLoadJob},
      {"requestSaveDesign", requestSaveDesign},
      {"requestCloseJob", requestCloseJob},
      {"createJobLoadedEvent", createJobLoadedEvent},
      {"createJobSavedEvent", createJobSavedEvent},
      {"createJobClosedEvent", createJobClosedEvent},
      {"setInitiated", [](peers_t& peers) { peers.initiated = true; }},
      {"createDesignName", createDesignName},
      {"getDesignName",
       [](text_t directory, text_t name, std::string& result) { result = designNameIn(directory, name); }},
      {"CEDgetFileErrorStr",
       [](job_t& job, int code) {
         // The reason kept by the job is added on a line of its own below the general text for the
         // code. When there is none, the text ends without a stray line break.
         const std::string reason = job.takeReason();
         return CEDgetFileErrorStr(code) + (reason.empty() ? "" : "\n" + reason);
       }},
      {"CEDshowFileError",
       [](application_t& application, int code) {
         // Shows the text for the code as a warning, without the job's own reason; whoever wants
         // that too has to use CEDgetFileErrorStr.
         application.alert(uic::alert_t::warning, CEDgetFileErrorStr(code));
       }},
  };
}

// The CEDhit rows pass on what the user or a peer has triggered, and the resolve rows settle
// differences between two sides. For the undo level the smaller number wins, so neither side is
// asked for more steps than it has, while the maximum level takes the larger.
uic::slice_t sharedUndoAndMacroCallbacks() {
  // CEDincUndoing and CEDdecUndoing, like the pair for redoing, belong together around an
  // operation. CEDinc adds the outcome of a comparison, 1 or 0, so a number at INT_MAX stays there
  // instead of overflowing.
  return {
      {"CEDhitUndoOpStart", method<&shared_undo_t::CEDhitUndoOpStart>},
      {"CEDhitUndoOpEnd", method<&shared_undo_t::CEDhitUndoOpEnd>},
      {"CEDhitUndo", method<&shared_undo_t::CEDhitUndo>},
      {"CEDhitRedo", method<&shared_undo_t::CEDhitRedo>},
      {"CEDhitUndoGetThisLevel", method<&shared_undo_t::CEDhitUndoGetThisLevel>},
      {"CEDhitUndoGetNextLevel", method<&shared_undo_t::CEDhitUndoGetNextLevel>},
      {"CEDhitUndoLevel", method<&shared_undo_t::CEDhitUndoLevel>},
      {"CEDhitUndoSetNames", method<&shared_undo_t::CEDhitUndoSetNames>},
      {"CEDincUndoing", count<&shared_undo_t::undoing, 1>},
      {"CEDdecUndoing", count<&shared_undo_t::undoing, -1>},
      {"CEDincRedoing", count<&shared_undo_t::redoing, 1>},
      {"CEDdecRedoing", count<&shared_undo_t::redoing, -1>},
      {"CEDdisableComms", [](shared_undo_t& undo) { undo.CEDsetCommsDisabled(true); }},
      {"CEDenableComms", [](shared_undo_t& undo) { undo.CEDsetCommsDisabled(false); }},
      {"resolveUndoNames", resolveUndoNames},
      {"resolveRedoNames", resolveUndoNames},
      {"resolveUndoLevel", [](int a, int b) { return std::min(a, b); }},
      {"resolveMaxUndoLevel", larger},
      {"CEDmax", larger},
      {"CEDinc", [](int& number) { number += number < INT_MAX; }},

      {"CEDdefineMacro", method<&shared_macros_t::CEDdefineMacro>},
      {"CEDcouldOpenMacro", method<&shared_macros_t::CEDcouldOpenMacro>},
      {"CEDexecuteMacro", method<&shared_macros_t::CEDexecuteMacro>},
      {"CEDcloseMacro", method<&shared_macros_t::CEDcloseMacro>},
      {"CEDhitDefineMacro", method<&shared_macros_t::CEDhitDefineMacro>},
      {"CEDhitCouldOpenMacro", method<&shared_macros_t::CEDhitCouldOpenMacro>},
      {"CEDhitExecuteMacro", method<&shared_macros_t::CEDhitExecuteMacro>},
      {"CEDhitCloseMacro", method<&shared_macros_t::CEDhitCloseMacro>},
      {"CEDhitAskOvw", method<&shared_macros_t::CEDhitAskOvw>},
      {"CEDhitExecuteMacroError", method<&shared_macros_t::CEDhitExecuteMacroError>},
      {"CEDhitDefineMacroError", method<&shared_macros_t::CEDhitDefineMacroError>},
      {"CEDshowMacroError", method<&shared_macros_t::CEDwarnMacroError>},
      {"CEDgetMacroErrorStr", CEDgetMacroErrorStr},
      {"CEDmacroAlreadyExists", [](int code) { return code == MACRO_EXISTS; }},
      {"CEDmacroDoesNotExist", [](int code) { return code == MACRO_MISSING; }},
      {"CEDdefiningMacro", method<&shared_macros_t::CEDisDefiningMacro>},
      {"CEDiStartedMacro", method<&shared_macros_t::CEDiStartedMacro>},
      {"CEDstandaloneMacro", method<&shared_macros_t::CEDstandaloneMacro>},
      {"CEDgainEventMacroControl", method<&shared_macros_t::CEDgainEventMacroControl>},
      {"CEDlockCombinedMacro", method<&shared_macros_t::CEDlockCombinedMacro>},
      {"CEDwaitForMacro", [](application_t& application) { application.CEDawaitMacroEnd(); }},
      {"CEDterminateMacro", method<&application_t::CEDterminateMacro>},
  };
}

// The window's share of working with peers: repainting, text boxes and selection. The selection
// rows all act on remote_selection_t, so what the group and show rows set or clear is shared by
// the CEDdoSel rows.
uic::slice_t sharedWindowCallbacks() {
  // CEDwaitForClipGeneric goes through peers.ask with the name of a state machine entry, unlike
  // the senders above, which hand a message to a peer. createDoSelectEvent ignores its text and
  // raises a fixed event, so the choice itself has to be passed on by other calls.
  return {
      {"requestRepaint", requestRepaint},
      {"requestExposed", requestExposed},
      {"CEDwaitForClipGeneric", [](peers_t& peers, point_t ll, point_t ur, text_t figure,
                                   bool draw) { peers.ask("CEDwaitDamageRepair", ll, ur, figure, draw); }},
      {"setCompositeRect",
       [](peers_t& peers, point_t p, point_t q) { peers.repair.composite = boxOfTwoPoints(p, q); }},
      {"setupWorldViewData",
       [](design_view_t& view, point_t p, point_t q) { view.setWorldViewBox(boxOfTwoPoints(p, q)); }},
      {"CEDrefreshWidgets", [] { UIFrefreshWidgets(MAIN_WINDOW); }},
      {"CEDrefreshWindowWidgets", CEDrefreshWindowWidgets},
      {"handleDeIconise", [] { UIFdeiconise(); }},
      {"CEDdeiconise", [] { UIFpopWindowToFront(GRAPHICS_WINDOW); }},
      {"CEDtextBoxStart", CEDtextBoxStart},
      {"CEDtextBoxEnd", CEDtextBoxEnd},
      {"fullMoveComponent", fullMoveComponent},

      {"remoteSelect", remoteSelect},
      {"createDoSelectEvent",
       [](uic::interpreter_t& interpreter, text_t) { interpreter.UICevent(uic::EVENT_REMOTE_SELECT); }},
      {"CEDdoSelNet", method<&remote_selection_t::CEDdoSelNet>},
      {"CEDdoSelVec", method<&remote_selection_t::CEDdoSelVec>},
      {"CEDdoSelPin", method<&remote_selection_t::CEDdoSelPin>},
      {"CEDdoSelComp", method<&remote_selection_t::CEDdoSelComp>},
      {"CEDdoSelVia", method<&remote_selection_t::CEDdoSelVia>},
      {"CEDdoSelCopper", method<&remote_selection_t::CEDdoSelCopper>},
      {"CEDdoSelRoute", method<&remote_selection_t::CEDdoSelRoute>},
      {"CEDsetGroup", method<&remote_selection_t::CEDsetGroup>},
      {"CEDclearGroup", method<&remote_selection_t::CEDclearGroup>},
      {"CEDgetGroup", method<&remote_selection_t::CEDgetGroup>},
      {"CEDgetShow", method<&remote_selection_t::CEDgetShow>},
      {"CEDclearShow", method<&remote_selection_t::CEDclearShow>},
  };
}

}  // namespace kavit::editor
