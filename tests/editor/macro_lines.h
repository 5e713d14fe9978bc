// Events as a macro holds them, for tests that use the installed machines.
#pragma once

#include <string>

#include "geometry/coordinate.h"
#include "runtime/text/formatted.h"

namespace kavit::editor::lines {

constexpr coord_t MM = 100'000;

inline std::string at(const char* event, double x, double y) {
  return std::string(event) + " " + formatted("%08x%08x\n", toCoord(x * MM), toCoord(y * MM));
}

inline std::string drag(double x, double y, double toX, double toY) {
  return at("startDrag", x, y) + at("move", toX, toY) + at("endDrag", toX, toY);
}

inline std::string menu(const std::string& entry) {
  return "menu TOPBAR_" + entry + "\n";
}

inline std::string key(const std::string& text) {
  return "showTyping " + text + "\n";
}

// The answer to a question for a file or a name.
inline std::string typed(const std::string& name) {
  return "dlg_edittext TYPE_DLG_ID DLG_TYPE_EDITEDNAME " + name + "\ndlg_select TYPE_DLG_ID DLG_TYPE_OK\n";
}

// Alerts wait for nobody while a macro has lines left.
inline const std::string END_MARK = "gl_terminateMacro\n";

}  // namespace kavit::editor::lines
