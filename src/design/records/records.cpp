/*
 * Gives nets, components and pad definitions their answers from the records of the description,
 * with fallbacks for nets and pad definitions that have none.
 */
#include "design/file/description.h"
#include "design/records/component.h"
#include "design/records/net.h"
#include "design/records/pad_definition.h"

namespace kavit {

const rif_class_rec_t* net_t::netClass() const {
  return record ? record->netClass.target : nullptr;
}

const std::string& net_t::name() const {
  static const std::string NONE;
  return record ? record->name : NONE;
}

net_t::~net_t() {
  // The next pointer is read before the delete, since the net owns this list.
  while (groups) {
    group_t* next = groups->next;
    delete groups;
    groups = next;
  }
}

const std::string& component_t::name() const {
  return record->name;
}

// A component that was not found counts as fixed too.
bool component_t::isFixed() const {
  return record->fixed || !isFound;
}

const std::string& pad_definition_t::name() const {
  static const std::string TERMINAL = "Wirebond Terminal";
  return record ? record->name : TERMINAL;
}

}  // namespace kavit
