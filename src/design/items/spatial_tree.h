// Finds records by box and layer span. Every record in the design is a leaf, except those of junctions,
// connections and error letters. Queries are the hottest code of the system: they allocate nothing.
#pragma once

#include <cstddef>
#include <vector>

#include "design/items/item.h"

namespace kavit {

// A node covers its two children, which are nodes or records.
struct tree_node_t;

class spatial_tree_t {
 public:
  spatial_tree_t();
  spatial_tree_t(const spatial_tree_t&) = delete;
  spatial_tree_t& operator=(const spatial_tree_t&) = delete;
  ~spatial_tree_t();

  void insert(item_part_t* part);
  void remove(item_part_t* part);
  // After a record's box or layers changed in place.
  void update(item_part_t* part);
  // Builds the whole tree balanced. While it is flat (loading), insert only collects.
  void rebuild();
  void flatten();
  void clear();
  bool isBuilt() const;
  size_t count() const;

  // Calls visit(item_part_t&) for every record whose box touches the box and whose layers meet the span,
  // until it returns true; returns whether it did. The tree must not change meanwhile.
  template <class Visitor>
  bool visit(const box_t& box, layer_span_t layers, Visitor&& visit) const;

  // The union of all boxes; sides that reach the end of the coordinate range do not count.
  box_t extents() const;

 private:
  // (layout is the room's own)
};

}  // namespace kavit
