// How buttons, tables, bars and menus look and are hit. The user-interface framework includes this header;
// the widgets know nothing of its events and ask it for texts and colours through callbacks.
//
// Whoever calls an operation that draws or picks has selected the dialogue's viewport before. Boxes have y
// pointing up and include their edges.
#pragma once

#include "widgets/bars/scroll_bar.h"
#include "widgets/bars/window_bars.h"
#include "widgets/items/icon_widgets.h"
#include "widgets/items/label_widget.h"
#include "widgets/items/mark_buttons.h"
#include "widgets/items/push_button.h"
#include "widgets/items/text_table.h"
#include "widgets/look/gui_style.h"
#include "widgets/look/shapes.h"
#include "widgets/look/widget_bitmaps.h"
#include "widgets/menus/menu_pane.h"
#include "widgets/menus/top_bar.h"
#include "widgets/parts/item_parts.h"
#include "widgets/parts/part_list.h"
