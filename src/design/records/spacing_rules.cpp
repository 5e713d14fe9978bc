/*
 * Turns the spacing records of the description into tables by rule and layer, and answers from
 * them how far apart two kinds, two items or an item and its surroundings must be. An item kind is
 * first reduced to a class, two classes give a rule, and rule and layer give the minimum, which
 * guards, class pairs and the mode can then widen. Tables and mode are shared through
 * design.spacing, so the two builders run before the queries. Track widths and planes of a net are
 * looked up here too.
 */
#include "design/records/spacing_rules.h"

#include <algorithm>

#include "design/design.h"

namespace kavit {

namespace {

// Indexed by the value of item_kind_t, so the entries must keep the order of that enumeration.
constexpr item_class_t CLASSES[ITEM_KINDS] = {
    item_class_t::copper,   // inner node
    item_class_t::copper,   // search marker
    item_class_t::copper,   // junction
    item_class_t::copper,   // connection
    item_class_t::copper,   // error letter
    item_class_t::copper,   // power plane
    item_class_t::keepOut,  // no-via area
    item_class_t::keepOut,  // no-track area
    item_class_t::copper,   // text
    item_class_t::keepOut,  // routing area
    item_class_t::profile,  // board outline
    item_class_t::profile,  // profile
    item_class_t::copper,   // copper
    item_class_t::pad,     item_class_t::pad,   item_class_t::via,   item_class_t::track,
    item_class_t::track,   item_class_t::track, item_class_t::track,
};

constexpr int ITEM_CLASSES = 6;
// Symmetric, so that the two classes may come in either order; a change on one side of the
// diagonal needs the same on the other. NO_RULE marks pairs that do not constrain each other, such
// as profile and copper.
constexpr spacing_rule_t RULE_OF_CLASSES[ITEM_CLASSES][ITEM_CLASSES] = {
    // pad, via, track, profile, copper, keep-out
    {PAD_PAD, VIA_PAD, TRACK_PAD, PAD_PROFILE, PAD_COPPER, NO_RULE},
    {VIA_PAD, VIA_VIA, TRACK_VIA, VIA_PROFILE, VIA_COPPER, KEEP_OUT_VIA},
    {TRACK_PAD, TRACK_VIA, TRACK_TRACK, TRACK_PROFILE, TRACK_COPPER, KEEP_OUT_TRACK},
    {PAD_PROFILE, VIA_PROFILE, TRACK_PROFILE, NO_RULE, NO_RULE, NO_RULE},
    {PAD_COPPER, VIA_COPPER, TRACK_COPPER, NO_RULE, NO_RULE, NO_RULE},
    {NO_RULE, KEEP_OUT_VIA, KEEP_OUT_TRACK, NO_RULE, NO_RULE, NO_RULE},
};

// By class, the rules that keep an item away from anything but keep-outs.
struct class_rules_t {
  // Only the first count entries are in use, and end() stops there, so that loops do not run into
  // the NO_RULE slots behind them.
  std::array<spacing_rule_t, ITEM_CLASSES> rules{};
  size_t count = 0;
  const spacing_rule_t* begin() const { return rules.data(); }
  const spacing_rule_t* end() const { return rules.data() + count; }
};
// KEEP_OUT_TRACK and KEEP_OUT_VIA are the highest codes, so one comparison leaves out both. The
// profile row gives PAD_PROFILE, VIA_PROFILE and TRACK_PROFILE with count 3, and the keep-out row
// gives count 0.
constexpr std::array<class_rules_t, ITEM_CLASSES> rulesByClass() {
  std::array<class_rules_t, ITEM_CLASSES> table;
  for (size_t item = 0; item < ITEM_CLASSES; ++item)
    for (const spacing_rule_t rule : RULE_OF_CLASSES[item])
      if (rule != NO_RULE && rule < KEEP_OUT_TRACK) table[item].rules[table[item].count++] = rule;
  return table;
}
constexpr std::array<class_rules_t, ITEM_CLASSES> RULES_OF_CLASS = rulesByClass();

// By kind, a bit for every kind that the copper of an item may be too close to.
constexpr std::array<uint32_t, ITEM_KINDS> interactions() {
  constexpr uint32_t all = (1u << ITEM_KINDS) - 1;
  const auto bit = [](item_kind_t kind) { return 1u << static_cast<int>(kind); };
  // This kind and every later one: with 5 kinds, all is 0b11111 and from kind 3 on it leaves
  // 0b11000. The sets of tracks and solid kinds therefore rest on the order of item_kind_t.
  const auto from = [](item_kind_t kind) { return all & ~((1u << static_cast<int>(kind)) - 1); };
  const uint32_t vias = bit(item_kind_t::via), tracks = from(item_kind_t::x_track);
  const uint32_t solid = from(item_kind_t::text);

  std::array<uint32_t, ITEM_KINDS> table{};
  for (int kind = static_cast<int>(item_kind_t::text); kind < ITEM_KINDS; ++kind) table[kind] = solid;
  table[static_cast<size_t>(item_kind_t::no_via_area)] = vias;
  table[static_cast<size_t>(item_kind_t::no_track_area)] = tracks;
  // The same relation seen from the other side. Both directions must agree, because itemsInteract
  // looks only at the row of its first item.
  table[static_cast<size_t>(item_kind_t::via)] |= bit(item_kind_t::no_via_area);
  for (int kind = static_cast<int>(item_kind_t::x_track); kind < ITEM_KINDS; ++kind)
    table[kind] |= bit(item_kind_t::no_track_area);
  return table;
}
constexpr std::array<uint32_t, ITEM_KINDS> INTERACTIONS = interactions();

// The kind is tested first, as only a pad may be taken as one. A pad without a definition is no
// bond terminal.
bool isBondTerminal(const item_part_t& part) {
  if (part.kind != item_kind_t::pad) return false;
  const pad_definition_t* definition = asPad(*part.item).definition;
  return definition && definition->isBondTerminal;
}

void fillRows(const std::vector<rif_spacing_rec_t>& records, std::span<spacing_rules_t::by_layer_t> rows) {
  for (const rif_spacing_rec_t& record : records) {
    // Codes without a row are skipped, as is 0, which is NO_RULE. The optimum table has four rows,
    // so only codes 1 to 3 count there.
    if (record.code < 1 || record.code >= static_cast<int>(rows.size())) continue;
    spacing_rules_t::by_layer_t& row = rows[static_cast<size_t>(record.code)];
    // The general value goes in first, then the layers that differ: value 8 with 10 for layer 2
    // gives 8 everywhere except in row[2]. A later record with the same code replaces the whole
    // row.
    row.fill(record.value);
    for (const rif_layer_value_t& onLayer : record.overrides) row[onLayer.layer] = onLayer.value;
  }
}

// Sorting the two numbers makes the key the same in either order. The layer takes the lowest 8
// bits, the higher number starts at bit 8 and the lower at bit 40: classes 3 and 1 on layer 2 give
// 1 << 40 | 3 << 8 | 2.
uint64_t classPairKey(int32_t a, int32_t b, int layer) {
  const auto [low, high] = std::minmax(a, b);
  return static_cast<uint64_t>(low) << 40 | static_cast<uint64_t>(high) << 8 | static_cast<uint8_t>(layer);
}

coord_t guardOf(const net_t* net) {
  return net ? net->guard : 0;
}

// The user's optimum spacing for a rule; 0 when the file's holds.
coord_t optimumSetting(const tool_options_t& options, spacing_rule_t rule) {
  // Any rule but the first two ends at the track-to-track setting, so callers test hasOptimum
  // before.
  return rule == TRACK_PAD ? options.optimumTrackPad
                           : (rule == TRACK_VIA ? options.optimumTrackVia : options.optimumTrackTrack);
}

// This also guards the index, since the optimum table ends with the row of TRACK_TRACK.
constexpr bool hasOptimum(spacing_rule_t rule) {
  return rule >= TRACK_PAD && rule <= TRACK_TRACK;
}

// The least that a rule asks for on a layer whatever the nets, and what it asks for in the mode that holds.
coord_t minimumSpacing(const design_t& design, spacing_rule_t rule, int layer) {
  return design.spacing.minimum[rule][static_cast<layer_t>(layer)];
}
coord_t optimumSpacing(const design_t& design, spacing_rule_t rule, int layer) {
  // A positive setting replaces the file's value on every layer, even if it is smaller.
  const coord_t setting = optimumSetting(design.options, rule);
  return setting > 0 ? setting : design.spacing.optimum[rule][static_cast<layer_t>(layer)];
}
coord_t widenedToOptimum(const design_t& design, spacing_rule_t rule, int layer, coord_t spacing) {
  // The crosstalk mode changes nothing here, because kinds and nets do not tell which two items
  // are the pair.
  if (design.spacing.mode != spacing_mode_t::optimum || !hasOptimum(rule)) return spacing;
  return std::max(spacing, optimumSpacing(design, rule, layer));
}

bool isCrosstalkPair(const spacing_rules_t& rules, const item_t* a, const item_t* b) {
  const auto [victim, inducer] = rules.crosstalkPair;
  return rules.mode == spacing_mode_t::crosstalkPair &&
         ((a == victim && b == inducer) || (a == inducer && b == victim));
}

}  // namespace

item_class_t itemClass(item_kind_t kind) {
  return CLASSES[static_cast<size_t>(kind)];
}

spacing_rule_t spacingRule(item_class_t a, item_class_t b) {
  return RULE_OF_CLASSES[static_cast<size_t>(a)][static_cast<size_t>(b)];
}

// The design is held by reference and must outlive the scope. Scopes may nest: each puts back the
// mode that it found, which works as long as they end in the reverse order of their start, as
// local variables do.
spacing_mode_scope_t::spacing_mode_scope_t(design_t& design, spacing_mode_t mode)
    : design_(design), previous_(design.spacing.mode) {
  design.spacing.mode = mode;
}

spacing_mode_scope_t::~spacing_mode_scope_t() {
  design_.spacing.mode = previous_;
}

// Clears the rows first, so that it can run again. The board's first and last layer must be known
// by then, because slot 0 of the clearances depends on them.
void buildSpacingTables(design_t& design) {
  spacing_rules_t& rules = design.spacing;
  for (auto& row : rules.minimum) row.fill(0);
  for (auto& row : rules.optimum) row.fill(0);
  fillRows(design.description.spacings, rules.minimum);
  fillRows(design.description.optimumSpacings, rules.optimum);

  const auto& rule = rules.minimum;
  rules.trackClearance[0] = rules.viaClearance[0] = 0;
  for (size_t layer = 1; layer < rules.trackClearance.size(); ++layer) {
    // The most that a track may have to keep from anything on this layer: 6 to pads, 7 to vias and
    // 8 to the rest give 8.
    rules.trackClearance[layer] =
        std::max({rule[TRACK_PAD][layer], rule[TRACK_VIA][layer], rule[TRACK_TRACK][layer],
                  rule[TRACK_COPPER][layer], rule[TRACK_PROFILE][layer]});
    rules.viaClearance[layer] = std::max({rule[VIA_PAD][layer], rule[VIA_VIA][layer], rule[TRACK_VIA][layer],
                                          rule[VIA_COPPER][layer], rule[VIA_PROFILE][layer]});
    // How much more a track needs than a via from the same neighbour, at the worst of three. Track
    // to track 8 against track to via 6 gives 2; the result is negative if the via needs more in
    // each case.
    rules.trackViaExcess[layer] = std::max({rule[TRACK_TRACK][layer] - rule[TRACK_VIA][layer],
                                            rule[TRACK_PAD][layer] - rule[VIA_PAD][layer],
                                            rule[TRACK_PROFILE][layer] - rule[VIA_PROFILE][layer]});
    // Layers outside the board get their own slots but must not raise the maximum in slot 0.
    if (layer < design.layers.first || layer > design.layers.last) continue;
    rules.trackClearance[0] = std::max(rules.trackClearance[0], rules.trackClearance[layer]);
    rules.viaClearance[0] = std::max(rules.viaClearance[0], rules.viaClearance[layer]);
  }
}

void buildClassPairTables(design_t& design) {
  spacing_rules_t& rules = design.spacing;
  // Numbers and pairs are cleared together, since the keys of the pairs are made of these numbers.
  rules.classNumbers.clear();
  rules.classPairs.clear();
  rules.maxClassSpacing = 0;
  // A known name keeps its number and a new one gets the next, beginning with 1 because 0 means no
  // class.
  const auto number = [&](const std::string& name) {
    return rules.classNumbers.try_emplace(name, static_cast<int>(rules.classNumbers.size()) + 1)
        .first->second;
  };
  for (const rif_class_pair_rec_t& pair : design.description.classPairs) {
    // The first record of a pair and layer holds.
    rules.classPairs.try_emplace(classPairKey(number(pair.first), number(pair.second), pair.layer),
                                 pair.spacing);
    // A repeated record counts here although its spacing was not kept, so this is an upper bound
    // for the pairs in the table.
    rules.maxClassSpacing = std::max(rules.maxClassSpacing, pair.spacing);
  }
  // A class that no pair names still gets a number; looking it up finds nothing and gives 0.
  for (const auto& net : design.nets) {
    const rif_net_rec_t* record = net->record;
    net->spacingClass = record && !record->spacingClass.empty() ? number(record->spacingClass) : 0;
  }
}

// Two nets of one class are looked up like any others, so a class can have a spacing to itself.
coord_t classPairRule(const design_t& design, const net_t* a, const net_t* b, int layer) {
  const auto& pairs = design.spacing.classPairs;
  if (!a || !b || a->spacingClass == 0 || b->spacingClass == 0) return 0;
  const auto found = pairs.find(classPairKey(a->spacingClass, b->spacingClass, layer));
  return found == pairs.end() ? 0 : found->second;
}

// Guards add to the minimum, while class pair and optimum only raise the sum where they are
// larger. With minimum 6, guards 1 and 2, class pair 12 and optimum 10, the spacing goes from 6 to
// 9 to 12 and stays there. Within one net the minimum holds without guards or class pairs.
coord_t spacingBetween(const design_t& design, item_kind_t kindA, const net_t* netA, item_kind_t kindB,
                       const net_t* netB, int layer) {
  const spacing_rule_t rule = spacingRule(itemClass(kindA), itemClass(kindB));
  if (rule == NO_RULE) return NEVER_INTERACT;
  // Unlike NEVER_INTERACT, 0 is a real answer: the two concern each other but need no gap. It must
  // return before the table is read.
  if (rule >= KEEP_OUT_TRACK) return 0;
  coord_t spacing = minimumSpacing(design, rule, layer);
  if (netA != netB) {
    spacing += guardOf(netA) + guardOf(netB);
    if (!design.spacing.classPairs.empty())
      spacing = std::max(spacing, classPairRule(design, netA, netB, layer));
  }
  // The two nets of a differential pair stay together.
  return netA && netA->partner == netB ? spacing : widenedToOptimum(design, rule, layer, spacing);
}

// Sets the row of tracks against that of the kind, class by class up to copper, and keeps the
// largest difference, or 0. If tracks keep 8 from tracks and vias keep 6 from them, the excess is
// at least 2. Guards and class pairs do not enter.
coord_t trackExcess(const design_t& design, item_kind_t kind, int layer) {
  const auto& ofTracks = RULE_OF_CLASSES[static_cast<size_t>(item_class_t::track)];
  const auto& ofKind = RULE_OF_CLASSES[static_cast<size_t>(itemClass(kind))];
  const auto spacing = [&](spacing_rule_t rule) {
    return widenedToOptimum(design, rule, layer, minimumSpacing(design, rule, layer));
  };
  coord_t excess = 0;
  for (size_t other = 0; other < static_cast<size_t>(item_class_t::keepOut); ++other)
    excess = std::max(excess, spacing(ofTracks[other]) - spacing(ofKind[other]));
  return excess;
}

coord_t spacingInSpan(const design_t& design, item_kind_t kindA, const net_t* netA, item_kind_t kindB,
                      const net_t* netB, layer_span_t span) {
  // The start value lies below 0, so any real spacing replaces it. It remains if the span holds no
  // present layer.
  coord_t largest = NEVER_INTERACT;
  for (int layer = span.low; layer <= span.high; ++layer)
    if (design.layers[layer].present)
      largest = std::max(largest, spacingBetween(design, kindA, netA, kindB, netB, layer));
  return largest;
}

coord_t spacingBetween(const design_t& design, const item_part_t& a, const item_part_t& b, int layer) {
  const coord_t spacing = spacingBetween(design, a.kind, a.item->net(), b.kind, b.item->net(), layer);
  // The call above has left out the optimum in this mode, so it is added now that the items are
  // known to be the pair.
  if (!isCrosstalkPair(design.spacing, a.item, b.item)) return spacing;
  const spacing_rule_t rule = spacingRule(itemClass(a.kind), itemClass(b.kind));
  return hasOptimum(rule) ? std::max(spacing, optimumSpacing(design, rule, layer)) : spacing;
}

coord_t spacingInSpan(const design_t& design, const item_part_t& a, const item_part_t& b, layer_span_t span) {
  coord_t largest = NEVER_INTERACT;
  for (int layer = span.low; layer <= span.high; ++layer)
    if (design.layers[layer].present) largest = std::max(largest, spacingBetween(design, a, b, layer));
  return largest;
}

coord_t itemPairSpacing(const design_t& design, const item_part_t& a, const item_part_t& b) {
  if (!itemsInteract(a, b)) return NEVER_INTERACT;
  const coord_t spacing = spacingInSpan(design, a, b, a.layers.clippedTo(b.layers));
  // Two vias have a rule on any layer that they share, so a negative result means that they share
  // none. Unless stacked vias are allowed, they get 0 and still count as a pair to be kept apart.
  if (spacing >= 0 || a.kind != item_kind_t::via || b.kind != item_kind_t::via) return spacing;
  return design.rules.stackedVias ? NEVER_INTERACT : 0;
}

bool itemsInteract(const item_part_t& a, const item_part_t& b) {
  if ((INTERACTIONS[static_cast<size_t>(a.kind)] >> static_cast<int>(b.kind) & 1) == 0) return false;
  return !isBondTerminal(a) && !isBondTerminal(b);
}

// A bound for whatever the item may meet, so it takes the largest of all rules of its class over
// its present layers. The other net is not known here, and design.maxGuard takes the place of its
// guard.
push_clearance_t itemPushClearance(const design_t& design, const item_part_t& item) {
  const spacing_rules_t& rules = design.spacing;
  // The crosstalk mode counts as optimum too, since the other item might be the second of the
  // pair.
  const bool optimum = rules.mode != spacing_mode_t::minimum;
  const class_rules_t& applying = RULES_OF_CLASS[static_cast<size_t>(itemClass(item.kind))];
  push_clearance_t clearance;
  for (int layer = item.layers.low; layer <= item.layers.high; ++layer) {
    if (!design.layers[layer].present) continue;
    const size_t at = static_cast<size_t>(layer);
    for (const spacing_rule_t rule : applying) {
      clearance.lower = std::max(clearance.lower, rules.minimum[rule][at]);
      if (optimum && hasOptimum(rule)) clearance.upper = std::max(clearance.upper, rules.optimum[rule][at]);
    }
  }
  const net_t* net = item.item->net();
  clearance.lower += guardOf(net) + design.maxGuard;
  if (net && net->spacingClass != 0) clearance.lower = std::max(clearance.lower, rules.maxClassSpacing);
  if (optimum) {
    const tool_options_t& options = design.options;
    // Both bounds become equal: lower 9, upper 10 and a user setting of 12 make both 12. In
    // minimum mode upper stays 0.
    clearance.lower = clearance.upper = std::max({clearance.lower, clearance.upper, options.optimumTrackPad,
                                                  options.optimumTrackVia, options.optimumTrackTrack});
  }
  return clearance;
}

// Layer 0 gives the largest clearance over the board's layers, by way of slot 0. All kinds but
// vias use the table of tracks. The mode does not matter, and the class bound applies even to a
// net without a class.
coord_t itemLayerClearance(const design_t& design, item_kind_t kind, const net_t* net, int layer) {
  const spacing_rules_t& rules = design.spacing;
  const auto& byLayer = kind == item_kind_t::via ? rules.viaClearance : rules.trackClearance;
  return std::max(rules.maxClassSpacing,
                  byLayer[static_cast<layer_t>(layer)] + guardOf(net) + design.maxGuard);
}

coord_t netTrackWidth(const design_t& design, const net_t& net, int layer, width_type_t type) {
  // Without a positive typed value, this type goes on to the necked widths below.
  if (type == width_type_t::typed && design.options.widthValue > 0) return design.options.widthValue;
  if (!net.record) return 0;
  const bool necked = type != width_type_t::unnecked;
  // The first entry for the layer holds. With a general width of 8 and an entry of 5 for layer 2,
  // that layer gives 5 and the others 8.
  for (const rif_layer_value_t& onLayer : necked ? net.record->layerWidths : net.record->unneckedLayerWidths)
    if (onLayer.layer == layer) return onLayer.value;
  return necked ? net.record->width : net.record->unneckedWidth;
}

// False whenever the chosen type is the necked one, as both sides are then the same. A typed 6
// against a necked 8 gives true.
bool rulesAskForMoreWidth(const design_t& design, const net_t& net, int layer) {
  return netTrackWidth(design, net, layer, design.options.widthType) <
         netTrackWidth(design, net, layer, width_type_t::necked);
}

// The layer must be a plane and one of its areas must belong to this very net, compared by
// address.
bool netHasPlaneOnLayer(const design_t& design, int layer, const net_t& net) {
  if (!design.layers[layer].isPlane()) return false;
  for (const rif_net_area_rec_t& plane : design.description.powerPlanes)
    if (plane.layer == layer && plane.net.target == &net) return true;
  return false;
}

}  // namespace kavit
