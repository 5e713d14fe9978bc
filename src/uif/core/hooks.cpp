/*
 * Holds the one set of hooks through which the core calls the layers, and the steps kept for
 * UIFquit.
 */
#include <map>
#include <utility>
#include <vector>

#include "uif/core/layers.h"

namespace kavit::uif {
namespace {

struct hooks_t {
  menu_hooks_t menus;
  dialogue_hooks_t dialogues;
  icon_hooks_t icons;
  std::map<quit_step_t, std::vector<std::function<void()>>> quitSteps;
} hooks;

}  // namespace

menu_hooks_t& menuHooks() {
  return hooks.menus;
}

dialogue_hooks_t& dialogueHooks() {
  return hooks.dialogues;
}

icon_hooks_t& iconHooks() {
  return hooks.icons;
}

void atQuit(quit_step_t when, std::function<void()> step) {
  hooks.quitSteps[when].push_back(std::move(step));
}

void runQuitSteps(quit_step_t when) {
  // The list is taken out before it runs, so a step entered meanwhile waits for the next run.
  const auto steps = std::exchange(hooks.quitSteps[when], {});
  for (auto step = steps.rbegin(); step != steps.rend(); ++step) (*step)();
}

void resetHooks() {
  // A fresh hooks_t brings back the default members and drops the remaining steps.
  hooks = {};
}

}  // namespace kavit::uif
