/*
 * Builds the report by joining the texts that the section functions return for the design, and
 * holds two formatting helpers for them. Their order in the list is the order in the report.
 */
#include "reports/assignments/assignments.h"

#include "design/settings/units.h"
#include "reports/assignments/sections.h"
#include "runtime/text/formatted.h"
#include "runtime/text/quoted_text.h"

namespace kavit {

std::string assignments::writeLengthField(const design_t& design, coord_t length) {
  const display_units_t& units = design.rules.units;
  // Pads to ten characters but never cuts, so a longer length shifts what follows.
  return formatted("%-10s", (formatLengthBeside(units, length, 0) + units.name).c_str());
}

std::string assignments::namesOf(const net_group_t& nets, const char* before, const char* after) {
  constexpr size_t MOST_NAMES = 5;
  std::string text;
  // Six or more nets give an empty text, just as no nets do.
  if (nets.size() <= MOST_NAMES)
    for (const rif_net_rec_t* net : nets) text += before + tfQuote(net->name) + after;
  return text;
}

std::string assignmentsReport(const design_t& design) {
  using namespace assignments;
  std::string text;
  for (const auto section : {technology, routingAreas, spacings, netClasses, spacingClasses, tracksAndVias,
                             restrictionAreas, pads})
    text += section(design);
  return text;
}

}  // namespace kavit
