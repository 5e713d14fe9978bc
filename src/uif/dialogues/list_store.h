// The entries of a list for which the application supplies none.
#pragma once

#include <unordered_map>
#include <vector>

#include "uif/dialogues.h"

namespace kavit::uif {

class list_store_t : public UIFlistCallbacks_t {
 public:
  explicit list_store_t(size_t columns) : columns_(columns) {}

  int noRows() const override;
  UIFlistEntry_t* getElement(UIFlistCell_t cell) override;
  std::optional<UIFlistCell_t> find(UIFresourceId_t resId) override;
  bool add(UIFlistCell_t cell, UIFlistEntry_t entry) override;
  void remove(UIFlistCell_t cell) override;
  void clear() override;

 private:
  void reindex();

  std::vector<std::vector<UIFlistEntry_t>> columns_;
  // Where each id was last seen. Entries move when others come or go before them, so a place is checked
  // before it is believed. Of several entries with one id the first is meant.
  std::unordered_map<UIFresourceId_t, UIFlistCell_t> places_;
  bool idsRepeat_ = false;
};

}  // namespace kavit::uif
