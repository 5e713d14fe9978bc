// .spc spacing rules, .osp optimum spacings, .cla net classes, .scl spacings between classes.
#include <array>

#include "design/file/fields.h"
#include "design/file/section_records.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// OPT is accepted but not kept. Its code is the highest in the table, which is why it also gives
// the size of the array in readRules.
constexpr int IGNORED_RULE = 13;
constexpr std::array RULES = {
    tf_keyword_t{"T-P", 1},  tf_keyword_t{"T-V", 2},  tf_keyword_t{"T-T", 3},  tf_keyword_t{"T-C", 4},
    tf_keyword_t{"T-R", 5},  tf_keyword_t{"V-P", 6},  tf_keyword_t{"V-V", 7},  tf_keyword_t{"V-C", 8},
    tf_keyword_t{"V-R", 9},  tf_keyword_t{"P-P", 10}, tf_keyword_t{"P-C", 11}, tf_keyword_t{"P-R", 12},
    tf_keyword_t{"OPT", 13},
};
constexpr size_t SPACING_RULE_COUNT = 12;
// The front of the same table: T-P, T-V and T-T. Sharing it keeps the codes equal in both
// sections, and writeRules relies on that.
constexpr std::span OPTIMUM_RULES = std::span(RULES).first<3>();

// Each of the first `count` rules stands there exactly once, in any order.
std::vector<rif_spacing_rec_t> readRules(token_file_t& file, std::span<const tf_keyword_t> keywords,
                                         size_t count) {
  std::vector<rif_spacing_rec_t> rules;
  // Indexed by the code itself. Codes start at 1, since 0 ends the loop, so slot 0 stays unused.
  std::array<bool, IGNORED_RULE + 1> seen{};
  read_status_t status = read_status_t::ok;
  while (int code = tfReadKeyword(file, keywords, OPTIONAL, &status)) {
    // The value and its layer overrides are read before OPT is dropped, or they would be left in
    // the file and taken for the next rule.
    rif_spacing_rec_t rule{code, readLength(file), readLayerValues(file, readLength)};
    if (code == IGNORED_RULE) continue;
    // The exchange marks the rule and returns whether it was marked before, so a second T-P fails
    // at once.
    if (std::exchange(seen[static_cast<size_t>(code)], true)) file.fail(ERROR_READING_TOKEN);
    rules.push_back(std::move(rule));
  }
  // With duplicates ruled out, the number alone proves that the set is complete: twelve different
  // rules can only be the codes 1 to 12.
  if (rules.size() != count) file.fail(ERROR_READING_TOKEN);
  std::reverse(rules.begin(), rules.end());
  return rules;
}

void writeRules(token_file_t& file, std::string_view section, const std::vector<rif_spacing_rec_t>& rules) {
  tfWriteToken(file, section);
  for (const rif_spacing_rec_t& rule : rules) {
    // The codes count up from 1 in table order, so code 4 is found at index 3, "T-C". This holds
    // for both sections.
    tfWriteToken(file, RULES[static_cast<size_t>(rule.code) - 1].text);
    tfWriteLong(file, rule.value);
    for (const rif_layer_value_t& value : rule.overrides) writeIntegers(file, value.layer, value.value);
    tfWriteNewlines(file);
  }
}

}  // namespace

std::vector<rif_spacing_rec_t> readSpacingRulesRecord(token_file_t& file) {
  return readRules(file, RULES, SPACING_RULE_COUNT);
}
std::vector<rif_spacing_rec_t> readOptimumSpacingsRecord(token_file_t& file) {
  return readRules(file, OPTIMUM_RULES, OPTIMUM_RULES.size());
}
void writeSpacingRulesRecord(token_file_t& file, const std::vector<rif_spacing_rec_t>& rules) {
  writeRules(file, "\n.spc\n", rules);
}
void writeOptimumSpacingsRecord(token_file_t& file, const std::vector<rif_spacing_rec_t>& rules) {
  writeRules(file, "\n.osp\n", rules);
}

