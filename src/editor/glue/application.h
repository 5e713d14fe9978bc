// The editor as the interpreter sees it: its event loops, what happens around a transition, its boxes and
// its dialogue items. The user-interface framework runs for as long as this lives.
#pragma once

#include <optional>
#include <vector>

#include "uic/application.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

class application_t : public uic::application_t {
 public:
  explicit application_t(editor_t& editor);
  application_t(const application_t&) = delete;
  application_t& operator=(const application_t&) = delete;
  ~application_t() override;

  // Handle all input that waits, or what the framework's mask names (UIF_FLUSH_UPDATES repaints). Neither
  // does anything inside the other or while a macro executes.
  void appFlushEvents();
  void appFlushInput(int mask);

  // The end of the main loop ends all loops, also those that are yet to begin.
  void runLoop(int id) override;
  void exitLoop(int id) override;
  bool hasEnded() const { return ended_; }
  // Asks for a turn of the event loop, on which the macro goes on and what was put off is done.
  void UICloopNotify();

  // Waits until the macro that is running has been played. False when it was cut short.
  bool CEDawaitMacroEnd();
  void CEDterminateMacro();
  // Ends it before its time, so that the user decides.
  void cutMacro();
  // For what a macro names and this design lacks. The macro goes on.
  void tellMissing(const std::string& what);
  // For every search, and for commands on what is selected. False, with nothing selected, where a macro found
  // something only when it was recorded: what follows was meant for that.
  bool settleSearch(bool found);
  void noteSelection(bool any);  // that a macro has made
  // For every design that could not be opened or saved. A macro ends there, unless it failed when recorded,
  // too: it would go on with another board.
  void noteDesignFailure();
  // For what fails while a macro plays: whether it did when that was recorded. Recording keeps it.
  bool hasFailedBefore();
  // For commands that have left no step. In a macro the Undo behind one is passed over: it would take an
  // older step.
  void noteUnchanged();
  bool passesUndoOver();
  // A macro is locked while any interaction that these count is in progress.
  void incrementFlag();
  void decrementFlag();

  // Also after it was cut, until what its last event has begun is over.
  bool isPlaying() const { return playback_.has_value(); }
  // Whether the user had changed the board before the macro that plays. That is not the macro's to give up.
  bool hadChangesBeforeMacro() const { return playback_ && playback_->hadChanges; }
  // Whether the present command has ended a tool that left no step. Undo means what was begun with it then.
  bool hasDroppedTool() const;

  bool hasFailed = false;        // so a macro without a user does not end as if all were well
  std::string errorInMacro;      // the first one: the message line tells when the macro has ended
  std::string lastFolder;        // from which the user has chosen a file
  bool wasSelected = false;      // the item that a macro clicked last, before that
  bool hasClosedReport = false;  // the user's last click or key, a report that was shown
  int wcalls = 0;                // whether the display package prints its calls

  void preEvent(int code) override;
  void postEvent(int code) override;
  void afterCallback() override;
  void requestMacroFeed() override { UICloopNotify(); }
  std::string shownView() const override;
  void beforeReplay(int code, std::span<const uic::value_t> values, std::string_view view) override;
  void alert(uic::alert_t kind, const std::string& text) override;
  void showInformation(const std::string& text) override;

  std::optional<int> idOfName(std::string_view name) const override;
  std::optional<std::string> nameOfId(int id) const override;
  uic::item_class_t itemClass(int dialogue, int item) override;
  std::optional<int> parentItem(int dialogue, int item) override;
  std::vector<int> subItems(int dialogue, int item) override;
  bool isItemSelected(int dialogue, int item) override;
  void setItemSelected(int dialogue, int item, bool selected) override;
  void setItemText(int dialogue, int item, const std::string& text) override;

 private:
  struct macro_wait_t {
    int loop;
    bool terminated = false;
  };

  struct playback_t {
    bool hadChanges;                     // before the macro
    bool lacksSelection = false;         // older macros hold it for searches, not for commands behind them
    std::vector<std::string> unchanged;  // the newest step at each command that has left none
  };

  std::string newestStep() const;  // by its file
  void takeTurn();
  void watchMacro();
  void endPlayback();

  editor_t& editor_;
  std::vector<int> loops_;  // the numbered ones that run, the innermost last
  std::optional<macro_wait_t> macroWait_;
  std::optional<playback_t> playback_;
  std::optional<std::string> stepBeforeTool_;  // where a tool was active when the present command came
  int interactions_ = 0;
  bool isMacroCut_ = false;
  int refusedBefore_ = 0;  // events of macros that have ended
  bool inMainLoop_ = false;
  bool ended_ = false;
  bool flushing_ = false;
  bool turnAsked_ = false;
};

}  // namespace kavit::editor
