// A workspace whose reports and messages are kept, and designs for it that are put together from pieces.
#pragma once

#include <string>
#include <vector>

#include "design/interaction/selection.h"
#include "reports/report_commands.h"
#include "runtime/text/formatted.h"
#include "workspace/open_job.h"

namespace kavit {

// Lengths are shown in the design's own units.
inline const std::string PLAIN_UNITS = R"(.uni METRIC 100000 "u" 0 )";
// A via, and a part "T" with one pad of 600 on the first layer.
inline const std::string LIBRARY = R"(
    .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
    .pad "P" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0 )";

// The attributes go to pin 1 alone: partAt("P1", {5000, 10000}, clk) ends in PIN 1 attr
// "pin_diff_pair" "clk". The part "T" is defined in LIBRARY, so a design that uses this text needs
// that one too.
inline std::string partAt(const std::string& name, point_t at, const std::string& attributes = "") {
  return formatted(R"(.com "%s" "T" "a" %d %d 0 0 %s )", name.c_str(), at.x, at.y,
                   attributes.empty() ? "" : ("PIN 1 " + attributes).c_str());
}

// Joins each point to the one before it, so three points give two segments, and fewer than two
// points give only the heading with the net.
inline std::string routeOf(const std::string& net, const std::vector<point_t>& points, int layer = 1,
                           coord_t width = 100) {
  std::string text = ".rou \"" + net + "\" ";
  for (size_t i = 1; i < points.size(); ++i)
    text += formatted("%d %d U %d %d %d %d ", layer, width, points[i - 1].x, points[i - 1].y, points[i].x,
                      points[i].y);
  return text;
}

// The fixture is itself the view of the reporter, so what would reach a window or a message box
// stays here for the test to read.
struct reported_job_t : open_job_t, report_view_t {
  reporter_t& reporter = workspace.reporter;
  report_t report;  // the last one
  bool isShown = false, isDropped = false;
  // Grows until the test empties it; a test that counts messages has to take the old ones out
  // first.
  std::vector<std::string> messages;

  reported_job_t() { reporter.setView(this); }
  // This body runs before the bases are destroyed, so the reporter no longer points to a view that
  // is half gone.
  ~reported_job_t() override { reporter.setView(nullptr); }

  void show(const report_t& shown) override { isShown = true, report = shown; }
  void update(const report_t& shown) override { report = shown; }
  void close() override { isShown = false; }
  void dropped() override { isDropped = true; }
  // Number and text are joined, as in "0 Nothing selected!"; the kind is dropped.
  void showMessage(message_kind_t, int number, std::string_view text) override {
    messages.push_back(std::to_string(number) + ' ' + std::string(text));
  }

  void openSelected(const std::string& text) {
    open(text);
    selectNets(design, "*");
  }
  item_t& first(std::string_view netName, item_kind_t kind) {
    const std::vector<item_t*> items = itemsOf(net(netName));
    const auto found = std::ranges::find_if(items, [&](const item_t* item) { return item->kind == kind; });
    require(found != items.end());
    return **found;
  }
};

inline testing::AssertionResult has(const std::string& text, const std::string& part) {
  if (text.find(part) != std::string::npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "missing:\n" << part << "\nin:\n" << text;
}

}  // namespace kavit
