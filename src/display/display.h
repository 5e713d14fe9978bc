// The display list package: everything that is shown is drawn with these calls. They work on the selected
// viewport and append orders to one buffer; nothing reaches the screen before a flush. Other rooms include
// this header only.
#pragma once

#include "display/calls/attributes.h"
#include "display/calls/control.h"
#include "display/calls/drawing.h"
#include "display/calls/dynamics.h"
#include "display/calls/fonts.h"
#include "display/calls/pane_edit.h"
#include "display/calls/panning.h"
#include "display/calls/picking.h"
#include "display/calls/segments.h"
#include "display/calls/text.h"
#include "display/calls/viewports.h"
#include "display/types.h"
