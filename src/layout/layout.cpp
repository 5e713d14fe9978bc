/*
 * Reads and writes layouts and jobs, and carries routing from a job back into its layout. Both
 * kinds of file hold the same sections; they differ in their header and in the net names, which
 * writeJob puts a width before and readRoutedJob cuts down again. A job read back has to pass
 * leaveOutStrangers before partsElsewhere and mergeJob, because these look up its parts in the
 * layout with at(), which throws for an unknown name. Files are written beside their target and
 * take its place only at the commit.
 */
#include "layout/layout.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "design/file/fields.h"
#include "design/file/sections.h"
#include "runtime/failures/failure.h"
#include "runtime/files/replaced_file.h"

namespace kavit::layout {

namespace {

constexpr coord_t THOU = 2540;

struct header_t {
  std::string_view keyword;
  int version;
};
constexpr header_t LAYOUT_HEADER{".pcb", 1}, DESIGN_HEADER{".rif", 6};

// --- Files ---

// Repeated sections stay in the file's order.
rif_design_t readSections(token_file_t& file, int version) {
  rif_design_t design{.version = version};
  walkSections(file, [&](const section_t& section) { section.read(file, design); });
  return design;
}

// The header's version has to match exactly. It does not choose how the sections are read: those
// of a `.pcb 1` file are read as version 6, too.
rif_design_t readFile(token_file_t&& file, header_t header) {
  requireKeyword(file, header.keyword);
  if (const int32_t version = readInteger(file); version != header.version)
    fatalError(INCOMPATIBLE_PROGRAM, file.path() + ": version " + std::to_string(version) + " instead of " +
                                         std::to_string(header.version));
  return readSections(file, DESIGN_HEADER.version);
}

// Unlike readFile this takes the version from the file and reads the sections by it, which is what
// lets upgradeRifFile read an older design.
rif_design_t readJob(const std::string& path) {
  token_file_t file(path, "r", DESIGN_FILE_ERRORS);
  return readSections(file, readDesignVersion(file));
}

void writeSections(const rif_design_t& design, const replaced_file_t& target, header_t header) {
  token_file_t file(target);
  tfWriteToken(file, header.keyword);
  tfWriteLong(file, header.version);
  tfWriteNewlines(file);
  for (const section_t& section : designSections())
    if (section.isPresent(design)) section.write(file, design);
  tfWriteToken(file, "\n.eof\n");
  file.close();
}

// Reading and writing a record turns its entries round, and their order can matter: a second turn restores
// it.
void writeFile(const rif_design_t& design, const std::string& path, header_t header,
               const std::string& model = {}) {
  replaced_file_t target(path, DESIGN_FILE_ERRORS, model);
  writeSections(design, target, header);
  // Reads the new file back before the commit, so one that cannot be read again fails here, while
  // the old file still stands.
  writeSections(readFile(token_file_t(target, "r"), header), target, header);
  target.commit();
}

// --- Names ---

template <class visit_t>
void forEachNetNameOfRouting(rif_design_t& design, visit_t visit) {
  for (auto* records : {&design.vias, &design.bondPads})
    for (rif_via_rec_t& record : *records) visit(record.net.name);
  for (rif_route_rec_t& route : design.routes) visit(route.net.name);
}

// Goes through the net records and the places that refer to them by name, shield attributes
// included. writeJob renames through it, so a reference left out here would keep the old name and
// no longer match its net. The visitor gets the name itself and may change it.
template <class visit_t>
void forEachNetName(rif_design_t& design, visit_t visit) {
  for (rif_net_rec_t& net : design.nets) {
    visit(net.name);
    for (rif_attr_t& attribute : net.attributes)
      if (attribute.name == "net_shield") visit(attribute.value);
  }
  for (auto* areas : {&design.copperAreas, &design.powerPlanes})
    for (rif_net_area_rec_t& area : *areas) visit(area.net.name);
  for (rif_con_rec_t& connection : design.connections) visit(connection.net.name);
  forEachNetNameOfRouting(design, visit);
}

// The pointers lead into design.components and hold only while nothing is added to or erased from
// that vector. Of two components with one name the later one counts.
std::map<std::string, rif_component_rec_t*> componentsByName(rif_design_t& design) {
  std::map<std::string, rif_component_rec_t*> components;
  for (rif_component_rec_t& component : design.components) components[component.name] = &component;
  return components;
}

// Whether the package that the component has here knows the alternate.
bool hasAlternate(const rif_design_t& design, const rif_component_rec_t& component,
                  const std::string& alternate) {
  // The way goes from the component to its part and from there to the package; where either is
  // missing, no alternate is known.
  const auto part = std::ranges::find(design.parts, component.part.name, &rif_part_rec_t::name);
  if (part == design.parts.end()) return false;
  const auto package = std::ranges::find(design.packages, part->package.name, &rif_package_rec_t::name);
  if (package == design.packages.end()) return false;
  return std::ranges::count(package->alternates, alternate, &rif_package_alternate_t::name) > 0;
}

// A tuple of references, so the same seven fields serve two uses: partsElsewhere compares two
// places with it, and mergeJob assigns through it into the layout's component. A field added here
// takes part in both.
template <class component_t>
auto placeOf(component_t& component) {
  return std::tie(component.alternate, component.x, component.y, component.rotation, component.side,
                  component.fixed, component.bondPads);
}

void movePinFieldsToComponents(rif_design_t& design) {
  const auto components = componentsByName(design);
  for (rif_con_rec_t& connection : design.connections)
    for (rif_con_node_t& node : connection.nodes) {
      const auto component = components.find(node.component.name);
      if (!node.attributes.empty() && component != components.end()) {
        std::vector<rif_com_pin_t>& pins = component->second->pins;
        auto pin = std::ranges::find(pins, node.pin, &rif_com_pin_t::pin);
        // The insertion may move the whole vector, so the iterator is taken anew from its result.
        if (pin == pins.end()) pin = pins.insert(pins.begin(), {.pin = node.pin});
        // Replaces what the pin had; of several nodes for one pin the last with attributes wins.
        pin->attributes = node.attributes;
      }
      node.attributes.clear();
    }
}

}  // namespace

layout_t readLayout(const std::string& path) {
  return readFile(token_file_t(path, "r", DESIGN_FILE_ERRORS), LAYOUT_HEADER);
}

void writeLayout(const layout_t& layout, const std::string& path, const std::string& model) {
  writeFile(layout, path, LAYOUT_HEADER, model);
}

// The layout is taken by value, so the new names stay out of the caller's.
void writeJob(layout_t layout, const std::string& jobPath, const std::string& model) {
  // Filled before the renaming starts, because that changes the names in layout.nets as well.
  std::map<std::string, std::string> jobNames;
  for (const rif_net_rec_t& net : layout.nets)
    jobNames[net.name] = std::to_string((net.width + THOU / 2) / THOU) + "$" + net.name;
  forEachNetName(layout, [&](std::string& name) {
    if (const auto renamed = jobNames.find(name); renamed != jobNames.end()) name = renamed->second;
  });
  writeFile(layout, jobPath, DESIGN_HEADER, model);
}

layout_t readRoutedJob(const std::string& jobPath) {
  rif_design_t job = readJob(jobPath);
  forEachNetName(job, [](std::string& name) {
    // Only the first mark counts, so a net that has one in its own name keeps it: 10$A$B becomes
    // A$B. A name without a mark stays as it is.
    if (const size_t mark = name.find('$'); mark != std::string::npos) name.erase(0, mark + 1);
  });
  return job;
}

// What is taken out is collected in a set, so the result is sorted and names each stranger once,
// however many records it had.
std::vector<std::string> leaveOutStrangers(layout_t& layout, layout_t& job) {
  std::set<std::string> parts, nets{""}, pads, strangers;  // there is routing of no net
  for (const rif_component_rec_t& component : layout.components) parts.insert(component.name);
  for (const rif_pad_rec_t& pad : layout.pads) pads.insert(pad.name);
  forEachNetName(layout, [&](const std::string& name) { nets.insert(name); });
  const auto isStranger = [&](const std::set<std::string>& known, const std::string& name) {
    // The comma notes the name and still yields true, so the test that erases a record also
    // reports it.
    return !known.contains(name) && (strangers.insert(name), true);
  };
  // Has to come before the loop over the parts, whose at() relies on every remaining one being in
  // the layout.
  std::erase_if(job.components, [&](const auto& component) { return isStranger(parts, component.name); });
  const auto components = componentsByName(layout);
  for (rif_component_rec_t& component : job.components) {
    const rif_component_rec_t& now = *components.at(component.name);
    if (component.alternate == now.alternate || hasAlternate(layout, now, component.alternate)) continue;
    strangers.insert("alternate " + component.alternate + " of " + component.name);
    component.alternate = now.alternate;
  }
  std::erase_if(job.routes, [&](const auto& route) { return isStranger(nets, route.net.name); });
  for (auto* records : {&job.vias, &job.bondPads})
    std::erase_if(*records, [&](const auto& via) {
      return isStranger(nets, via.net.name) || isStranger(pads, via.definition.name);
    });
  for (const rif_layer_rec_t& before : job.layers) {
    const auto now = std::ranges::find(layout.layers, before.number, &rif_layer_rec_t::number);
    // Tracks stay where the layout has a layer of that number, unless its letter is 'P' now and
    // was another one in the job. Otherwise the segments on it go, while the route itself stays in
    // the list, even with none left.
    if (now != layout.layers.end() && (now->letter != 'P' || before.letter == 'P')) continue;
    const auto isOnIt = [&](const rif_route_seg_t& track) { return track.layer == before.number; };
    for (rif_route_rec_t& route : job.routes)
      if (std::erase_if(route.segments, isOnIt) > 0)
        strangers.insert("routing layer " + std::to_string(before.number));
  }
  return {strangers.begin(), strangers.end()};
}

std::vector<std::string> partsElsewhere(layout_t& layout, const layout_t& job) {
  const auto components = componentsByName(layout);
  std::vector<std::string> names;
  for (const rif_component_rec_t& placed : job.components)
    if (placeOf(*components.at(placed.name)) != placeOf(placed)) names.push_back(placed.name);
  return names;
}

// The three lists of routing replace those of the layout, they are not added to them. The job is
// taken by value so that they can be moved out of it.
void mergeJob(layout_t& layout, layout_t job, bool withPlaces) {
  const auto components = componentsByName(layout);
  for (const rif_component_rec_t& placed : job.components)
    if (withPlaces) placeOf(*components.at(placed.name)) = placeOf(placed);
  layout.vias = std::move(job.vias);
  layout.bondPads = std::move(job.bondPads);
  layout.routes = std::move(job.routes);
}

void upgradeRifFile(const std::string& path) {
  rif_design_t design = readJob(path);
  movePinFieldsToComponents(design);
  // The file is written as version 6 whatever was read, so the older form is brought in line
  // before that.
  for (rif_routing_area_rec_t& area : design.routingAreas) area.isDefault = false;
  writeFile(design, path, DESIGN_HEADER);
}

}  // namespace kavit::layout
