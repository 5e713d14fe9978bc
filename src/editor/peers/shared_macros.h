// Defining, running and finishing macros. In a combined editor every program records its own share of a macro
// and plays it in step with the others; alone, the editor just does its own.
#pragma once

#include <string>

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

// What peers answer to a request about a macro.
constexpr int MACRO_OK = 1, MACRO_CANNOT_OPEN = 3, MACRO_EXISTS = 8, MACRO_MISSING = 9;
std::string CEDgetMacroErrorStr(int code);

class shared_macros_t {
 public:
  explicit shared_macros_t(editor_t& editor) : editor_(editor) {}

  // The editor's own wishes.
  bool CEDdefineMacro(const std::string& name);
  bool CEDcouldOpenMacro(const std::string& name);
  bool CEDexecuteMacro(const std::string& name);
  bool CEDcloseMacro();

  // The editor's share of a wish, its own or a peer's.
  bool CEDhitDefineMacro(const std::string& name);
  bool CEDhitCouldOpenMacro(const std::string& name) const;
  bool CEDhitExecuteMacro(const std::string& name);
  bool CEDhitCloseMacro();
  bool CEDhitAskOvw();  // whether a macro may be overwritten
  void CEDhitExecuteMacroError(const std::string& name, int code);
  void CEDhitDefineMacroError(const std::string& name, int code);
  void CEDwarnMacroError(int code);

  bool CEDisDefiningMacro() const { return defining_ > 0; }
  bool CEDiStartedMacro() const { return started_ > 0; }

  // The first line of a macro says how it was recorded. These take it when it is played.
  void CEDstandaloneMacro();
  void CEDgainEventMacroControl();
  void CEDlockCombinedMacro();

 private:
  void warnOfFile(const std::string& name, int code);
  void countDown();
  void showState();
  bool isPlayedAsRecorded(bool combined);
  bool mayReplace(const std::string& macro);

  editor_t& editor_;
  int defining_ = 0;
  int started_ = 0;  // by this program
};

}  // namespace kavit::editor
