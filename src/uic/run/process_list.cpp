#include "uic/run/process_list.h"

#include <algorithm>
#include <charconv>

#include "runtime/scoped_value.h"

namespace kavit::uic {

namespace {

constexpr std::string_view UNIQUE_PREFIX = "pid";

template <class T>
using order_t = std::vector<std::shared_ptr<T>>;

template <class T>
auto placeOf(order_t<T>& order, const T* member) {
  return std::ranges::find(order, member, &std::shared_ptr<T>::get);
}

template <class T>
void moveToFront(order_t<T>& order, const T* member) {
  if (const auto place = placeOf(order, member); place != order.end())
    std::rotate(order.begin(), place, place + 1);
}

template <class T>
void moveToEnd(order_t<T>& order, const T* member) {
  if (const auto place = placeOf(order, member); place != order.end())
    std::rotate(place, place + 1, order.end());
}

template <class T>
std::shared_ptr<T> firstOf(const order_t<T>& order) {
  return order.empty() ? nullptr : order.front();
}

template <class T>
std::shared_ptr<T> named(const order_t<T>& order, std::string_view name) {
  const auto found = std::ranges::find(order, name, &T::name);
  return found == order.end() ? nullptr : *found;
}

// The first etn goes behind the others, and garbage behind it again.
void dropFirst(level_t& level) {
  if (level.empty() || level.front()->garbage) return;
  if (std::ranges::count(level, false, &uic_etn_t::garbage) < 2) return;
  moveToEnd(level, level.front().get());
  for (auto slot = std::ssize(level) - 2; slot >= 0; --slot)
    if (level[slot]->garbage) moveToEnd(level, level[slot--].get());
}

// A copy of a list on top of a stack, for as long as the scope lasts.
template <class T>
class snapshot_t {
 public:
  snapshot_t(order_t<T>& stack, const order_t<T>& order)
      : stack_(stack), start_(stack.size()), size_(order.size()) {
    stack.insert(stack.end(), order.begin(), order.end());
  }
  snapshot_t(const snapshot_t&) = delete;
  snapshot_t& operator=(const snapshot_t&) = delete;
  ~snapshot_t() { stack_.resize(start_); }

  size_t size() const { return size_; }
  T& operator[](size_t index) const { return *stack_[start_ + index]; }

