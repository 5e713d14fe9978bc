// The window that shows a text report.
#pragma once

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

// The event glue calls this at the user's next click or key. Nothing happens when no report is shown.
inline void closeReportWindow(editor_t&) {}

}  // namespace kavit::editor
