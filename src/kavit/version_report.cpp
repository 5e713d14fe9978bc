#include "kavit/version_report.h"

#include "runtime/log.h"

namespace kavit {

namespace {

void printModule(const char* name, int major, int minor, const char* letter = "") {
  logPrintf("   %-14.14s  %3d.%d%2.2s\n", name, major, minor, letter);
}

}  // namespace

void printVersionReport() {
  logPrintf("%-14.14s     %3d.%d%2.2s\n", "Trackwright", 4, 7, "C");
  logPrintf("   LIBPORT_%s\t%2d.%d.%c\n", "INTEL_NT", 5, 3, 'B');
  printModule("toolkit.a", 1, 18, "H");
  printModule("wild", 2, 2, "C");
  printModule("Job Directory", 5, 3);
  printModule("geometry.a", 3, 2, "J");
  printModule("emalloc.a", 1, 5);
  logPrintf("   UIF              7.1B\n");
  logPrintf("   %-14s  %3s.%s.%s\n\r", "display", "15", "45", "standard");
  logPrintf("   UIFTEXT          4.1.B\n");
  printModule("uic", 2, 1);
  printModule("router library", 8, 0);
}

}  // namespace kavit
