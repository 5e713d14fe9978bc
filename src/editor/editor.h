// The editor with all its parts. The program makes one; whatever works on it gets it, or one of its parts, by
// reference. Only the names of the parts stand here, so include the headers of those that you use.
#pragma once

#include <memory>

#include "editor/editor_options.h"

namespace kavit {

struct design_t;
struct workspace_t;

namespace uic {
class interpreter_t;
}

namespace editor {
class application_t;
class area_dialogue_t;
class design_view_t;
class first_options_t;
class hooks_t;
class layer_sign_t;
class list_dialogue_t;
class message_line_t;
class peers_t;
class report_window_t;
class router_watch_t;
class user_t;
}  // namespace editor

// A new part is a member here, made in editor.cpp; a line in callbacks/callback_table.cpp hands it to the
// callbacks. The parts are made in this order, before the windows exist, and may use those above them.
struct editor_t {
  explicit editor_t(editor_options_t commandLine);
  editor_t(const editor_t&) = delete;
  editor_t& operator=(const editor_t&) = delete;
  ~editor_t();  // closes the job while all parts are still there

  const editor_options_t options;
  const std::unique_ptr<workspace_t> workspace;
  design_t& design;  // that of the workspace; it may not be loaded

  const std::unique_ptr<editor::application_t> application;  // the event loops
  const std::unique_ptr<uic::interpreter_t> interpreter;
  const std::unique_ptr<editor::hooks_t> hooks;  // the user's actions become events
  const std::unique_ptr<editor::peers_t> peers;
  const std::unique_ptr<editor::report_window_t> reportWindow;
  const std::unique_ptr<editor::list_dialogue_t> listDialogue;
  const std::unique_ptr<editor::first_options_t> firstOptions;
  const std::unique_ptr<editor::layer_sign_t> layerSign;
  const std::unique_ptr<editor::area_dialogue_t> areaDialogue;
  const std::unique_ptr<editor::router_watch_t> routerWatch;
  const std::unique_ptr<editor::message_line_t> messageLine;
  const std::unique_ptr<editor::design_view_t> view;

  // The last part: from here on tools and commands reach the user, and through that all the others.
  const std::unique_ptr<editor::user_t> user;
};

}  // namespace kavit
