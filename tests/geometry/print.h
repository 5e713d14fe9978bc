// Lets a failed expectation name the points and boxes that it compared.
#pragma once

#include <ostream>

#include "geometry/types.h"

namespace kavit {

inline void PrintTo(const point_t& p, std::ostream* out) {
  *out << '(' << p.x << ", " << p.y << ')';
}
inline void PrintTo(const box_t& box, std::ostream* out) {
  PrintTo(box.ll, out);
  *out << '-';
  PrintTo(box.ur, out);
}
inline void PrintTo(const edge_t& edge, std::ostream* out) {
  PrintTo(edge.start, out);
  *out << " to ";
  PrintTo(edge.end, out);
  *out << " bulge " << edge.blg;
}

}  // namespace kavit
