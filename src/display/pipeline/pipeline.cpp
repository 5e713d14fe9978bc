/*
 * Owns the stages and links them anew for each run, according to the route and the oversize.
 * Orders then enter at the stage that connect returns and go from stage to stage.
 */
#include "display/pipeline/pipeline.h"

#include <initializer_list>

namespace kavit::display {

namespace {

void chain(std::initializer_list<stage_t*> stages) {
  stage_t* previous = nullptr;
  for (stage_t* stage : stages) {
    if (previous) previous->connectTo(*stage);
    previous = stage;
  }
}

}  // namespace

pipeline_t::pipeline_t(stage_settings_t& settings, segment_store_t& segments, font_store_t& fonts)
    : settings_(settings),
      contextExpander_(settings),
      expander_(settings, segments, fonts),
      oversize_(settings),
      transform_(settings),
      manager_(settings, segments, fonts),
      styler_(settings),
      normaliser_(settings),
      clip_(settings),
      compress_(settings),
      device_(settings),
      pickSink_(settings) {}

void pipeline_t::run(route_t route, order_bytes_t orders, flush_code_t code) {
  connect(route).receive(orders, code);
}

stage_t& pipeline_t::connect(route_t route) {
  // With no oversize the expander feeds the transformation directly, and oversize_ is left out.
  if (settings_.oversize != 0)
    chain({&contextExpander_, &expander_, &oversize_, &transform_});
  else
    chain({&contextExpander_, &expander_, &transform_});

  switch (route) {
    case route_t::full:
      chain({&transform_, &manager_, &styler_, &normaliser_, &clip_, &compress_, &device_});
      return contextExpander_;
    case route_t::withoutNdc:
      // Without the normaliser and the compress stage, coordinates reach the device neither scaled
      // nor cut to 16 bits.
      chain({&transform_, &manager_, &styler_, &clip_, &device_});
      break;
    case route_t::pick:
      // The manager stands behind the clip stage here, so a segment keeps what clipping has left.
      chain({&transform_, &styler_, &clip_, &manager_, &pickSink_});
      break;
  }
  // These two routes start behind the context expander, though it is linked.
  return expander_;
}

}  // namespace kavit::display
