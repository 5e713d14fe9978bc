// The device tells that a viewport has a new size or must be drawn again: first which one, then what.
#pragma once

#include <optional>

#include "uif/events.h"

namespace kavit::uif {

void setNoticeTarget(view_id stream);
void noticeResized();
// A world rectangle, or all of it.
void noticeExposed(std::optional<UIFrect_t> rect);

void startNotices();

}  // namespace kavit::uif
