// The selection of viewports and their stacks of attribute states.
#include "display/calls/viewports.h"

#include "device/drawing/fonts.h"
#include "device/viewports/driver.h"
#include "device/viewports/streams.h"
#include "device/viewports/view_control.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/display.h"
#include "display/state/package.h"
#include "display/state/window.h"

namespace kavit {

using namespace display;

namespace {

// Works on the selected viewport, so dspEnd selects the right one first. The caller must have
// checked that a pushed state exists; afterwards state() is the one that lay below.
dsp_state_t pop() {
  std::vector<dsp_state_t>& stack = package().selected->stack;
  dsp_state_t top = std::move(stack.back());
  stack.pop_back();
  return top;
}

// Sends what differs in the state now in force from the one that was popped. What has no order of its own is
// simply read from the state when it is needed.
void restoreAfter(const dsp_state_t& old) {
  dsp_state_t& now = state();
  if (!now.xform.mapsLike(old.xform)) dspPushTransform(now.xform);
  if (now.window != old.window || now.ndc != old.ndc) {
    // dspSetWin writes the window shown back into its arguments, so it gets a copy and not the
    // corners in the state.
    box_t window = now.window;
    dspSetWin(window.ll, window.ur);
  }
  if (now.clipBox != old.clipBox) buff_nogeom(plainOrder(CLIPBOXOP, now.clipBox));
  if (now.declutterHeight != old.declutterHeight || now.declutterBox != old.declutterBox) sendDeclutter();
  if (now.colour != old.colour) buff_nogeom(shortOrder(COLOUROP, now.colour));
  if (now.hwStyle != old.hwStyle) buff_geom(plainOrder(HWSTYLEOP, now.hwStyle));
  if (now.swStyle != old.swStyle) buff_geom(plainOrder(SWSTYLEOP, now.swStyle));
  if (now.width != old.width) buff_geom(widthOrder(now.width));
  if (now.realWidths != old.realWidths) {
    dspFlushOrderBuffer(flushState);
    buff_nogeom(shortOrder(REALWIDTHOP, now.realWidths));
  }
  if (now.pattern != old.pattern) buff_nogeom(shortOrder(PATTERNOP, now.pattern));
  if (now.spotType != old.spotType) buff_nogeom(shortOrder(STYPEOP, now.spotType));
  if (now.mode != old.mode) buff_nogeom(shortOrder(MODEOP, now.mode));
  if (now.erase != old.erase) buff_nogeom(shortOrder(MODEOP, now.erase));
}

// Whose state dspEnd pops; null when there is none to pop.
viewport_states_t* viewportToPop() {
  viewport_states_t* viewport = package().selected;
  // dspCloseVp clears each returnTo that names the closed viewport, so at() finds its entry here.
  if (!viewport->hasPushed() && viewport->returnTo) viewport = &package().viewports.at(*viewport->returnTo);
  return viewport->hasPushed() ? viewport : nullptr;
}

// Starts from a copy of the state in force, so dspSelVp must call it before it changes the
// selection.
dsp_state_t firstStateOf(view_id view) {
  dsp_state_t first = state();
  first.viewport = view;
  first.erase = modeDraw;
  first.lld = {};
  if (isRealViewport(view)) {
    int font = first.text.defaultHwFont;
    vddBaseFont(font);
    first.text.hwFont = first.text.defaultHwFont = int16_t(font);
  }
  return first;
}

}  // namespace

void dspBegin() {
  const traced_call_t call("dspBegin();\n\r");
  package().selected->stack.push_back(state());
}

void dspEnd() {
  const traced_call_t call("dspEnd();\n\r");
  viewport_states_t* const viewport = viewportToPop();
  if (!viewport) return dspReportError(dsp_error_t::tooManyEnds, "control/dspEnd");
  const bool returns = viewport != package().selected;
  // Reads the state below the top, which will be in force after the pop, while the stack is still
  // whole. If its ndcOn differs from the present one, the window has to be applied again.
  const bool changesRoute = viewport->stack.end()[-2].ndcOn != state().ndcOn;
  // Orders still in the buffer belong to the old viewport or route, so they leave before either
  // changes.
  if (returns || changesRoute) dspFlushOrderBuffer(flushState);

  package().selected = viewport;
  // On a return to another viewport this is that viewport's own top state, not the one of the
  // viewport just left. restoreAfter therefore compares two states of the same viewport.
  const dsp_state_t old = pop();
  if (returns) {
    package().measuredHwFont.reset();
    // The device must switch viewports before it gets the attributes that restoreAfter sends.
    buff_nogeom(plainOrder(VIEWOP, state().viewport));
  }
  if (changesRoute) dspSW(state().window.ll, state().window.ur);
  restoreAfter(old);
}

// Unlike dspEnd it looks only at the selected viewport and never follows returnTo.
void dspXEnd() {
  const traced_call_t call("dspXEnd();\n\r");
  if (!package().selected->hasPushed()) return dspReportError(dsp_error_t::tooManyEnds, "control/dspXEnd");
  pop();
  dspPushTransform(state().xform);
}

void dspUnStack() {
  const traced_call_t call("dspUnStack();\n");
  while (package().selected->hasPushed()) dspXEnd();
  // Also sends the transformation when nothing had been pushed and the loop did not run.
  dspPushTransform(state().xform);
}

void dspSelVp(view_id view) {
  const traced_call_t call("dspSelVp((view_id)%d);\n\r", view);
  const view_id left = state().viewport;
  if (view == left) return;
  dspFlushOrderBuffer(flushState);
  // Read before the selection changes, because the lock goes along to the new viewport.
  const bool locked = state().ppLock;
  // Remembers where the open dspBegin was made, even across several selections. After a dspBegin
  // in viewport 3, selecting 5 and then 7 gives both a returnTo of 3, so dspEnd in 7 goes back to
  // 3.
  const std::optional<view_id> returnTo =
      package().selected->hasPushed() ? left : package().selected->returnTo;

  viewport_states_t& viewport = package().viewports[view];
  // Seeds the stack on the first selection, while state() still means the viewport being left.
  // Later selections find the old stack as it was.
  if (viewport.stack.empty()) viewport.stack.push_back(firstStateOf(view));
  package().selected = &viewport;
  dspHWTextOpt(0);
  // A viewport must not return to itself, so coming back to 3 in that example leaves its returnTo
  // alone. An empty returnTo differs from every view and clears an older one.
  if (returnTo != view) viewport.returnTo = returnTo;
  state().ppLock = locked;
  state().segViewport = locked ? left : view;

  // The package selects an iconised viewport as usual, but the device is told NO_VIEW.
  const bool hidden = isRealViewport(view) && visIconised(view) == 1;
  if (isRealViewport(view) && !hidden) vredrawPaneBorder(view);
  buff_nogeom(plainOrder(VIEWOP, hidden ? NO_VIEW : view));
}

view_id dspInqVp() {
  const traced_call_t call("dspInqVp(&view);\n\r");
  return state().viewport;
}

void dspCloseVp(view_id view) {
  const traced_call_t call("dspCloseVp((view_id)%d);\n\r", view);
  if (view == state().viewport) {
    // The selected viewport cannot be erased, so another is selected first, or NO_VIEW if the
    // first graphics stream is the one being closed.
    const view_id other = vgetAltRenderMode() ? vfirstGraphicsStream() : NO_VIEW;
    dspSelVp(other == view ? NO_VIEW : other);
  }
  // Still equal when NO_VIEW itself is closed while selected, as dspSelVp then returns at once;
  // its entry has to stay.
  if (view != state().viewport) package().viewports.erase(view);
  // Includes the returnTo that the dspSelVp above may just have set to the closing viewport.
  for (auto& [id, viewport] : package().viewports)
    if (viewport.returnTo == view) viewport.returnTo.reset();
  dspFlushOrderBuffer(flushState);
  buff_nogeom(plainOrder(CLOSEVIEWOP, view));
}

void dspAddVp(view_id view) {
  const traced_call_t call("dspAddVp((view_id)%d);\n\r", view);
  // What was buffered so far goes out ahead of the order that adds the viewport.
  dspFlushOrderBuffer(flushStore);
  buff_nogeom(plainOrder(ADDVIEWOP, view));
}

view_id vopenGraphics(std::string_view name) {
  const view_id stream = vopen(std::string(name));
  dspSelVp(stream);
  // Comes after the selection, so that the style is set in the new viewport.
  dspStyle(DSP_SOLID_LINE, 0);
  return stream;
}

int vclosePane(view_id stream, bool redrawUnder) {
  // The parent is asked for only to learn whether there is one; its number is not used. Both calls
  // need the stream still open.
  if (view_id parent = NO_VIEW; redrawUnder && vgetPaneParent(stream, parent) == VIEW_OK)
    vredrawUnderPane(stream);
  return vclose(stream);
}

}  // namespace kavit
