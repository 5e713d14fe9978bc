/*
 * Follows the active tool's overlay and turns the state of one net into report lines and a frame.
 * overlayChanged is the entry point and decides whether to open, refresh or close the panel.
 * Opening stores the initial figures; each refresh computes new ones and passes them to panelOf
 * and frameOf, which set them against the rules. A null net_ means that nothing is followed, and
 * the methods that compute figures need it set. The item and the pad are kept as handles and
 * looked up again at each use, so either may have gone in the meantime.
 */
#include "reports/delay_panel.h"

#include <algorithm>
#include <cmath>

#include "checks/delay_rules.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/interaction/tool_session.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "design/records/statistics.h"
#include "design/settings/units.h"
#include "runtime/text/formatted.h"
#include "runtime/text/letters.h"

namespace kavit {

namespace {

// The step is two wider than the cell, which keeps neighbouring columns apart.
constexpr int CELL_WIDTH = 12, CELL_STEP = 14;
constexpr int RULE_COLUMN = 21;  // and as many more as the unit's name is long
constexpr int TITLE_INSET = 5;   // so many columns of the title bar are taken by the window
constexpr coord_t NO_FRAME = -1;
constexpr const char* NO_RULE_TEXT = "Undefined";

// Anything beyond nine digits becomes stars to keep the column narrow, and so does a value that is
// not a number, because its comparison fails.
std::string delayText(double delay) {
  constexpr double LARGEST = 999999999;
  return std::abs(delay) <= LARGEST ? formatted("%.0f", delay) : "    ****";
}

// A pad without pin information gets the default rules. The static object keeps the returned
// reference valid after the call.
const pin_info_t& rulesOf(const pad_item_t& pad) {
  static const pin_info_t NONE;
  const pin_info_t* rules = pinInfoOf(pad);
  return rules ? *rules : NONE;
}

// A negative limit means none; as NO_LIMIT it can go straight into std::min and the comparisons of
// addMaximum.
double maximumNetDelay(const net_t& net) {
  return net.record->maxDelay < 0 ? NO_LIMIT : net.record->maxDelay;
}

// The lines of the panel, in their three columns.
class panel_text_t {
 public:
  // With a unit name of two letters the rule column is 23, and the title starts with 18 blanks.
  explicit panel_text_t(const display_units_t& units)
      : ruleColumn_(RULE_COLUMN + static_cast<int>(letterCount(units.name))) {
    panel.title = std::string(ruleColumn_ - TITLE_INSET, ' ') + "Rule          Initial       Current     ";
    panel.isPanel = true;
  }

  void add(const std::string& label, const std::string& rule, const std::string& initial,
           const std::string& current, cell_colour_t colour = cell_colour_t::withinRule) {
    // The printf width counts bytes, not letters, so a label with multi-byte letters gets the
    // difference added. Columns count from 1, hence the one less.
    const int labelBytes = ruleColumn_ - 1 + static_cast<int>(label.size() - letterCount(label));
    panel.text += formatted("%-*s%-*s%-*s%-*s\n", labelBytes, label.c_str(), CELL_STEP, rule.c_str(),
                            CELL_STEP, initial.c_str(), CELL_WIDTH, current.c_str());
    // Lines count from 1. This holds as long as each call adds exactly one line and one cell.
    const int line = static_cast<int>(panel.cells.size()) + 1;
    // Marks the column of the current value: with the rule column at 23 it starts at 23 + 2 * 14 =
    // 51.
    panel.cells.push_back({line, ruleColumn_ + 2 * CELL_STEP, CELL_WIDTH, colour});
  }
  // A rule of 0 or less is shown as undefined. A delay equal to the rule is still within it, as in
  // addMaximum.
  void addMinimum(const std::string& label, double rule, double initial, double current) {
    add(label, rule > 0 ? delayText(rule) : NO_RULE_TEXT, delayText(initial), delayText(current),
        current < rule ? cell_colour_t::tooSmall : cell_colour_t::withinRule);
  }
  void addMaximum(const std::string& label, double rule, double initial, double current) {
    add(label, rule < NO_LIMIT ? delayText(rule) : NO_RULE_TEXT, delayText(initial), delayText(current),
        current > rule ? cell_colour_t::tooLarge : cell_colour_t::withinRule);
  }

  report_t panel;

