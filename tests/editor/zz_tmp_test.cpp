/*
 * Takes the settings an editor saves, changes nearly each value in the text, loads the result and
 * saves again. The three texts land in /tmp/board as set0, set1 and set2, where set1 and set2 can
 * be compared to see which changes survive loading. The board comes from the file named by
 * KAVIT_BOARD, or else from smallBoard().
 */
#include <fstream>
#include <iostream>
#include <sstream>
#include "small_board.h"
#include "workspace/workspace.h"
namespace kavit {
TEST(Tmp, settings) {
  const char* b = std::getenv("KAVIT_BOARD");
  test_editor_t sitting({.design = b ? contentOf(b) : smallBoard(), .machines = plainMain()});
  sitting.call("saveSettings", "saved");
  std::string text = contentOf(sitting.scratch.file("saved.set"));
  std::ofstream("/tmp/board/set0") << text;
  std::istringstream in(text);
  std::string changed, line, section;
  while (std::getline(in, line)) {
    std::istringstream w(line);
    std::string k, v;
    w >> k;
    if (!k.empty() && k[0] == '.') section = k;
    if (w >> v && section != ".set" && section != ".layer" && section != ".colour" && section != ".window") {
      // Each replacement keeps the kind of its value so that it still reads as one: 25 becomes 26,
      // while 2.5 becomes 2.55.
      if (v == "yes") v = "no"; else if (v == "no") v = "yes";
      else if (v[0] == '"') v = section == ".xtalk" ? "\"25.5\"" : "\"some text\"";
      else if (std::isdigit(v[0]) ) v = v.find('.') != v.npos ? v + "5" : std::to_string(std::atoi(v.c_str()) + 1);
      else if (v == "necked") v = "typed"; else if (k == "screen_type") v = "typed_grid"; else if (k == "dynDelay") v = "click";
      if (k == "smoothing") v = "no";
      line = k + " " + v;
    }
    if (section == ".layer") { auto p = line.find("active"); if (p != line.npos && line[0] == '1') line = "1 inactive undisplayed"; }
    changed += line + "\n";
  }
  std::ofstream("/tmp/board/set1") << changed;
  sitting.scratch.write("changed.set", changed);
  sitting.call("loadSettings", "changed");
  sitting.call("saveSettings", "again");
  std::ofstream("/tmp/board/set2") << contentOf(sitting.scratch.file("again.set"));
}
}
