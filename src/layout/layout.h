// Layouts, which router jobs are made from and go back into. A layout file is headed `.pcb 1` and holds the
// sections of a version 6 design. In a job each net's name also tells its width, `10$GND`, so that patterns
// can choose by it. For the batch front end. Whatever fails is a failure_t, and leaves the target file as it
// was.
#pragma once

#include <string>
#include <vector>

#include "design/file/description.h"

namespace kavit::layout {

using layout_t = rif_design_t;

layout_t readLayout(const std::string& path);
// A new file is for those who may use `model`, the file that it was made from.
void writeLayout(const layout_t& layout, const std::string& path, const std::string& model = {});

// The layout as a design file.
void writeJob(layout_t layout, const std::string& jobPath, const std::string& model = {});
// Under the names that the nets have in the layout.
layout_t readRoutedJob(const std::string& jobPath);
// Takes parts and routing out of the job that the layout has no part, net, via or layer for, and names those.
// A part keeps its alternate where its package there does not know the one of the job, which is named, too.
std::vector<std::string> leaveOutStrangers(layout_t& layout, layout_t& job);
// The parts that have another place there.
std::vector<std::string> partsElsewhere(layout_t& layout, const layout_t& job);
// Takes the job's routes, vias and free bond pads, and the places of its parts where they are wanted.
void mergeJob(layout_t& layout, layout_t job, bool withPlaces);

// Rewrites a design file of an older version as version 6, without a default routing area.
void upgradeRifFile(const std::string& path);

}  // namespace kavit::layout
