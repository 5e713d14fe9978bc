// Where the macro of a name is kept.
#pragma once

#include <string>
#include <string_view>

namespace kavit::uic {

constexpr std::string_view MACRO_EXTENSION = "rmc";

// The name with this extension in the place of its own. Unless it holds a slash, it lies in vmr_macros_local,
// else in macros/ of vmr_data_local, else in vmr_data/macros/ of HOME. Empty for an empty name.
std::string UIXmacroFilename(std::string_view name, std::string_view extension);
// The same, but an "@" in front says that the file lists the names of macros.
std::string UIXmacroListName(std::string_view text, bool& isList, std::string_view extension);
bool UIXcouldOpenMacro(std::string_view name, std::string_view extension);

// Makes the user's folder of macros if `path` lies in it: before the first recording there is none.
void prepareMacroDirectory(std::string_view path);

}  // namespace kavit::uic
