// What signals do to a program. Terminate, interrupt and a first quit only ask the running job to stop; a
// crash, an abort and a second quit save what can be saved and end the program.
#pragma once

namespace kavit {

void installSignalHandlers();

// Somebody has asked this program to end. Stays true: a batch job ends with JOB_STOPPED because of it.
bool stopRequested();
// True once for each such request: whoever takes it asks the user what to stop.
bool takeStopRequest();
// The signal of the last request; 0 when it came from a key.
int lastStopSignal();
// An interrupt or a hang-up signal has come: more than the running job is to end. Stays true.
bool endRequested();
// From now on a hang-up counts as an interrupt, for a program that has a user's work to save.
void handleHangUp();
// For the clean-up steps: a second quit is what ends the program.
bool endingByQuit();
// For a program that sleeps: the function is called in the signal handler, after the request is noted.
void callOnStopRequest(void (*wakeUp)());

// What a terminate and a quit signal do, for the keys that mean the same.
void askToStop();
void askToQuit();

}  // namespace kavit
