/*
 * Cuts the stream into runs that belong to one viewport and writes them to the device, with flags
 * for what they draw or change. Each order goes through carryOut, which ends the run where the
 * device must act in between, and leaves other orders to note, which tracks state. The remainder
 * is written at the end, or held back while a shape or chunk is open. The state kept by viewport
 * changes with VIEWOP, so earlier orders must be written first.
 */
#include "display/pipeline/device_stage.h"

#include "device/drawing/chunk_store.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/streams.h"

namespace kavit::display {

namespace {

// Indexed by opcode. It decides whether an order sets drawn_ or drawNow_.
constexpr auto DRAWS = [] {
  std::array<bool, 256> draws{};
  for (const dsp_opcode_t opcode :
       {ARCOP,         LINEOP,    CIRCLEOP,  MOVEOP,     POINTOP,     SFILLOP,  RFILLOP,    EFILLOP,
        GRIDOP,        FLOODOP,   HTEXTOP,   FCIRCLEOP,  CFILLOP,     PANOP,    DYNBEGINOP, SAVEREGOP,
        RESTREGOP,     MOVEREGOP, COPYREGOP, STEXTVECOP, FINGEROP,    BULLETOP, CURSOROP,   SMASKOP,
        CLIPPEDRECTOP, EMASKOP,   BITMAPOP,  ICONOP,     HILITERECTOP})
    draws[opcode] = true;
  return draws;
}();

point_t in16Bits(point_t p) {
  return {std::clamp<coord_t>(p.x, INT16_MIN, INT16_MAX), std::clamp<coord_t>(p.y, INT16_MIN, INT16_MAX)};
}

}  // namespace

// Only orders without points are looked into, and those read the same in both forms.
void device_stage_t::process(order_bytes_t orders, flush_code_t code) {
  pending_run_t run(orders);
  for (const dsp_order_t order : orders_t(orders)) carryOut(order, run);

  const order_bytes_t rest = run.rest();
  if (!isRealViewport(record_.view()) || (rest.empty() && !clipPending_ && code != WRITE_LEVEL_SYNC)) return;
  // An unfinished shape or chunk waits in heldBack_ until a later write puts it in front of its
  // run. drawn_ and drawNow_ stay set, as they describe the orders that wait.
  if (inShape_ || inChunk_) {
    appendOrders(heldBack_, rest);
    clipPending_ = false;
    return;
  }
  write(rest, code);
  clipPending_ = drawNow_ = drawn_ = false;
}

void device_stage_t::carryOut(dsp_order_t order, pending_run_t& run) {
  switch (order.opcode()) {
    case VIEWOP:
      if (const order_bytes_t before = run.before(order);
          !before.empty() || clipPending_ || !heldBack_.empty())
        writeRun(before);
      // Follows only after the write above, which takes its viewport from record_. The VIEWOP
      // itself stays in the run and opens the next one.
      record_.follow(order);
      drawNow_ = true;
      return;
    case SEGMODELOP:
      if (const order_bytes_t before = run.without(order); !before.empty()) writeRun(before);
      // The exchange yields the previous model, so the device is told only of a real change.
      if (std::exchange(model_, order.operand()) != order.operand()) vchunkSelectModel(model_);
      return;
    case CHUNKSOP:
      if (const order_bytes_t before = run.without(order); !before.empty()) writeRun(before);
      return displayChunks(order);
    case HWCLIPOP:
      return setHardwareClip(order, run.without(order));
    default:
      return note(order);
  }
}

void device_stage_t::note(dsp_order_t order) {
  const dsp_opcode_t opcode = order.opcode();
  // What does not draw may outlast its run, like a colour, even if a pane hides all that the run draws.
  (DRAWS[opcode] ? drawn_ : drawNow_) = true;
  switch (opcode) {
    case SFILLOP:
    case EFILLOP:
      inShape_ = opcode == SFILLOP;
      return;
    case SDYNSEGOP:
    case EDYNSEGOP:
      fastDynamics_ = opcode == SDYNSEGOP;
      return;
    case KCHUNKOP:
      return vchunkKill(order.operand());
    case KACHUNKSOP:
      return vchunkKillAll();
    case LLDNDCOP:
      record_->chunkNdc = ndcOf(order);
      return;
    case CLOSEVIEWOP:
      return record_.follow(order);
    case WINDOWOP:
    case FASTWINDOWOP: {
      // Uses the chunkNdc in force now, so an LLDNDCOP has to come before the window that it
      // applies to.
      const box_t window = record_->chunkNdc.boxInUnits(order.operand<box_t>());
      record_->chunkWindow = {in16Bits(window.ll), in16Bits(window.ur)};
      return;
    }
    case SCHUNKOP:
    case ECHUNKOP:
      inChunk_ = opcode == SCHUNKOP;
      return;
    case REALWIDTHOP:
      record_->realWidths = order.datum() != 0;
      return;
    default:
      return;
  }
}

void device_stage_t::displayChunks(dsp_order_t order) {
  vchunkBeginOutput(record_.view());
  // The operands are a row of segment ids, so 12 bytes of 4-byte ids make three calls.
  for (int at = 0; at < std::ssize(order.operands()); at += sizeof(seg_id))
    vchunkDisplay(order.operand(at), record_->chunkWindow.ll, record_->chunkWindow.ur, record_->realWidths);
  vchunkEndOutput();
}

void device_stage_t::setHardwareClip(dsp_order_t order, order_bytes_t run) {
  // These orders were drawn under the old clip and must be out before the new one is set.
  if (!run.empty()) write(run, flushMore);
  drawn_ = false;
  clipPending_ = true;
  if (!isRealViewport(record_.view())) return;
  // With ndcOn the box arrives as four 16-bit numbers, and otherwise as a full box_t.
  const auto [x1, y1, x2, y2] = order.operand<std::array<int16_t, 4>>();
  const box_t clip = settings().ndcOn ? box_t{{x1, y1}, {x2, y2}} : order.operand<box_t>();
  vddSetPendingPosition(record_.view(), clip.ll, clip.ur);
}

void device_stage_t::writeRun(order_bytes_t run) {
  write(run, flushMore);
  clipPending_ = drawNow_ = drawn_ = false;
}

void device_stage_t::write(order_bytes_t run, flush_code_t code) {
  const view_id view = record_.view();
  if (!isRealViewport(view)) return;
  order_stream_t joined;
  if (!heldBack_.empty()) {
    // run becomes a view of joined, which therefore has to live until the write below is done.
    joined = std::exchange(heldBack_, {});
    appendOrders(joined, run);
    run = joined;
  }
  const bool changesView = !run.empty() && run.front() == VIEWOP;
  // A delayed VIEWOP is dropped if this run starts with its own. With VIEWOP 3 alone and then
  // VIEWOP 5 with a line, 3 never reaches the device; had the line come without a VIEWOP, 3 would
  // be written first.
  if (const std::optional<view_id> delayed = std::exchange(delayedView_, {}); delayed && !changesView)
    vwrite(view, plainOrder(VIEWOP, *delayed), false, true, false, 1);

  // Just a bare VIEWOP can wait. A sync or a pending clip needs the call to the device at once.
  if (changesView && run.size() == plainOrder(VIEWOP, view).size() && code != WRITE_LEVEL_SYNC &&
      !clipPending_)
    delayedView_ = view;
  else
    vwrite(view, run, fastDynamics_, drawNow_, drawn_, code);
}

}  // namespace kavit::display
