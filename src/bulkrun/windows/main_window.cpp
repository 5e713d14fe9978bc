/*
 * Connects the windows to the commands. Events of the main window become command lines for
 * executeCommand, and the commands answer through the methods that show reports, parameters, boxes
 * and further windows. acting_ is set while a command runs, so that events which arrive meanwhile
 * start no second one. An edited field is remembered in changedField_ and turned into its command
 * when the user goes on to something else.
 */
#include "bulkrun/windows/main_window.h"

#include <algorithm>
#include <utility>

#include "bulkrun/commands.h"
#include "bulkrun/help.h"
#include "bulkrun/router_job.h"
#include "bulkrun/strategy.h"
#include "bulkrun/strategy_editor.h"
#include "bulkrun/windows/templates.h"
#include "desktop/file_chooser.h"
#include "device/input/key_table.h"
#include "device/input/window_procedure.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/scoped_value.h"
#include "screen/windows.h"
#include "uif/input/timers.h"
#include "uif/uif.h"

namespace kavit::bulkrun {

namespace {

constexpr const char* TITLE = "Bramlin Batch Router";
constexpr int EFFORTS = 10;
constexpr size_t LINES_ABOVE_SELECTED = 2;
constexpr const char* STRATEGY_TITLE = "Batch Router file - ";

// A field's text stands between command and suffix: "3" in the routing field becomes "passes 3
// routing". The member pointer serves the way back, from the parameters to the field.
struct bound_field_t {
  UIFresourceId_t id;
  std::string parameters_t::*parameter;
  const char *command, *suffix = "";
};
constexpr bound_field_t FIELDS[] = {
    {JOB_FIELD, &parameters_t::job, "job "},
    {AREA_FIELD, &parameters_t::area, "area "},
    {LAYERS_FIELD, &parameters_t::layers, "layers "},
    {NETS_FIELD, &parameters_t::nets, "nets "},
    {WIDTHS_FIELD, &parameters_t::widths, "widths "},
    {ROUTING_FIELD, &parameters_t::routingPasses, "passes ", " routing"},
    {SMOOTHING_FIELD, &parameters_t::smoothingPasses, "passes ", " smoothing"},
};

// Null for an item that is no such field, which is how callers tell them apart.
const bound_field_t* boundField(UIFresourceId_t id) {
  const auto field = std::ranges::find(FIELDS, id, &bound_field_t::id);
  return field == std::end(FIELDS) ? nullptr : field;
}

bool asksToEnd(int action) {
  return action == UIF_ABORT || action == UIF_CLOSE;
}

UIFresourceId_t rowOf(size_t line) {
  return form_t::FIRST_ROW + static_cast<UIFresourceId_t>(line);
}

void showSelected(const form_t& form, size_t line) {
  form.selectRow(rowOf(line));
  form.refresh(STRATEGY_LIST, rowOf(line - std::min(line, LINES_ABOVE_SELECTED)));
}

// A window that waits for the user shows the arrow, whatever command has opened it.
void runModally(const form_t& form) {
  screen::setCursorShape(screen::cursor_shape_t::arrow);
  form.display(true);
}

// Every box bears the program's name.
UIFresourceId_t pressedIn(int icon, const std::string& text, UIFbuttonText_t left, UIFbuttonText_t middle,
                          UIFresourceId_t preset) {
  constexpr UIFresourceId_t WHOLE_PROMPT = -32766;
  // The title is set again before each prompt, as the prompt dialogue is shared.
  UIFsetItemValue(UIF_PROMPT_DIALOGUE, WHOLE_PROMPT, TITLE);
  UIFresourceId_t pressed = UIF_NONE;
  UIFprompt(icon, text, left, middle, std::nullopt, preset, pressed);
  return pressed;
}

}  // namespace

// The session receives this object while it is still being built, so its constructor may only keep
// the reference. The efforts become items 2001 to 2010, from which carryOut gets the number back.
main_window_t::main_window_t(const std::string& programs)
    : ini_(programs),
      session_(*this, programs),
      form_(BATCH_ROUTER, TITLE, ini_,
            [this](UIFresourceId_t item, int action) { onMainDialogCommand(item, action); }) {
  ini_.write("PackageVersions", "bulkrun.exe", "1.1");
  for (int effort = 1; effort <= EFFORTS; ++effort)
    form_.addRow(EFFORT_CHOICE, form_t::FIRST_CHOICE + effort, std::to_string(effort));
}

void main_window_t::run() {
  vddSetKeysFollowKeyboard(true);
  vddSetStopKeyHandlers([] {}, [] {});
  // A request to stop is noticed here, when the framework is idle, and ends the program.
  UIFsetIdleAction([] {
    if (stopRequested()) fatalError(JOB_STOPPED);
  });
  showParameters(session_.parameters, {});
  form_.display(false);
  {
    // The window is already on view, so its events have to be held off while the first strategy
    // runs.
    const scoped_value_t acting(acting_, true);
    runDefaultStrategy(session_);
  }
  focusCommandLine();
  // The first strategy may have quit already; then there is nothing to wait for.
  if (!session_.quit) UIFwaitAction();
}

// --- What the user does ---

void main_window_t::onMainDialogCommand(UIFresourceId_t item, int action) {
  // This also comes when the pointer leaves the window, in the middle of a word.
  if (action == UIF_TEXT_CHANGED && boundField(item)) changedField_ = item;
  // The change above is noted even while a command runs; only the carrying out is held back.
  if (acting_ || !(action == UIF_ITEM_SELECTED || asksToEnd(action))) return;
  const scoped_value_t acting(acting_, true);
  carryOut(item, action);
  if (session_.quit) UIFexit();
}

// The order matters: first what the event means is read, then the edited field is settled, then
// the command runs. If the field's command is refused, the rest is dropped, so that nothing runs
// with parameters the user believes to be changed.
void main_window_t::carryOut(UIFresourceId_t item, int action) {
  // Closing does not wait for an edited field, so a wrong entry cannot keep the window open.
  if (action == UIF_CLOSE || item == CLOSE_BUTTON) {
    session_.quit = true;
    return;
  }
  // This has to be asked before the cursor moves to the command line below, or Enter in another
  // field would count as a command.
  const bool isCommand = item == ENTER_KEY && form_.hasCursorIn(COMMAND_LINE);
  const bool backToCommandLine = item == ENTER_KEY || item == HELP_BUTTON || action == UIF_ABORT;
  // Read now, because the field's command may put other text into the command line.
  const std::string line = form_.value(COMMAND_LINE);
  // The cursor moves before the field is settled, so that a refused field can take it back.
  if (backToCommandLine) focusCommandLine();
  if (item != changedField_ && !leaveChangedField()) return;

  if (isCommand) executeCommand(session_, line);
  // Item 2003 becomes "effort 3".
  if (item > form_t::FIRST_CHOICE && item <= form_t::FIRST_CHOICE + EFFORTS)
    executeCommand(session_, "effort " + std::to_string(item - form_t::FIRST_CHOICE));
  if (item == HELP_BUTTON) showHelpTopic(session_, "");
  if (action == UIF_ABORT) endStrategy(session_);
  // Once more, as the command may have moved the cursor or opened a window.
  if (backToCommandLine) focusCommandLine();
}

// A field whose command is refused keeps the cursor, and is tried again when it is left.
bool main_window_t::leaveChangedField() {
  // The note is cleared before the command runs and put back only on a refusal, so a field is not
  // sent twice.
  const bound_field_t* field = boundField(std::exchange(changedField_, UIF_NONE));
  if (!field || executeCommand(session_, field->command + form_.value(field->id) + field->suffix))
    return true;
  form_.focus(field->id);
  changedField_ = field->id;
  return false;
}

// While a command runs, a strategy may be working through this view, so a request to close it is
// passed over.
void main_window_t::onViewCommand(UIFresourceId_t item, int action) {
  if (item >= form_t::FIRST_ROW)
    view_->selectRow(rowOf(viewLine_));  // the selection tells where the strategy stands
  else if (!acting_ && (item == OK_BUTTON || asksToEnd(action)))
    endStrategy(session_);
}

// --- What the commands show ---

int main_window_t::addReportLine(const std::string& text) {
  form_.addRow(REPORT_LIST, nextReportRow_, text);
  form_.refresh(REPORT_LIST, nextReportRow_);
  // The number is the caller's handle for removeReportLine. Numbers are not used again after a
  // removal, so an old handle cannot hit a newer line.
  return nextReportRow_++;
}

void main_window_t::removeReportLine(int line) {
  form_.removeRow(REPORT_LIST, line);
}

void main_window_t::showParameters(const parameters_t& parameters, usable_fields_t usable) {
  for (const bound_field_t& field : FIELDS) form_.setValue(field.id, parameters.*field.parameter);
  // The effort must be a number, or std::stoi throws; 5 selects item 2005.
  form_.selectRow(form_t::FIRST_CHOICE + std::stoi(parameters.effort));
  form_.enable(EFFORT_CHOICE, usable.effort);
  form_.enable(ROUTING_FIELD, usable.routingPasses);
  form_.enable(SMOOTHING_FIELD, usable.smoothingPasses);
}

void main_window_t::setCommandLine(const std::string& text) {
  form_.setValue(COMMAND_LINE, text);
}

void main_window_t::focusCommandLine() {
  form_.focus(COMMAND_LINE);
}

void main_window_t::setBusy(bool busy) {
  screen::setCursorShape(busy ? screen::cursor_shape_t::wait : screen::cursor_shape_t::arrow);
  // Without these two calls the new cursor might not show until after the work it announces.
  dspFlush();
  screen::showChanges();
}

void main_window_t::grabWindow() {
  form_.dump("bulkrun.bmp");
}

void main_window_t::showBox(message_kind_t kind, const std::string& text) {
  setBusy(false);
  pressedIn(kind == message_kind_t::error ? UIF_WARNING_ICON : UIF_INFORMATION_ICON, text, std::nullopt, "OK",
            UIF_PROMPT_BUTTON_2);
}

// Only the Yes button counts as consent: a box left without a button gives UIF_NONE and so means
// no.
bool main_window_t::askYesNo(const std::string& text, bool returnMeansYes) {
  setBusy(false);
  constexpr int QUESTION_ICON = -32763;
  const UIFresourceId_t preset = returnMeansYes ? UIF_PROMPT_BUTTON_1 : UIF_PROMPT_BUTTON_2;
  return pressedIn(QUESTION_ICON, text, "Yes", "No", preset) == UIF_PROMPT_BUTTON_1;
}

std::string main_window_t::chooseFile(const file_filter_t& filter) {
  // A chooser left without a choice gives an empty name.
  return runFileChooser({.title = filter.title, .filterName = filter.name, .extension = filter.extension})
      .value_or("");
}

// --- The other windows ---

void main_window_t::openView(const std::string& file, const lines_t& lines) {
  // A view that is still open is destroyed first, and so stores its place before the new one reads
  // it.
  view_.emplace(BULKRUN_VIEW, STRATEGY_TITLE + file, ini_,
                [this](UIFresourceId_t item, int action) { onViewCommand(item, action); });
  view_->fill(STRATEGY_LIST, lines);
  view_->display(false);
  selectViewLine(0);
}

// The view must be open. The line is remembered so that onViewCommand can select it again after a
// click on another row.
void main_window_t::selectViewLine(size_t line) {
  showSelected(*view_, viewLine_ = line);
}

void main_window_t::closeView() {
  view_.reset();
}

// Returns when the window is closed, which normally happens at the first tick that finds the
// router no longer running. Cancel only tells the job; the window stays until then.
void main_window_t::showRoutingProgress(router_job_t& job) {
  // The action refers to the form it is being passed to, which works because it is not called
  // until events arrive.
  const form_t form(BUSY_ROUTING, job.title(), ini_, [&](UIFresourceId_t item, int action) {
    // A period that is accepted is shown as the job took it; a refused one gets the cursor back.
    if (item == OK_BUTTON && job.changeRefreshPeriod(form.value(PERIOD_FIELD)))
      form.setValue(PERIOD_FIELD, std::to_string(job.refreshPeriod()));
    else if (item == OK_BUTTON)
      form.focus(PERIOD_FIELD);
    if (item == CANCEL_BUTTON || asksToEnd(action)) job.cancelRouting();
  });
  form.setValue(PERIOD_FIELD, std::to_string(job.refreshPeriod()));

  // The next tick is set when this one is over, so a message that it shows is not shown twice.
  constexpr int TICK = 100 / router_job_t::TICKS_A_SECOND;
  const std::function<void()> tick = [&] {
    job.tick();
    if (job.routerIsRunning())
      uif::uifStartDelay(TICK, tick);
    else
      form.close();
  };
  // The first delay must start before the window is shown, since showing it blocks.
  uif::uifStartDelay(TICK, tick);
  runModally(form);
  // A tick still waiting would use form and tick after they are gone.
  uif::uifCancelDelay();
}

// The rows are numbered by position, so an insertion or removal fills the whole list anew. A
// refused line stays in the command line to be corrected.
void main_window_t::runEditor(strategy_editor_t& editor) {
  const auto showLines = [&](const form_t& form) {
    form.fill(STRATEGY_LIST, editor.lines());
    showSelected(form, editor.selected());
    form.focus(COMMAND_LINE);
  };
  const form_t form(BULKRUN_EDIT, STRATEGY_TITLE + editor.file(), ini_,
                    [&](UIFresourceId_t item, int action) {
                      if (item == FINISH_BUTTON || asksToEnd(action)) return form.close();
                      if (item >= form_t::FIRST_ROW) editor.select(item - form_t::FIRST_ROW);
                      if (item == INSERT_KEY && !form.value(COMMAND_LINE).empty() &&
                          editor.insert(form.value(COMMAND_LINE)))
                        form.setValue(COMMAND_LINE, "");
                      // The removed line moves into the command line, where it can be changed and
                      // inserted again. If there was nothing to remove, the text there stays.
                      if (item == DELETE_BUTTON)
                        form.setValue(COMMAND_LINE, editor.remove().value_or(form.value(COMMAND_LINE)));
                      if (item == INSERT_KEY || item == DELETE_BUTTON) showLines(form);
                    });
  showLines(form);
  runModally(form);
}

void main_window_t::showHelp(const std::string& topic, const lines_t& lines) {
  const form_t form(BULKRUN_HELP, topic.empty() ? "Help" : "Help - " + topic, ini_,
                    [&](UIFresourceId_t item, int action) {
                      if (item == OK_BUTTON || asksToEnd(action)) form.close();
                    });
  form.fill(HELP_LIST, lines);
  runModally(form);
}

}  // namespace kavit::bulkrun
