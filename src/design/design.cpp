#include "design/design.h"

namespace kavit {

design_t::design_t() = default;
design_t::~design_t() = default;

}  // namespace kavit
