// Attaching items to each other. Every contact is recorded on both sides: the child stands among the parent's
// end contacts, the parent among the child's start contacts.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

enum contact_side_t { AT_START = 0, NOT_ATTACHED = 1, AT_END = 2 };

void linkItems(item_t& parent, item_t& child);
void attachAtSide(contact_side_t side, item_t& item, item_t& other);
void detachContact(item_t& a, item_t& b);
void detachAllContacts(item_t& item);
contact_side_t contactSide(const item_t& item, const item_t& other);
// The contact a-b becomes a-c, keeping its direction.
void replaceContact(item_t& a, item_t& b, item_t& c);
// The same for a connection whose line is drawn; its box and group follow.
void replaceContactRedrawn(design_t& design, item_t& connection, item_t& old, item_t& replacement);
// Everything attached to `from` is attached to `to` instead; roots are handed over.
void transferContacts(item_t& from, item_t& to);
void insertBetween(item_t& item, item_t& a, item_t& b);
void bridgeOverItem(item_t& item);

item_t* insertJunctionBetween(design_t& design, item_t& a, item_t& b);
item_t* ensureJunction(design_t& design, item_t& neighbour, item_t& item);
// Cuts a contact. Returns the new connection, not yet in the design, or null when the two stay in one group.
item_t* insertIntoConnection(design_t& design, item_t& a, item_t& b);
// The point where two attached items meet.
point_t contactPosition(const item_t& a, const item_t& b);

enum relink_t {
  RELINK_CONNECTIONS = 1,
  RELINK_SHARED_LAYER = 2,
  RELINK_ALL = 4,
  RELINK_NOT_END = 8,
  RELINK_NOT_START = 16,
  RELINK_DETACH = 32
};
void relinkContacts(design_t& design, item_t& from, item_t& to, int flags);

struct contact_counts_t {
  int tracks = 0, areas = 0, connections = 0, points = 0;
  int total() const { return tracks + areas + connections + points; }
};
contact_counts_t countContacts(const item_t& item);

// A list that stays when contacts change. What forEachContact visits last comes first.
std::vector<item_t*> listContacts(const item_t& item);
// A junction where tracks end or meet, and from which a connection leads on.
bool isConnectedJunction(const item_t& item);
bool onlyConnectionsAttached(const item_t& item);
bool singleTrackEnd(const item_t& item);
item_t* soleAttachedTrack(const item_t& item);

// Start contacts, then end contacts. Stops when visit(item_t&, contact_side_t) returns true.
template <class Visitor>
bool forEachContact(const item_t& item, Visitor&& visit) {
  for (item_t* other : item.start)
    if (visit(*other, AT_START)) return true;
  for (item_t* other : item.end)
    if (visit(*other, AT_END)) return true;
  return false;
}

}  // namespace kavit
