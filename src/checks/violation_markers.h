// Marks what is too close on the board. The full check makes a marker for every layer on which two items are
// in conflict; the online check marks the items that a step has changed, and their neighbours, when it ends.
// The editor makes one of these for its design.
#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "checks/item_classes.h"
#include "design/items/design_events.h"

namespace kavit {

struct check_summary_t {
  std::array<int, DRC_CLASSES> markers{};  // made by this check, by class
  int checkedItems = 0;
  bool isWhole = false;  // nothing was hidden or not selected

  int total() const;
  std::string text() const;  // empty when nothing was checked
};
// A line for every class that occurs, and the total.
std::string writeErrorSummary(const check_summary_t& summary);

class violation_markers_t : public design_events_t {
 public:
  explicit violation_markers_t(design_t& design);
  violation_markers_t(const violation_markers_t&) = delete;
  violation_markers_t& operator=(const violation_markers_t&) = delete;
  ~violation_markers_t() override;

  // Checks what is selected and visible against everything; its old markers go first. Ends early when the
  // user interrupts.
  check_summary_t checkTree();
  // What moves, even if it is put back, costs its nets all their markers. remember() comes before a command,
  // and bringBack() behind it finds again what still holds.
  void remember();
  void bringBack(bool nothingChanged);
  // Takes the markers and error marks off everything visible.
  void doClearErrs();
  // Whether the markers are what a check has left of the board as it is, so that none means no errors.
  bool areOfCheck() const { return areOfCheck_; }
  void clearItemErrors(item_t& item);

  void itemAdded(item_t& item) override;
  void itemLeaving(item_t& item) override;
  void itemRemoved(item_t& item) override;
  void stepEnded() override;
  void designClosing() override;

 private:
  struct by_age_t {
    bool operator()(const error_item_t* a, const error_item_t* b) const { return a->slot < b->slot; }
  };
  using marker_set_t = std::set<error_item_t*, by_age_t>;

  struct changed_item_t {
    item_handle_t handle;
    bool isNew = false;  // for the online check: what it is too close to gets a mark as well
  };

  bool isOnline(const item_t& item) const;
  void checkLater(const item_t& item, bool isNew = false);
  void renewErrorMarks(item_t& item, bool isNew);
  template <class Condition>
  void removeMarkers(Condition condition);
  void checkItemAndMark(item_t& item, check_summary_t& summary);
  void markBondLength(item_t& wire, check_summary_t& summary);
  void markConflict(item_t& item, const separation_t& conflict, check_summary_t& summary);
  bool hasMarker(const item_t& first, const item_t* second, int layer) const;
  void addMarker(error_item_t& marker, check_summary_t& summary);

  design_t& design_;
  struct findings_t {
    size_t count = 0;
    bool areOfCheck = false;
    std::unordered_set<net_t*> nets;
  };

  bool areOfCheck_ = false;
  findings_t before_;  // the command
  std::unordered_map<const item_t*, marker_set_t> markersOf_;  // by both items that a marker names
  std::map<uint32_t, changed_item_t> changed_;  // by slot: whose marks may be wrong until the step ends
};

}  // namespace kavit
