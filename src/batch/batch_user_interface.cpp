/*
 * Both kinds of text end as records through writeErrorRecord(); the kind and number of a message
 * are dropped.
 */
#include "batch/batch_user_interface.h"

#include "batch/status_file.h"

namespace kavit {

void batch_user_interface_t::showMessage(message_kind_t, int, std::string_view text) {
  showFailure(text);
}

void batch_user_interface_t::showFailure(std::string_view text) {
  writeErrorRecord(statusPath_, text);
}

}  // namespace kavit