// After the name and one integer, each part is optional, but they are tried in one fixed order
// that writeClassRecord has to follow.
rif_class_rec_t readClassRecord(token_file_t& file) {
  rif_class_rec_t netClass;
  netClass.name = readText(file);
  netClass.maxStub = readInteger(file);
  // The number behind MSL replaces the one read just before it.
  if (takeKeyword(file, "MSL")) netClass.maxStub = readInteger(file);
  if (takeKeyword(file, "SPO")) netClass.sourcePinOrder = readText(file);
  if (takeKeyword(file, "DC"))
    netClass.delayWindows = readNewestFirst(file, textFollows, [&] {
      // The braces fix the order of the reads: the two names, then minimum and maximum.
      return rif_delay_window_t{readText(file), readText(file), readReal(file), readReal(file)};
    });
  if (takeKeyword(file, "DL"))
    netClass.layerDelays = readNewestFirst(file, integerFollows, [&] {
      return rif_layer_delay_t{readLayer(file), readReal(file)};
    });
  if (takeKeyword(file, "SD")) netClass.sourceDelay = readReal(file);
  if (takeKeyword(file, "PD")) netClass.pinDelay = readReal(file);
  if (takeKeyword(file, "LCD"))
    netClass.layerChangeDelays = readNewestFirst(file, integerFollows, [&] {
      return rif_layer_change_delay_t{readLayer(file), readLayer(file), readReal(file)};
    });
  if (takeKeyword(file, "VA")) netClass.vaValue = readReal(file);
  if (takeKeyword(file, "RT")) netClass.rtValue = readReal(file);
  if (takeKeyword(file, "XTR")) netClass.xtrValues = {readReal(file), readReal(file), readReal(file)};
  return netClass;
}

void writeClassRecord(token_file_t& file, const rif_class_rec_t& netClass) {
  // Writes a keyword with its numbers on one line, in the order given. Without numbers it writes
  // the keyword alone, which is how the lists DC, DL and LCD get their head line.
  const auto writeLine = [&](std::string_view keyword, auto... values) {
    tfWriteToken(file, keyword);
    (writeReal(file, values), ...);
    tfWriteNewlines(file);
  };
  tfWriteToken(file, "\n.cla\n");
  tfWriteQuoted(file, netClass.name);
  // -1, no limit, goes straight into the first number. Any other value is written as 0 followed by
  // MSL and the value: 50 becomes 0, MSL, 50, and the reader lets the 50 win.
  if (netClass.maxStub == -1) {
    tfWriteLong(file, -1);
  } else {
    writeIntegers(file, 0);
    tfWriteToken(file, "MSL");
    tfWriteLong(file, netClass.maxStub);
  }
  tfWriteNewlines(file);
  if (!netClass.sourcePinOrder.empty()) {
    tfWriteToken(file, "SPO");
    tfWriteQuoted(file, netClass.sourcePinOrder);
    tfWriteNewlines(file);
  }
  if (!netClass.delayWindows.empty()) writeLine("DC");
  for (const rif_delay_window_t& window : netClass.delayWindows) {
    tfWriteQuoted(file, window.fromOrder);
    tfWriteQuoted(file, window.toOrder);
    writeReal(file, window.minimum);
    writeReal(file, window.maximum);
    tfWriteNewlines(file);
  }
  if (!netClass.layerDelays.empty()) writeLine("DL");
  for (const rif_layer_delay_t& delay : netClass.layerDelays) {
    tfWriteLong(file, delay.layer);
    writeReal(file, delay.delay);
    tfWriteNewlines(file);
  }
  // The two delays are written only when above zero, whereas VA and RT further down are left out
  // only at exactly zero, so their negative values are kept.
  if (netClass.sourceDelay > 0) writeLine("SD", netClass.sourceDelay);
  if (netClass.pinDelay > 0) writeLine("PD", netClass.pinDelay);
  if (!netClass.layerChangeDelays.empty()) writeLine("LCD");
  for (const rif_layer_change_delay_t& change : netClass.layerChangeDelays) {
    writeIntegers(file, change.from, change.to);
    writeReal(file, change.delay);
    tfWriteNewlines(file);
  }
  if (netClass.vaValue != 0) writeLine("VA", netClass.vaValue);
  if (netClass.rtValue != 0) writeLine("RT", netClass.rtValue);
  // XTR has three numbers or is missing. The reader takes three without a check for fewer, so a
  // list of another length is not written.
  if (netClass.xtrValues.size() == 3)
    writeLine("XTR", netClass.xtrValues[0], netClass.xtrValues[1], netClass.xtrValues[2]);
}

rif_class_pair_rec_t readClassPairRecord(token_file_t& file) {
  // The braces fix the order in the file: both class names, the layer, then the spacing.
  // writeClassPairRecord writes them in the same order.
  return {readText(file), readText(file), readLayer(file), readLength(file)};
}

void writeClassPairRecord(token_file_t& file, const rif_class_pair_rec_t& pair) {
  tfWriteToken(file, "\n.scl\n");
  tfWriteQuoted(file, pair.first);
  tfWriteQuoted(file, pair.second);
  writeIntegers(file, pair.layer, pair.spacing);
}

}  // namespace kavit
