// Changes of the user's options that follow a rule or concern others. Every other option is simply stored in
// design_t::options. Dialogues and the settings file use these.
#pragma once

#include <string>
#include <string_view>

#include "design/records/spacing_rules.h"
#include "runtime/program/program_options.h"

namespace kavit {

struct design_t;

// For a design that was just loaded. Lengths of mitres, spiral vias, spacings and what the crosstalk report
// lists stay as the user left them, but for spacings below the least of the design.
void resetToolOptions(design_t& design);

// Reports go into a file that is called like the design until the user names another. Without an extension:
// they must never be added to the design itself.
std::string ownReportFile(const design_t& design);
bool hasOwnReportFile(const design_t& design);

// After a change of options that somebody shows or works with: display, router and undo steps follow. Such
// are the width type, `vias`, `lock` and the display options.
void tellOptionsChanged(design_t& design);
void tellGridsChanged(design_t& design);  // the setters below do; needed for the screen grid

// --- Choices ---

void setWidthLen(design_t& design, std::string_view text);  // at least the design's minimum width
// The choices of a menu: 1 any angle, 2 for 45 degrees, 3 for 90. Larger values are degrees.
void setAngleToggle(design_t& design, int choice);
int getAngleToggle(const design_t& design);
// An index into the menu of pass counts: 1 to 5, 10, 20, 50, 100 and "until done".
void setAutoroutePasses(design_t& design, int index);
int getAutoroutePasses(const design_t& design);
void setUndoLimit(design_t& design, int steps);  // surplus steps go at once

// What the design file says, or else the command line.
job_type_t jobType(const design_t& design);
// Spiral vias need blind vias, and a hybrid or a multi-chip module.
bool allowSpivia(const design_t& design);
void setSpiviaToggle(design_t& design, bool on);
// Routing follows a moved component only while a viewing tool takes part.
bool getRouteOnMoveToggle(const design_t& design);

// --- Grids and spacings ---

// Says so when another value counts than was typed.
void tellIfBent(std::string_view name, double typed, double taken, const std::string& takenText);
void tellIfBent(const design_t& design, std::string_view name, coord_t typed, coord_t taken);

// Other grids are ignored: a design that was saved with one would not load again.
bool isUsableGrid(coord_t grid);
void setTrkGrid(design_t& design, coord_t grid);  // 0 or less changes nothing
void setViaGrid(design_t& design, std::string_view text);
coord_t screenGrid(const design_t& design);  // its step; 0 when it is off

// Of TRACK_TRACK, TRACK_VIA or TRACK_PAD. At least the minimum of the current layer; 0 is none.
void setOptimumSpacing(design_t& design, spacing_rule_t rule, std::string_view text);
void setOptimumSpacing(design_t& design, spacing_rule_t rule, coord_t length);

}  // namespace kavit
