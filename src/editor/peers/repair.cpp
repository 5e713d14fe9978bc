#include "editor/peers/repair.h"

#include <utility>

#include "editor/editor.h"
#include "editor/peers/peers.h"
#include "editor/windows/main_window.h"
#include "runtime/scoped_value.h"
#include "uif/names.h"
#include "uif/uif.h"

namespace kavit::editor {

namespace {

constexpr UIFwindowId_t TEXT_BOX = -1'000'000;

// When the peers are lost before they answer, the editor answers itself.
template <class... Arguments>
void askUntilAnswered(editor_t& editor, const std::string& atn, const Arguments&... arguments) {
  if (!editor.peers->ask(atn, arguments...)) editor.peers->ask(atn, arguments...);
}

void awaitRepair(editor_t& editor, const std::string& atn) {
  UIFsuspendUpdates(true);
  askUntilAnswered(editor, atn);
  UIFsuspendUpdates(false);
}

void askForRepair(editor_t& editor, message_t request) {
  peers_t& peers = *editor.peers;
  const std::optional<UIFregion_t> damage = std::exchange(peers.repair.damage, std::nullopt);
  UIFrect_t rect = getGraphicsView();
  selectGraphicsView();
  if (damage && !peers.isCombined())
    UIFgetRegionsBBox(*damage, rect);  // which the framework has cleared
  else
    dspClearViewport();
  // The design tool is about to draw into the same window. Alone, showing it empty would only flicker.
  if (peers.talksToPeers()) dspFlushAndSync();
  peers.CEDsend(DESIGN_TOOL, request, rect.topL, rect.botR);
}

}  // namespace

void requestRepaint(editor_t& editor) {
  awaitRepair(editor, "CEDwaitRepaint");
}

void requestExposed(editor_t& editor) {
  awaitRepair(editor, "CEDwaitExposed");
}

void repairDamage(editor_t& editor, UIFregion_t region, bool resized) {
  const scoped_value_t damaged(editor.peers->repair.damage, region);
  resized ? requestExposed(editor) : requestRepaint(editor);
}

void CEDrequestRepaint(editor_t& editor) {
  askForRepair(editor, message("repaint"));
}

void CEDrequestExposed(editor_t& editor) {
  askForRepair(editor, message("exposed"));
}

box_t CEDawaitClipRect(editor_t& editor, const std::string& name) {
  askUntilAnswered(editor, "CEDwaitForClipRect", name, DESIGN_TOOL);
  return editor.peers->repair.composite;
}

void CEDrequestWorldView(editor_t& editor, const UIFrect_t& world) {
  editor.peers->ask("CEDreqSetWorldView", world.topL, world.botR);
}

void CEDrefreshWindowWidgets() {
  dspFlushAndSync();
  UIFrefreshWidgets(MAIN_WINDOW);
  UIFrefreshIconPalette(ICON_PALETTE_ID);
  dspFlushAndSync();
}

void CEDrequestTextBoxStart(editor_t& editor, point_t topLeft, point_t bottomRight) {
  if (editor.peers->talksToPeers()) editor.peers->ask("CEDreqtextBoxStart", topLeft, bottomRight);
}

void CEDrequestTextBoxEnd(editor_t& editor) {
  if (editor.peers->talksToPeers()) editor.peers->ask("CEDreqtextBoxEnd");
}

void CEDtextBoxStart(editor_t& editor, point_t topLeft, point_t bottomRight) {
  constexpr int TEXT_COLOUR = 7, BACKGROUND = 0, FONT = -32761;
  constexpr box_t ANY_SCREEN{{-32767, -32767}, {32767, 32767}};
  CEDtextBoxEnd(editor);
  if (!pointInBox(topLeft, ANY_SCREEN) || !pointInBox(bottomRight, ANY_SCREEN)) return;
  UIFTEXTcreateWindow(TEXT_BOX, MAIN_WINDOW, "", false, topLeft.x, topLeft.y, bottomRight.x, bottomRight.y);
  UIFsetMinimumPaneSize(TEXT_BOX, bottomRight.x - topLeft.x, bottomRight.y - topLeft.y);
  UIFTEXTcreateView(TEXT_BOX, 0, false, false, false, false, TEXT_COLOUR, BACKGROUND, FONT);
  UIFTEXTshowCursor(TEXT_BOX, false);
  editor.peers->repair.hasTextBox = true;
  selectGraphicsView();
}

void CEDtextBoxEnd(editor_t& editor) {
  if (!std::exchange(editor.peers->repair.hasTextBox, false)) return;
  UIFTEXTdestroyView(TEXT_BOX);
  UIFdestroyWindow(TEXT_BOX);
  selectGraphicsView();
}

}  // namespace kavit::editor
