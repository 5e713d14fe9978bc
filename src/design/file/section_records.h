// One reader and one writer for each kind of record of a design file. A reader starts after the section
// keyword; a writer writes the keyword too. Design files, delta files and undo steps share them.
#pragma once

#include <vector>

#include "design/file/description.h"
#include "runtime/files/token_file.h"

namespace kavit {

// board_sections.cpp
rif_board_rec_t readBoardRecord(token_file_t& file);
std::vector<rif_layer_rec_t> readLayerTableRecord(token_file_t& file);
rif_units_rec_t readUnitsRecord(token_file_t& file);
rif_mitre_rec_t readMitreRecord(token_file_t& file);
rif_fatten_rec_t readFattenRecord(token_file_t& file);
void writeBoardRecord(token_file_t& file, const rif_board_rec_t& board);
void writeLayerTableRecord(token_file_t& file, const std::vector<rif_layer_rec_t>& layers);
void writeUnitsRecord(token_file_t& file, const rif_units_rec_t& units);
void writeMitreRecord(token_file_t& file, const rif_mitre_rec_t& mitre);
void writeFattenRecord(token_file_t& file, const rif_fatten_rec_t& fatten);

// rule_sections.cpp
std::vector<rif_spacing_rec_t> readSpacingRulesRecord(token_file_t& file);
std::vector<rif_spacing_rec_t> readOptimumSpacingsRecord(token_file_t& file);
rif_class_rec_t readClassRecord(token_file_t& file);
rif_class_pair_rec_t readClassPairRecord(token_file_t& file);
void writeSpacingRulesRecord(token_file_t& file, const std::vector<rif_spacing_rec_t>& rules);
void writeOptimumSpacingsRecord(token_file_t& file, const std::vector<rif_spacing_rec_t>& rules);
void writeClassRecord(token_file_t& file, const rif_class_rec_t& netClass);
void writeClassPairRecord(token_file_t& file, const rif_class_pair_rec_t& pair);

// crosstalk_section.cpp
std::vector<rif_victim_layer_t> readCrosstalkRecord(token_file_t& file);
void writeCrosstalkRecord(token_file_t& file, const std::vector<rif_victim_layer_t>& layers);

// net_section.cpp. In files of version 2 a net is ordered when it has a class.
rif_net_rec_t readNetRecord(token_file_t& file, int version);
void writeNetRecord(token_file_t& file, const rif_net_rec_t& net);

// area_sections.cpp
rif_outline_rec_t readBoardOutlineRecord(token_file_t& file);
rif_routing_area_rec_t readRoutingAreaRecord(token_file_t& file);
rif_area_rec_t readAreaRecord(token_file_t& file);      // .trn, .vin, .pro
rif_area_rec_t readTextAreaRecord(token_file_t& file);  // on one layer
rif_net_area_rec_t readNetAreaRecord(token_file_t& file);
void writeBoardOutlineRecord(token_file_t& file, const rif_outline_rec_t& outline);
void writeRoutingAreaRecord(token_file_t& file, const rif_routing_area_rec_t& area);
void writeNoTrackAreaRecord(token_file_t& file, const rif_area_rec_t& area);
void writeNoViaAreaRecord(token_file_t& file, const rif_area_rec_t& area);
void writeTextAreaRecord(token_file_t& file, const rif_area_rec_t& area);
void writeProfileAreaRecord(token_file_t& file, const rif_area_rec_t& area);
void writeCopperAreaRecord(token_file_t& file, const rif_net_area_rec_t& area);
void writePowerPlaneRecord(token_file_t& file, const rif_net_area_rec_t& area);

// library_sections.cpp
rif_pad_rec_t readPadRecord(token_file_t& file);
rif_symbol_rec_t readSymbolRecord(token_file_t& file);
rif_package_rec_t readPackageRecord(token_file_t& file);
std::vector<rif_side_pair_t> readSidePairsRecord(token_file_t& file);
rif_part_rec_t readPartRecord(token_file_t& file);
void writePadRecord(token_file_t& file, const rif_pad_rec_t& pad);
void writeSymbolRecord(token_file_t& file, const rif_symbol_rec_t& symbol);
void writePackageRecord(token_file_t& file, const rif_package_rec_t& package);
void writeSidePairsRecord(token_file_t& file, const std::vector<rif_side_pair_t>& pairs);
void writePartRecord(token_file_t& file, const rif_part_rec_t& part);

// component_sections.cpp. Up to version 5 the nodes of connections carry attributes of their pins.
rif_component_rec_t readComponentRecord(token_file_t& file);
rif_con_rec_t readConnectionRecord(token_file_t& file, int version);
void writeComponentRecord(token_file_t& file, const rif_component_rec_t& component);
void writeConnectionRecord(token_file_t& file, const rif_con_rec_t& connection);

// route_sections.cpp. A route without segments is not written.
rif_via_rec_t readViaRecord(token_file_t& file);
rif_via_rec_t readBondPadRecord(token_file_t& file);
rif_route_rec_t readRouteRecord(token_file_t& file);
void writeViaRecord(token_file_t& file, const rif_via_rec_t& via);
void writeBondPadRecord(token_file_t& file, const rif_via_rec_t& bondPad);
void writeRouteRecord(token_file_t& file, const rif_route_rec_t& route);

}  // namespace kavit
