// The editor's dealings with the programs that it may run beside.
#pragma once

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

struct peers_t {
  explicit peers_t(editor_t&) {}
};

// Whether the editor works with peers at present.
bool CEDiAmCombined(const editor_t& editor);
// Whether the user's input is this program's: always, for an editor on its own.
bool CEDisInControl(const editor_t& editor);

}  // namespace kavit::editor
