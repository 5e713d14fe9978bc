/*
 * Builds hash tables from names to records and answers searches by name from them. The tables own
 * nothing: those made from the description point at elements of its vectors, so buildNameTables()
 * has to run again after such a vector has grown, shrunk or been reordered. Alternates have no
 * table; they are searched one by one, by way of the component's part, package and symbol.
 */
#include "design/records/name_tables.h"

#include "design/design.h"

namespace kavit {

namespace {

// The transparent hash and comparison of name_table_t let a string_view be looked up without
// making a std::string of it.
template <class T>
T* find(const name_table_t<T>& table, std::string_view name) {
  const auto found = table.find(name);
  return found == table.end() ? nullptr : found->second;
}

// The run-time records stand in file order.
template <class T>
name_table_t<T> tableOf(const std::vector<std::unique_ptr<T>>& records) {
  name_table_t<T> table;
  table.reserve(records.size());
  // A later record replaces an earlier one: with the same name at index 0 and index 4, the one at
  // 4 is found.
  for (const auto& record : records)
    if (!record->name().empty()) table.insert_or_assign(record->name(), record.get());
  return table;
}

// The description holds them newest first.
template <class T>
name_table_t<T> tableOf(std::vector<T>& records, std::string T::*name) {
  name_table_t<T> table;
  table.reserve(records.size());
  // Here the first entry has to win, so try_emplace leaves it alone: with the same name at index 0
  // and index 4, the one at 0 is found, which stood later in the file.
  for (T& record : records)
    if (!(record.*name).empty()) table.try_emplace(record.*name, &record);
  return table;
}

template <class Alternate>
Alternate* findAlternate(std::vector<Alternate>& alternates, std::string_view name) {
  for (Alternate& alternate : alternates)
    if (alternate.name == name) return &alternate;
  return nullptr;
}

}  // namespace

void buildNameTables(design_t& design) {
  rif_design_t& description = design.description;
  name_tables_t& names = design.names;
  names.nets = tableOf(design.nets);
  names.packages = tableOf(description.packages, &rif_package_rec_t::name);
  // Side pairs go into two tables, so that a pair can be found from either of its names.
  names.sidePairsBySecond = tableOf(description.sidePairs, &rif_side_pair_t::second);
  names.sidePairsByFirst = tableOf(description.sidePairs, &rif_side_pair_t::first);
  names.parts = tableOf(description.parts, &rif_part_rec_t::name);
  names.symbols = tableOf(description.symbols, &rif_symbol_rec_t::name);
  names.components = tableOf(design.components);
  names.padDefinitions = tableOf(design.padDefinitions);
  names.classes = tableOf(description.classes, &rif_class_rec_t::name);
}

net_t* findNet(const design_t& design, std::string_view name) {
  // The result for an unknown or empty name is not null, so a caller that has to tell the
  // difference must ask isUnassigned().
  net_t* net = find(design.names.nets, name);
  return net ? net : design.unassignedNet.get();
}
component_t* findComponent(const design_t& design, std::string_view name) {
  return find(design.names.components, name);
}
pad_definition_t* findPadDefinition(const design_t& design, std::string_view name) {
  return find(design.names.padDefinitions, name);
}
rif_package_rec_t* findPackage(const design_t& design, std::string_view name) {
  return find(design.names.packages, name);
}
rif_part_rec_t* findPart(const design_t& design, std::string_view name) {
  return find(design.names.parts, name);
}
rif_symbol_rec_t* findSymbol(const design_t& design, std::string_view name) {
  return find(design.names.symbols, name);
}
rif_class_rec_t* findClass(const design_t& design, std::string_view name) {
  return find(design.names.classes, name);
}
rif_side_pair_t* findSidePairByFirst(const design_t& design, std::string_view name) {
  return find(design.names.sidePairsByFirst, name);
}
rif_side_pair_t* findSidePairBySecond(const design_t& design, std::string_view name) {
  return find(design.names.sidePairsBySecond, name);
}

rif_package_alternate_t* findPackageAlternate(const rif_component_rec_t& component, std::string_view name) {
  // The way leads over links between records, not over the name tables, so it gives null until
  // those links are set.
  rif_part_rec_t* part = component.part.target;
  rif_package_rec_t* package = part ? part->package.target : nullptr;
  return package ? findAlternate(package->alternates, name) : nullptr;
}
rif_symbol_alternate_t* findSymbolAlternate(const rif_component_rec_t& component, std::string_view name) {
  rif_part_rec_t* part = component.part.target;
  rif_package_rec_t* package = part ? part->package.target : nullptr;
  rif_symbol_rec_t* symbol = package ? package->symbol.target : nullptr;
  return symbol ? findAlternate(symbol->alternates, name) : nullptr;
}
rif_package_alternate_t* findPackageAlternate(const component_t& component, std::string_view name) {
  // The record is used without a test, so the component must have one.
  return findPackageAlternate(*component.record, name);
}
rif_symbol_alternate_t* findSymbolAlternate(const component_t& component, std::string_view name) {
  return findSymbolAlternate(*component.record, name);
}

}  // namespace kavit
