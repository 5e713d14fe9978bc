// The one place that names what stands on the core.
#include "uif/core/layers.h"

namespace kavit::uif {

void startLayers() {}

}  // namespace kavit::uif
