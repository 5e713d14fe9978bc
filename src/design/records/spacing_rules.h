// How far apart copper must be: rules by pair of item classes and layer, pairs of spacing classes, optimum
// spacings. Everything here is asked for every obstacle that the router meets.
#pragma once

#include <array>
#include <string>
#include <unordered_map>

#include "design/items/item.h"
#include "design/settings/tool_options.h"

namespace kavit {

struct design_t;

enum class item_class_t : uint8_t { pad, via, track, profile, copper, keepOut };
item_class_t itemClass(item_kind_t kind);

// Rule codes of the file; the last two are the keep-outs, whose spacing is 0.
enum spacing_rule_t : uint8_t {
  NO_RULE = 0,
  TRACK_PAD = 1,
  TRACK_VIA,
  TRACK_TRACK,
  TRACK_COPPER,
  TRACK_PROFILE,
  VIA_PAD,
  VIA_VIA,
  VIA_COPPER,
  VIA_PROFILE,
  PAD_PAD,
  PAD_COPPER,
  PAD_PROFILE,
  KEEP_OUT_TRACK,
  KEEP_OUT_VIA,
};
constexpr int SPACING_RULES = 15;
spacing_rule_t spacingRule(item_class_t a, item_class_t b);

constexpr coord_t NEVER_INTERACT = -1;

// Which spacings count for as long as a scope lasts: the minimum, or the wider optimum ones where given,
// between all items or only between the two of the crosstalk pair.
enum class spacing_mode_t { minimum, optimum, crosstalkPair };

struct spacing_rules_t {
  using by_layer_t = std::array<coord_t, 256>;
  std::array<by_layer_t, SPACING_RULES> minimum{};
  std::array<by_layer_t, 4> optimum{};                            // TRACK_PAD, TRACK_VIA, TRACK_TRACK
  by_layer_t trackClearance{}, viaClearance{}, trackViaExcess{};  // slot 0: the largest over all layers

  // Spacing classes by number; a net without a class has 0. Pairs hold the spacing by layer.
  std::unordered_map<std::string, int> classNumbers;
  std::unordered_map<uint64_t, coord_t> classPairs;  // key: both numbers, in either order, and the layer
  coord_t maxClassSpacing = 0;

  spacing_mode_t mode = spacing_mode_t::minimum;  // set only by spacing_mode_scope_t
  std::array<const item_t*, 2> crosstalkPair{};   // a victim and its inducer
};

class spacing_mode_scope_t {
 public:
  spacing_mode_scope_t(design_t& design, spacing_mode_t mode);
  spacing_mode_scope_t(const spacing_mode_scope_t&) = delete;
  spacing_mode_scope_t& operator=(const spacing_mode_scope_t&) = delete;
  ~spacing_mode_scope_t();

 private:
  design_t& design_;
  spacing_mode_t previous_;
};

void buildSpacingTables(design_t& design);
// Numbers the spacing classes and tells every net its own, so the nets must be there already.
void buildClassPairTables(design_t& design);
coord_t classPairRule(const design_t& design, const net_t* a, const net_t* b, int layer);  // 0: none

// The spacing that two items of these kinds and nets must keep on a layer, or NEVER_INTERACT.
coord_t spacingBetween(const design_t& design, item_kind_t kindA, const net_t* netA, item_kind_t kindB,
                       const net_t* netB, int layer);
// The largest one over the board's layers in a span.
coord_t spacingInSpan(const design_t& design, item_kind_t kindA, const net_t* netA, item_kind_t kindB,
                      const net_t* netB, layer_span_t span);
// The same two for items, which may be the crosstalk pair.
coord_t spacingBetween(const design_t& design, const item_part_t& a, const item_part_t& b, int layer);
coord_t spacingInSpan(const design_t& design, const item_part_t& a, const item_part_t& b, layer_span_t span);
// The largest one over the layers that both items lie on.
coord_t itemPairSpacing(const design_t& design, const item_part_t& a, const item_part_t& b);
// By how much tracks need more distance than pads or vias (`kind`) do, from whatever it is.
coord_t trackExcess(const design_t& design, item_kind_t kind, int layer);
// Whether two items can be too close to each other at all.
bool itemsInteract(const item_part_t& a, const item_part_t& b);

struct push_clearance_t {
  coord_t lower = 0, upper = 0;
};
push_clearance_t itemPushClearance(const design_t& design, const item_part_t& item);
coord_t itemLayerClearance(const design_t& design, item_kind_t kind, const net_t* net, int layer);

// A typed width is for all nets. While nobody has typed one it is that of the net.
coord_t netTrackWidth(const design_t& design, const net_t& net, int layer, width_type_t type);
// Whether the width that the user has chosen is less than the necked one.
bool rulesAskForMoreWidth(const design_t& design, const net_t& net, int layer);
bool netHasPlaneOnLayer(const design_t& design, int layer, const net_t& net);

}  // namespace kavit
