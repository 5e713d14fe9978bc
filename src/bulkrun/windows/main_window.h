// bulkrun on the screen: the main window, which turns what the user does into commands, and the windows that
// commands open. The framework must be running.
#pragma once

#include <optional>
#include <string>

#include "bulkrun/session.h"
#include "bulkrun/windows/form.h"

namespace kavit::bulkrun {

class main_window_t : public front_t {
 public:
  explicit main_window_t(const std::string& programs);

  // Shows it, runs the default strategy and serves the user until the window closes or the program is asked
  // to end.
  void run();

  int addReportLine(const std::string& text) override;
  void removeReportLine(int line) override;
  void showParameters(const parameters_t& parameters, usable_fields_t usable) override;
  void setCommandLine(const std::string& text) override;
  void focusCommandLine() override;
  void setBusy(bool busy) override;
  void grabWindow() override;
  void showBox(message_kind_t kind, const std::string& text) override;
  bool askYesNo(const std::string& text, bool returnMeansYes) override;
  std::string chooseFile(const file_filter_t& filter) override;
  void openView(const std::string& file, const lines_t& lines) override;
  void selectViewLine(size_t line) override;
  void closeView() override;
  void showRoutingProgress(router_job_t& job) override;
  void runEditor(strategy_editor_t& editor) override;
  void showHelp(const std::string& topic, const lines_t& lines) override;

 private:
  void onMainDialogCommand(UIFresourceId_t item, int action);
  void onViewCommand(UIFresourceId_t item, int action);
  void carryOut(UIFresourceId_t item, int action);
  bool leaveChangedField();

  ini_file_t ini_;
  session_t session_;
  form_t form_;
  std::optional<form_t> view_;
  size_t viewLine_ = 0;
  UIFresourceId_t nextReportRow_ = form_t::FIRST_ROW;
  UIFresourceId_t changedField_ = UIF_NONE;  // its command runs when the user turns to something else
  bool acting_ = false;  // meanwhile other windows may be open, and this one takes nothing
};

}  // namespace kavit::bulkrun
