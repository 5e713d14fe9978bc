// What the programs of a combined editor, and the editor's own state machines, tell each other of jobs.
#pragma once

#include <string>

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

// The statuses of job_t are among the codes.
std::string CEDgetFileErrorStr(int code);

// Each runs the atn that has all programs do it.
void requestLoadJob(editor_t& editor, const std::string& name, bool& done, int& status);
void requestSaveDesign(editor_t& editor, const std::string& name, bool& done, int& status);
void requestCloseJob(editor_t& editor);
void loadJobReply(editor_t& editor, int status, const std::string& peer);

// Events for the editor's own state machines.
void createJobLoadedEvent(editor_t& editor, const std::string& name, int status);
void createJobSavedEvent(editor_t& editor, const std::string& name);
void createJobClosedEvent(editor_t& editor);

// Tells the viewing tool.
void sendDesChanged(editor_t& editor, const std::string& name);
void sendIfInitiated(editor_t& editor, const std::string& name);

// The directory, a slash and the name without its extension; the directory alone for an empty name.
std::string designNameIn(const std::string& directory, const std::string& name);

}  // namespace kavit::editor
