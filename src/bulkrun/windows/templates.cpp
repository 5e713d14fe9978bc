/*
 * Lays out five windows as constant tables: a window number, a title, the window's rectangle and a
 * list of controls, where a control has a kind, a number, a rectangle and in many cases a text.
 * Rectangles are left, top, width and height, and those of controls count from the corner of their
 * window. Control numbers have to differ only within one window: 107 is a label in the main window
 * and the period field in the progress window. The extern declarations in the header give these
 * constants external linkage, which const objects would otherwise lack.
 */
#include "bulkrun/windows/templates.h"

namespace kavit::bulkrun {

using enum control_kind_t;

// The five parameter fields stand 14 apart, from 153 to 209, each label 2 below the top of its
// field. The last one ends at 209 + 12 = 221, within the group's frame, which ends at 142 + 83 =
// 225. A sixth row at 223 would end at 235, past the frame and over the buttons that begin at 229.
const form_template_t BATCH_ROUTER{MAIN_WINDOW,
                                   "Main",
                                   {33, 55, 359, 249},
                                   {
                                       {list, REPORT_LIST, {2, 5, 354, 120}},
                                       {label, 122, {3, 129, 43, 8}, "Command >"},
                                       {field, COMMAND_LINE, {52, 127, 304, 12}},
                                       {group, 123, {3, 142, 353, 83}, "Routing Parameters"},
                                       {label, 102, {10, 155, 20, 8}, "Job:"},
                                       {field, JOB_FIELD, {58, 153, 138, 12}},
                                       {label, 103, {10, 169, 47, 8}, "Routing Area:"},
                                       {field, AREA_FIELD, {58, 167, 138, 12}},
                                       {label, 112, {10, 183, 40, 8}, "Layers:"},
                                       {field, LAYERS_FIELD, {58, 181, 138, 12}},
                                       {label, 107, {10, 197, 20, 8}, "Nets:"},
                                       {field, NETS_FIELD, {58, 195, 138, 12}},
                                       {label, 108, {10, 211, 33, 8}, "Widths:"},
                                       {field, WIDTHS_FIELD, {58, 209, 138, 12}},
                                       {group, 114, {203, 150, 80, 44}, "Passes"},
                                       {label, 115, {207, 164, 35, 8}, "Routing:"},
                                       {field, ROUTING_FIELD, {246, 162, 32, 12}},
                                       {label, 116, {207, 179, 39, 8}, "Smoothing:"},
                                       {field, SMOOTHING_FIELD, {246, 177, 32, 12}},
                                       {label, 121, {291, 152, 53, 8}, "Routing Effort:"},
                                       {choice, EFFORT_CHOICE, {291, 162, 48, 65}},
                                       {enter_key, ENTER_KEY, {322, 206, 14, 14}, "ok"},
                                       {button, CLOSE_BUTTON, {131, 229, 40, 14}, "Close"},
                                       {button, HELP_BUTTON, {187, 229, 40, 14}, "Help"},
                                   }};

// The two labels and the field between them read as one sentence. The first label ends at 7 + 84 =
// 91 and the field begins at 92, so a longer text has to push the field and the second label to
// the right.
const form_template_t BUSY_ROUTING{PROGRESS_WINDOW,
                                   "Progress",
                                   {6, 18, 151, 45},
                                   {
                                       {label, 105, {7, 7, 84, 8}, "Display is updated every"},
                                       {field, PERIOD_FIELD, {92, 5, 18, 12}},
                                       {label, 106, {115, 7, 30, 8}, "seconds."},
                                       {default_button, OK_BUTTON, {8, 25, 64, 14}, "Change Refresh"},
                                       {button, CANCEL_BUTTON, {79, 25, 64, 14}, "Cancel Routing"},
                                   }};

// The list fills the window's 201 by 140, and the rectangle of the Enter key lies inside it.
// Whoever resizes the window has to resize the list too.
const form_template_t BULKRUN_VIEW{VIEW_WINDOW,
                                   "View",
                                   {260, 18, 201, 140},
                                   {
                                       {enter_key, OK_BUTTON, {89, 107, 40, 14}, "OK"},
                                       {list, STRATEGY_LIST, {0, 0, 201, 140}},
                                   }};

// The list is as large as the view's, and the remaining 178 - 140 = 38 below it hold the command
// line and two buttons. The title is the view's as well, so the window number tells the two apart.
const form_template_t BULKRUN_EDIT{EDIT_WINDOW,
                                   "View",
                                   {253, 18, 201, 178},
                                   {
                                       {enter_key, INSERT_KEY, {27, 142, 26, 14}, "Insert"},
                                       {list, STRATEGY_LIST, {0, 0, 201, 140}},
                                       {label, 102, {8, 144, 39, 8}, "Command >"},
                                       {field, COMMAND_LINE, {51, 142, 140, 12}},
                                       {button, DELETE_BUTTON, {52, 158, 40, 14}, "Delete"},
                                       {button, FINISH_BUTTON, {108, 158, 40, 14}, "Finish"},
                                   }};

// The list ends at 1 + 179 = 180, the lower edge of the window, and the Enter key's rectangle lies
// inside it.
const form_template_t BULKRUN_HELP{HELP_WINDOW,
                                   "",
                                   {6, 18, 321, 180},
                                   {
                                       {enter_key, OK_BUTTON, {265, 152, 40, 14}, "OK"},
                                       {list, HELP_LIST, {0, 1, 321, 179}},
                                   }};

}  // namespace kavit::bulkrun
