// Laying a text view out in its window, and painting it.
#pragma once

#include "uif/text/view.h"

namespace kavit::uif {

// The range of both scroll bars, from 1.
constexpr int TEXT_SCROLL_RANGE = 10240000;

// From the window's size and the font. Everything is painted anew afterwards.
void tvLayout(uiftext_view_t& view);
// Draws the rows that differ from what they showed, and moves the thumbs.
void tvPaint(uiftext_view_t& view);
// Has the margin callback called for a line, if that is shown.
void tvDrawMargin(uiftext_view_t& view, int line);

}  // namespace kavit::uif
