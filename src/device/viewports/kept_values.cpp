/*
 * Holds a few application values in one file-wide struct, so that resetKeptValues can restore all
 * the defaults with a single assignment.
 */
#include "device/viewports/kept_values.h"

#include <map>
#include <optional>
#include <utility>

#include "device/viewports/driver.h"

namespace kavit {

namespace {

struct kept_values_t {
  std::optional<std::string> iconName;
  int intFlag = 0;
  int noDisplayRows = 2;
  std::map<int, app_hook_t> hooks;
} kept;

}  // namespace

void vsetIconName(const std::string& name) {
  kept.iconName = name;
}

std::string vddIconName() {
  // An empty name still counts as given; the fallback is looked up at each call.
  return kept.iconName.value_or(displaySettings().applicationName);
}

void vsetIntFlag(int value) {
  kept.intFlag = value;
}

int winGetIntFlag() {
  return kept.intFlag;
}

void vddSetNoDisplayRows(int rows) {
  kept.noDisplayRows = rows;
}

int vddNoDisplayRows() {
  return kept.noDisplayRows;
}

void vddSetAppHook(int number, app_hook_t hook) {
  kept.hooks[number] = std::move(hook);
}

int vddCallHook(int number, std::span<const int32_t> arguments) {
  // Looking up an unknown number leaves an empty hook in the map, which then answers 0.
  const app_hook_t hook = kept.hooks[number];  // it may replace itself
  return hook ? hook(arguments) : 0;
}

void device::resetKeptValues() {
  kept = {};
}

}  // namespace kavit
