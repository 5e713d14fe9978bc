// The rubber band: lines and an object that follow the pointer in the overlay plane, without the
// application's help. Orders define it; graphics input moves it; a button or a function key ends it.
#pragma once

#include <functional>
#include <span>

#include "device/drawing/orders.h"
#include "runtime/point.h"

namespace kavit {

struct draw_state_t;
struct viewport_t;

// A rubber line runs from a fixed point over a corner to a point that moves with the pointer.
struct dyn_line_t {
  point_t fixpnt, defpnt, movpnt;
};

// Where the lines are handed back, in window coordinates, when an echo ends whose DYNLINESOP asked for that.
// The array must live until then.
void vddSetEchoResult(std::span<dyn_line_t> lines);
// Asked before an echo starts: it does not when the application has input waiting that would end it.
void vpSetPollCallback(std::function<bool()> inputPending);

bool vechoActive();
void vddEndEcho();
// While this is on, the echo neither moves nor ends, the read-out stands still and the window's edges do not
// pan.
void vddSetMotionBlock(bool on);
bool vddMotionBlock();

// For the interpreter: DYNINITOP, DYNLINESOP, DYNFIXOP, DYNDEFOP, DYNMOVOP, DYNORTHRELOP and DYNBEGINOP.
void vddEchoOrder(draw_state_t& state, order16_t order);
// To a point in window coordinates, if the echo follows the pointer.
void vddEchoMove(point_t position);

namespace device {

// Adds to the orders of the object that moves.
void deferOrders(viewport_t& viewport, order_bytes_t orders);
// Null while none is active.
viewport_t* echoViewport();
// For a viewport that closes.
void forgetEcho(const viewport_t& viewport);
void resetEcho();

}  // namespace device

}  // namespace kavit
