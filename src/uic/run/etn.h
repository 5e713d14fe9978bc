// The records of a running interpreter: an etn runs an atn, etns live in groups, groups in processes.
// An action may end any of them at any time, so whoever runs actions holds a shared pointer meanwhile.
#pragma once

#include <deque>
#include <memory>

#include "uic/machines/atn.h"

namespace kavit::uic {

struct UICgroup;
struct UICprocess;

// What is handed to an atn for one of its parameters.
struct actual_t {
  value_t value;
  std::weak_ptr<value_t> origin;  // gets an out parameter's last value, if it is still there by then
};

// The variables of one etn.
struct uic_frame_t {
  std::vector<value_t> values;  // one for each declaration, and never more: others point to them
  std::vector<std::pair<size_t, std::weak_ptr<value_t>>> outParameters;
};

// Parameters without an argument start as zero or empty; arguments beyond the parameters are ignored.
uic_frame_t UICframeCreate(const atn_t& atn, std::span<const actual_t> arguments);
void handBackOutParameters(const uic_frame_t& frame);

struct uic_etn_t : std::enable_shared_from_this<uic_etn_t> {
  uic_etn_t(int handle, atn_t& machine, uic_frame_t variables)
      : id(handle), atn(machine), frame(std::move(variables)) {}

  const int id;  // what variables hold of it; never 0, and never used again
  atn_t& atn;
  uic_frame_t frame;
  int state = NO_STATE;           // until its prolog has run
  std::weak_ptr<UICgroup> group;  // none when its start is its end
  size_t level = 0;               // the one that was current in the group when it came
  std::deque<int> localEvents;
  std::optional<int> waitLoop;  // the loop that its end ends
  bool stopping = false;
  bool dead = false;
  bool garbage = false;  // stays behind the others
};

// Etns, groups and processes all stand in the order in which they are offered an event.
using level_t = std::vector<std::shared_ptr<uic_etn_t>>;

struct UICgroup {
  std::string name;
  std::weak_ptr<UICprocess> process;  // none once it is removed
  std::vector<level_t> levels{1};     // a modal run adds one; only the last is offered events
  bool garbage = false;
  bool expectsEtn = false;  // is not removed, although it may be empty

  level_t& current() { return levels.back(); }
  size_t depth() const { return levels.size() - 1; }
};

struct UICprocess {
  std::string name;
  std::vector<std::shared_ptr<UICgroup>> groups;  // none once it is removed
  bool garbage = false;
  bool etnDied = false;  // since its levels were last looked at
};

using etn_ptr_t = std::shared_ptr<uic_etn_t>;
using group_ptr_t = std::shared_ptr<UICgroup>;
using process_ptr_t = std::shared_ptr<UICprocess>;

// Null for an etn in no group.
process_ptr_t processOf(const uic_etn_t& etn);

}  // namespace kavit::uic
