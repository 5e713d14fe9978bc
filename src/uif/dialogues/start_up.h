// Plugs dialogues into the core of the framework, and makes the built-in ones.
#pragma once

namespace kavit::uif {

// After the icons. The result is that of making the last built-in dialogue.
int startDialogues();

}  // namespace kavit::uif
