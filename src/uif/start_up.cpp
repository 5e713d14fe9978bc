// Brings the whole stack up, from the display device to the dialogues, and takes it down again.
#include <algorithm>
#include <string>
#include <vector>

#include "device/device.h"
#include "uif/core/call_frame.h"
#include "uif/core/id_pools.h"
#include "uif/core/layers.h"
#include "uif/core/look_and_feel.h"
#include "uif/core/selection.h"
#include "uif/core/viewport_records.h"
#include "uif/drawing/colour_maps.h"
#include "uif/drawing/fonts.h"
#include "uif/drawing/grids.h"
#include "uif/drawing/text.h"
#include "uif/input/event_loop.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/input_stream.h"
#include "uif/input/internal_events.h"
#include "uif/input/keys.h"
#include "uif/input/notices.h"
#include "uif/input/pointer.h"
#include "uif/input/sequences.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"
#include "uif/resources/resource_file.h"
#include "uif/uif.h"
#include "uif/windows/about_window.h"
#include "uif/windows/cursor.h"
#include "uif/windows/regions.h"
#include "uif/windows/scroll_interaction.h"
#include "uif/windows/title_bars.h"
#include "uif/windows/top_bar.h"
#include "uif/windows/updates.h"
#include "uif/windows/views.h"
#include "uif/windows/window_events.h"
#include "uif/windows/window_life.h"
#include "widgets/widgets.h"

namespace kavit {
namespace uif {
namespace {

// Set once the device is up and cleared by the first UIFquit, so that a further quit takes nothing
// down twice.
bool isStarted = false;

// The device takes its own switches out of the command line.
void startDevice(int& argc, char** argv) {
  std::vector<std::string> arguments(argv, argv + argc);
  vddInit(arguments);
  size_t kept = 0;
  // Moves the argv pointers whose strings are still in arguments to the front, which relies on
  // arguments keeping its order. With prog -x file in argv and prog file left over, file moves
  // from index 2 to 1, argv[2] becomes null and argc 2. Since kept never passes i, no unread
  // pointer is overwritten.
  for (int i = 0; i < argc && kept < arguments.size(); ++i)
    if (arguments[kept] == argv[i]) argv[kept++] = argv[i];
  std::fill(argv + kept, argv + argc, nullptr);
  argc = static_cast<int>(kept);
  vddSetDamageNotify(true);
}

void startDisplayPackage() {
  dspErrLog(true);
  dspInitPackage();
  dspColStyleMap(true);
}

void startInteraction() {
  resetTimers();
  startInputStream();
  startSequences();
  startNotices();
  startRouting();
  startEventLoops();
  startWindowEvents();
  startUpdates();
  startTitleBars();
  startScrollInteraction();
  pushStartUpStates();
}

void forgetEverything() {
  // The braced list compiles only while its entries share one type, a function without arguments
  // or result. They run in the order written, after the windows have gone.
  for (const auto reset :
       {resetEventLoops, resetTimers,     resetStates,       resetRouting,       resetQueuedEvents,
        resetFocus,      resetPointer,    UIFclearKeyDefs,   resetCursor,        resetViewportRecords,
        resetSelection,  resetRegions,    resetViews,        resetMessagePad,    resetFonts,
        resetGrids,      resetColourMaps, resetTextSettings, closeResourceFiles, resetIdPools,
        resetHooks})
    reset();
}

}  // namespace
}  // namespace uif

using namespace uif;

int UIFinit(std::string_view systemName, std::string_view authorName, std::string_view aboutMessage,
            int& argc, char** argv) {
  // Comes before traced, so that a trace started here can include this very call.
  startTraceFromEnvironment();
  const arguments_t arguments = {{"systemName", systemName},
                                 {"authorName", authorName},
                                 {"aboutMessage", aboutMessage},
                                 out("argc", argc),
                                 out("argv", argv)};
  return traced("UIFinit", arguments, [&] {
    startDevice(argc, argv);
    // From here on UIFquit takes the stack down, even when startLayers, whose result is passed on,
    // reports a failure.
    isStarted = true;
    startDisplayPackage();
    startLookAndFeel();
    UIFcacheGinSetView(UIFinputVp());
    wgtInitGuiStyle();
    loadBuiltInFonts();
    uifApplyBarChar();
    startInteraction();
    createAboutWindow(systemName, authorName);
    return startLayers();
  });
}

int UIFquit() {
  return traced("UIFquit", {}, [] {
    // Done even when the stack was never started.
    UIFopenTrace(false, "");
    // The flag is cleared before the steps run, so a UIFquit called from one of them ends here.
    if (!std::exchange(isStarted, false)) return UIF_OK;
    dspSetCallTrace(0, nullptr);
    runQuitSteps(quit_step_t::beforeWindows);
    UIFdestroyAllWindows();
    // The text objects and their views are dropped in this step, so they still exist while the
    // windows are destroyed.
    runQuitSteps(quit_step_t::afterWindows);
    forgetEverything();
    dtlForgetDialogs();
    wgtFreeBitmaps();
    wgtResetGuiStyle();
    // The display package was started after the device and is ended before it.
    dspQuitPackage();
    vddShutDown();
    return UIF_OK;
  });
}

}  // namespace kavit
