/*
 * Registers the engine's operation as a listener of the design and takes it off again on
 * destruction.
 */
#include "push/push_engine.h"

#include <algorithm>

#include "push/push_nodes.h"

namespace kavit {

push_engine_t::push_engine_t(design_t& design)
    : design_(design), operation_(std::make_unique<operation_t>()) {
  design.listeners.push_back(operation_.get());
}

push_engine_t::~push_engine_t() {
  std::erase(design_.listeners, operation_.get());
}

}  // namespace kavit
