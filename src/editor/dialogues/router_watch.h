// What the user gets of the router while it works: the table of its passes in the report window, and the
// debug dialogue where it has been told to stop.
#pragma once

#include "router/passes/watching/autoroute_report.h"
#include "router/passes/watching/debug_stops.h"

namespace kavit {
struct editor_t;
struct workspace_t;
}  // namespace kavit

namespace kavit::editor {

class router_watch_t final : autoroute_report_t {
 public:
  explicit router_watch_t(editor_t& editor);

  bool followsRun() const { return room_ > 0; }

 private:
  void runEnds(const router_t& router) override;
  void showProgress();
  std::string text() const;

  workspace_t& workspace_;
  size_t room_ = 0;  // lines that fit into the window of the run that is going on
  debug_stops_t stops_;
  const following_t followsPasses_, followsStops_;
};

}  // namespace kavit::editor
