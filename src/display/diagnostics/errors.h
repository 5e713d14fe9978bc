// The numbered messages of the display package. Reporting only prints; the caller decides what follows.
#pragma once

#include <string>
#include <variant>

namespace kavit::display {

// Numbers that are missing here have a text, but nothing reports them.
enum class dsp_error_t {
  tooManyEnds = 2,
  arcCentreOutOfRange = 3,
  fontDoesNotExist = 4,
  fontNotDefined = 5,
  fontTidied = 6,
  segmentNotFound = 7,
  callOutsideSegment = 8,
  writingSegmentFile = 9,
  readingSegmentFile = 10,
  noSegmentOpen = 12,
  segmentExists = 13,
  openingOutputFile = 14,
  openingInputFile = 15,
  padNameTooLong = 17,
  noStrokeFont = 18,
  entryTooLarge = 19,
  poolDamaged = 20,
  badTransformation = 22,
  badFontGap = 24,
  badFontLineSpacing = 25,
  badFontBarOffset = 26,
  badColour = 27,
  loadingBuiltInFont = 28,
};

using error_argument_t = std::variant<std::monostate, int, double, std::string>;

// One line on the error stream: the message with its argument, and the place in parentheses.
void dspReportError(dsp_error_t code, const error_argument_t& argument, const char* tag);
void dspReportError(dsp_error_t code, const char* tag);
// On from the start.
void setErrorLogging(bool on);

}  // namespace kavit::display
