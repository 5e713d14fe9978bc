// How the commands reach their user. The windows implement it; the default shows nothing and answers No.
#pragma once

#include <string>
#include <vector>

#include "bulkrun/parameters.h"

namespace kavit::bulkrun {

class router_job_t;
class strategy_editor_t;
using lines_t = std::vector<std::string>;

enum class message_kind_t { error, information };

struct file_filter_t {
  const char *title, *name, *extension;
};
constexpr file_filter_t JOB_FILES{"Select Job", "Router Job Files", "rif"};
constexpr file_filter_t STRATEGY_FILES{"Select Strategy File", "Router Strategy", "rtr"};
constexpr file_filter_t LAYOUT_FILES{"Select PCB Layout", "Bramlin PCB Layout", "pcb"};

// The fields that a running job does not use are disabled.
struct usable_fields_t {
  bool effort = true, routingPasses = true, smoothingPasses = true;
};

class front_t {
 public:
  virtual ~front_t() = default;

  // The result names the line for its removal.
  virtual int addReportLine(const std::string&) { return 0; }
  virtual void removeReportLine(int) {}
  virtual void showParameters(const parameters_t&, usable_fields_t = {}) {}
  virtual void setCommandLine(const std::string&) {}
  virtual void focusCommandLine() {}
  virtual void setBusy(bool) {}
  virtual void grabWindow() {}

  virtual void showBox(message_kind_t, const std::string&) {}
  virtual bool askYesNo(const std::string&, bool /*returnMeansYes*/ = true) { return false; }
  // Empty when the user cancels.
  virtual std::string chooseFile(const file_filter_t&) { return {}; }

  // The window that shows a strategy stays open beside the main one.
  virtual void openView(const std::string& /*file*/, const lines_t&) {}
  virtual void selectViewLine(size_t) {}
  virtual void closeView() {}

  // These return when their windows have closed.
  virtual void showRoutingProgress(router_job_t&) = 0;
  virtual void runEditor(strategy_editor_t&) {}
  virtual void showHelp(const std::string& /*topic*/, const lines_t&) {}
};

}  // namespace kavit::bulkrun
