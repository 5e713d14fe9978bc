// The small window that says whose the program is. UIFdisplayCopyright shows it.
#pragma once

#include <string_view>

namespace kavit::uif {

void createAboutWindow(std::string_view systemName, std::string_view authorName);

}  // namespace kavit::uif
