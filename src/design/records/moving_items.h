// Items that leave their place together, as those of a component do. Copper that stays behind is joined to
// them by open connections, which go again where copper meets when they are put back.
#pragma once

#include <unordered_set>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

class moving_items_t {
 public:
  explicit moving_items_t(design_t& design) : design_(design) {}

  void add(item_t& item);
  void stretch(const item_t& wireBond) { stretching_.insert(&wireBond); }
  bool contains(const item_t& item) const { return members_.contains(&item); }
  const std::vector<item_t*>& list() const { return list_; }

  // Takes all of them off the board. What stretches stays attached.
  void cutLoose();
  // Pads and vias have copper on inner layers only where their tracks need it. Call it where they come to
  // lie.
  void updateLayerParts();
  // Puts them back and joins what touches.
  void putBack();

  // The new item takes the contacts and the place of the old one, which ends.
  void replace(item_t& old, item_t& replacement);
  // A terminal that its net did not have before, or does not have any more.
  void addTerminal(item_t& item);
  void dropTerminal(item_t& item);

 private:
  bool staysBehind(const item_t& item) const;
  void cutPointLoose(item_t& point);
  void cutAreaLoose(item_t& area);
  void leaveAreas(item_t& pad);
  void rejoin(item_t& item);

  design_t& design_;
  std::vector<item_t*> list_;
  std::unordered_set<const item_t*> members_, stretching_;
};

}  // namespace kavit
