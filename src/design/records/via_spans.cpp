/*
 * Decides which layers a via must span to join two others, and which padstack a net uses for a
 * span. chooseViaSpan tries a through via over the whole board, then a blind via, then a spiral of
 * listed spans, and falls back on a through via. singleViaSpan builds on it for callers that can
 * place one via only.
 */
#include "design/records/via_spans.h"

#include <algorithm>

#include "design/design.h"

namespace kavit {

namespace {

// Follows listed spans from the lower layer until one covers the upper one; that span's end, or 0.
int spiralEnd(const board_rules_t& rules, layer_span_t change) {
  for (int reached = change.low;;) {
    int next = reached;
    // Example: from layer 1 to 5, with 1-3 listed under layer 1 and 3-6 under layer 3, the first
    // round reaches 3 and the second returns 6.
    for (const layer_span_t span : rules.viaSpans[static_cast<size_t>(reached)]) {
      if (span.contains(change.high)) return span.high;
      next = std::max<int>(next, span.high);
    }
    // No span leads further up, so another round would repeat this one for ever.
    if (next == reached) return 0;
    reached = next;
  }
}

}  // namespace

const pad_definition_t* viaPadstackForSpan(const design_t& design, const net_t& net, layer_span_t span) {
  if (!net.record) return nullptr;
  const rif_via_exception_t* best = nullptr;
  for (const rif_via_exception_t& listed : net.record->viaExceptions) {
    if (!listed.via.target) continue;
    // An exact match wins at once; otherwise the smallest exception that encloses the span is
    // used, and the net's own via when there is none.
    if (listed.layers == span) return listed.via.target;
    if (!listed.layers.contains(span.low) || !listed.layers.contains(span.high)) continue;
    if (!best || compareSpansBySize(design, listed.layers, best->layers) < 0) best = &listed;
  }
  return best ? best->via.target : net.record->via.target;
}

int compareSpansBySize(const design_t& design, layer_span_t a, layer_span_t b) {
  const int countA = presentLayersInSpan(design.layers, a), countB = presentLayersInSpan(design.layers, b);
  if (countA != countB) return countA < countB ? -1 : 1;
  // With equal counts, lows of 2 and 1 give 1, so the span from layer 1 comes first.
  return (a.low > b.low) - (a.low < b.low);
}

via_choice_t chooseViaSpan(const design_t& design, int layerA, int layerB) {
  const board_rules_t& rules = design.rules;
  const layer_span_t change = spanOf(layerA, layerB), through = design.layers.range();
  if (rules.throughVias && change == through) return {through};
  if (rules.blindVias) {
    if (rules.viaSpanMode != 'A') return {change};
    for (const layer_span_t span : rules.viaSpans[change.low])
      if (span.contains(change.high)) return {span};
    if (design.options.spiralVias)
      if (const int end = spiralEnd(rules, change)) return {spanOf(change.low, end), true};
  }
  if (rules.throughVias) return {through};
  return {};
}

layer_span_t singleViaSpan(const design_t& design, int layerA, int layerB) {
  const via_choice_t choice = chooseViaSpan(design, layerA, layerB);
  if (!choice.spiral) return choice.span;
  // A spiral takes several vias, so only a through via can stand in for it.
  return design.rules.throughVias ? design.layers.range() : layer_span_t{};
}

}  // namespace kavit