 private:
  order_t<T>& stack_;
  size_t start_, size_;
};

}  // namespace

// Processes

process_ptr_t process_list_t::topProcess() const {
  return firstOf(processes_);
}

group_ptr_t process_list_t::topGroup() const {
  return empty() ? nullptr : firstOf(processes_.front()->groups);
}

etn_ptr_t process_list_t::UICtopEtn() const {
  const group_ptr_t group = topGroup();
  return group ? firstOf(group->current()) : nullptr;
}

process_ptr_t process_list_t::currentProcess() {
  return empty() ? UICsetProcess(std::string(MAIN_NAME)) : topProcess();
}

process_ptr_t process_list_t::UICfindProcess(std::string_view name) const {
  return named(processes_, name);
}

bool process_list_t::UICvalidEtnName(std::string_view atnName) const {
  for (const process_ptr_t& process : processes_)
    for (const group_ptr_t& group : process->groups)
      for (const etn_ptr_t& etn : group->current())
        if (etn->atn.name == atnName) return true;
  return false;
}

process_ptr_t process_list_t::UICsetProcess(const std::string& name) {
  process_ptr_t process = UICfindProcess(name);
  if (process) {
    outputs_.etnTrace.print("=== Moving new process %s to top from UICsetProcess\n", name.c_str());
    UICraiseProcess(process);
  }
  // Its last etn may have ended on hearing of the move.
  if (!process || process->groups.empty()) {
    outputs_.etnTrace.print("=== New process %s\n", name.c_str());
    process = createProcess(name);
  }
  logProcesses();
  return process;
}

process_ptr_t process_list_t::createProcess(std::string name) {
  if (name == "unique") name = std::string(UNIQUE_PREFIX) + std::to_string(uniqueNumbers_.take());
  const auto process = std::make_shared<UICprocess>(UICprocess{std::move(name)});
  process->garbage = !empty() && process->name.starts_with("garbage");
  processes_.insert(process->garbage ? processes_.end() : processes_.begin(), process);
  UICgroupIn(process, std::string(MAIN_NAME));
  return process;
}

void process_list_t::removeProcess(const process_ptr_t& process) {
  std::erase(processes_, process);
  const std::string& name = process->name;
  if (!name.starts_with(UNIQUE_PREFIX)) return;
  int number = 0;
  const char* end = name.data() + name.size();
  if (std::from_chars(name.data() + UNIQUE_PREFIX.size(), end, number).ptr == end)
    uniqueNumbers_.giveBack(number);
}

void process_list_t::UICraiseProcess(const process_ptr_t& process) {
  if (!process || process->garbage || process == topProcess()) return;
  UICsendSpecial(topGroup(), PROCESS_DEFOCUS);
  moveToFront(processes_, process.get());
  UICsendSpecial(firstOf(process->groups), PROCESS_FOCUS);
}

void process_list_t::logProcesses() const {
  if (!outputs_.stateLog) return;
  std::string line = "Current processes are : ";
  for (const process_ptr_t& process : processes_) line += process->name + " ";
  outputs_.stateLog.write(line + "\n");
}

// Groups

group_ptr_t process_list_t::UICfindGroup(const UICprocess& process, std::string_view name) {
  return named(process.groups, name);
}

group_ptr_t process_list_t::UICgroupIn(const process_ptr_t& process, const std::string& name) {
  if (group_ptr_t group = UICfindGroup(*process, name)) return group;
  return *process->groups.insert(process->groups.begin(),
                                 std::make_shared<UICgroup>(UICgroup{name, process}));
}

void process_list_t::UICpullUpGroup(const std::string& name) {
  if (empty()) return;
  const group_ptr_t group = UICfindGroup(*topProcess(), name);
  if (group && !group->garbage) moveToFront(topProcess()->groups, group.get());
}

void process_list_t::UICpushDownGroup(const std::string& name) {
  if (!empty()) moveToEnd(topProcess()->groups, UICfindGroup(*topProcess(), name).get());
}

void process_list_t::UICgroupGarbage(const std::string& name) {
  if (empty()) return;
  UICgroupIn(topProcess(), name)->garbage = true;
  UICpushDownGroup(name);
}

void process_list_t::pullToFront(const group_ptr_t& group) {
  const process_ptr_t process = group->process.lock();
  if (!process || group->garbage || process->groups.front() == group) return;
  UICsendSpecial(topGroup(), GROUP_DEFOCUS);
  moveToFront(process->groups, group.get());
  UICsendSpecial(group, GROUP_FOCUS);
}

void process_list_t::UICtidyGroup(const group_ptr_t& group) {
  const process_ptr_t process = group->process.lock();
  if (!process) return;
  const output_t& log = outputs_.stateLog;
  if (group->depth() > 0 || !group->current().empty() || group->expectsEtn)
    return log.print("Warning : did not remove process %s : group %s depth %zu count %zu\n",
                     process->name.c_str(), group->name.c_str(), group->depth(), group->current().size());

  log.print("Tidying group %s ... ", group->name.c_str());
  const bool wasFirst = process->groups.front() == group;
  std::erase(process->groups, group);
  group->process.reset();
  const group_ptr_t first = firstOf(process->groups);
  if (wasFirst && first && !first->garbage) UICsendSpecial(first, GROUP_FOCUS);
  log.print(" ( tidy killing group %s ) ", group->name.c_str());
  if (!first) {
    log.print(" ( tidy killing process %s too ) ", process->name.c_str());
    removeProcess(process);
  }
  log.write("\n");
  logProcesses();
}

void process_list_t::UICsendSpecial(const group_ptr_t& group, int code) {
  if (const etn_ptr_t first = group ? firstOf(group->current()) : nullptr) sendSpecial_(*first, code);
}

// Etns

void process_list_t::place(uic_etn_t& etn, const group_ptr_t& group) {
  {
    const scoped_value_t expecting(group->expectsEtn, true);
    UICsendSpecial(group, DEFOCUS);
  }
  etn.group = group;
  etn.level = group->depth();
  group->current().insert(group->current().begin(), etn.shared_from_this());
  UICsendSpecial(group, FOCUS);
}

void process_list_t::remove(uic_etn_t& etn) {
  const group_ptr_t group = etn.group.lock();
  const process_ptr_t process = processOf(etn);
  if (!process) return;
  level_t* level = etn.level <= group->depth() ? &group->levels[etn.level] : nullptr;
  if (!level || placeOf(*level, &etn) == level->end())
    return outputs_.stateLog.print("Warning: attempt to delete non existant etn %s\n", etn.atn.name.c_str());

  const auto slot = placeOf(*level, &etn) - level->begin();
  outputs_.stateLog.print("Removing etn entry : Process %s Group %s Etn %s ( Index %td )\n",
                          process->name.c_str(), group->name.c_str(), etn.atn.name.c_str(), slot);
  level->erase(level->begin() + slot);
  process->etnDied = true;
  UICtidyGroup(group);
  if (slot == 0 && etn.level == group->depth()) UICsendSpecial(group, FOCUS);
}

void process_list_t::UICraiseEtn(uic_etn_t& etn) {
  const group_ptr_t group = etn.group.lock();
  if (!group) return;
  pullToFront(group);
  const auto place = placeOf(group->current(), &etn);
  if (etn.garbage || place == group->current().begin() || place == group->current().end()) return;
  UICsendSpecial(group, DEFOCUS);
  moveToFront(group->current(), &etn);
  if (dropping_ && group->current().size() > 1) {
    UICsendSpecial(group, DEFOCUS);
    dropFirst(group->current());
    UICsendSpecial(group, FOCUS);
  }
  sendSpecial_(etn, FOCUS);
}

void process_list_t::UICetnGarbage() {
  const etn_ptr_t etn = UICtopEtn();
  if (!etn) return;
  etn->garbage = true;
  moveToEnd(topGroup()->current(), etn.get());
}

// Levels

process_list_t::depths_t process_list_t::UICraiseLevels(UICprocess& process) {
  outputs_.stateLog.print("Moving Process %s Groups up ...\n", process.name.c_str());
  depths_t depths;
  for (const group_ptr_t& group : process.groups) {
    depths.emplace_back(group, group->depth());
    group->levels.emplace_back();
    outputs_.stateLog.print("Actually moving group %s up to level %zu\n", group->name.c_str(),
                            group->depth());
  }
  return depths;
}

void process_list_t::UIClowerLevels(UICprocess& process, const depths_t& depths) {
  const output_t& log = outputs_.stateLog;
  log.print("Moving Process %s Groups down ...\n", process.name.c_str());
  for (const group_ptr_t& group : process.groups) {
    const auto wanted = std::ranges::find(depths, group, &depths_t::value_type::first);
    if (wanted != depths.end() && wanted->second < group->depth()) {
      group->levels.resize(wanted->second + 1);
      log.print("Actually moving group %s down to level %zu\n", group->name.c_str(), group->depth());
    } else {
      log.print("Leaving group %s at level %zu\n", group->name.c_str(), group->depth());
    }
  }
  log.print("Finished moving Process %s Groups down ...\n", process.name.c_str());
}

// When the etns of a modal run are gone, those below take events at once, before its loop has returned.
void process_list_t::collectLevels(UICprocess& process) {
  process.etnDied = false;
  while (std::ranges::all_of(process.groups,
                             [](const group_ptr_t& group) { return group->current().empty(); })) {
    depths_t lower;
    for (const group_ptr_t& group : process.groups)
      if (group->depth() > 0) lower.emplace_back(group, group->depth() - 1);
    if (lower.empty()) return;
    UIClowerLevels(process, lower);
  }
}

// The walk

bool process_list_t::offerInOrder(const std::function<bool(uic_etn_t&)>& takes) {
  const snapshot_t processes(walkedProcesses_, processes_);
  for (size_t index = 0; index < processes.size(); ++index)
    if (offerInProcess(processes[index], takes)) return true;
  return false;
}

// A process or a group that was removed since the walk began has no etns to ask.
bool process_list_t::offerInProcess(UICprocess& process, const std::function<bool(uic_etn_t&)>& takes) {
  if (process.etnDied) collectLevels(process);
  const snapshot_t groups(walkedGroups_, process.groups);
  for (size_t index = 0; index < groups.size(); ++index) {
    for (size_t slot = 0; slot < groups[index].current().size(); ++slot) {
      const etn_ptr_t etn = groups[index].current()[slot];
      dropping_ = false;
      if (takes(*etn)) return true;
    }
  }
  return false;
}

}  // namespace kavit::uic
