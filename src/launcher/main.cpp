// launcher: shows a splash and starts the editor with its own words.
#include "launcher/launch.h"
#include "runtime/failures/failure.h"
#include "runtime/system/environment.h"

int main(int argc, char** argv) {
  try {
    return kavit::launcher::launchEditor(kavit::programsDirectory(), {argv + 1, argv + argc});
  } catch (...) {
    return kavit::reportFailure();
  }
}
