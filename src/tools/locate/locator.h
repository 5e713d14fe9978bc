// Steps through things of one sort, selecting each and bringing it into view. A set-up collects them; what
// has gone from the board since is passed over.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "design/items/design_events.h"
#include "design/items/item.h"
#include "design/items/item_store.h"

namespace kavit {

struct design_t;

enum class locate_sort_t { pin, smd, error, wrongWay, connection, crosstalk };

// As the user typed them; an empty one matches everything.
struct pin_patterns_t {
  std::string component, number, net;
};

// The letters of the last check, or else the items that the online check has marked.
std::vector<item_t*> markedErrors(const design_t& design);

class locator_t final : design_events_t {
 public:
  explicit locator_t(design_t& design);
  locator_t(const locator_t&) = delete;
  locator_t& operator=(const locator_t&) = delete;
  ~locator_t() override;

  pin_patterns_t pinPatterns;  // last as long as the design is open

  void locatePinSetup();
  void locateSMDSetup();  // surface pads of nets that have no fan-out yet
  void locateErrorSetup() { end(locate_sort_t::error); }
  void locateWrongSetup();  // tracks against the direction of their layer
  void locateConnSetup();
  // With what somebody else has found.
  void setUp(locate_sort_t sort, const std::vector<item_t*>& items);

  // Selects the next one alone, and shows it. False after the last: the selection stays, and the next find
  // begins again. All sorts share one cursor.
  bool find(locate_sort_t sort);
  void end(locate_sort_t sort);

 private:
  static constexpr size_t SORTS = 6;
  struct cursor_t {
    locate_sort_t sort;
    size_t next = 0;
  };

  std::vector<item_handle_t>& listOf(locate_sort_t sort) { return found_[static_cast<size_t>(sort)]; }
  void designClosing() override;

  design_t& design_;
  std::array<std::vector<item_handle_t>, SORTS> found_;
  std::optional<cursor_t> cursor_;
};

// Selects the pads of the differential pair and goes to the first one. False when there is no such valid
// pair.
bool locatePair(design_t& design, std::string_view name);

}  // namespace kavit
