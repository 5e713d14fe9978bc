// Pins of ordered nets that are chained otherwise than their class asks for, and stubs that are too long. The
// reports list what is found here.
#pragma once

#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

enum class pin_order_fault_t { sourceOnBranch, noBranch, outOfOrder, onWrongBranch };
std::string_view pinOrderFaultText(pin_order_fault_t fault);

// The pads of a net with the same branch are judged together. Errors of one such group follow each other.
struct pin_order_error_t {
  pad_item_t* pad = nullptr;
  std::string_view branch;  // of the pad's group; empty for pins that name none
  pin_order_fault_t fault;
};
struct stub_error_t {
  pad_item_t* pad = nullptr;
  std::string_view branch;
  coord_t length = 0, limit = 0;
};

// Both pass over nets without an order, mark what is wrong and count it for its net. The nets may have other
// roots afterwards.
std::vector<pin_order_error_t> findPinOrderErrors(design_t& design, const std::vector<net_t*>& nets);
std::vector<stub_error_t> findStubErrors(design_t& design, const std::vector<net_t*>& nets);
// Of both kinds. Marks nothing.
int countOrderErrors(design_t& design, net_t& net);
// The same as whoever loads the net will find it, and where its copper closes rings. Its groups are others
// afterwards.
struct order_faults_t {
  int errors = 0;
  size_t rings = 0;
};
order_faults_t findFaultsWhenSettled(design_t& design, net_t& net);
// Whether routing joins pins while others that belong between them are open: these could only hang beside it.
bool joinsPastOpenPins(const net_t& net);
// Pins of two groups that follow each other in the order, with none between them.
std::vector<std::pair<item_t*, item_t*>> pinsToJoin(const group_t& a, const group_t& b);
// Pins that the signal passes by or reaches out of their order, but for what a corner may add. The net keeps
// its root.
size_t countPassedPins(const design_t& design, const net_t& net);

// For tools that tidy: carries out changes to a net, and takes each back when there are more of these errors
// then, or more signals that come too early or too late; but not for what a connection adds that it closes.
class order_keeper_t {
 public:
  order_keeper_t(design_t& design, net_t& net);

  // The change returns whether it has changed anything. Tells whether it stays, as it always does where there
  // is no order.
  bool apply(const std::function<bool()>& change);

 private:
  struct faults_t {
    order_faults_t ofOrder;
    int missedDelays = 0;
    size_t open = 0, passedPins = 0;
  };
  faults_t count() const;

  design_t& design_;
  net_t& net_;
  faults_t faults_;
};
// The same for one change.
bool changeInOrder(design_t& design, net_t& net, const std::function<void()>& change);

}  // namespace kavit
