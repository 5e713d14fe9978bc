/*
 * Supplies the two halves that join the editor to its user interface. callbackTable() gathers the
 * callbacks of the different areas into one registry and touches no editor. provideParts() tells a
 * context where to find the editor's objects, some at any time and others just while a design is
 * loaded.
 */
#include "editor/callbacks/callback_table.h"

#include "editor/callbacks/slices.h"
#include "editor/dialogues/area_dialogue.h"
#include "editor/editor.h"
#include "editor/peers/peers.h"
#include "workspace/workspace.h"

namespace kavit::editor {

uic::registry_t callbackTable() {
  uic::registry_t table;
  // Windows, events and jobs.
  table.add(windowCallbacks());
  table.add(dialogueItemCallbacks());
  table.add(jobCallbacks());

  // The view.
  table.add(viewCallbacks());
  table.add(colourCallbacks());

  // Options, selection and commands.
  table.add(toolOptionCallbacks());
  table.add(routerOptionCallbacks());
  table.add(displayOptionCallbacks());
  table.add(optionDialogueCallbacks());
  table.add(validatorCallbacks());
  table.add(layerCallbacks());
  table.add(selectionCallbacks());
  table.add(commandCallbacks());
  table.add(toolCallbacks());

  // Reports.
  table.add(reportCallbacks());

  // Routing by hand.
  table.add(handRouteCallbacks());
  table.add(footprintCallbacks());
  table.add(locateCallbacks());

  // Peers.
  table.add(peerMessageCallbacks());
  table.add(peerControlCallbacks());
  table.add(sharedUndoAndMacroCallbacks());
  table.add(sharedWindowCallbacks());

  return table;
}

void provideParts(uic::context_t& context, editor_t& editor) {
  workspace_t& workspace = *editor.workspace;
  // isLoaded() is asked when the stored function runs, not here, so loading a design later needs
  // no new registration. The function holds references to the object and to editor.design, and
  // both have to live as long as it may be called.
  const auto withDesign = [&]<class T>(T& thing) {
    context.provide<T>([&thing, &design = editor.design] { return design.isLoaded() ? &thing : nullptr; });
  };
  // The pointers are followed at once, so the editor's parts have to be in place before this call,
  // even with no design loaded.
  context.provideAlways(editor);
  context.provideAlways(*editor.application);
  context.provideAlways(*editor.hooks);
  context.provideAlways(*editor.user);
  context.provideAlways(*editor.peers);
  context.provideAlways(editor.peers->processes);
  context.provideAlways(editor.peers->undo);
  context.provideAlways(editor.peers->macros);
  context.provideAlways(editor.peers->selection);
  context.provideAlways(*editor.listDialogue);
  context.provideAlways(*editor.messageLine);
  context.provideAlways(*editor.view);
  context.provideAlways(workspace.job);

  // Without a loaded design the functions for these yield null. The workspace itself is among
  // them, but its job, provided above, is not.
  withDesign(workspace);
  withDesign(workspace.design);
  withDesign(workspace.reporter);
  withDesign(workspace.router);
  withDesign(workspace.undo);
  withDesign(*editor.areaDialogue);
  withDesign(workspace.drag);
  withDesign(workspace.manualRoute);
  withDesign(workspace.semiAutoRoute);
  withDesign(workspace.footprints);
  withDesign(workspace.locator);
}

}  // namespace kavit::editor
