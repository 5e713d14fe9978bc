// File names as text: slash form, which the programs use throughout, and its translation to and from the
// form node::device:[dir.dir]name.ext;ver. Nothing here looks at the disk.
#pragma once

#include <string>
#include <string_view>

namespace kavit {

enum class file_name_style_t { slash, bracket };

std::string backslashToSlash(std::string_view path);
std::string slashToBackslash(std::string_view path);
std::string translateFileName(std::string_view name, file_name_style_t from, file_name_style_t to);

// The last part of a path, without the suffix when it is longer than that; "." for an empty path.
std::string baseName(std::string_view path, std::string_view suffix = {});
// The directory part without its last slash: "." when there is none, "/" for the root.
std::string directoryName(std::string_view path);
// The path without the extension of its last part: "a.b/c.rif" gives "a.b/c".
std::string withoutExtension(std::string_view path);

}  // namespace kavit
