// Mitring: cuts the corners of orthogonal tracks by a piece at 45 degrees.
#pragma once

namespace kavit {

class push_engine_t;

void mitreSelectedNets(push_engine_t& push);

}  // namespace kavit
