/*
 * Finds the error class for two items, and the letter and name of a class. The kinds of both items
 * give a spacing rule, the rule picks a row of one table, and the nets decide between its two
 * columns. The resulting number is the index into the table of letters and names.
 */
#include "checks/item_classes.h"

#include <array>

#include "design/design.h"

namespace kavit {

namespace {

struct class_record_t {
  char letter;
  std::string_view name;
};
// Indexed by drc_class_t, so the rows must keep the order of that enum.
constexpr std::array<class_record_t, DRC_CLASSES> CLASSES{{
    {'B', "track to track             "}, {'F', "track to via               "},
    {'D', "track to pad               "}, {'J', "track to copper            "},
    {'R', "track to profile           "}, {'X', "track to keepout area      "},
    {'G', "via to via                 "}, {'E', "via to pad                 "},
    {'M', "via to copper              "}, {'T', "via to profile             "},
    {'A', "via to keepout area        "}, {'C', "pad to pad                 "},
    {'K', "pad to copper              "}, {'S', "pad to profile             "},
    {'b', "track to track  (same net) "}, {'f', "track to via    (same net) "},
    {'d', "track to pad    (same net) "}, {'j', "track to copper (same net) "},
    {'g', "via to via      (same net) "}, {'e', "via to pad      (same net) "},
    {'m', "via to copper   (same net) "}, {'c', "pad to pad      (same net) "},
    {'k', "pad to copper   (same net) "}, {'w', "wire bond length violation "},
}};

// By spacing rule: between different nets, within one net.
struct pair_classes_t {
  int differentNets, sameNet;
};
// Indexed by the result of spacingRule, so a new rule needs its row at the same place. Profiles
// and keepout areas have no class within one net.
constexpr std::array<pair_classes_t, SPACING_RULES> BY_RULE{{
    {NO_DRC_CLASS, NO_DRC_CLASS},
    {TRACK_TO_PAD, SAME_NET_TRACK_PAD},
    {TRACK_TO_VIA, SAME_NET_TRACK_VIA},
    {TRACK_TO_TRACK, SAME_NET_TRACKS},
    {TRACK_TO_COPPER, SAME_NET_TRACK_COPPER},
    {TRACK_TO_PROFILE, NO_DRC_CLASS},
    {VIA_TO_PAD, SAME_NET_VIA_PAD},
    {VIA_TO_VIA, SAME_NET_VIAS},
    {VIA_TO_COPPER, SAME_NET_VIA_COPPER},
    {VIA_TO_PROFILE, NO_DRC_CLASS},
    {PAD_TO_PAD, SAME_NET_PADS},
    {PAD_TO_COPPER, SAME_NET_PAD_COPPER},
    {PAD_TO_PROFILE, NO_DRC_CLASS},
    {TRACK_TO_KEEP_OUT, NO_DRC_CLASS},
    {VIA_TO_KEEP_OUT, NO_DRC_CLASS},
}};

}  // namespace

std::string_view drcClassName(int drcClass) {
  // NO_DRC_CLASS turns into a huge index here, and at() throws. Callers have to sort it out first.
  return CLASSES.at(static_cast<size_t>(drcClass)).name;
}
char drcClassLetter(int drcClass) {
  return CLASSES.at(static_cast<size_t>(drcClass)).letter;
}

int classifyErrorPair(const design_t& design, const item_t& a, const item_t& b) {
  // A bond track paired with itself stands for its length, not for a distance, so it is settled
  // before the table is asked.
  if (&a == &b && isTrack(a.kind) && design.layers[a.layers.low].isBond()) return BOND_LENGTH;
  const pair_classes_t& classes = BY_RULE[spacingRule(itemClass(a.kind), itemClass(b.kind))];
  const net_t* net = a.net();
  // Items without a net count as different even from each other: two such pads give PAD_TO_PAD,
  // not SAME_NET_PADS.
  const bool different = !net || net->isUnassigned() || net != b.net();
  return different ? classes.differentNets : classes.sameNet;
}

}  // namespace kavit
