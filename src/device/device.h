// What the rooms above use of viewports and input, in one include.
#pragma once

#include "device/input/echo.h"
#include "device/input/graphics_input.h"
#include "device/input/key_table.h"
#include "device/input/mouse_macros.h"
#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/configuration.h"
#include "device/viewports/driver.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/notices.h"
#include "device/viewports/pane_splitting.h"
#include "device/viewports/streams.h"
#include "device/viewports/view_colours.h"
#include "device/viewports/view_control.h"
