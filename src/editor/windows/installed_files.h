// What the editor reads of the files that are installed with it: keys, dialogues, icons, menus and help.
#pragma once

#include <string>

#include "uif/types.h"

namespace kavit::editor {

class hooks_t;

// Each makes the file the one that resources of its kind come from. The result is the framework's; a missing
// file is a warning on the log.
int loadDialogueResource(const std::string& file);
int loadIconResource(const std::string& file);
int loadMenuResource(const std::string& file);

// Loads the keys, and makes an instance of every dialogue.
void setResourceFiles(hooks_t& hooks);
void positionDlgTopRight(UIFdialogueId_t dialogue);

void helpNT();

}  // namespace kavit::editor
