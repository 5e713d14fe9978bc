// Opening, saving and closing jobs and their settings, and asking the user for a file.
#include <algorithm>
#include <filesystem>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/job/apply_delta.h"
#include "design/job/job.h"
#include "design/settings/units.h"
#include "desktop/file_chooser.h"
#include "editor/callbacks/opened_connections.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/peers/jobs.h"
#include "editor/peers/peers.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/text/formatted.h"
#include "uic/interpreter.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

void tellOfLeftChanges(editor_t& editor, const job_t& job) {
  std::string names;
  for (const std::string& path : job.leftChanges()) {
    const bool isBeside = directoryName(path) == directoryName(editor.design.path);
    names += (names.empty() ? "" : ", ") + (isBeside ? baseName(path) : path);
  }
  if (names.empty()) return;
  const bool isOne = job.leftChanges().size() == 1;
  editor.hooks->hooksInformationShow(names + (isOne ? " has" : " have") +
                                     " changes that this design lacks.\nFile > Load Delta brings them in.\n"
                                     "To do without them, delete the " +
                                     (isOne ? "file." : "files."));
}

// Who has changed the design file since would wait for its grid in vain, and a save replaces it.
std::string otherGrid(const design_t& design) {
  const board_rules_t& rules = design.rules;
  if (rules.trackGrid == design.description.board.trackGrid) return {};
  return "Track grid by settings: " + formatLength(rules.units, rules.trackGrid) + ' ' + rules.units.name;
}

int loadJob(editor_t& editor, job_t& job, const std::string& name) {
  const job_status_t status = job.loadJob(name);
  if (status == JOB_LOADED) {
    editor.application->lastFolder = directoryName(editor.design.path);
    editor.workspace->routeDialogue = {};  // what was put aside while the last design was smoothed
  }
  createJobLoadedEvent(editor, name, status);
  if (status == JOB_LOADED) editor.messageLine->addNote(otherGrid(editor.design));
  if (status == JOB_LOADED && !CEDiAmCombined(editor)) tellOfLeftChanges(editor, job);
  return status;
}

int saveJob(editor_t& editor, job_t& job, const std::string& name, bool full) {
  const bool couldRedo = !editor.workspace->undoStore.redoSteps().empty();
  const save_result_t result = job.saveJob(name, full);
  const std::string file = baseName(job.designFileName(name, full));
  if (result != JOB_SAVED && full)
    editor.application->noteDesignFailure();
  else if (result != JOB_SAVED)
    editor.application->hasFailed = true;
  else if (full || anyNetOrComponentModified(editor.design))
    editor.messageLine->addNote("Saved " + file + (full && couldRedo ? " without what was undone" : ""));
  else
    editor.messageLine->note(file + " is empty: no net or part has changed");
  return result;
}

// A delta knows nothing of what has moved since, and a batch run draws no marks.
size_t changedItemsInConflict(design_t& design) {
  size_t count = 0;
  const auto isInConflict = [&](item_t* item) {
    return isRouting(item->kind) && forEachConflict(design, *item, [](const item_t&) { return true; });
  };
  for (const auto& net : design.nets)
    if (net->modified) count += std::ranges::count_if(itemsOf(*net), isInConflict);
  return count;
}

void loadDelta(workspace_t& workspace, message_line_t& line, const design_t&, const std::string& name) {
  const opened_connections_t opened(workspace.design);
  if (!workspace.job.loadDeltaJob(name)) return;
  const std::string file = baseName(workspace.job.designFileName(name, false));
  line.note(workspace.undoStore.hasChanges() ? "Loaded " + file : file + " brings nothing new");
  if (const size_t count = changedItemsInConflict(workspace.design))
    line.addNote(formatted("%zu track(s) or via(s) too close", count));
  opened.tell(line);
}

void loadSettings(editor_t& editor, job_t& job, const design_t&, const std::string& name) {
  const std::vector<undo_step_t>& steps = editor.workspace->undoStore.undoSteps();
  const size_t stepsBefore = steps.size();
  const bool isLoaded = job.loadSettings(name);
  set_window_size(editor);
  if (!isLoaded) return;
  editor.messageLine->note("Loaded " + baseName(name, ".set") + ".set");
  editor.messageLine->addNote(otherGrid(editor.design));
  if (steps.size() < stepsBefore)
    editor.messageLine->addNote(formatted("Undo steps by settings: %zu", steps.size()));
}

// Asked before a design is closed. The user answers what comes next himself if it is about his own work.
bool anythingChanged(editor_t& editor, const job_t& job, const design_t&) {
  const bool changed = job.anythingChanged();
  if (changed && !editor.options.endAfterMacro && editor.application->hadChangesBeforeMacro())
    editor.application->cutMacro();
  return changed;
}

// --- Asking for a file ---

bool savesDesign(const file_request_t& request) {
  return request.purpose == file_purpose_t::save && request.extension == "rif";
}

// What is saved beside the design that is open belongs beside the one on which a macro is played, and what
// has the design's own name gets that of the other. `initialName` is the open one's.
const std::string BESIDE_DESIGN = "./";

bool staysBesideDesign(const file_request_t& request) {
  return request.purpose == file_purpose_t::save && request.extension != "log";
}

std::string recordedName(const std::string& name, const file_request_t& request) {
  const std::string& design = request.initialName;
  std::error_code missing;
  const bool isBeside = std::filesystem::equivalent(directoryName(name), directoryName(design), missing);
  if (!staysBesideDesign(request) || !isBeside) return name;
  return BESIDE_DESIGN + (baseName(name) == baseName(design) ? "" : baseName(name));
}

