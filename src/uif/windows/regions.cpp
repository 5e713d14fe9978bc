/*
 * Keeps sets of rectangles under small integer ids and answers whether a point or a rectangle hits
 * one of them. An id is an index into one shared deque, in which an empty slot is an id free for
 * reuse. The entry points that work on an existing region go through withRegion or, for the hit
 * tests, anyRectangle; both look the id up with findRegion first.
 */
#include "uif/windows/regions.h"

#include <algorithm>
#include <deque>
#include <optional>

#include "uif/core/call_frame.h"
#include "uif/windows.h"
#include "uif/windows/rectangles.h"

namespace kavit {
namespace uif {
namespace {

// A deque, since growing at the end leaves the other elements at their addresses, and the pointers
// from findRegion rely on that.
std::deque<std::optional<region_t>> regions;  // by id

template <class Work>
int withRegion(UIFregion_t id, Work work) {
  region_t* region = findRegion(id);
  if (region) work(*region);
  return region ? UIF_OK : UIF_INVALID_REGION;
}

// The rectangles' own tests are entries, which must not be traced from here.
template <class Test>
bool anyRectangle(UIFregion_t id, Test test) {
  const call_frame_t frame;
  const region_t* region = findRegion(id);
  // The box is tested before the rectangles. An empty region has an all-0 box that may pass the
  // test, but then there is no rectangle left to match.
  return region && test(region->box) && std::ranges::any_of(region->rects, test);
}

}  // namespace

void region_t::add(const UIFrect_t& rect) {
  box = united(box, rect);
  // A rectangle equal to the grown box covers the earlier ones, so they are dropped: 0 to 20 on
  // both axes replaces 0 to 10.
  if (box == rect) rects.clear();
  rects.push_back(rect);
}

UIFregion_t uifNewRegion() {
  const auto free = std::ranges::find_if(regions, [](const auto& region) { return !region; });
  // The index is taken before emplace_back, which invalidates the iterator. With 0, 1 and 2 handed
  // out and 1 freed, the next id is 1.
  const auto id = static_cast<UIFregion_t>(free - regions.begin());
  if (free == regions.end()) regions.emplace_back();
  regions[id] = region_t{};
  return id;
}

void uifFreeRegion(UIFregion_t id) {
  if (findRegion(id)) regions[id].reset();
}

region_t* findRegion(UIFregion_t id) {
  return id >= 0 && id < std::ssize(regions) && regions[id] ? &*regions[id] : nullptr;
}

void resetRegions() {
  regions.clear();
}

}  // namespace uif

using namespace uif;

int UIFcreateRegion(UIFregion_t& region) {
  return traced("UIFcreateRegion", {out("&region", region)}, [&] {
    region = uifNewRegion();
    return UIF_OK;
  });
}

int UIFdestroyRegion(UIFregion_t region) {
  return traced("UIFdestroyRegion", {{"region", region}},
                [&] { return withRegion(region, [&](region_t&) { uifFreeRegion(region); }); });
}

int UIFresetRegion(UIFregion_t region) {
  // Empties the region, but its id stays in use.
  return traced("UIFresetRegion", {{"region", region}},
                [&] { return withRegion(region, [](region_t& found) { found = {}; }); });
}

int UIFaddRectToRegion(UIFregion_t region, UIFrect_t rect) {
  return traced("UIFaddRectToRegion", {{"region", region}, {"rect", rect}},
                [&] { return withRegion(region, [&](region_t& found) { found.add(rect); }); });
}

int UIFgetRegionsBBox(UIFregion_t region, UIFrect_t& rect) {
  return traced("UIFgetRegionsBBox", {{"region", region}, out("&rect", rect)},
                [&] { return withRegion(region, [&](region_t& found) { rect = found.box; }); });
}

bool UIFisPointInRegion(UIFpoint_t pt, UIFregion_t region) {
  if (tracesCalls())
    trace("\npt.x = %d;pt.y = %d;\nregion = %d;\nUIFisPointInRegion(pt, region);\n", pt.x, pt.y, region);
  return anyRectangle(region, [&](const UIFrect_t& rect) { return UIFisPointInRect(pt, rect); });
}

bool UIFisRectInRegion(UIFrect_t rect, UIFregion_t region) {
  if (tracesCalls())
    trace("\nrect.topL.x = %d;rect.topL.y = %d;%sUIFisRectInRegion(rect, region);\n", rect.topL.x,
          rect.topL.y, argumentLines({{"rect.botR", rect.botR}, {"region", region}}).c_str());
  return anyRectangle(region, [&](const UIFrect_t& part) { return UIFisRectInRect(rect, part); });
}

}  // namespace kavit
