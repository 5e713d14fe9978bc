// The windows, their menus, icons and message line, and what the user's actions on them raise.
#include <filesystem>

#include "design/design.h"
#include "design/records/inactive_layers.h"
#include "display/diagnostics/call_trace.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/glue/user.h"
#include "editor/windows/installed_files.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "editor/windows/top_bar.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/log.h"
#include "runtime/program/user_interface.h"
#include "uic/interpreter.h"
#include "uif/uif.h"

namespace kavit::editor {

using uic::method;
using uic::palette_id_t;
using uic::resource_id_t;
using uic::window_id_t;

namespace {

// For rows whose calls are to stay out of the log.
constexpr uic::row_notes_t UNLOGGED{.logged = false};

// The event code and the value's type are fixed in the table, which turns each instance into a
// plain function with a signature of its own. The event carries exactly one value.
template <int Code, class Value>
void raiseNow(hooks_t& hooks, Value value) {
  hooks.hooksEventNow(Code, std::array{uic::toValue(value)});
}

// The toolkit function to call is a template argument, so enabling and selecting share this body.
// Both end with the graphics view selected, as unhooking an icon does.
template <auto Change>
void changeIcon(palette_id_t palette, resource_id_t icon, bool on) {
  Change(palette, icon, on);
  selectGraphicsView();
}

void iconUnhook(palette_id_t palette, resource_id_t icon) {
  UIFdeletePaletteAction(palette, icon);
  selectGraphicsView();
}

// The flag in the application is set last, once tracing is known to work. After a failure it keeps
// its old value, so asking again makes a new attempt instead of returning at once.
void setWcallsToggle(application_t& application, hooks_t& hooks, int on) {
  constexpr int TRACE_ON = 6, TRACE_OFF = 7;
  // Asking for the present state does nothing: tracing is not started twice, and no second message
  // comes up.
  if (application.wcalls == on) return;
  vddDebugMenu(on ? TRACE_ON : TRACE_OFF);
  // With an error code the call reports a failure there instead of throwing. The path is then
  // empty, and the messages below end without a file name.
  std::error_code error;  // the folder may have gone
  const std::string file = std::filesystem::absolute("wcalls", error).string();
  // Only switching on can fail here. The question comes after the request above, because it is the
  // request that is to start the tracing.
  if (on && !display::tracingNextCall())
    return userInterface().showMessage(message_kind_t::warning, 9250056,
                                       MIOgetMessage(9250056, "Cannot save file.") + "\n" + file);
  // Written after the test, so the log names only switches that took place.
  logPrintf("wcalls %s\n", on ? "on" : "off");
  application.wcalls = on;
  if (on) hooks.hooksInformationShow("The calls go to the file\n" + file);
}

// The end of the loops is the end of atn "main", and what there is to free frees itself.
void doExit(uic::interpreter_t& interpreter) {
  // This neither ends a loop nor frees anything; leaving the main loop is the business of the
  // UIFexit entry below. The busy state is not taken back, as nothing is to follow.
  interpreter.macroLog().stopEventMacroLog();  // a recording may end with the program
  UIFbusy(true);
  flushDisplay();
}

}  // namespace

// Ties the names under which callbacks are called to functions. Many entries are small adapters:
// they fix an argument, such as UIF_NONE for the menu, pick the member of an object to call, or
// pass a value on in another type. An entry with an empty body, such as writeRgef, keeps its name
// callable without any effect. A changed name or parameter list has to be matched by whoever calls
// it.
uic::slice_t windowCallbacks() {
  return {
      {"init_x_stuff", init_x_stuff},
      {"setResourceFiles", setResourceFiles},
      {"addToolbar", addToolbar},
      {"set_window_size", set_window_size},
      {"setWindowTitle", setWindowTitle},
      {"screenDump", screenDump},
      {"helpNT", helpNT},
      {"doExit", doExit},
      {"writeRgef", [](std::string_view) {}},
      {"busyCursor", [](bool on) { UIFbusy(on); }},
      {"infoOn", method<&message_line_t::pushOperationName>},
      {"note", method<&message_line_t::note>},
      {"infoOff", method<&message_line_t::popOperationName>},
      {"getWcallsToggle", [](const application_t& application) { return application.wcalls; }},
      {"setWcallsToggle", setWcallsToggle},

      {"setMenus",
       [](editor_t& editor, const std::string& file, resource_id_t menu) { setMenus(editor, file, menu); }},
      {"buttonEnable", [](resource_id_t item, bool on) { setMenuItemEnabled(item, on); }},
      {"buttonSet", [](resource_id_t item, std::string_view text) { setMenuItemText(item, text); }},
      {"buttonDel", [](resource_id_t item) { UIFdeleteMenuItem(UIF_NONE, item); }},
      {"display_menu", [](hooks_t& hooks, uic::dialogue_id_t item) { hooks.display_menu(item); }, UNLOGGED},
      {"UIFmenuHierarchyEvents", [](bool on) { UIFmenuHierarchyEvents(on); }},
      {"iconHook",
       [](hooks_t& hooks, palette_id_t palette, resource_id_t icon) { hooks.iconHook(palette, icon); }},
      {"iconUnhook", iconUnhook},
      {"iconEnable", changeIcon<UIFsetIconEnabled>},
      {"iconSelect", changeIcon<UIFsetIconSelected>},
      {"catch_text_event", [](hooks_t& hooks, window_id_t window) { hooks.catch_text_event(window); }},
      {"UIFpopWindowToFront", [](window_id_t window) { UIFpopWindowToFront(window); }},
      {"UIFsetWindowTitle",
       [](window_id_t window, std::string_view title) { UIFsetWindowTitle(window, title); }},
      {"UIFtrace", [](bool on, std::string_view name) { UIFopenTrace(on, name); }},

      {"pushCase", raiseNow<uic::EVENT_CASE_OF, int>, UNLOGGED},
      {"emulateIcon", raiseNow<uic::EVENT_ICON, resource_id_t>},
      {"sendMsgEvent", method<&hooks_t::UICsendMsgEvent>},
      {"hooksDisableUifEvents", method<&hooks_t::hooksDisableUifEvents>},
      {"hooksEnableUifEvents", method<&hooks_t::hooksEnableUifEvents>},
      {"hooksDisableUifEventsTemp", method<&hooks_t::hooksDisableUifEventsTemp>},
      {"hooksEnableUifEventsTemp", method<&hooks_t::hooksEnableUifEventsTemp>},
      {"incrementFlag", method<&application_t::incrementFlag>},
      {"decrementFlag", method<&application_t::decrementFlag>},
      {"setStopTool", method<&user_t::setStopTool>},
      {"UIFflushEvents", [] { UIFflushEvents(); }},
      {"UIFexit", [](application_t& application) { application.exitLoop(uic::MAIN_LOOP); }},

      {"error_show", method<&hooks_t::hooksErrorShow>, UNLOGGED},
      {"alert", method<&hooks_t::hooksInformationShow>, {.logged = false, .alias = "message_show"}},
      {"getNoMoreMsg", [] { return MIOgetMessage(9250005, "No more."); }},
      {"getDiffPairNotFoundMsg",
       [] { return MIOgetMessage(9250006, "Differential pair not found or invalid."); }},
      {"getNoMacroMsg", [] { return MIOgetMessage(9250007, "Cannot open macro file for execution."); }},
      {"getCantSwapLayerMsg",
       [](const design_t& design) {
         // With vias allowed, the reason is looked for in the layers. With vias off, the option
         // itself is given as the reason, on a second line, and the layers are not looked at.
         const std::string refusal = MIOgetMessage(9250008, "Cannot swap layer.");
         return design.options.vias ? refusalByLayers(refusal, design.layers, true)
                                    : refusal + "\nOptions > Allow Vias is off.";
       }},
  };
}

}  // namespace kavit::editor
