/*
 * Builds the description of a design in two steps. readRifFile parses the sections into records
 * that know each other by name only. resolveDesignNames later looks these names up in the design
 * and stores the pointers beside them. The steps are apart because the name tables have to exist
 * before the second one, and because delta files need the second step with a reader of their own.
 */
#include "design/file/read_design.h"

#include "design/design.h"
#include "design/file/sections.h"
#include "design/records/name_tables.h"

namespace kavit {

rif_design_t readRifFile(const std::string& path, int errorBase) {
  token_file_t file(path, "r", errorBase);
  rif_design_t design;
  design.text = file.text();
  // The version comes before the sections because their content depends on it: readNetRecord
  // treats version 2 differently.
  design.version = readDesignVersion(file);
  walkSections(file, [&](const section_t& section) { section.read(file, design); });
  // Kinds of section that can occur more than once are turned round in one go at the end, which
  // puts their newest records first. The others are left as they were read.
  for (const section_t& section : designSections())
    if (section.occurrence == occurrence_t::repeated || section.occurrence == occurrence_t::mixed)
      section.reverse(design);
  return design;
}

// Fills in only the target pointers and alternates; the names stay, so the records can still be
// written.
void resolveDesignNames(design_t& design, rif_design_t& description) {
  const auto resolveNet = [&](reference_t<net_t>& net) { net.target = findNet(design, net.name); };
  const auto resolvePad = [&](reference_t<pad_definition_t>& pad) {
    pad.target = findPadDefinition(design, pad.name);
  };

  for (rif_net_rec_t& net : description.nets) {
    resolvePad(net.via);
    for (rif_via_exception_t& exception : net.viaExceptions) resolvePad(exception.via);
    net.netClass.target = findClass(design, net.netClass.name);
  }
  for (rif_con_rec_t& connection : description.connections) {
    resolveNet(connection.net);
    for (rif_con_node_t& node : connection.nodes)
      node.component.target = findComponent(design, node.component.name);
  }
  for (rif_net_area_rec_t& area : description.copperAreas) resolveNet(area.net);
  for (rif_net_area_rec_t& area : description.powerPlanes) resolveNet(area.net);
  for (rif_route_rec_t& route : description.routes) resolveNet(route.net);
  for (auto* records : {&description.vias, &description.bondPads})
    for (rif_via_rec_t& record : *records) {
      resolveNet(record.net);
      resolvePad(record.definition);
    }

  // Components find their alternates through part, package and symbol, so those come first.
  for (rif_part_rec_t& part : description.parts) part.package.target = findPackage(design, part.package.name);
  // A delta has neither .par nor .pak sections, so these loops find nothing to do there. Its
  // components take their part from the design, whose own description must have been resolved
  // before.
  for (rif_package_rec_t& package : description.packages) {
    package.symbol.target = findSymbol(design, package.symbol.name);
    for (rif_package_alternate_t& alternate : package.alternates)
      for (rif_package_pin_t& pin : alternate.pins) resolvePad(pin.pad);
  }
  for (rif_component_rec_t& component : description.components) {
    component.part.target = findPart(design, component.part.name);
    // Most of a pin record needs no lookup; only a pin with a pad stack of its own names one.
    for (rif_com_pin_t& pin : component.pins)
      if (pin.padOverride) resolvePad(*pin.padOverride);
    component.packageAlternate = findPackageAlternate(component, component.alternate);
    component.symbolAlternate = findSymbolAlternate(component, component.alternate);
  }
}

}  // namespace kavit
