// How far apart things must be: by their kinds, by guard spacings, by spacing classes.

#include <algorithm>
#include <array>
#include <tuple>

#include "reports/assignments/sections.h"
#include "runtime/text/formatted.h"
#include "runtime/text/quoted_text.h"

namespace kavit::assignments {

namespace {

// By the code of the rule, from 1.
constexpr std::array RULE_NAMES{"Track-Pad",     "Track-Via", "Track-Track",      "Track-Cond. Area",
                                "Track-Profile", "Via  -Pad", "Via  -Via",        "Via  -Cond. Area",
                                "Via  -Profile", "Pad  -Pad", "Pad  -Cond. Area", "Pad  -Profile"};
// Shared by the spacings table and the optimum spacings table, whose rows both come from ruleRow.
constexpr const char* RULE_HEADING =
    "\n   Spacing           Default       Exceptions"
    "\n     type            Spacing     (layer)spacing"
    "\n   -------           -------     --------------\n";

// The layer goes in parentheses before its value, as the "(layer)spacing" headings announce.
std::string exception(const design_t& design, const rif_layer_value_t& onLayer) {
  return formatted("  (%d) ", onLayer.layer) + writeLengthField(design, onLayer.value);
}

// The name is left out for a code above the last.
std::string ruleRow(const design_t& design, const rif_spacing_rec_t& rule, int lastCode) {
  // Codes start at 1 and the array at 0, so code 3 reads element 2, "Track-Track". The caller's
  // lastCode must not exceed the 12 names, since it is the upper bound that protects the index.
  std::string text =
      rule.code >= 1 && rule.code <= lastCode ? formatted("%-16s     ", RULE_NAMES[rule.code - 1]) : "";
  text += writeLengthField(design, rule.value);
  for (const rif_layer_value_t& onLayer : rule.overrides | IN_FILE_ORDER) text += exception(design, onLayer);
  return text + '\n';
}

// Nets with a guard of 0 or less are grouped as well, but their group is skipped. If no row is
// left, a sentence replaces the table.
std::string guardSpacings(const design_t& design) {
  std::string rows;
  for (const net_group_t& nets : groupNets(design, &rif_net_rec_t::guard))
    if (nets.front()->guard > 0)
      rows += '\n' + writeLengthField(design, nets.front()->guard) +
              formatted("        %4zu      ", nets.size()) + namesOf(nets, "  ");
  if (rows.empty()) return "\n\nThere are no guard spacings\n";
  return "\n\nGuard spacing     No. nets    Signal names\n-------------     --------    ------------" + rows +
         '\n';
}

// --- Spacing classes ---

struct partner_t {
  // Holds the spacing to one other class by layer number; a layer that no pair mentions has no
  // entry.
  std::string name;
  std::map<int, coord_t> byLayer;
};
struct spacing_class_t {
  std::string name;
  std::vector<partner_t> partners;
};

// Finds the entry or puts a new one at the front. Since the pairs are read last first, this brings
// partners back into file order: for A-B then A-C in the file, C is met first and B is put before
// it. The returned reference is good until the next insertion into the same list.
template <class Entry>
Entry& entryNamed(std::vector<Entry>& list, const std::string& name) {
  const auto found = std::ranges::find(list, name, &Entry::name);
  return found != list.end() ? *found : *list.insert(list.begin(), Entry{name});
}

// Each pair stands under both of its classes.
std::vector<spacing_class_t> classTable(const design_t& design) {
  std::vector<spacing_class_t> classes;
  // The inner reference is used up before the list of classes can grow again. try_emplace keeps
  // the value met first, so of two pairs for the same classes and layer the later one in the file
  // counts. A class paired with itself finds its entry already there in the second round.
  for (const rif_class_pair_rec_t& pair : design.description.classPairs)
    for (const auto& [own, other] : {std::tie(pair.first, pair.second), std::tie(pair.second, pair.first)})
      entryNamed(entryNamed(classes, own).partners, other).byLayer.try_emplace(pair.layer, pair.spacing);
  return classes;
}

// The spacing of most layers, of several such the smallest; then the layers that have another.
std::string defaultAndExceptions(const design_t& design, const partner_t& partner) {
  std::vector<rif_layer_value_t> values;
  std::map<coord_t, int> layersWith;
  for (const rif_layer_rec_t& layer : design.description.layers | IN_FILE_ORDER) {
    // A layer without a spacing for this pair takes part with 0, so 0 can become the usual value
    // or appear as an exception.
    values.push_back(
        {layer.number, partner.byLayer.contains(layer.number) ? partner.byLayer.at(layer.number) : 0});
    ++layersWith[values.back().value];
  }
  // Without layers there is no largest count, and the result of max_element could not be
  // dereferenced.
  if (values.empty()) return {};
  // The map is sorted by spacing and max_element returns the first of equal counts, which gives
  // the smallest. For 10, 8, 8, 10 on layers 1 to 4 both values count two; 8 becomes the default,
  // and layers 1 and 4 follow as exceptions with 10.
  const coord_t usual =
      std::ranges::max_element(layersWith, {}, [](const auto& entry) { return entry.second; })->first;
  std::string text = writeLengthField(design, usual);
  for (const rif_layer_value_t& onLayer : values)
    if (onLayer.value != usual) text += exception(design, onLayer);
  return text;
}

}  // namespace

std::string spacings(const design_t& design) {
  std::string text = formatted("\n\nSpacings table\n--------------\n%s", RULE_HEADING);
  // Rules with a code outside this range get no row here, whereas the optimum table below writes
  // every rule and merely omits the name of codes above TRACK_TRACK.
  for (const rif_spacing_rec_t& rule : design.description.spacings | IN_FILE_ORDER)
    if (rule.code >= TRACK_PAD && rule.code <= PAD_PROFILE) text += ruleRow(design, rule, PAD_PROFILE);
  text += guardSpacings(design);
  if (design.description.optimumSpacings.empty()) return text;
  text += formatted("\n\nOptimum spacings table\n----------------------\n%s", RULE_HEADING);
  for (const rif_spacing_rec_t& rule : design.description.optimumSpacings | IN_FILE_ORDER)
    text += ruleRow(design, rule, TRACK_TRACK);
  return text;
}

// The classes come from the pairs, so a class that nets use but no pair mentions is not listed.
std::string spacingClasses(const design_t& design) {
  const std::vector<spacing_class_t> classes = classTable(design);
  if (classes.empty()) return "\nNo spacing classes defined\n";
  // Nets refer to their spacing class by name, so they are collected under it once and not
  // searched again for each class.
  std::map<std::string, net_group_t> netsOf;
  for (const rif_net_rec_t& net : design.description.nets) netsOf[net.spacingClass].push_back(&net);

  std::string members, pairs;
  for (const auto& [name, partners] : classes) {
    // Classes without nets are dropped, and a pair needs nets on both sides. A remaining pair of
    // two different classes gives two lines, "A to B" and "B to A", as classTable enters it under
    // both.
    if (!netsOf.contains(name)) continue;
    const net_group_t& nets = netsOf.at(name);
    members += formatted("\n%-13s %6zu    ", tfQuote(name).c_str(), nets.size()) + namesOf(nets, " ", " ");
    for (const partner_t& partner : partners)
      if (netsOf.contains(partner.name))
        pairs += tfQuote(name) + "  to  " + tfQuote(partner.name) + "        " +
                 defaultAndExceptions(design, partner) + '\n';
  }
  return "\nSpacing classes tables\n----------------------\n"
         "\nSpacing class  No. nets  Signal Names"
         "\n-------------  --------  ------------" +
         members +
         "\n"
         "\n    Spacing             Default       Exceptions"
         "\n    classes             Spacing     (layer)spacing"
         "\n    --------            -------     --------------\n" +
         pairs;
}

}  // namespace kavit::assignments
