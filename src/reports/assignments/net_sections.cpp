// What nets are given: their classes with the delay rules, their track widths and vias.

#include <algorithm>

#include "reports/assignments/sections.h"
#include "runtime/text/formatted.h"
#include "runtime/text/quoted_text.h"

namespace kavit::assignments {

namespace {

// Nothing without entries, not even the heading.
template <class Entry, class Row>
std::string tableOf(const std::vector<Entry>& entries, const char* heading, Row rowOf) {
  // The choice is made once for the whole table, so an empty list adds no stray heading to the
  // text of the caller.
  std::string text = entries.empty() ? "" : heading;
  for (const Entry& entry : entries | IN_FILE_ORDER) text += rowOf(entry) + '\n';
  return text;
}

// Settings that a class leaves unset get no line, and each of the three tables drops out by itself
// through tableOf when it has no entries.
std::string classRules(const design_t& design, const rif_class_rec_t& rules) {
  std::string text = "\nNet Class : " + rules.name + "\n----------------------------\n";
  // Here -1 means unset, so a stub length of 0 is still written; the delays below count as unset
  // at 0 or less.
  if (rules.maxStub != -1) text += "max. stub length : " + writeLengthField(design, rules.maxStub) + '\n';
  if (!rules.sourcePinOrder.empty()) text += "source pin order : " + tfQuote(rules.sourcePinOrder) + '\n';
  if (rules.sourceDelay > 0) text += formatted("source delay     : %13f\n", rules.sourceDelay);
  if (rules.pinDelay > 0) text += formatted("pin delay        : %13f\n", rules.pinDelay);
  text += tableOf(rules.delayWindows,
                  "\nPin order   Pin Order    Min. Delay   Max. "
                  "Delay\n------------------------------------------------\n",
                  [](const rif_delay_window_t& window) {
                    // The widths are minimums: a quoted name longer than its column pushes the
                    // numbers to the right and is not cut.
                    return formatted("%-12s%-10s%13f%12f", tfQuote(window.fromOrder).c_str(),
                                     tfQuote(window.toOrder).c_str(), window.minimum, window.maximum);
                  });
  text +=
      tableOf(rules.layerDelays, "\nLayer     Delay per unit length\n-------------------------------\n",
              [](const rif_layer_delay_t& rule) { return formatted("% -3d%18f", rule.layer, rule.delay); });
  text += tableOf(rules.layerChangeDelays,
                  "\nFrom layer  To layer   Layer change delay\n-----------------------------------------\n",
                  [](const rif_layer_change_delay_t& rule) {
                    return formatted("%5d%12d%15f", rule.from, rule.to, rule.delay);
                  });
  return text;
}

// Nets are grouped by the widths that result, not by their entries. With two layers, a net of
// default 10 and one of default 10 with layer 2 set to 10 both give {10, 10, 10} and share a row.
std::string trackAssignments(const design_t& design) {
  const auto widthsOf = [&](const rif_net_rec_t& net) {
    // The extra element lets the layer number serve as index, with the default width at index 0 as
    // part of the key.
    std::vector<coord_t> widths(design.layers.last + 1, net.width);  // by layer, behind the default
    // Going in file order lets the later of two entries for the same layer win. The range check
    // keeps a foreign layer number from writing outside the vector.
    for (const auto& [layer, width] : net.layerWidths | IN_FILE_ORDER)
      if (layer >= 1 && layer <= design.layers.last) widths[layer] = width;
    return widths;
  };
  std::string text =
      "\nTrack assignments table\n-----------------------"
      "\n Layer    Track Width      No. nets    Signal Names"
      "\n -----    -----------      --------    ------------";
  for (const net_group_t& nets : groupNets(design, widthsOf)) {
    // The default width is part of the key, so the first net can speak for its whole group.
    text += "\nDefault   " + writeLengthField(design, nets.front()->width) +
            formatted("        %4zu     ", nets.size()) + namesOf(nets, "  ");
    for (const auto& [layer, width] : nets.front()->layerWidths | IN_FILE_ORDER)
      text += formatted("\n %2d       ", layer) + writeLengthField(design, width);
    text += '\n';
  }
  return text;
}

// A reference without a target gets an empty name even if it carries one, so nets whose vias
// differ only in such names fall into one group.
std::string viaName(const reference_t<pad_definition_t>& via) {
  return tfQuote(via.target ? via.name : "");
}

// The result is both printed and used in the grouping key of viaAssignments, so a change to this
// format can also change which nets are grouped.
std::string viaExceptions(const rif_net_rec_t& net) {
  std::string text;
  for (const auto& [layers, via] : net.viaExceptions | IN_FILE_ORDER)
    text += formatted("\n %2d-%-2d :   ", layers.low, layers.high) + viaName(via);
  return text;
}

std::string viaAssignments(const design_t& design) {
  // The key is the text itself: the same exceptions listed in another order make a separate group.
  const auto viasOf = [](const rif_net_rec_t& net) { return viaName(net.via) + viaExceptions(net); };
  std::string text =
      "\nVia assignments table\n---------------------"
      "\n        Pad type   No. nets  Signal Names"
      "\n        --------   --------  ------------";
  for (const net_group_t& nets : groupNets(design, viasOf))
    text += formatted("\ndefault:%8s    %4zu   ", viaName(nets.front()->via).c_str(), nets.size()) +
            namesOf(nets, "  ") + viaExceptions(*nets.front());
  return text;
}

}  // namespace

// One pass over the classes fills two texts, because the table of members has to stand complete
// before the rules of the first class.
std::string netClasses(const design_t& design) {
  const std::string title = "\n\nSignal Data\n===========\n";
  if (design.description.classes.empty()) return title + "\nNo net classes defined\n";
  std::string members, rules;
  for (const rif_class_rec_t& netClass : design.description.classes | IN_FILE_ORDER) {
    // Nets are matched by the address of the class record, not by its name. The loop must
    // therefore keep its reference; the address of a copy would match no net.
    const net_group_t nets =
        netsWhere(design, [&](const rif_net_rec_t& net) { return net.netClass.target == &netClass; });
    // A class without nets is missing from the table, but its rules are still written below.
    if (!nets.empty())
      members += formatted("\n%-16s %4zu    ", tfQuote(netClass.name).c_str(), nets.size()) +
                 namesOf(nets, " ", " ");
    rules += classRules(design, netClass);
  }
  return title +
         "\nNet class table\n---------------\n"
         "\nNet class      No. nets  Signal Names"
         "\n---------      --------  ----------------" +
         members + '\n' + rules;
}

std::string tracksAndVias(const design_t& design) {
  // The fixed nets are counted among the records of the description, while the total below is the
  // size of design.nets.
  const size_t fixed = netsWhere(design, [](const rif_net_rec_t& net) { return net.fixed == 'F'; }).size();
  return formatted("\nTotal number of nets : %zu\nNumber of fixed nets : %zu\n", design.nets.size(), fixed) +
         trackAssignments(design) + viaAssignments(design);
}

}  // namespace kavit::assignments
