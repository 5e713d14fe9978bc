/*
 * Arithmetic on rectangles given by two corners, with helpers that return new values and public
 * calls that trace and then use them. Adding a point and orienting respect the direction in which
 * each axis runs, whereas uniting takes the top left to have the least x and the greatest y.
 */
#include "uif/windows/rectangles.h"

#include <utility>

#include "uif/windows/entry.h"

namespace kavit {
namespace uif {
namespace {

// Keeps the direction: 10 to 0 grown by 15 becomes 15 to 0.
void growAxis(coord_t& first, coord_t& second, coord_t value) {
  const bool ascending = second >= first;
  first = ascending ? std::min(first, value) : std::max(first, value);
  second = ascending ? std::max(second, value) : std::min(second, value);
}

bool liesBetween(coord_t value, coord_t a, coord_t b) {
  return std::min(a, b) <= value && value <= std::max(a, b);
}

}  // namespace

UIFrect_t united(const UIFrect_t& box, const UIFrect_t& rect) {
  // A box of zeros counts as empty, so a union can start from a default one.
  if (box == UIFrect_t{}) return rect;
  return {{std::min(box.topL.x, rect.topL.x), std::max(box.topL.y, rect.topL.y)},
          {std::max(box.botR.x, rect.botR.x), std::min(box.botR.y, rect.botR.y)}};
}

UIFrect_t withPoint(UIFrect_t rect, UIFpoint_t point) {
  growAxis(rect.topL.x, rect.botR.x, point.x);
  growAxis(rect.topL.y, rect.botR.y, point.y);
  return rect;
}

UIFrect_t oriented(UIFrect_t rect, const UIFrect_t& like) {
  // Where the directions differ the corners swap: 100 to 0 becomes 0 to 100 if the other ascends.
  // Equal edges count as ascending.
  if ((rect.botR.x >= rect.topL.x) != (like.botR.x >= like.topL.x)) std::swap(rect.topL.x, rect.botR.x);
  if ((rect.botR.y >= rect.topL.y) != (like.botR.y >= like.topL.y)) std::swap(rect.topL.y, rect.botR.y);
  return rect;
}

}  // namespace uif

using namespace uif;

int UIFcheckRect(UIFwindowId_t windowId, UIFrect_t& rect) {
  return onWindow("UIFcheckRect", {{"windowId", windowId}, {"&rect", rect}}, windowId,
                  [&](UIFwindow_t& window) { rect = oriented(rect, window.view); });
}

bool UIFisPointInRect(UIFpoint_t pt, UIFrect_t rect) {
  traceCall("UIFisPointInRect", {{"pt", pt}, {"rect", rect}});
  // The edges belong to the rectangle, and its corners may come in either order.
  return liesBetween(pt.x, rect.topL.x, rect.botR.x) && liesBetween(pt.y, rect.topL.y, rect.botR.y);
}

bool UIFisRectInRect(UIFrect_t rect, UIFrect_t rect2) {
  traceCall("UIFisRectInRect", {{"rect", rect}, {"rect2", rect2}});
  // An overlap is enough; neither has to contain the other.
  return boxesOverlap({lowerLeft(rect), upperRight(rect)}, {lowerLeft(rect2), upperRight(rect2)});
}

int UIFaddPointToRect(UIFrect_t rect, UIFpoint_t pt, UIFrect_t& rect2) {
  const auto print = [&] {
    trace("%s/* rect2 = 0x%x */UIFaddPointToRect(rect, pt, &rect2);\n",
          argumentLines({{"rect", rect}, {"pt", pt}}).c_str(), tracedAddress(&rect2));
  };
  return tracedAs("UIFaddPointToRect", print, [&] {
    // The input is a copy, so rect2 may be the caller's same rectangle.
    rect2 = withPoint(rect, pt);
    return UIF_OK;
  });
}

}  // namespace kavit