std::string playedName(const std::string& name, const file_request_t& request) {
  if (!staysBesideDesign(request) || !name.starts_with(BESIDE_DESIGN)) return name;
  // Settings are looked for beside the design anyway.
  const std::string design = request.extension == "set" ? baseName(request.initialName) : request.initialName;
  return name == BESIDE_DESIGN ? design : directoryName(design) + '/' + name.substr(BESIDE_DESIGN.size());
}

// A macro brings its own answers, but nobody has seen the design that would be lost on another board.
bool mayReplaceInMacro(editor_t& editor, const std::string& design) {
  std::error_code missing;
  if (editor.options.endAfterMacro || std::filesystem::equivalent(design, editor.design.path, missing))
    return true;
  editor.application->incrementFlag();
  const bool allowed = mayOverwrite(design);
  editor.application->decrementFlag();
  if (!allowed) editor.application->cutMacro();  // what follows was meant for the new file
  selectGraphicsView();
  return allowed;
}

// In the dialogue that stands in for the chooser while a macro plays.
std::optional<std::string> typedByMacro(editor_t& editor, const file_request_t& request) {
  std::string name;
  bool accepted = false;
  editor.interpreter->UICdoModalArgs("typeDlg", request.title, request.filterName, request.initialName, name,
                                     accepted);
  if (!accepted) return std::nullopt;
  name = playedName(name, request);
  const std::string design = editor.workspace->job.designFileName(name, true);
  return savesDesign(request) && !mayReplaceInMacro(editor, design) ? std::nullopt : std::optional(name);
}

// A macro holds the choice as if it had been typed into that dialogue.
void logChoice(uic::macro_log_t& log, const std::optional<std::string>& name, const file_request_t& request) {
  if (name) {
    log.UIClogNamedEvent("dlg_edittext", TYPE_DLG_ID, DLG_TYPE_EDITEDNAME, recordedName(*name, request));
    log.UIClogNamedEvent("dlg_edt", TYPE_DLG_ID, DLG_TYPE_EDITEDNAME);
  }
  log.UIClogNamedEvent("dlg_select", TYPE_DLG_ID, name ? DLG_TYPE_OK : DLG_TYPE_CANCEL);
}

// Only the extension that was asked for is cut, so a job's name keeps its dots.
std::optional<std::string> runChooser(const file_request_t& request) {
  std::optional<std::string> name = runFileChooser(request);
  selectGraphicsView();
  const std::string ending = "." + request.extension;
  if (name && name->ends_with(ending)) name->resize(name->size() - ending.size());
  return name;
}

// A design takes its settings along, and the user may have kept others under its new name.
bool maySaveBeside(const std::string& design) {
  const bool allowed = fileExists(design + ".rif") || mayOverwrite(design + ".set");
  selectGraphicsView();
  return allowed;
}

std::optional<std::string> pickedByUser(editor_t& editor, const file_request_t& request) {
  std::string& folder = editor.application->lastFolder;
  if (folder.empty()) folder = directoryName(request.initialName);
  file_request_t shown = request;
  // Nobody opens the design that is open, or its settings, but perhaps their neighbours.
  const bool opensDelta = request.extension == "oif" && fileExists(request.initialName + ".oif");
  if (request.purpose == file_purpose_t::open && !opensDelta) shown.initialName = folder;
  std::optional<std::string> name = runChooser(shown);
  while (name && savesDesign(request) && !maySaveBeside(*name)) {
    shown.initialName = *name;
    name = runChooser(shown);
  }
  logChoice(editor.interpreter->macroLog(), name, request);
  if (name) folder = directoryName(*name);
  return name;
}

template <file_purpose_t Purpose>
bool getFile(editor_t& editor, const std::string& title, const std::string& filterName,
             const std::string& extension, const std::string& initialName, std::string& chosen) {
  // A report is added to its file, or replaces the last one because the options say so.
  const file_purpose_t purpose = extension == "rep" ? file_purpose_t::add : Purpose;
  const file_request_t request{title, filterName, extension, initialName, purpose};
  const bool isInMacro = editor.interpreter->UICinEventMacro() || editor.options.endAfterMacro;
  const std::optional<std::string> name =
      isInMacro ? typedByMacro(editor, request) : pickedByUser(editor, request);
  if (name) chosen = *name;
  return name.has_value();
}

}  // namespace

uic::slice_t jobCallbacks() {
  using text_t = const std::string&;
  return {
      {"fileExists", [](text_t path) { return !path.empty() && fileExists(path); }},
      {"jobExists",
       [](const job_t& job, text_t name, bool& exists) {
         exists = !name.empty() && fileExists(job.designFileName(name, true));
       }},
      {"loadJob", loadJob},
      {"loadDeltaJob", loadDelta},
      {"saveJob", saveJob},
      {"doCloseFile", uic::method<&job_t::closeJob>},
      {"anythingChanged", anythingChanged},
      {"loadSettings", loadSettings},
      {"saveSettings",
       [](const job_t& job, const design_t&, message_line_t& line, text_t name) {
         if (job.saveSettings(name)) line.note("Saved " + baseName(name, ".set") + ".set");
       }},
      {"getOpenFile", getFile<file_purpose_t::open>},
      {"getSaveFile", getFile<file_purpose_t::save>},
  };
}

}  // namespace kavit::editor
