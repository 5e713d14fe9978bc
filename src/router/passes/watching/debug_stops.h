// Follows the router and stops it where the debug settings say, so that the user can watch it.
#pragma once

#include <functional>
#include <string_view>
#include <utility>

#include "router/passes/watching/debug_settings.h"
#include "router/passes/watching/route_followers.h"

namespace kavit {

class debug_stops_t : public route_progress_t {
 public:
  // `offer` gets "dbar_start" and "dbar_end" for the debug bar, and "dbar_dlg" at a stop: the router goes on
  // when it returns.
  debug_stops_t(const debug_settings_t& settings, std::function<void(std::string_view)> offer)
      : settings_(settings), offer_(std::move(offer)) {}

  void runStarts(const router_t&) override {
    if (settings_.isActive()) offer_("dbar_start");
  }
  void passStarts(const router_t&) override { stopAt(router_stop_t::pass); }
  void netStarts(const router_t&, const net_t&) override { stopAt(router_stop_t::net); }
  void searchStarts(const search_t&) override { stopAt(router_stop_t::route); }
  void nodeExpands(const search_t&, const search_node_t&) override { stopAt(router_stop_t::edge); }
  void runEnds(const router_t&) override {
    if (settings_.isActive()) offer_("dbar_end");
  }

 private:
  void stopAt(router_stop_t place) {
    if (settings_.stop != place) return;
    offer_("dbar_dlg");
    if (!settings_.isActive()) offer_("dbar_end");
  }

  const debug_settings_t& settings_;
  std::function<void(std::string_view)> offer_;
};

}  // namespace kavit
