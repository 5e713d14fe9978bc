// The five windows of bulkrun and the numbers of their controls.
#pragma once

#include "bulkrun/windows/form.h"

namespace kavit::bulkrun {

enum window_number_t : UIFdialogueId_t {
  MAIN_WINDOW = 1,
  PROGRESS_WINDOW,
  VIEW_WINDOW,
  EDIT_WINDOW,
  HELP_WINDOW
};

enum control_id_t : UIFresourceId_t {
  COMMAND_LINE = 101,  // also in the editor
  JOB_FIELD = 104,
  AREA_FIELD = 105,
  NETS_FIELD = 106,
  WIDTHS_FIELD = 109,
  REPORT_LIST = 111,
  LAYERS_FIELD = 113,
  ROUTING_FIELD = 117,
  SMOOTHING_FIELD = 118,
  EFFORT_CHOICE = 120,
  ENTER_KEY = 124,
  CLOSE_BUTTON = 125,
  HELP_BUTTON = 126,

  OK_BUTTON = 1,  // in the progress window it changes the period
  CANCEL_BUTTON = 2,
  PERIOD_FIELD = 107,
  HELP_LIST = 102,
  STRATEGY_LIST = 103,
  INSERT_KEY = 201,
  DELETE_BUTTON = 202,
  FINISH_BUTTON = 204,
};

extern const form_template_t BATCH_ROUTER, BUSY_ROUTING, BULKRUN_VIEW, BULKRUN_EDIT, BULKRUN_HELP;

}  // namespace kavit::bulkrun
