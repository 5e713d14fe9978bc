// From the forms of each kind of source, with their patterns expanded, to the text of the installed file. The
// forms are described in resource/README.md. A mistake is a source_error_t.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "resource_compiler/source.h"
#include "runtime/point.h"

namespace kavit::resources {

struct machines_t {
  std::string text;
  std::string places;  // for each line of the text, a line that says where it was written
};
machines_t compileMachines(const nodes_t& atns);

// Menu entries and icons say with this word that they work on a design. Machines find them in a pattern
// ( NAME DO ), which does DO with the id of each.
constexpr std::string_view NEEDS_DESIGN = "needsDesign";
node_t patternOfDesignCommands(const std::string& name, const nodes_t& menusOrIcons);

std::string compileMenus(const nodes_t& menus);
std::string compileKeys(const nodes_t& keys);

using icon_sizes_t = std::map<int, point_t>;
struct icons_t {
  std::string text;
  icon_sizes_t sizes;
};
icons_t compileIcons(const nodes_t& forms);

std::string compileDialogues(const nodes_t& dialogues, const icon_sizes_t& icons);

// Not of forms: a line holds a number, a blank and the text, with escapes as in token files.
std::string compileMessages(const std::string& source, const std::string& file);

}  // namespace kavit::resources
