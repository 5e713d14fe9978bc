// A workspace with a small job open, and a display that knows the board only from the design's news.
#pragma once

#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "checks/net_laws.h"
#include "design/connectivity/net_walk.h"
#include "design/loaded_design.h"
#include "runtime/failures/failure.h"
#include "workspace/workspace.h"

namespace kavit {

// Keeps a second record of the board, built only from the design's events, and compares it with
// one read from the design itself. Events note which items changed; their looks are turned into
// text when the picture is asked for. A change that nobody reported therefore leaves an old text
// behind and shows up as a difference. The fixture below owns a workspace with such a display,
// acts as the user interface, and makes the comparison after every test.
class picture_t : public design_events_t {
 public:
  explicit picture_t(design_t& design) : design_(design) { design.listeners.push_back(this); }
  ~picture_t() override { std::erase(design_.listeners, this); }

  // Draws what the news has marked, as a display does when a command is over.
  std::multiset<std::string> fromNews() {
    // Taking the whole set empties it, so an item is read again only after further news. Items
    // without news keep the text they had, even if they have changed since.
    for (const item_t* item : std::exchange(marked_, {})) drawn_[item] = looksOf(*item);
    std::multiset<std::string> picture;
    for (const auto& [item, looks] : drawn_) picture.insert(looks);
    return picture;
  }
  // Connections and error markers are collected from their own lists, the rest from the tree. An
  // item may have several parts there, and only its master part counts, so that it appears once.
  std::multiset<std::string> fromBoard() const {
    std::vector<item_t*> items = design_.errorMarkers;
    for (const auto& net : design_.nets)
      items.insert(items.end(), net->connections.begin(), net->connections.end());
    design_.tree.visit({{MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}}, {0, 255}, [&](item_part_t& part) {
      if (part.master) items.push_back(part.item);
      return false;
    });
    std::multiset<std::string> picture;
    for (const item_t* item : items) picture.insert(looksOf(*item));
    return picture;
  }

  std::set<const net_t*> selectedNets;
  std::string settingsNews;  // a letter for each

 private:
  // The text holds no address, so pictures stay comparable when an undo or redo puts other objects
  // in the place of the old ones. What is not in it, such as the net, goes unnoticed by the
  // comparison.
  static std::string looksOf(const item_t& item) {
    std::ostringstream text;
    text << itemKindName(item.kind) << ' ' << item.box.ll.x << ',' << item.box.ll.y << '-' << item.box.ur.x
         << ',' << item.box.ur.y << " on " << int{item.layers.low} << ' ' << fixLetter(item.fixState)
         << (item.selected ? " selected" : "") << (item.errorMark ? " error" : "");
    return text.str();
  }

  void itemAdded(item_t& item) override { itemLooksChanged(item); }
  void itemLooksChanged(item_t& item) override {
    if (item.kind != item_kind_t::junction) marked_.insert(&item);
  }
  // Both records hold bare pointers. If one stayed in the marked set, fromNews would read an item
  // that is gone.
  void itemRemoved(item_t& item) override {
    marked_.erase(&item);
    drawn_.erase(&item);
  }
  // Each call flips the state, so news that is missing or sent twice leaves the set different from
  // the design's selection.
  void netSelectionChanged(net_t& net) override {
    if (!selectedNets.insert(&net).second) selectedNets.erase(&net);
  }
  void designClosing() override {
    marked_.clear();
    drawn_.clear();
    selectedNets.clear();
  }
  // The letters are appended as the news comes in, so the string shows the order as well as the
  // kind.
  void designLoaded() override { settingsNews += 'D'; }
  void designReady() override { settingsNews += 'R'; }
  void currentLayerChanged() override { settingsNews += 'C'; }
  void shownLayersChanged() override { settingsNews += 'S'; }
  void gridsChanged() override { settingsNews += 'G'; }

  design_t& design_;
  std::set<const item_t*> marked_;
  std::map<const item_t*, std::string> drawn_;
};

// Pads on the first layer. A is routed round a corner, B has three pads in a row and nothing else.
inline const std::string SMALL_JOB = boardText() + R"(.net "A" U S 100 V "V" .net "B" U S 100 V "V"
    .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
    .pad "P" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
    .com "A1" "T" "a" 10000 10000 0 0 .com "A2" "T" "a" 20000 15000 0 0
    .com "B1" "T" "a" 10000 30000 0 0 .com "B2" "T" "a" 20000 30000 0 0 .com "B3" "T" "a" 32000 30000 0 0
    .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 "B3" 1 )";
// Joins A1 to A2 with two tracks that meet at 20000,10000.
inline const std::string ROUTE_OF_A =
    R"(.rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 20000 10000 20000 15000 )";

struct open_job_t : testing::Test, user_interface_t {
  const scratch_directory_t scratch;
  // Declared before the workspace, so it is set up first and outlives it. The picture comes after
  // the workspace for the same reason: it must leave the design's listeners while the design still
  // exists.
  const user_interface_scope_t scope{*this};
  std::vector<std::string> names;  // of operations, as they were shown
  // Each push or suspend adds one and its counterpart takes one away, so both must be back at 0
  // when a test ends.
  int openNames = 0, pauses = 0;

  workspace_t workspace;
  design_t& design = workspace.design;
  picture_t picture{design};

  void pushOperationName(std::string_view name) override { ++openNames, names.emplace_back(name); }
  void setOperationName(std::string_view name) override { names.emplace_back(name); }
  void popOperationName() override { --openNames; }
  void suspendRedraw() override { ++pauses; }
  void resumeRedraw(bool) override { --pauses; }

  // The end mark is added here, so the text must come without one. The file gets its ending here
  // too, while loadJob is given the bare name.
  void open(const std::string& text = SMALL_JOB + ROUTE_OF_A, const std::string& name = "job") {
    scratch.write(name + ".rif", text + " .eof\n");
    require(workspace.job.loadJob(scratch.file(name)) == JOB_LOADED);
  }
  void drag(point_t from, point_t to) {
    // A failed assertion leaves only this helper, and the calling test goes on. The start must
    // therefore be on something that can be moved; tests of a refusal call startMoveSegment
    // themselves.
    ASSERT_EQ(workspace.drag.startMoveSegment(from), move_start_t::started);
    workspace.drag.doMoveSegment(to);
    workspace.drag.end();
  }
  // The tool is ended first, so that the checks see the board as it is when no tool is at work.
  // GoogleTest calls this even after a failed assertion in the test body.
  void TearDown() override {
    endActiveTool(design);
    expectTruePicture();
    EXPECT_EQ(openNames, 0);
    EXPECT_EQ(pauses, 0);
  }

  void expectTruePicture() {
    EXPECT_EQ(picture.fromNews(), picture.fromBoard());
    EXPECT_EQ(picture.selectedNets,
              std::set<const net_t*>(design.selection.nets.begin(), design.selection.nets.end()));
    for (const auto& each : design.nets) EXPECT_TRUE(netIsSound(design, *each));
  }
  // The name must be that of a net in the open job, as the result is dereferenced unchecked.
  net_t& net(std::string_view name) { return *findNet(design, name); }
  template <class Condition>
  int count(std::string_view netName, Condition counts) {
    return static_cast<int>(
        std::ranges::count_if(itemsOf(net(netName)), [&](item_t* item) { return counts(*item); }));
  }
  int tracks(std::string_view netName) {
    return count(netName, [](const item_t& item) { return isTrack(item.kind); });
  }
};

}  // namespace kavit
