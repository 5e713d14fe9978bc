// Records by name. Names compare byte by byte, case counts. Nothing has the empty name; of records with the
// same name the last one in the file is found.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

namespace kavit {

struct component_t;
struct design_t;
struct net_t;
struct pad_definition_t;
struct rif_class_rec_t;
struct rif_component_rec_t;
struct rif_package_alternate_t;
struct rif_package_rec_t;
struct rif_part_rec_t;
struct rif_side_pair_t;
struct rif_symbol_alternate_t;
struct rif_symbol_rec_t;

struct name_hash_t {
  using is_transparent = void;
  size_t operator()(std::string_view name) const { return std::hash<std::string_view>{}(name); }
};
template <class T>
using name_table_t = std::unordered_map<std::string, T*, name_hash_t, std::equal_to<>>;

struct name_tables_t {
  name_table_t<net_t> nets;
  name_table_t<rif_package_rec_t> packages;
  name_table_t<rif_side_pair_t> sidePairsBySecond, sidePairsByFirst;
  name_table_t<rif_part_rec_t> parts;
  name_table_t<rif_symbol_rec_t> symbols;
  name_table_t<component_t> components;
  name_table_t<pad_definition_t> padDefinitions;  // pads, vias and bond pads
  name_table_t<rif_class_rec_t> classes;
};

void buildNameTables(design_t& design);

net_t* findNet(const design_t& design, std::string_view name);  // the unassigned net when there is none
component_t* findComponent(const design_t& design, std::string_view name);
pad_definition_t* findPadDefinition(const design_t& design, std::string_view name);
rif_package_rec_t* findPackage(const design_t& design, std::string_view name);
rif_part_rec_t* findPart(const design_t& design, std::string_view name);
rif_symbol_rec_t* findSymbol(const design_t& design, std::string_view name);
rif_class_rec_t* findClass(const design_t& design, std::string_view name);
rif_side_pair_t* findSidePairByFirst(const design_t& design, std::string_view name);
rif_side_pair_t* findSidePairBySecond(const design_t& design, std::string_view name);

// In the package of the component's part, and in the package's symbol. Null when any of them is missing.
rif_package_alternate_t* findPackageAlternate(const component_t& component, std::string_view name);
rif_symbol_alternate_t* findSymbolAlternate(const component_t& component, std::string_view name);
rif_package_alternate_t* findPackageAlternate(const rif_component_rec_t& component, std::string_view name);
rif_symbol_alternate_t* findSymbolAlternate(const rif_component_rec_t& component, std::string_view name);

}  // namespace kavit