 private:
  int ruleColumn_;
};

}  // namespace

delay_panel_t::delay_panel_t(design_t& design, reporter_t& reporter) : design_(design), reporter_(reporter) {
  design.listeners.push_back(this);
}

delay_panel_t::~delay_panel_t() {
  // The list holds pointers to the base class, so the same conversion is needed to find the entry.
  // Without the removal the design would go on calling a destroyed panel.
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

// --- Following the tool ---

void delay_panel_t::overlayChanged() {
  const dynamic_delay_t mode = design_.options.display.dynamicDelay;
  if (!design_.activeTool || mode == dynamic_delay_t::off) return closeDelayPanel();
  const overlay_t overlay = activeOverlay(design_);
  item_t* item = design_.store.find(overlay.delayItem);
  // Another net starts a new panel with new initial values. This also covers an item without a
  // net, for which showDelayPanel just closes the old panel.
  if (item && item->net() != net_) return showDelayPanel(*item);
  // While the overlay follows the cursor, the figures are computed anew in continuous mode only.
  if (!net_ || (overlay.followsCursor && mode != dynamic_delay_t::continuous)) return;
  // Setting the item searches for a pad and reroots the net, so it is done just when the item has
  // changed.
  if (overlay.delayItem != item_) setDelayPanelItem(item);
  updateDelayPanel();
}

// Drops the net without the last update that closeDelayPanel would make, since that would read the
// closing design.
void delay_panel_t::designClosing() {
  net_ = nullptr;
  frame_.reset();
}

// The order matters: the old net gets its last update first, net_ must be set before
// setDelayPanelItem reads it, and pad_ is cleared because a search without result would keep the
// pad of the former net. initial_ comes before panelOf, which reads it.
void delay_panel_t::showDelayPanel(item_t& item) {
  closeDelayPanel();
  if (!item.net() || item.net()->isUnassigned()) return;
  net_ = item.net();
  pad_ = {};
  setDelayPanelItem(&item);
  initial_ = currentFigures();
  frame_ = frameOf(initial_.delays);
  reporter_.generateReport(panelOf(initial_));
  reporter_.highlightOnly(pad());
}

void delay_panel_t::updateDelayPanel() {
  const figures_t current = currentFigures();
  frame_ = frameOf(current.delays);
  reporter_.updatePanel(panelOf(current));
}

void delay_panel_t::closeDelayPanel() {
  if (!net_) return;
  // Without the item, the last update shows the net without an open connection and clears the
  // frame. net_ has to stay set until that update is done.
  item_ = {};
  updateDelayPanel();
  net_ = nullptr;
}

// Where the way from the item leads to no pad, the one found before stays.
void delay_panel_t::setDelayPanelItem(item_t* item) {
  item_ = item ? design_.store.handle(item) : item_handle_t{};
  if (!item || !item->indexed || !net_->ordered) return;
  // The root is noted before the search, so the net can be rerooted there afterwards, even when no
  // pad was found.
  item_t& root = *net_->root;
  pad_item_t* found = delaySourcePad(design_, *item);
  rerootAtItem(design_, root);  // the tool relies on which way its items hang
  if (!found || found == pad()) return;
  pad_ = design_.store.handle(found);
  // On the first call for a net its report may not be up yet; showDelayPanel does the highlighting
  // itself once it is.
  if (reporter_.shown() && reporter_.shown()->isPanel) reporter_.highlightOnly(found);
}

// --- What is shown ---

pad_item_t* delay_panel_t::pad() const {
  item_t* item = design_.store.find(pad_);
  return item ? &asPad(*item) : nullptr;
}

// Depends on the layer that is current at the moment of the call, so the figures can change with a
// mere change of layer.
double delay_panel_t::layerChangeDelay(const pad_item_t& to) const {
  return viaDelay(*net_, design_.layers.current(), pinLayer(design_, to));
}

delay_panel_t::figures_t delay_panel_t::currentFigures() const {
  figures_t figures{netRouteStats(design_, *net_).total, netDelayRange(design_, *net_, pad())};
  const item_t* item = design_.store.find(item_);
  if (!pad() || !item || item->kind != item_kind_t::connection) return figures;
  // The route has arrived, and only the way to the pad's layer is still missing.
  item_t *const from = item->start.first(), *const to = item->end.first();
  // With 300 to 320 and a layer change of 15, the pin delays become 315 to 335. The longest delay
  // of the net rises to 335 if it was lower and otherwise stays.
  if (from && to && itemsConnected(design_, *from, *to)) {
    delay_range_t& delays = figures.delays;
    delays.minimum += layerChangeDelay(*pad());
    delays.maximum += layerChangeDelay(*pad());
    delays.longest = std::max(delays.longest, delays.maximum);
  }
  return figures;
}

report_t delay_panel_t::panelOf(const figures_t& current) const {
  const display_units_t& units = design_.rules.units;
  panel_text_t text(units);
  text.add("Net track length (" + units.name + ")", NO_RULE_TEXT, formatLength(units, initial_.length),
           formatLength(units, current.length));
  const delay_range_t &before = initial_.delays, &now = current.delays;
  // The number of lines varies: the net limit needs an ordered net, the two pin lines need a pad.
  if (net_->ordered)
    text.addMaximum("Max. net delay   (pS)", maximumNetDelay(*net_), before.longest, now.longest);
  if (pad()) {
    text.addMinimum("Min. pin delay   (pS)", rulesOf(*pad()).minDelay, before.minimum, now.minimum);
    text.addMaximum("Max. pin delay   (pS)", rulesOf(*pad()).maxDelay, before.maximum, now.maximum);
  }
  return text.panel;
}

std::optional<delay_frame_t> delay_panel_t::frameOf(const delay_range_t& delays) const {
  const item_t* item = design_.store.find(item_);
  if (!pad() || !item || item->kind != item_kind_t::connection) return std::nullopt;
  // The stricter of the pin's and the net's limit decides how far the outer frame may go.
  const double least = rulesOf(*pad()).minDelay,
               most = std::min(rulesOf(*pad()).maxDelay, maximumNetDelay(*net_));
  const double perUnit = layerDelay(*net_, design_.layers.current());
  // Without a rule there is nothing to draw, and a delay per unit of 0 would be divided by below.
  if ((least <= 0 && most == NO_LIMIT) || perUnit <= 0) return std::nullopt;

  // A detour goes out to the frame and back.
  const auto distance = [&](double missing) {
    // With 100 missing, 20 for the layer change and 0.5 per unit, 80 / 0.5 = 160 units of track
    // remain, so the frame lies 80 away. Once the delay is used up the result falls below 1, which
    // counts as no frame.
    return truncateToCoord((missing - layerChangeDelay(*pad())) / perUnit) / 2;
  };
  const line_t ends = itemEndPoints(*item);
  return delay_frame_t{boxOfTwoPoints(ends.start, ends.end),
                       least > 0 ? distance(least - delays.minimum) : NO_FRAME,
                       most < NO_LIMIT ? distance(most - delays.maximum) : NO_FRAME};
}

}  // namespace kavit
