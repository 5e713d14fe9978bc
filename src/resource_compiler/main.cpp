// Turns the readable sources of the editor's data into the files that it reads. Runs in the build:
//
//   resource_compiler resource/kavit build/bin
//
// resource/README.md describes the sources, and what is made of each.
#include <algorithm>
#include <fstream>
#include <iostream>

#include "resource_compiler/compilers.h"
#include "resource_compiler/patterns.h"

namespace kavit::resources {

namespace {

using std::filesystem::path;

using sources_t = std::map<path, nodes_t>;

// All files of a kind below a folder, in the order of their names. Each knows the patterns of all, and
// further ones.
sources_t readSources(const path& folder, const std::string& extension, nodes_t furtherPatterns = {}) {
  sources_t sources;
  for (const path& file : std::filesystem::recursive_directory_iterator(folder))
    if (file.extension() == extension) sources[file] = parseSource(contentOfFile(file), file);
  patterns_t patterns;
  patterns.collect(furtherPatterns);
  for (auto& [file, nodes] : sources) patterns.collect(nodes);
  for (auto& [file, nodes] : sources) nodes = patterns.expand(nodes);
  std::erase_if(sources, [](const auto& source) { return source.second.empty(); });
  return sources;
}

nodes_t joined(const sources_t& sources) {
  nodes_t all;
  for (const auto& [file, nodes] : sources) all.insert(all.end(), nodes.begin(), nodes.end());
  return all;
}

void install(const path& target, const std::string& content) {
  std::filesystem::create_directories(target.parent_path());
  std::ofstream file(target, std::ios::binary);
  file << content;
  file.close();
  if (!file) throw source_error_t(target, "cannot be written");
}

void compileAll(const path& sources, const path& programs) {
  const path installed = programs / "resource/kavit";
  const sources_t menuSources = readSources(sources, ".mnu");
  const nodes_t iconForms = joined(readSources(sources, ".icn"));

  const nodes_t designCommands = {patternOfDesignCommands("entriesNeedingDesign", joined(menuSources)),
                                  patternOfDesignCommands("iconsNeedingDesign", iconForms)};
  const machines_t machines = compileMachines(joined(readSources(sources, ".atn", designCommands)));
  install(installed / "kavit.atn", machines.text);
  install(installed / "kavit.atn.places", machines.places);
  for (const auto& [file, menus] : menuSources) install(installed / file.filename(), compileMenus(menus));
  for (const auto& [file, keys] : readSources(sources, ".key"))
    install(installed / file.filename(), compileKeys(keys));

  const icons_t icons = compileIcons(iconForms);
  install(installed / "iconsnt.icn", icons.text);
  for (const auto& [file, dialogues] : readSources(sources, ".dlg"))
    install(installed / file.filename(), compileDialogues(dialogues, icons.sizes));

  for (const char* settings : {"default.set", "editor.set"})
    install(installed / settings, contentOfFile(sources / settings));
  install(programs / "help/kavit.hlp", contentOfFile(sources / "help/kavit.hlp"));
  // Last, because the build takes it as the sign that all is done.
  const path messages = sources / "messages.txt";
  install(installed / "kavit.cat", compileMessages(contentOfFile(messages), messages));
}

}  // namespace

}  // namespace kavit::resources

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: resource_compiler SOURCES PROGRAMS\n";
    return 1;
  }
  try {
    kavit::resources::compileAll(argv[1], argv[2]);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
