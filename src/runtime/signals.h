// What signals do to a program. Terminate, interrupt and a first quit only ask the running job to stop; a
// crash, an abort and a second quit save what can be saved and end the program.
#pragma once

namespace kavit {

void installSignalHandlers();

// Somebody has asked this program to end. Stays true: a batch run ends as failed because of it.
bool stopRequested();

}  // namespace kavit
