// Segments: numbered lists of orders that are kept, to be drawn again whole or from label to label.
#pragma once

#include <cstdio>
#include <string>

#include "display/types.h"

namespace kavit {

// What is drawn after a start or an append goes into the segment and not to the screen. Both end a segment
// that is still open; a start is refused when the segment exists.
void dspSSeg(seg_id seg);
void dspASeg(seg_id seg);
void dspESeg();
bool dspDefining();
// Whether dspIASeg draws the open segment: no, yes.
void dspUSeg();
void dspVSeg();

// A label names the orders from here to the next label.
void dspLab(seglab_t label);
void dspLabel(seglab_t label, pick_mask mask);
void dspLevel(int level);
// The bounding box by which the open segment is left out when it cannot be seen: set, extended, boundless.
void dspSBound(const box_t& box);
void dspABound(const box_t& box);
void dspUBound();

// Draw a segment, all displayable ones, or the part from label `from` up to label `to`. False when there is
// no such thing; dspFastIPSeg does not look.
bool dspISeg(seg_id seg);
void dspIASeg();
bool dspIPSeg(seg_id seg, seglab_t from, seglab_t to);
bool dspFastIPSeg(seg_id seg, seglab_t from, seglab_t to);
// The open segment draws `seg` whenever it is drawn itself: under the present transformation, or as it is.
bool dspCSeg(seg_id seg);
bool dspCAuxSeg(seg_id seg);
// Segments inserted between these two are drawn highlighted.
void dspSHilite();
void dspEHilite();

// Kill one segment (false when there is none), all, or the displayable ones.
bool dspKSeg(seg_id seg);
void dspKASeg();
void dspKADSeg();
// Cut out the orders from label `from` up to label `to`; dspDelLabs takes the second label too.
void dspDelete(seg_id seg, seglab_t from, seglab_t to);
void dspDelLabs(seg_id seg, seglab_t from, seglab_t to);

bool dspExists(seg_id seg, seglab_t label);
void dspSelModel(model_id model);
model_id dspInqModel();
// The segments of one viewport now belong to another.
void dspSwitchSegs(view_id from, view_id to);

// Save all segments, the displayable ones, or none, to a file.
void dspSASeg(const std::string& fileName);
void dspSADSeg(const std::string& fileName);
void dspSAESeg(const std::string& fileName);
// Restore in place of all segments, in place of the displayable ones, or in addition. 0, or -1 when the file
// cannot be opened or is no segment file.
int dspRASeg(const std::string& fileName);
int dspRADSeg(const std::string& fileName);
int dspRAASeg(const std::string& fileName);

// How many segments there are, and their size.
void dspRepSeg(int& count, int& bytes);
// A segment's orders in words; without a stream they are appended to the file "segdump".
void dspDSeg(seg_id seg, std::FILE* stream);
// Size and box of one segment, or with 0 of all.
void dspReportSegSizes(seg_id seg, std::FILE* stream);
// The memory taken by segments and fonts, into the file "segrep".
void dspWriteSegRep();

}  // namespace kavit
