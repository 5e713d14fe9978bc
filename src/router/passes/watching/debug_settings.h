// Where the router stops so that the user can watch it at work. The editor asks for these; a batch run never
// does.
#pragma once

#include "design/settings/settings_file.h"

namespace kavit {

enum class router_stop_t { edge, route, net, pass, none };  // before each of these

struct debug_settings_t {
  router_stop_t stop = router_stop_t::none;
  bool showFlood = false;  // the regions that the search has explored
  int floodDelay = 0;

  bool isActive() const { return stop != router_stop_t::none; }
  bool stopsInSearch() const { return stop == router_stop_t::edge || stop == router_stop_t::route; }
};

inline settings_section_t debugSection(debug_settings_t& settings) {
  return sectionOfLines(
      settings_place_t::debug, ".debug",
      {wordSetting("break", {"edge", "route", "net", "pass", "none"}, settings.stop),
       yesNoSetting("flood", settings.showFlood), integerSetting("delay", settings.floodDelay)});
}

}  // namespace kavit
