// Deleting items. Inside a deferred bracket a deleted item stays readable and leads to what took its place,
// so that work lists survive an operation; the outermost bracket frees them.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

class deferred_delete_t {
 public:
  explicit deferred_delete_t(design_t& design);
  deferred_delete_t(const deferred_delete_t&) = delete;
  deferred_delete_t& operator=(const deferred_delete_t&) = delete;
  ~deferred_delete_t();

 private:
  design_t& design_;
};

void deleteItem(design_t& design, item_t* item);  // takes it off the board first; contacts are the caller's
void removeAndDeleteItem(design_t& design, item_t* item);  // with its contacts
void deletePart(design_t& design, item_part_t* part);      // one part with the records it owns
void deleteNetItems(design_t& design, net_t& net);         // all items and groups of the net
void clearDesign(design_t& design);                        // everything; no design is loaded afterwards

// A deleted item leads to its replacement from now on, which becomes selected if the item was.
void forwardDeletedItems(design_t& design, item_t& deleted, item_t& replacement);
// The item that stands for this one now; null when nothing took its place.
item_t* resolveReplacedItem(item_t* item);

}  // namespace kavit
