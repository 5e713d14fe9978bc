/*
 * Opens the log anew for each dump, and skips a dump silently when it cannot be opened.
 */
#include "display/pipeline/stage.h"

#include "display/diagnostics/open_file.h"

namespace kavit::display {

void stage_dumps_t::write(order_bytes_t orders, int level, order_form_t form) {
  if (const open_file_t file = openFile("outasc.log", std::exchange(started_, true) ? "a" : "w"))
    dspOutascDump(orders, false, file.get(), level, form);
}

}  // namespace kavit::display
