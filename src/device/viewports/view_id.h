// The handle by which everybody above the driver names a viewport or a file, and what calls on one answer.
#pragma once

#include <cstdint>

namespace kavit {

// Handles count from FIRST_VIEW in steps of VIEW_STEP and are never used again, so that a handle and the
// numbers just above it can serve as segment ids beside the editor's, which count from 0.
using view_id = int32_t;

constexpr view_id NO_VIEW = 0;
constexpr view_id FIRST_VIEW = 0x10000000;
constexpr view_id VIEW_STEP = 16;

// Always open, also without a display. What is printed on the last two goes to the program log.
constexpr view_id VIEW_STDIN = FIRST_VIEW;
constexpr view_id VIEW_STDOUT = FIRST_VIEW + VIEW_STEP;
constexpr view_id VIEW_STDERR = FIRST_VIEW + 2 * VIEW_STEP;

enum view_result_t : int {
  VIEW_OK = 0,
  VIEW_FAILED = -1,
  VIEW_NONE_DEFINED = -12,
  VIEW_NOT_A_VIEWPORT = -15,  // an unknown stream, as the calls on whole windows say it
  VIEW_WRONG_KIND = -16,      // or not open
  VIEW_UNKNOWN = -17,
  VIEW_CLAIM_REFUSED = -100,
};

}  // namespace kavit
