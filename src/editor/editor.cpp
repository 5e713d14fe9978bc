/*
 * Builds the parts of the editor and takes them down again. Members are initialised in the order
 * of their declaration, and many get the whole editor while it is still incomplete, so a
 * constructor may keep the reference but must not reach for parts declared later. Destruction runs
 * backwards, and begins only after the destructor's body has ended the loops and seen to the job.
 */
#include "editor/editor.h"

#include <exception>

#include "desktop/help_viewer.h"
#include "editor/callbacks/callback_table.h"
#include "editor/dialogues/area_dialogue.h"
#include "editor/dialogues/layer_dialogue.h"
#include "editor/dialogues/router_watch.h"
#include "editor/glue/application.h"
#include "editor/glue/first_options.h"
#include "editor/glue/hooks.h"
#include "editor/glue/user.h"
#include "editor/peers/peers.h"
#include "editor/product.h"
#include "editor/reports/list_dialogue.h"
#include "editor/reports/report_window.h"
#include "editor/view/design_view.h"
#include "editor/windows/message_line.h"
#include "uic/interpreter.h"
#include "workspace/workspace.h"

namespace kavit {

using namespace editor;

editor_t::editor_t(editor_options_t commandLine)
    : options(std::move(commandLine)),
      workspace(std::make_unique<workspace_t>()),
      design(workspace->design),
      application(std::make_unique<application_t>(*this)),
      interpreter(std::make_unique<uic::interpreter_t>(PRODUCT_NAME, *application, callbackTable())),
      hooks(std::make_unique<hooks_t>(*this)),
      peers(std::make_unique<peers_t>(*this)),
      reportWindow(std::make_unique<report_window_t>(*this)),
      listDialogue(std::make_unique<list_dialogue_t>(*this)),
      firstOptions(std::make_unique<first_options_t>(design, workspace->settings)),
      layerSign(std::make_unique<layer_sign_t>(design)),
      areaDialogue(std::make_unique<area_dialogue_t>(design)),
      routerWatch(std::make_unique<router_watch_t>(*this)),
      messageLine(std::make_unique<message_line_t>(*this)),
      view(std::make_unique<design_view_t>(*this)),
      user(std::make_unique<user_t>(*this)) {
  // Done in the body, where all members exist.
  provideParts(interpreter->context(), *this);
}

editor_t::~editor_t() {
  application->exitLoop(uic::MAIN_LOOP);  // nothing waits any more, for the user or for a peer
  closeHelpViewer();
  // When the editor is destroyed because an exception is unwinding the stack, the count is above 0
  // and the job is not closed here.
  if (std::uncaught_exceptions() == 0) workspace->job.closeJob();
}

}  // namespace kavit
