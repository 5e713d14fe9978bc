// The numbered debugging commands.
#include "device/device.h"
#include "device/drawing/chunk_store.h"
#include "display/display.h"
#include "display/state/package.h"
#include "runtime/program/log.h"

namespace kavit {

using namespace display;

namespace {

// Declared ahead because the table refers to it, while its body walks the table.
void printUsage(int);

void drawIntoFile(int) {
  package().viewBeforeFile = ginGetViewStream();
  dspSelVp(vopen("/tmp/graphics", "r+"));
}

void drawIntoViewport(int) {
  // Without a stored viewport there is nothing to go back to, and the command does nothing.
  if (package().viewBeforeFile != NO_VIEW) dspSelVp(package().viewBeforeFile);
}

// The call fills both variables, but only the height is printed.
void printDeclutterHeight(int) {
  int height = 0;
  bool showBox = false;
  dspRTH(height, showBox);
  logPrintf("Declutter height %d\n", height);
}

// The flush sends the inserted segment on at once, instead of leaving it in the buffer until
// something else flushes.
void drawSegment(int segment) {
  dspISeg(segment);
  dspFlush();
}

// A level that does not exist is turned away before the settings are read or changed. The message
// reads the new state back, so it reports what now holds.
void toggleDump(int level) {
  if (!stage_dumps_t::exists(level)) return;
  stage_dumps_t& dumps = package().settings.dumps;
  dumps.set(level, !dumps.isOn(level));
  logPrintf("Outasc level %d now %s\n\r", level, dumps.isOn(level) ? "ON" : "OFF");
}

struct debug_command_t {
  int number;
  const char* usage;  // behind the number
  // May be null: the command is then listed in the usage text, and choosing it does nothing.
  void (*run)(int argument);
};

// Serves both as the list that printUsage prints and as the table that vddDebugMenu searches.
// Commands are found by their number and not by their place, so gaps are allowed and a new entry
// needs only a number of its own.
constexpr debug_command_t COMMANDS[] = {
    {0, "\t-\tprint usage information", printUsage},
    {2, "\t-\tswitch output to /tmp/graphics", drawIntoFile},
    {3, "\t-\tswitch output back to viewport", drawIntoViewport},
    {4, "\t-\tswitch trace on and output to provided file number (arg1)",
     [](int stream) { dspSetCallTrace(1, vfileOf(stream)); }},
    {5, "\t-\tswitch trace on and output to stderr", [](int) { dspSetCallTrace(1, stderr); }},
    {6, "\t-\tswitch trace on and output to a file (wcalls)", [](int) { dspSetCallTrace(1, nullptr); }},
    {7, "\t-\tswitch trace off", [](int) { dspSetCallTrace(0, nullptr); }},
    {8, "\t-\tlook at declutter height", printDeclutterHeight},
    {9, "\t-\tchange declutter height (number must in arg1)",
     [](int height) { dspSTH(int16_t(height), true); }},
    {10, "\t-\tstart segment (number of segment must be in arg1)", dspSSeg},
    {11, "\t-\tend segment", [](int) { dspESeg(); }},
    {12, "\t-\tdraw segment (number of segment must be in arg1)", drawSegment},
    {13, "\t-\tkill segment (number of segment must be in arg1)", [](int segment) { dspKSeg(segment); }},
    {14, "\t-\tdump segment definition to stderr (number of segment must be in arg1)",
     [](int segment) { dspDSeg(segment, stderr); }},
    {15, "\t-\tdump segment definition to segdump (number of segment must be in arg1)",
     [](int segment) { dspDSeg(segment, nullptr); }},
    {16, "\t-\tdump the segments defined and their sizes to stderr",
     [](int) { dspReportSegSizes(0, stderr); }},
    {17, " -   switch outasc at level n on/off", toggleDump},
    {18, " -   report all segment addresses and sizes to segrep", [](int) { dspWriteSegRep(); }},
    {19, " -   report all chunk addresses and sizes to chunkrep", [](int) { vchunkReport(); }},
    {20, " -   report outer and DPX internal dsp and vps malloc info to dpxmallrep", nullptr},
};

void printUsage(int) {
  logPrintf("usage :- \n\r");
  for (const debug_command_t& command : COMMANDS) logPrintf("%d%s\n\r", command.number, command.usage);
}

}  // namespace

// Every command receives the argument, and those that need none ignore it. With command 12 and
// argument 7, drawSegment(7) runs. A number that is not in the table has no effect and prints
// nothing.
void vddDebugMenu(int command, int argument) {
  for (const debug_command_t& known : COMMANDS)
    if (known.number == command && known.run) known.run(argument);
}

}  // namespace kavit
