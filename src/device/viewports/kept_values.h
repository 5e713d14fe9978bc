// Values and hooks that an application leaves with the driver until it shuts down.
// The programs here call next to nothing of this.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace kavit {

// The application's name until another is given.
void vsetIconName(const std::string& name);
std::string vddIconName();

void vsetIntFlag(int value);
int winGetIntFlag();

// Without a display, the rows of buttons that a window's drawing area leaves room for.
void vddSetNoDisplayRows(int rows);
int vddNoDisplayRows();

// By number; those of the left button are in mouse_macros.h. A hook that is not set answers 0.
using app_hook_t = std::function<int(std::span<const int32_t>)>;
void vddSetAppHook(int number, app_hook_t hook);
int vddCallHook(int number, std::span<const int32_t> arguments);

namespace device {
void resetKeptValues();
}

}  // namespace kavit
