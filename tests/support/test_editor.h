// An editor on the screen in memory, with its installed files, for as long as one test lasts.
//
//   test_editor_t sitting({.design = text});       // or {.design = exampleDesign()}; it is the job
//   `sitting.job` sitting.call("selectAll");                     // any callback, as an action would call it
//   EXPECT_TRUE(sitting.result<bool>("canUndo"));  // its last argument
//   sitting.send("menu TOPBAR_EDIT_UNDO");         // any event, as a macro holds it
//   sitting.user.click(sitting.window(), sitting.pixelOf(point));  sitting.settle();
//
// A loop that waits for the user (a modal dialogue, an alert) is played with `user.whenIdle`.
#pragma once

#include <cmath>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "design/design.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "editor/editor.h"
#include "editor/startup.h"
#include "editor/windows/main_window.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/system/environment.h"
#include "screen/memory_screen.h"
#include "support/scratch_directory.h"
#include "support/source_tree.h"
#include "uic/interpreter.h"
#include "uif/uif.h"

namespace kavit {

inline std::string contentOf(const std::string& path) {
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return content.str();
}

// The board of examples/, not routed.
inline std::string exampleDesign() {
  return contentOf(inSourceTree("examples/greenhouse.rif"));
}

// The actions with which a test's own atn "main" opens the windows, and shows the job that `arg` has brought.
constexpr const char* OPEN_WINDOWS = " ( init_x_stuff 0 ) ( setupCED ) ( setResourceFiles ) ";
constexpr const char* SHOW_JOB = " ( loadJob job status ) ( set_window_size ) ( requestRepaint ) ";

// An atn "main" that only does that, with further declarations and transitions of its one state, Running. It
// has the variables `job` and `status`, and ends in Ended.
inline std::string plainMain(const std::string& declarations = "", const std::string& transitions = "") {
  return "( atn main ( var 'char *' job ) ( var int status ) ( const int FIRST 1 ) " + declarations +
         " ( prolog" + OPEN_WINDOWS + ") ( start Running ) ( end Ended ) ( state Running" +
         " ( transition ( event arg FIRST job ) ( action" + SHOW_JOB + ") ) " + transitions + " ) )\n";
}

struct sitting_setup_t {
  std::string design{};    // the text of a design file; empty: no design is opened
  std::string machines{};  // atns that take the place of the installed ones of their names, or join them
  editor_options_t options{};
};

class test_editor_t {
 public:
  explicit test_editor_t(const sitting_setup_t& setup = {}) : editor(withEnvironment(setup.options)) {
    interpreter().outputs().errors = uic::output_t::appendingTo(errors);
    try {
      appInit(editor, installedMachinesBut(setup.machines) + setup.machines);
    } catch (...) {
      ADD_FAILURE() << errors;
      throw;
    }
    if (!setup.design.empty()) {
      scratch.write("board.rif", setup.design);
      interpreter().UICsendEvent(uic::EVENT_ARG, 1, job);
    }
    settle();
  }

  uic::interpreter_t& interpreter() { return *editor.interpreter; }
  design_t& design() { return editor.design; }

  // Handles all input, repaints, and plays a macro to its end.
  void settle() {
    for (int turns = 0; turns == 0 || (interpreter().UICinEventMacro() && turns < 100'000); ++turns)
      UIFflushEvents();
    UIFflushEvents();
  }
  // Whether a transition took the event.
  bool send(const std::string& event) {
    const bool taken = interpreter().UICpushTextEvent(event) & uic::HANDLED;
    settle();
    return taken;
  }
  // Plays the lines as a macro, so that they also answer the dialogues that they open.
  void play(const std::string& lines) {
    interpreter().macros().UICrunMacroStream(lines);
    settle();
  }

  // Gives the values of all its arguments afterwards. Out arguments at the end may be left out.
  template <class... Values>
  std::vector<uic::value_t> call(const std::string& callback, Values... values);
  template <class Result, class... Values>
  Result result(const std::string& callback, Values... values) {
    return uic::fromValue<Result>(call(callback, values...).back());
  }

  screen::window_id_t window() const { return vfindViewport(viewportOf(editor::MAIN_WINDOW))->windowId; }
  // Of the whole main window; keepPicture of screenshot.h writes it.
  screen::surface_t& picture() const {
    dspFlushAndSync();
    return *screen::surfaceOf(window());
  }
  // Where in the main window a point of the board is shown.
  screen::pixel_t pixelOf(point_t point) const;

  scratch_directory_t scratch;  // has the design, and is where macros are kept
  const std::string job = scratch.file("board");
  std::string errors;  // the interpreter's, with the alerts of macros
  screen::memory_screen_t user;
  editor_t editor;

 private:
  editor_options_t withEnvironment(const editor_options_t& options) const {
    ::setenv("vmr_programs", programsDirectory().c_str(), 1);
    ::setenv("vmr_macros_local", scratch.file(".").c_str(), 1);
    [[maybe_unused]] static const mio_result_t catalogue = MIOinit("kavit");
    return options;
  }
  static view_id viewportOf(UIFwindowId_t window) {
    view_id viewport = 0;
    UIFgetVp(window, viewport);
    return viewport;
  }
  static std::string installedMachinesBut(const std::string& own);
};

template <class... Values>
std::vector<uic::value_t> test_editor_t::call(const std::string& callback, Values... values) {
  const uic::UICcallbackEntry* entry = interpreter().registry().UICfindCallback(callback);
  if (!entry) throw std::invalid_argument("there is no callback " + callback);
  std::vector<uic::value_t> frame{uic::toValue(values)...};
  std::vector<uic::uic_action_arg_t> arguments;
  for (const uic::UICcallbackArg& argument : entry->signature->arguments) {
    if (frame.size() == arguments.size()) frame.push_back(uic::UICtypeInit(argument.type));
    arguments.push_back({arguments.size(), argument.type, {}});
  }
  editor::selectGraphicsView();
  entry->UICcallCallback({interpreter().context(), frame, arguments});
  static_cast<uic::application_t*>(interpreter().context().find(uic::needOf<uic::application_t>()))
      ->afterCallback();
  return frame;
}

inline screen::pixel_t test_editor_t::pixelOf(point_t point) const {
  point_t low, high;
  vgetWindowExtent(viewportOf(editor::GRAPHICS_WINDOW), EXTENT_AREA, low, high);
  const box_t view = editor::boxOf(editor::getGraphicsView());
  const auto scaled = [](coord_t at, coord_t from, coord_t to, int first, int last) {
    return first + static_cast<int>(std::lround((double(at) - from) / (double(to) - from) * (last - first)));
  };
  return {scaled(point.x, view.ll.x, view.ur.x, low.x, high.x),
          picture().height() - 1 - scaled(point.y, view.ll.y, view.ur.y, low.y, high.y)};
}

inline std::string test_editor_t::installedMachinesBut(const std::string& own) {
  const std::string installed = contentOf(programsDirectory() + "/resource/kavit/kavit.atn");
  constexpr std::string_view HEAD = "( atn ";
  std::string kept;
  for (size_t start = installed.find(HEAD), end; start != std::string::npos; start = end) {
    end = installed.find(HEAD, start + 1);
    const size_t behindName = installed.find_first_of(" \n", start + HEAD.size());
    const std::string head = installed.substr(start, behindName - start);
    if (own.find(head + " ") == std::string::npos && own.find(head + "\n") == std::string::npos)
      kept += installed.substr(start, end - start);
  }
  return kept;
}

}  // namespace kavit
