// Who is offered an event first: the order of processes, of their groups and of the etns on each level, and
// the moves that change it. Etns hear of these moves through special events, and may answer with moves of
// their own.
#pragma once

#include <functional>

#include "uic/output.h"
#include "uic/run/etn.h"
#include "uic/run/number_pool.h"

namespace kavit::uic {

class process_list_t {
 public:
  using send_special_t = std::function<void(uic_etn_t&, int code)>;
  using depths_t = std::vector<std::pair<group_ptr_t, size_t>>;

  process_list_t(const outputs_t& outputs, send_special_t sendSpecial)
      : outputs_(outputs), sendSpecial_(std::move(sendSpecial)) {}

  bool empty() const { return processes_.empty(); }
  // The first of each; null where there is none.
  process_ptr_t topProcess() const;
  group_ptr_t topGroup() const;
  etn_ptr_t UICtopEtn() const;
  // The first process; "main" is made anew when none is left.
  process_ptr_t currentProcess();
  process_ptr_t UICfindProcess(std::string_view name) const;
  static group_ptr_t UICfindGroup(const UICprocess& process, std::string_view name);
  // Whether an etn of this atn stands on the current level of any group.
  bool UICvalidEtnName(std::string_view atnName) const;

  // Makes the process current, and creates it if need be. "unique" is always a new one; one whose name
  // begins with "garbage" stays at the end.
  process_ptr_t UICsetProcess(const std::string& name);
  void UICraiseProcess(const process_ptr_t& process);
  // A missing group is created, in front.
  static group_ptr_t UICgroupIn(const process_ptr_t& process, const std::string& name);
  // These move a group of the current process without telling anybody.
  void UICpullUpGroup(const std::string& name);
  void UICpushDownGroup(const std::string& name);
  void UICgroupGarbage(const std::string& name);
  // Removes a group that has no etn and no raised level, and a process with its last group.
  void UICtidyGroup(const group_ptr_t& group);

  void place(uic_etn_t& etn, const group_ptr_t& group);
  void remove(uic_etn_t& etn);
  // Brings it and its group to the front.
  void UICraiseEtn(uic_etn_t& etn);
  // Until the next etn is tried, whichever is brought to the front falls back again at once.
  void UICdropEtn() { dropping_ = true; }
  // The top etn goes to the end of its level for good.
  void UICetnGarbage();

  // Gives every group a new, empty level. The result is their depths before.
  depths_t UICraiseLevels(UICprocess& process);
  // Takes the groups back to those depths, unless they have come down already. The etns on the levels that
  // go are forgotten, not killed.
  void UIClowerLevels(UICprocess& process, const depths_t& depths);

  // Asks the etns of all current levels in their order until one takes. The result is whether one did.
  bool offerInOrder(const std::function<bool(uic_etn_t&)>& takes);

 private:
  process_ptr_t createProcess(std::string name);
  void removeProcess(const process_ptr_t& process);
  void logProcesses() const;
  void pullToFront(const group_ptr_t& group);
  void UICsendSpecial(const group_ptr_t& group, int code);
  void collectLevels(UICprocess& process);
  bool offerInProcess(UICprocess& process, const std::function<bool(uic_etn_t&)>& takes);

  const outputs_t& outputs_;
  send_special_t sendSpecial_;
  std::vector<process_ptr_t> processes_;
  number_pool_t uniqueNumbers_;
  bool dropping_ = false;
  // The lists as the walks in progress found them, one behind the other. Their room is kept, so that a walk
  // allocates nothing.
  std::vector<process_ptr_t> walkedProcesses_;
  std::vector<group_ptr_t> walkedGroups_;
};

}  // namespace kavit::uic
