// The 24 kinds of spacing errors: letter, name, and which one a pair of items gives.
#pragma once

#include <string_view>

#include "design/items/item.h"

namespace kavit {

struct design_t;

constexpr int DRC_CLASSES = 24;
constexpr int NO_DRC_CLASS = -1;

// Upper-case letters stand for items of different nets, lower-case ones for one net and for wire bonds.
enum drc_class_t {
  TRACK_TO_TRACK = 0,
  TRACK_TO_VIA,
  TRACK_TO_PAD,
  TRACK_TO_COPPER,
  TRACK_TO_PROFILE,
  TRACK_TO_KEEP_OUT,
  VIA_TO_VIA,
  VIA_TO_PAD,
  VIA_TO_COPPER,
  VIA_TO_PROFILE,
  VIA_TO_KEEP_OUT,
  PAD_TO_PAD,
  PAD_TO_COPPER,
  PAD_TO_PROFILE,
  SAME_NET_TRACKS,
  SAME_NET_TRACK_VIA,
  SAME_NET_TRACK_PAD,
  SAME_NET_TRACK_COPPER,
  SAME_NET_VIAS,
  SAME_NET_VIA_PAD,
  SAME_NET_VIA_COPPER,
  SAME_NET_PADS,
  SAME_NET_PAD_COPPER,
  BOND_LENGTH,
};

std::string_view drcClassName(int drcClass);  // padded to 27 characters, so that columns line up
char drcClassLetter(int drcClass);
// The class of a conflict between two items, or NO_DRC_CLASS when the pair is never checked.
int classifyErrorPair(const design_t& design, const item_t& a, const item_t& b);

}  // namespace kavit
