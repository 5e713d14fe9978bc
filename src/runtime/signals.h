// What signals do to a program. Terminate, interrupt and a first quit only ask the running job to stop; a
// crash, an abort and a second quit save what can be saved and end the program.
#pragma once

namespace kavit {

void installSignalHandlers();

// Somebody has asked this program to end. Stays true: a batch job ends with JOB_STOPPED because of it.
bool stopRequested();
// True once for each such request: whoever takes it asks the user what to stop.
bool takeStopRequest();
// For a program that sleeps: the function is called in the signal handler, after the request is noted.
void callOnStopRequest(void (*wakeUp)());

// What a terminate and a quit signal do, for the keys that mean the same.
void askToStop();
void askToQuit();

}  // namespace kavit
